#include "row2object.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "message_plug.h"
#include "morvento.1000.2000.pb.h"

void Row2Object::ColumnDefine(const std::string& column, const std::string& path) {
  m_mapColumn[column] = path;
}

std::string Row2Object::GenerateSql(const std::string& where) const {
  std::string sql = "SELECT ";
  const char* separator = "";
  for (const auto& [column, path] : m_mapColumn) {
    sql += separator + column;
    separator = ", ";
  }
  return sql + " FROM " + m_strTable + " " + where;
}

std::string Row2Object::GenerateSql(const char* format, ...) const {
  char* where = nullptr;
  va_list arguments;
  va_start(arguments, format);
  const int length = vasprintf(&where, format, arguments);
  va_end(arguments);
  if (length < 0) return {};
  const std::unique_ptr<char, decltype(&free)> owner(where, free);
  return GenerateSql(std::string(where, length));
}

int Row2Object::Convert(const zodori::morvento::SqlRow& row, void* message) const {
  if (row.column_size() != static_cast<int>(m_mapColumn.size())) return -1;
  const message_plug_t* plug = plug_handle();
  int index = 0;
  for (const auto& [column, path] : m_mapColumn) {
    const std::string& value = row.column(index++);
    if (plug->SetFieldValueByFullName(message, path.c_str(), value.c_str(),
                                      static_cast<uint32_t>(value.size())) != 0) {
      return -1;
    }
  }
  return 0;
}
