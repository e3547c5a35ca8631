// The toolkit's exported objects that have a constructor, as a library of their own.
//
// Every build of the toolkit and every service links to it, so a process has one of each, however
// they were compiled and loaded. Defined in the toolkit, they would be constructed anew by a plug's
// loading and destroyed by its closing.
#include "machine_util.h"
#include "message_plug.h"

std::vector<MachineUtil::routing_machine_t> MachineUtil::m_vecRoutings;
std::string g_strErrorMessage;
