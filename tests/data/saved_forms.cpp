// Values that other programs have stored, in many types of each database. The column of the report can have another
// type than the column of the database. If the report accepts the value, the row can be saved several times.
#include "tests/data/stored_report.h"

#include <gmock/gmock.h>

#include <array>

namespace {

struct Stored {
    const char16_t* type;  // type of the column in the database
    std::vector<const char16_t*> values;
};

const std::vector<Stored> forms[] = {
    // SQLite, which stores values as they are written
    {{u"datetime",
      {u"'2007-01-31 10:20:30'", u"'2007-01-31T10:20:30'", u"'2007-01-31 10:20:30.120000'", u"'2007-01-31 10:20'",
       u"'2007-01-31T10:20:30Z'", u"'2007-01-31'", u"'2024-01-31T10:20:30+00:00'", u"'2024-01-31 10:20:30.000 +00:00'",
       u"''"}},
     {u"date", {u"'2007-01-31'", u"'2007-01-31 00:00:00'", u"'2007-01-31T10:20:30'"}},
     {u"time", {u"'10:20:30'", u"'10:20'", u"'10:20:30.500000'"}},
     {u"varchar(40)", {u"'Ann'", u"''", u"'Ann  '", u"12", u"'2007-01-31T10:20'"}},
     {u"", {u"'Ann'", u"12", u"1.5", u"1 / 3000.0", u"'1.50'", u"'0012'", u"'2007-01-31T10:20'"}},
     {u"integer", {u"5", u"'5'", u"5.0", u"''"}},
     {u"bigint", {u"9007199254740993", u"-12"}},
     {u"real", {u"0.1", u"5", u"123456789.123"}},
     {u"decimal(10, 2)", {u"17.991", u"5", u"'5.00'", u"0.1"}},
     {u"boolean", {u"1", u"true"}}},
    // PostgreSQL
    {{u"timestamp",
      {u"'2007-01-31 10:20:30.123456'", u"'2007-01-31'", u"'infinity'", u"'0044-03-15 10:20:30 BC'",
       u"'12007-01-31 10:20'", u"'9999-12-31 23:59:59'"}},
     {u"timestamp(0)", {u"'2007-01-31 10:20:30.9'"}},
     {u"timestamptz", {u"'2007-01-31 10:20:30.123456'", u"'-infinity'"}},
     {u"date", {u"'2007-01-31'", u"'infinity'", u"'0044-03-15 BC'", u"'12007-01-31'"}},
     {u"time", {u"'10:20:30.5'", u"'24:00:00'"}},
     {u"char(10)", {u"'Ann'", u"''"}},
     {u"varchar(40)", {u"'Ann'", u"'Ann  '", u"''"}},
     {u"text", {u"'Ann'"}},
     {u"uuid", {u"'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'"}},
     {u"boolean", {u"true"}},
     {u"smallint", {u"5"}},
     {u"integer", {u"5"}},
     {u"bigint", {u"9007199254740993", u"-12"}},
     {u"real", {u"0.1"}},
     {u"double precision", {u"0.1", u"123456789.123", u"1 / 3000.0"}},
     {u"numeric(10, 2)", {u"17.99", u"5"}},
     {u"numeric", {u"0.30000000000000004", u"5", u"1 / 3.0", u"1 / 300.0"}},
     {u"money", {u"5.25"}}},
    // MariaDB
    {{u"datetime", {u"'2007-01-31 10:20:30.9'", u"'2007-01-31'", u"'0000-00-00'"}},
     {u"datetime(6)", {u"'2007-01-31 10:20:30.123456'", u"'2007-01-31T10:20'"}},
     {u"timestamp null", {u"'2007-01-31 10:20:30'"}},
     {u"timestamp(3) null", {u"'2007-01-31 10:20:30.123'"}},
     {u"date", {u"'2007-01-31'", u"'0000-00-00'"}},
     {u"time", {u"'10:20:30'", u"'10:20'", u"'30:00:00'"}},
     {u"time(3)", {u"'10:20:30.5'"}},
     {u"time(6)", {u"'10:20:30.123456'"}},
     {u"year", {u"2007"}},
     {u"char(10)", {u"'Ann'", u"''"}},
     {u"varchar(40)",
      {u"'Ann'", u"'Ann  '", u"''", u"'a\\\\b''c'", u"'\u00D8rsted'", u"'\u00DAbeda'", u"'\u05D9\u05D9'",
       u"'\u56DB\u5DDD\u7701'"}},
     {u"text", {u"'Ann'"}},
     {u"longtext", {u"'Ann'"}},
     {u"enum('Ann', 'Bob')", {u"'Bob'"}},
     {u"set('Ann', 'Bob')", {u"'Ann,Bob'"}},
     {u"json", {uR"('{"a": 1}')"}},
     {u"uuid", {u"'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'"}},
     {u"inet6", {u"'2001:db8::1'"}},
     {u"boolean", {u"true"}},
     {u"bit(1)", {u"1"}},
     {u"bit(10)", {u"777"}},
     {u"tinyint unsigned", {u"200"}},
     {u"smallint", {u"5"}},
     {u"mediumint", {u"-5"}},
     {u"integer", {u"5"}},
     {u"integer unsigned", {u"4294967295"}},
     {u"integer(5) zerofill", {u"42"}},
     {u"bigint", {u"9007199254740993", u"-12"}},
     {u"bigint unsigned", {u"18446744073709551615"}},
     {u"float", {u"0.1", u"5", u"16777216", u"123456.789"}},
     {u"double", {u"0.1", u"123456789.123", u"5e-19"}},
     {u"decimal(10, 2)", {u"17.99", u"5"}},
     {u"decimal(38, 17)", {u"0.30000000000000004", u"5"}},
     {u"decimal(30, 20)", {u"0.33333333333333333333", u"0.00333333333333333333", u"5"}}},
};

// These types cannot be compared with "=", so definitions exclude their columns from conditions.
const Stored incomparable[] = {{u"json", {uR"('{"a": 1}')"}}, {u"xml", {u"'<a/>'"}}, {u"point", {u"'(1,2)'"}}};

// Whether a column of this type cannot hold the value completely, such as a date and time in a column for times. The
// tests then only change other columns of the row.
bool isLess(const std::string& what, ColumnType type) {
    return (type == ColumnType::time && what.find_first_of(":") > what.find("-")) ||
           (type == ColumnType::real && what.find("bigint 9") != what.npos) ||
           (type == ColumnType::real && what.find("unsigned 4294967295") != what.npos) ||
           (type == ColumnType::number && what.find("unsigned 18446744073709551615") != what.npos);
}

class SavedForms : public StoredRows {
protected:
    using enum ColumnType;
    static constexpr std::array types = {text,    number, datetime,    date,          time,
                                         decimal, real,   wholeNumber, unsignedNumber};

