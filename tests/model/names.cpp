#include "engine/model/names.h"

#include "platform/text/unicode.h"

#include <gtest/gtest.h>

namespace {

TEST(Names, areGeneratedForColumns) {
    const std::pair<GeneratedName, const char*> cases[] = {
        {{.source = u"emp.1st name"}, "cst_name"},
        {{.source = u"owner.emp.Salary", .tables = 2}, "emp_salary"},
        {{.source = u"salary", .isTitle = true}, "salary_t"},
        {{.source = u"salary", .occurrence = 1, .rowsAcross = 3}, "salary_2"},
        {{.source = u"column"}, "column_c"},
        {{.number = 12}, "column_0012"},
        {{.source = u"emp.Tel.", .number = 3}, "column_0003"},
        {{.source = u"a + b", .number = 3, .isComputed = true}, "compute_0003"},
    };
    for (const auto& [name, expected] : cases) EXPECT_EQ(toUtf8(vxGenTableName(name)), expected);
}

TEST(Names, becomeUnique) {
    UniqueNames names;
    names.add(u"total_2");
    EXPECT_EQ(toUtf8(names.vxMakeUniqueName(u"Total")), "total_1");
    EXPECT_EQ(toUtf8(names.vxMakeUniqueName(u"total")), "total_3");
    const std::u16string longest(300, u'a');
    EXPECT_EQ(names.vxMakeUniqueName(longest).size(), 261u);
    EXPECT_NE(names.vxMakeUniqueName(longest), names.vxMakeUniqueName(longest));

    VX_INSTANCE instance;
    instance.table = std::make_unique<VX_TABLE>();
    instance.table->columns.push_back({.name = u"obj_1"});
    EXPECT_EQ(toUtf8(vxMakeUniqueObjectName(instance)), "obj_2");
}

TEST(Names, ofCrosstabSourcesAreSeparatedByCommas) {
    const std::pair<const char16_t*, std::size_t> cases[] = {
        {u"a, b, ", 2}, {u"a,b", 2}, {u"a,,b", 0}, {u"a, Data", 0}, {u"a, A", 0}, {u"1st, b", 0}, {u"", 0}};
    for (const auto& [text, count] : cases) {
        const auto names = vxGetCrosstabSourceList(text);
        EXPECT_EQ(names ? names->size() : 0, count) << toUtf8(text);
    }
}

}  // namespace
