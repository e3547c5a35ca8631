// Each of these calls takes a "%" of its SQL for a conversion, or may do so. They must not
// compile without a warning.
#include "machine_util.h"
#include "row2object.h"

void Send(MachineUtil& machine, const Row2Object& rows, const std::string& name) {
  machine.SendSql("10.0.0.5", 3306, "db", "DELETE FROM t WHERE name LIKE 'a%'");
  machine.SendSql("10.0.0.5", 3306, "db", 0, "DELETE FROM t WHERE name LIKE 'a%'");
  machine.SendSql("10.0.0.5", 3306, "db", name.c_str());
  machine.ReplaceBlob("10.0.0.5", 3306, "db", "blob", "UPDATE t SET b=? WHERE name LIKE 'a%'");
  rows.GenerateSql("WHERE name LIKE 'a%'");
}