    static void prepare(StoredReport& report, ColumnType type) {
        report.select({u"select id, v, note from forms order by id"});
        report.table().updateTable = u"forms";
        report.table().columns.resize(1);
        VX_COLUMN_DESC& column = report.addColumn(u"v", type);
        if (type == ColumnType::decimal) column.decimalPlaces = 2;
        report.addColumn(u"note", ColumnType::text);
        startRows(report.instance());
    }
    void createForms(const Stored& form) {
        create(u"forms", u"id integer primary key, v " + std::u16string(form.type) + u", note varchar(20)");
    }

    // Retrieves the row into a report whose column `v` has this type. Then changes the row and saves it, several times.
    void saveAgain(const std::string& what, ColumnType type) {
        StoredReport report(database);
        prepare(report, type);
        using enum VX_TABLE::WhereClause;
        for (const auto where : {keys, keysAndUpdatable, keysAndModified}) {
            report.table().updateWhere = where;
            if (vxRetrieveRows(report.instance()).status() != Status::ok) {
                EXPECT_THAT(report.events.at(report.events.size() - 2),
                            testing::AnyOf(testing::HasSubstr("do not match"), testing::HasSubstr("which is not")))
                    << what;
                return;
            }
            ++pairs;
            const Value value = report.rows().value(report.row(1), 2);
            const struct {
                int column;
                Value value;
            } steps[] = {{3, Text(u"one")}, {3, Text(u"two")},  {2, Value()},      {3, Text(u"three")},
                         {2, value},        {3, Text(u"four")}, {3, Text(u"four")}};  // the last one changes nothing
            // An update that is rolled back must not affect the next ones.
            if (!isLess(what, type)) report.set(1, 2, Value());
            report.set(1, 3, Text(u"none"));
            EXPECT_EQ(vxUpdateData(report.instance(), {.keepsMarks = true}), Status::ok) << what;
            database->rollBack();
            for (const auto& step : steps) {
                if (isLess(what, type) && step.column == 2) continue;
                report.set(1, step.column, step.value);
                EXPECT_EQ(vxUpdateData(report.instance()), Status::ok)
                    << what << ", column type " << static_cast<int>(type) << ", where " << static_cast<int>(where)
                    << ", step " << &step - steps << "\n"
                    << report.events.at(report.events.size() - 2);
            }
            // A value that another user has written must not be overwritten, whatever type it has.
            if (where == keysAndUpdatable && ask(u"select count(v) from forms") == "1") {
                run(u"update forms set v = null");
                report.set(1, 3, Text(u"five"));
                EXPECT_EQ(vxUpdateData(report.instance()), Status::failed) << what;
            }
            database->rollBack();
        }
    }

