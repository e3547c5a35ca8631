#include "zilo/actions.h"

#include <unistd.h>

LongActionUtil& LongActionUtil::Instance() {
  static LongActionUtil actions;
  return actions;
}

int LongActionUtil::Perform(LongActionMethod* method, uint32_t machine_id, uint32_t flow_no) {
  return method->Run(machine_id, flow_no);
}

AIOUtil& AIOUtil::Instance() {
  static AIOUtil io;
  return io;
}

int AIOUtil::SubmitReadRequest(int fd, char* buffer, uint64_t length, uint64_t offset, uint64_t) {
  return static_cast<int>(pread(fd, buffer, length, static_cast<off_t>(offset)));
}

int AIOUtil::SubmitWriteRequest(int fd, const char* buffer, uint64_t length, uint64_t offset,
                                uint64_t) {
  return static_cast<int>(pwrite(fd, buffer, length, static_cast<off_t>(offset)));
}

int AIOUtil::SubmitSyncRequest(int fd, uint64_t) { return fdatasync(fd); }
