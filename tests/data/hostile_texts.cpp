// Texts that contain quotes, SQL or odd characters must never become a part of a statement. The database returns them
// unchanged, except for single surrogates.
#include "engine/data/query/query_mode.h"
#include "tests/data/stored_report.h"

namespace {

using HostileTexts = StoredRows;

// A single surrogate is not a character. Every database gets the replacement character instead.
std::u16string asStored(std::u16string text) {
    const std::string utf8 = toUtf8(text);
    return std::u16string(fromUtf8(utf8));
}

}  // namespace

ON_ALL_DATABASES(HostileTexts);

TEST_P(HostileTexts, stayTexts) {
    const std::u16string texts[] = {
        u"O'Brien",
        u"x'; drop table people; --",
        u"x\\'; drop table people; --",
        u"x\" or \"\"=\"",
        u"? :id $1 {d '2000-01-01'} %s",
        u"<b>&amp;</b>]]>",
        u"~t~\"~'",
        u"x\x01\x0B\x1F\x7F",
        u"x\nline\ttab\r\n",
        u"x\xFFFD\xFFFE",
        std::u16string(u"x\xD83D"),        // a first surrogate alone, which must not combine with the quote after it
        std::u16string(u"\xDE00x"),        // a second surrogate alone
        std::u16string(u"x\xD83D\xDE00"),  // a complete pair
        u" or true; drop table people; --",
    };
    std::vector<const char16_t*> ways = {u"", u"Literals=yes"};
    // Servers differ in whether a backslash is an ordinary character, and in what double quotes mean.
    if (isMariadb()) {
        ways.push_back(u"INITSTMT={set sql_mode = 'ANSI_QUOTES,NO_BACKSLASH_ESCAPES'}");
        ways.push_back(u"Literals=yes;INITSTMT={set sql_mode = 'ANSI_QUOTES,NO_BACKSLASH_ESCAPES'}");
    }
    if (isPostgres()) {
        ways.push_back(u"ConnSettings={set standard_conforming_strings = off}");
        ways.push_back(u"Literals=yes;ConnSettings={set standard_conforming_strings = off}");
    }
    for (const char16_t* way : ways) {
        parameters.driverParameters = way;
        database = Database::connect(parameters);
        const std::string backslashes = std::u16string_view(way).ends_with(u"off}") ? "off" : "on";
        if (isPostgres()) { EXPECT_EQ(ask(u"show standard_conforming_strings"), backslashes); }
        for (const std::u16string& text : texts) {
            const std::string what = toUtf8(text) + ", " + toUtf8(way);
            const Text expected(asStored(text));
            StoredReport report(database);
            report.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
            ASSERT_EQ(vxRetrieveRows(report.instance()), 3) << what;
            // Store the text in a new row with INSERT, and in an old row with UPDATE. Neither statement may run a part
            // of the text as SQL.
            report.insert({9.0, Text(text), Value(), Value()});
            report.set(1, 2, Text(text));
            ASSERT_EQ(vxUpdateData(report.instance()), Status::ok)
                << what << report.events.at(report.events.size() - 2);
            report.set(1, 4, 7.0);
            ASSERT_EQ(vxUpdateData(report.instance()), Status::ok)
                << what << report.events.at(report.events.size() - 2);

            report.table().arguments = {{u"a", ColumnType::text}, {u"b", ColumnType::text}};
            report.select({u"select id, name, born, weight from people where name = ", u":a", u" and name = ", u":b"});
            const GivenArguments both = {{ColumnType::text, {Text(text)}}, {ColumnType::text, {Text(text)}}};
            EXPECT_EQ(vxRetrieveRows(report.instance(), {.arguments = &both}), 2) << what;
            EXPECT_EQ(report.rows().text(report.row(1), 2), expected) << what;

            report.table().arguments.clear();
            report.select({u"select id, name, born, weight from people"});
            const Criteria criteria = emptyCriteria(report.instance());
            criteria->store(criteria->append(), 2, Text(text));
            queryState(report.instance()).added = criteria;
            const Expected<int> found = vxRetrieveRows(report.instance());
            EXPECT_TRUE(!found || *found == 2 || *found == 0 || *found == 4) << what << " found " << *found;
            queryState(report.instance()).added = nullptr;
            EXPECT_EQ(vxRetrieveRows(report.instance()), 4) << what;
            database->rollBack();
        }
    }
}