    // Two rows exchange their keys. If another user has changed a value of these rows meanwhile, saving must fail,
    // although the column of this value is not in the conditions.
    void passKeysRound(const std::string& what, ColumnType type) {
        for (const bool isWrittenMeanwhile : {false, true}) {
            StoredReport report(database);
            prepare(report, type);
            report.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
            report.table().column(2).isInWhereClause = false;
            if (vxRetrieveRows(report.instance()).status() != Status::ok) return;
            if (report.rows().unrounded(report.row(1), 2) || isLess(what, type)) return;
            ++pairs;
            report.set(1, 1, 2.0);
            report.set(2, 1, 1.0);
            if (isWrittenMeanwhile) run(u"update forms set v = null where id = 2");
            EXPECT_EQ(vxUpdateData(report.instance()), isWrittenMeanwhile ? Status::failed : Status::ok)
                << what << ", column type " << static_cast<int>(type) << "\n"
                << report.events.at(report.events.size() - 2);
            database->rollBack();
        }
    }

    int pairs = 0;
};

}  // namespace

ON_ALL_DATABASES(SavedForms);

TEST_P(SavedForms, rowsWithValuesOfOtherProgramsCanBeSavedAgain) {
    for (const Stored& form : forms[static_cast<int>(GetParam())]) {
        const auto& [type, values] = form;
        createForms(form);
        // At first, values are sent as parameters. The second time, they are a part of the SQL, and the database
        // changes the note of each row that is saved.
        for (const bool binds : {true, false}) {
            if (!binds) shout(u"forms", u"note");
            parameters.driverParameters = binds ? u"" : u"Literals=yes";
            for (const char16_t* value : values) {
                run(u"delete from forms");
                run(u"insert into forms values (1, " + std::u16string(value) + u", 'x')");
                database->commit();
                database = Database::connect(parameters);
                for (const ColumnType column : types)
                    saveAgain(toUtf8(type) + " " + toUtf8(value) + (binds ? "" : ", literals"), column);
            }
        }
    }
    EXPECT_GT(pairs, 100);
}

// Two rows exchange their keys. This must work whatever form another program has used for the other values of these
// rows, such as '2007-01-31 10:20' or '2007-01-31T10:20:30Z'.
TEST_P(SavedForms, rowsCanExchangeTheirKeys) {
    std::vector<Stored> all = forms[static_cast<int>(GetParam())];
    if (isPostgres()) all.insert(all.end(), std::begin(incomparable), std::end(incomparable));
    for (const Stored& form : all) {
        createForms(form);
        for (const char16_t* value : form.values) {
            run(u"delete from forms");
            for (const std::u16string id : {u"1", u"2"})
                run(u"insert into forms values (" + id + u", " + value + u", 'x')");
            database->commit();
            for (const ColumnType column : {text, number, datetime})
                passKeysRound(toUtf8(form.type) + " " + toUtf8(value), column);
        }
    }
    EXPECT_GT(pairs, 50);
}

// Some web programs store texts that contain a null character.
TEST_P(SavedForms, rowsWithNullCharactersCanBeSaved) {
    if (isPostgres()) return;  // PostgreSQL has no such texts
    createForms({u"text", {}});
    run(isMariadb() ? u"insert into forms values (1, concat('a', char(0), 'b'), 'x')"
                    : u"insert into forms values (1, 'a' || char(0) || 'b', 'x')");
    database->commit();
    StoredReport report(database);
    prepare(report, text);
    report.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    ASSERT_EQ(vxRetrieveRows(report.instance()), 1);
    report.set(1, 3, Text(u"one"));
    EXPECT_EQ(vxUpdateData(report.instance()), Status::ok) << report.events.at(report.events.size() - 2);
    report.set(1, 1, 2.0);
    EXPECT_EQ(vxUpdateData(report.instance()), Status::ok) << report.events.at(report.events.size() - 2);
    EXPECT_EQ(ask(u"select length(v) from forms where id = 2"), isMariadb() ? "3" : "1");
}
