// Fails when the module's routine table or error text isn't the one that libparcel.so uses.
#include <zilo/entry_points.h>

#include <cstdio>

#include "machine_util.h"
#include "message_plug.h"

extern "C" __attribute__((visibility("default"))) int RunService() {
  MachineUtil::m_vecRoutings.push_back({0, true, 0, 0, [] { return uintptr_t{7}; }});
  uintptr_t result = 0;
  Routine(&result);
  const bool fired = result == 7;

  load_plug("/no/such/plug");
  const bool same_text = get_lasterror() == g_strErrorMessage.c_str();

  std::printf("routine fired: %d, error text shared: %d\n", fired, same_text);
  return fired && same_text ? 0 : 1;
}
