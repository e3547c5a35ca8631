// Work that a machine doesn't do itself. The real framework does it in the
// background; here it is done before the call returns.
#pragma once

#include <cstdint>

class LongActionMethod {
 public:
  virtual ~LongActionMethod() = default;
  virtual int Run(uint32_t machine_id, uint32_t flow_no) = 0;
};

class LongActionUtil {
 public:
  static LongActionUtil& Instance();

  int Perform(LongActionMethod* method, uint32_t machine_id, uint32_t flow_no);
};

// Results are those of pread, pwrite and fdatasync.
class AIOUtil {
 public:
  static AIOUtil& Instance();

  int SubmitReadRequest(int fd, char* buffer, uint64_t length, uint64_t offset,
                        uint64_t machine_id);
  int SubmitWriteRequest(int fd, const char* buffer, uint64_t length, uint64_t offset,
                         uint64_t machine_id);
  int SubmitSyncRequest(int fd, uint64_t machine_id);
};
