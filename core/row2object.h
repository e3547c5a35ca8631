// Maps the rows that the database proxy delivers onto messages.
//
//   Row2Object hosts;
//   hosts.m_strTable = "t_host";
//   hosts.ColumnDefine("id", "host_id");
//   machine.SendSql(ip, port, "db", hosts.GenerateSql("WHERE id=%u", id));
//   ...
//   hosts.Convert(answer.rows(0), &host);
#pragma once

#include <map>
#include <string>

namespace zodori::morvento {
class SqlRow;
}

class Row2Object {
 public:
  // Column -> path of the field it is stored in (see SetFieldValueByFullName). The columns of
  // the SELECT and of its rows stand in this order.
  std::map<std::string, std::string> m_mapColumn;
  std::string m_strTable;

  void ColumnDefine(const std::string& column, const std::string& path);

  // The SELECT for all columns. The text after the table's name is SQL and goes in as it
  // stands, so whatever comes from a request must be escaped first.
  std::string GenerateSql(const std::string& where) const;
  // The same with a format, in which "%%" stands for "%". Empty when it can't be formatted,
  // since without its condition the SELECT would read the whole table.
  std::string GenerateSql(const char* format, ...) const __attribute__((format(printf, 2, 3)));

  // Stores a row in the message: 0, or -1 when the row has another number of columns, which
  // changes nothing, or at the first column that can't be stored.
  int Convert(const zodori::morvento::SqlRow& row, void* message) const;
};
