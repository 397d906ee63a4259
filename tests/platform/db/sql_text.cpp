/*
 * Feeds short SQL texts to functions that find keywords, columns, names, tables and procedure
 * calls, and compares the results with values written beside each text. These functions get the
 * text alone, so their answers depend on reading quotes, comments and parentheses correctly. The
 * tests of SelectNotation differ: the conversion to SQL also takes a database, so their fixture
 * opens one. Texts pass through toUtf8 to make the message of a failed check readable.
 */
#include "platform/db/sql_text.h"

#include "platform/db/db.h"
#include "platform/db/select_notation.h"
#include "platform/text/unicode.h"

#include "tests/platform/db/sql_cases.h"

#include <gtest/gtest.h>

// In each text, "^" marks the position of the keyword that must be found. The "^" itself is not part of the text.
TEST(SqlText, findsKeywordsAtTheTopLevel) {
    const struct {
        const char16_t* keyword;
        const char16_t* sql;
    } cases[] = {
        {u"where", u"select a from t ^where b = 1"},
        {u"WHERE", uR"(select 'where', "where", [where], `where` from t /* where */ ^Where b)"},
        {u"where", u"select (select 1 where 2) from t -- where\n ^where b"},
        {u"where", u"select t.where, nowhere, 'it''s where' from t"},
        {u"from", u"select extract(year from d), a is distinct from b ^from t"},
        {u"group by", u"select a from t where b = 'group by' ^group /* by */\n by a"},
        {u"order by", u"select row_number() over (order by a) from t order, t2 ^order by 1"},
        {u"union", u"select E'\\' union' from t"},
        {u"where", u"select a[1], array['where'] from t ^where b"},
        {u"where", u"select 'never closed where"},
    };
    // A text without a mark leaves `expected` at noPlace, and findKeyword must return the same.
    // That is so for `E'\' union'`, where the backslash keeps the quoted text open, and for a
    // quote that is never closed, which reaches to the end.
    for (const auto& [keyword, marked] : cases) {
        std::u16string sql(marked);
        const std::size_t expected = sql.find(u'^');
        if (expected != noPlace) sql.erase(expected, 1);
        EXPECT_EQ(findKeyword(sql, keyword), expected) << toUtf8(sql);
    }
    EXPECT_EQ(findKeyword(u"select a from (select b from u)", u"select", 1, Nesting::anyLevel), 15u);
}

TEST(SqlText, findsThePositionForACondition) {
    for (const char16_t* marked : placesForWhere) {
        std::u16string sql(marked);
        const std::size_t expected = sql.find(u'^');
        // Each text needs a mark here: without one, `expected` would be npos and erase would throw
        // std::out_of_range.
        sql.erase(expected, 1);
        EXPECT_EQ(placeForWhere(sql), expected) << toUtf8(sql);
    }
}

TEST(SqlText, separatesColumnsAndAliases) {
    const char16_t* const sql =
        uR"(select distinct t.id, name as who, price * 2 total, count(*), sum(a) over (order by b) "all, of it", )"
        u"case when a then b end, a is null, 'x, y' label, coalesce(a, b) AS [c d], a || ' from ' || b from t";
    const char16_t* const expressions[] = {u"t.id",
                                           u"name",
                                           u"price * 2",
                                           u"count(*)",
                                           u"sum(a) over (order by b)",
                                           u"case when a then b end",
                                           u"a is null",
                                           u"'x, y'",
                                           u"coalesce(a, b)",
                                           u"a || ' from ' || b",
                                           u""};
    // Columns count from 1. The text has ten, so the empty expression at the end belongs to column
    // 11 and checks a number past the last column. Commas within quotes or parentheses separate
    // nothing, and `end` and `null` are not aliases.
    int column = 0;
    for (const char16_t* expression : expressions)
        EXPECT_EQ(toUtf8(selectListExpression(sql, ++column)), toUtf8(expression));
    EXPECT_EQ(selectListExpression(u"select top 5 a, t.*, b from t", 1), u"a");
    // `t.*` can stand for any number of columns, so column 3 is unknown and the result is empty,
    // although `b` is the third item in the text.
    EXPECT_EQ(selectListExpression(u"select top 5 a, t.*, b from t", 3), u"");
    EXPECT_EQ(selectListExpression(u"delete from t", 1), u"");
}

