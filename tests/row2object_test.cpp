#include "row2object.h"

#include <gtest/gtest.h>

#include "morvento.1000.2000.pb.h"
#include "vostrelo.9000000.9000010.pb.h"

namespace {

using zodori::morvento::SqlRow;
using zodori::vostrelo::AllocateDmeoRequest;

SqlRow Row(const std::vector<std::string>& columns) {
  SqlRow row;
  for (const std::string& column : columns) row.add_column(column);
  return row;
}

TEST(Row2Object, SelectsItsColumnsInTheOrderOfTheirNames) {
  Row2Object mapping;
  mapping.m_strTable = "t_host";
  EXPECT_EQ(mapping.GenerateSql(std::string()), "SELECT  FROM t_host ");
  mapping.ColumnDefine("name", "name");
  mapping.ColumnDefine("id", "elsewhere");
  mapping.ColumnDefine("id", "id");
  mapping.ColumnDefine("Id", "create_time");
  EXPECT_EQ(mapping.GenerateSql(std::string("WHERE a LIKE '%s'")),
            "SELECT Id, id, name FROM t_host WHERE a LIKE '%s'");
  EXPECT_EQ(mapping.GenerateSql("WHERE id=%d", 4), "SELECT Id, id, name FROM t_host WHERE id=4");
}

TEST(Row2Object, NeverCutsACondition) {
  Row2Object mapping;
  mapping.m_strTable = "t";
  const std::string padding(2040, ' ');
  EXPECT_EQ(mapping.GenerateSql("WHERE%sowner=%d", padding.c_str(), 42),
            "SELECT  FROM t WHERE" + padding + "owner=42");
  const wchar_t unprintable[] = {0x110000, 0};
  EXPECT_EQ(mapping.GenerateSql("WHERE owner=%ls", unprintable), "");
}

TEST(Row2Object, StoresARowInAMessage) {
  Row2Object mapping;
  mapping.ColumnDefine("c_name", "body.alloc_demo_request.name");
  mapping.ColumnDefine("a_time", "body.alloc_demo_request.create_time");
  mapping.ColumnDefine("b_id", "body.alloc_demo_request.id");
  zodori::ZodoriMessage envelope;
  ASSERT_EQ(mapping.Convert(Row({"12abc", "7", std::string("a\0b", 3)}), &envelope), 0);
  const auto& stored = envelope.body().GetExtension(zodori::vostrelo::alloc_demo_request);
  EXPECT_EQ(stored.create_time(), 12);
  EXPECT_EQ(stored.id(), "7");
  EXPECT_EQ(stored.name(), std::string("a\0b", 3));
}

TEST(Row2Object, ReportsARowThatDoesNotFit) {
  Row2Object mapping;
  mapping.ColumnDefine("a", "id");
  mapping.ColumnDefine("b", "no_such_field");
  AllocateDmeoRequest message;
  EXPECT_EQ(mapping.Convert(Row({"1"}), &message), -1);
  EXPECT_EQ(mapping.Convert(Row({"1", "2", "3"}), &message), -1);
  EXPECT_FALSE(message.has_id());

  EXPECT_EQ(mapping.Convert(Row({"1", "2"}), &message), -1);
  EXPECT_EQ(message.id(), "1");  // stored before the bad column
}

}  // namespace
