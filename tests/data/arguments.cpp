// Retrieval arguments in a select. They are recognised even directly after an operator or a word, and the select must
// return the same rows on every database.
#include "engine/compiler/host_variables.h"
#include "engine/data/database/select.h"
#include "tests/data/stored_report.h"

TEST(References, toArgumentsAreNotFoundInQuotesCastsOrComments) {
    for (const char16_t* before : {u"select \"a:b\"", u"select `a:b`", u"select 'a:b', 'it''s :b'", u"select id::text",
                                   u"select id /* :b */", u"select id -- it's :b\n"}) {
        const SqlText sql = vxSqlExtractHostVars(std::u16string(before) + u" from t where id = :x");
        ASSERT_EQ(sql.pieces.size(), 2u) << toUtf8(before);
        EXPECT_EQ(sql.pieces.back().text, u":x");
    }
}

class Arguments : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (!database) return;
        if (isMariadb()) run(u"set sql_mode = concat(@@sql_mode, ',PIPES_AS_CONCAT')");
        create(u"things",
               u"id integer primary key, n integer, price numeric(10, 2), code varchar(40), chosen boolean, due date");
        run(u"insert into things values (1, 1, 1.50, '4711', true, '2026-05-01'), (2, 5, -2, 'O''Brien', false, null), "
            u"(3, -2, 5, ?, null, '2026-05-03')",
            {{DatabaseType::text, Text(u"a\\b'")}});
        database->commit();
    }

    // Returns the ids of the rows that meet the condition, or the error message of the database.
    std::string rowsWhere(StoredReport& report, const std::u16string& columns, const char* condition, ColumnType type,
                          const Value& given) {
        VX_TABLE& table = report.table();
        table.arguments = {{u"a", type}};
        const std::u16string select = u"select " + columns + u" from things where " +
                                      std::u16string(fromUtf8(condition)) + u" order by id" + comment;
        table.sql = vxSqlExtractHostVars(select);
        EXPECT_TRUE(vxResolveHostVarArgs(table.sql, table.arguments));
        DatabaseRequest columnsOnly(*database);  // The columns are determined before there are any arguments.
        columnsOnly.prepare(vxDefaultArgs(select, table.arguments, database.get()).value_or(u""));
        EXPECT_EQ(columnsOnly.describe().size(), 4u) << condition;
        const GivenArguments arguments = {{type, {given}, false}};
        if (!vxRetrieveRows(report.instance(), {.arguments = &arguments, .isWatched = false}))
            return toUtf8(database->lastFailure()->text());
        std::string ids;
        for (const RowId row : report.rows().rows()) ids += numberText(report.rows().number(row, 1));
        return ids;
    }

    std::u16string comment;  // added to the end of each select
};
ON_ALL_DATABASES(Arguments);

TEST_P(Arguments, canFollowAnOperatorOrAWordDirectly) {
    constexpr ColumnType number = ColumnType::number, text = ColumnType::text, date = ColumnType::date;
    const Value none, slashed = Text(u"a\\b'"), may1 = *makeDate(2026, 5, 1);
    const struct {
        const char* condition;
        ColumnType type;
        Value given;
        const char* rows;
    } cases[] = {
        {"n = 3 -:a and id > 1", number, -2.0, "2"},  // must not become a comment, "3 --2"
        {"n = -:a", number, 2.0, "3"},
        {"n = -:a or id = 1", number, none, "1"},
        {"n = -(:a) or n > :a*:a or id = 1", number, none, "1"},
        {"n = :a + 1 or id = 1", number, none, "1"},
        {"n *:a = -10", number, -2.0, "2"},
        {"price =:a", number, 1.5, "1"},
        {"(:a + n) = 0", number, -5.0, "2"},
        {"n between:a and 1", number, -2.0, "13"},
        {"id||:a = '1-2'", number, -2.0, "1"},
        {"n = :a", number, 3e9, ""},
        // Numbers that are compared with texts and with booleans
        {"code =:a", number, 4711.0, "1"},
        {"code like :a or code <> :a", number, 4711.0, "123"},
        {"chosen = :a", number, 1.0, "1"},
        {"chosen <> :a /* the others */", number, 1.0, "2"},
        {"n = :a + 4 and n <= :a + 4", number, 1.0, "2"},

        {"code =:a", text, slashed, "3"},
        {"''||:a = code", text, Text(u"O'Brien"), "2"},
        {"code in (:a) or (:a = '--')", text, Text(u"--"), "123"},
        {"code ||:a = code or id = 2", text, none, "2"},
        {"due =:a", date, may1, "1"},
        {"due >:a", date, may1, "3"},
        {"(:a = due) or id = 2", date, none, "2"},
    };
    StoredReport report(database);
    // Selects that return dates are sent to PostgreSQL in another way than those without dates.
    for (const bool withDates : {true, false}) {
        if (!withDates) report.table().column(3).type = text;
        startRows(report.instance());
        const std::u16string columns = withDates ? u"id, code, due, price" : u"id, code, code, price";
        // Drivers add text to the end of a select, and some misread characters such as Ø.
        for (const std::u16string& end : {std::u16string(), u" -- " + std::u16string(60, u'\u00D8')}) {
            comment = end;
            for (const auto& [condition, type, given, rows] : cases) {
                EXPECT_EQ(rowsWhere(report, columns, condition, type, given), rows) << condition;
                database->rollBack();
            }
        }
    }
}

TEST_P(Arguments, canBeAPartOfAColumnName) {
    run(u"alter table things add column n0 integer default 7");
    database->commit();
    StoredReport report(database);
    EXPECT_EQ(rowsWhere(report, u"id, code, due, n:a", "id = 1", ColumnType::number, 0.0), "1");
    EXPECT_EQ(report.rows().number(report.row(1), 4), 7);
    if (!isPostgres()) return;
    // After a word of SQL, such as SYMMETRIC, the argument is a value and not a part of a name.
    EXPECT_EQ(rowsWhere(report, u"id, code, due, price", "id between symmetric:a and 1", ColumnType::number, 2.0),
              "12");
}