TEST(SqlText, findsNamesAndTables) {
    using Parts = std::vector<std::u16string>;
    EXPECT_EQ(nameParts(u"orders"), Parts{u"orders"});
    // Quotes and brackets are removed, a doubled quote becomes one, and the dot in `[a.b]`
    // separates nothing. The parentheses around Parts keep the macro from splitting at the commas
    // in the braces.
    EXPECT_EQ(nameParts(uR"(sales . "Odd ""order""".[a.b])"), (Parts{u"sales", u"Odd \"order\"", u"a.b"}));
    for (const char16_t* noName : {u"", u"a b", u"count(*)", u"1", u"a.", u".a", u"a.1", u"'a'", u"a+b", u"\""})
        EXPECT_EQ(nameParts(noName), std::nullopt) << toUtf8(noName);

    const auto tablesOf = [](std::u16string_view select) {
        std::string tables;
        for (const auto& [name, alias] : selectedTables(select)) tables += toUtf8(name) + ":" + toUtf8(alias) + ";";
        return tables;
    };
    // Quotes stay part of names and aliases here, unlike in nameParts. The table `e` is not
    // listed, because its select is in the condition and not in the from clause.
    EXPECT_EQ(
        tablesOf(uR"(select a from sales."order" o, b left join c as "C c" on b.x = c.x where d in (select e from f))"),
        R"(sales."order":o;b:;c:"C c";)");
    EXPECT_EQ(tablesOf(u"select a from (select b from c) d order by a, b"), "(select b from c):d;");
    EXPECT_EQ(tablesOf(u"select * from a order by b"), "a:;");

    EXPECT_EQ(onlyTable(uR"(select a from sales."order" o where b in (select c from d))"), u"sales.\"order\"");
    // Combined selects still count as one table if their columns agree by position. A constant or
    // an expression such as abs(a) in place of a column does no harm, and after `except` the
    // columns may differ, because the rows come from the first select.
    for (const char16_t* same :
         {u"select a from t where a < 5 union select a from t where a > 9",
          u"select id, \"a\" from t union all select T.ID, a from T",
          u"select id, 'old' as age from t where a < 5 union all select id, null from t where a > 9",
          u"select id, a from t where a > 0 union all select id, abs(a) from t where a < 0",
          u"select id, a from t except select b, c from t", u"select a from t order by a fetch first 2 rows with ties",
          u"select a from t with (x)"})
        EXPECT_EQ(onlyTable(same), u"t") << toUtf8(same);
    for (const char16_t* several :
         {u"select a from t, u", u"select a from t union select a from u", u"select a from (select a from t)",
          u"with q as (select 1 a) select a from q", u"select a from t join u on t.a = u.a", u"select 1",
          u"select id, a from t union all select id, b from t"})  // a change of `b` would be saved in `a`
        EXPECT_EQ(onlyTable(several), u"") << toUtf8(several);
}

TEST(SqlText, recognizesChangesAndProcedureCalls) {
    for (const char16_t* reading : {u"select a from t", u" (select 1) ", u"with x as (select 1) select * from x",
                                    u"values (1)", u"select 'update' from t;", u"select t.update from t"})
        EXPECT_FALSE(mayChangeData(reading)) << toUtf8(reading);
    // A text that starts as a select can still count as a change: through `into`, `for update` or
    // a second statement after the semicolon.
    for (const char16_t* changing : {u"update t set a = 1", u"/* select */ delete from t", u"select a into b from t",
                                     u"with x as (delete from t returning a) select * from x", u"{call p}",
                                     u"select a from t for update", u"select 1; drop table t"})
        EXPECT_TRUE(mayChangeData(changing)) << toUtf8(changing);

    const struct {
        const char16_t* text;
        int resultSet;
        const char16_t* call;
    } calls[] = {{u"execute sales 2023, 'x'", 1, u"sales 2023, 'x'"},
                 {u" Exec a.b", 1, u"a.b"},
                 {u"12 sales(1)", 12, u"sales(1)"},
                 {u"2 execute sales", 2, u"sales"},
                 {u"use proc sales", 1, u"sales"}};
    // Without a leading number the result set is 1. In `12 sales(1)` the number is enough, and
    // `execute` can be left out.
    for (const auto& [text, resultSet, call] : calls) {
        const std::optional<ProcedureCall> read = procedureCall(text);
        ASSERT_TRUE(read) << toUtf8(text);
        EXPECT_EQ(read->resultSet, resultSet) << toUtf8(text);
        EXPECT_EQ(read->call, call) << toUtf8(text);
    }
    // `execsp` is a single word, `use` needs `proc` after it, and a number of six digits is not
    // accepted as a result set.
    for (const char16_t* noCall : {u"execsp", u"select 1", u"use sales", u"", u"123456 sales"})
        EXPECT_FALSE(procedureCall(noCall)) << toUtf8(noCall);
}

// Definitions can contain selects in a notation of their own instead of SQL. The following tests convert such selects
// to SQL.

class SelectNotation : public testing::Test {
protected:
    // GoogleTest builds a new fixture for each test, so each starts with its own empty database in
    // memory.
    std::shared_ptr<Database> database = Database::connect({.vendor = u"SQLite", .database = u":memory:"});
};

TEST_F(SelectNotation, becomesSql) {
    for (const auto& [notation, sql] : notationCases) {
        EXPECT_TRUE(isSelectNotation(notation));
        EXPECT_EQ(toUtf8(selectNotationToSql(notation, *database)), sql);
    }
}

TEST_F(SelectNotation, isRefusedIfItIsInvalid) {
    for (const char16_t* unreadable : unreadableNotations)
        EXPECT_THROW(selectNotationToSql(unreadable, *database), DatabaseError) << toUtf8(unreadable);
}
