// Texts, numbers, dates and times are written into the databases, and must be the same when they are read.
#include "tests/platform/db/databases.h"
#include "tests/spoken_language.h"

class Values : public DatabaseTest {
protected:
    // Writes the values of each case, reads them back in order, and then looks each one up by its
    // value. It creates `kept` again for each case, and the German test runs it twice, so create()
    // has to cope with a table from an earlier round.
    void expectToComeBackTheSame();
};

namespace {

VX_DATETIME moment(const char* text) {
    VX_DATETIME value;
    EXPECT_TRUE(readDateTime(text, DatabaseType::datetime, value)) << text;
    return value;
}
VX_DECIMAL decimal(const char* text) {
    VX_DECIMAL value;
    EXPECT_TRUE(readDecimal(text, 0, value)) << text;
    return value;
}

// This has 300007 code units, because the emoji takes two, and fits into varchar(400000). It must
// stand before `cases`, which copies it while the globals are initialized in the order of their
// definition.
const std::u16string longText = std::u16string(300000, u'x') + u"\u00e9\U0001F600 end";

// Without a fourth entry, inMariadb takes the text of `column`, which must therefore be declared
// before it. The values have to fit their column: -1e290 has 291 digits, and numeric(400, 100)
// leaves room for 300 before the point.
const struct {
    DatabaseType type;
    const char16_t* column;  // the declaration of the column
    std::vector<DatabaseValue> values;
    // The declaration in MariaDB. Empty if MariaDB has no type that returns exactly the stored values.
    const char16_t* inMariadb = column;
} cases[] = {
    {DatabaseType::text,
     u"varchar(400000)",
     {Text(u""), Text(u"Plum"), Text(u"O'Brien; drop table x --"), Text(u"a\\b\\'c\"?{fn x}"),
      Text(u"Gr\u00fc\u00dfe \u4e2d\u6587 \U0001F600"), Text(u"two\r\nlines\ttab"), Text(u" 12.50 "), Text(longText)},
     u"longtext"},
    {DatabaseType::number,
     u"double precision",
     {0.0, 1.0, -2147483648.0, 3e9, 0.1, 1.0 / 3, 1e300, -5e-324, 9007199254740992.0, 123456789.123456789}},
    {DatabaseType::number, u"numeric(400, 100)", {1.0, -1e290, 2.5e-90}, u""},  // numbers with hundreds of zeros
    {DatabaseType::real, u"real", {0.0, double{0.1f}, double{1.5e30f}, double{-3.4028235e38f}}, u""},
    {DatabaseType::wholeNumber, u"integer", {0.0, -2147483648.0, 2147483647.0}},
    {DatabaseType::unsignedNumber, u"bigint", {0.0, 4294967295.0}},
    {DatabaseType::decimal,
     u"decimal(38, 18)",
     {decimal("0"), decimal("12.5"), decimal("-0.000001"), decimal("123456789012345678"),
      decimal("1234567890123456.78"), decimal("0.123456789012345678")}},
    {DatabaseType::date,
     u"date",
     {moment("2003-01-31"), moment("0001-01-01"), moment("9999-12-31"), moment("2024-02-29")}},
    {DatabaseType::time, u"time", {moment("00:00:00"), moment("23:59:59.999999"), moment("10:20:30.5")}, u"time(6)"},
    {DatabaseType::datetime,
     u"timestamp",
     {moment("2003-01-31 10:20:30"), moment("1999-12-31 23:59:59.000001"), moment("2003-01-31 00:00:00")},
     u"datetime(6)"},
};

}  // namespace

void Values::expectToComeBackTheSame() {
    for (const auto& [type, declared, values, inMariadb] : cases) {
        const std::u16string column = isMariadb() ? inMariadb : declared;
        if (column.empty()) continue;
        create(u"kept", u"place integer, value " + column);
        DatabaseRequest insert(*database);
        insert.prepare(u"insert into kept (place, value) values (?, ?)");
        double place = 0;
        for (const DatabaseValue& value : values)
            insert.execute(std::vector<DatabaseParameter>{{DatabaseType::wholeNumber, place++}, {type, value}});
        // One more row holds null. `place` now equals the number of values, so this row comes last
        // in the select below.
        insert.execute(std::vector<DatabaseParameter>{{DatabaseType::wholeNumber, place}, {type, {}}});

        DatabaseRequest select(*database);
        select.prepare(u"select value from kept order by place");
        select.bindResults({{type}});
        select.execute();
        std::vector<std::string> expected, found;
        for (const DatabaseValue& value : values) expected.push_back(shown(value));
        expected.push_back("null");
        RowBlock rows;
        // A fetch can deliver several rows at once, so the inner loop goes through the whole
        // block.
        while (select.fetch(rows))
            for (int row = 0; row < rows.rowCount(); ++row) found.push_back(shown(rows.value(0, row)));
        EXPECT_EQ(found, expected) << toUtf8(column);

        // Each row must be found by its value, both as a parameter and as a literal in the statement.
        place = 0;
        // The null row is left out, because `value = null` is never true in SQL. A value may occur
        // only once in its case, or the search could return the place of its twin.
        for (const DatabaseValue& value : values) {
            const DatabaseParameter wanted{type, value};
            DatabaseRequest find(*database);
            find.prepare(u"select place from kept where value = ?");
            find.execute({&wanted, 1});
            EXPECT_EQ(find.fetch(rows) ? shown(rows.value(0, 0)) : "no row", numberText(place)) << shown(value);
            EXPECT_EQ(ask(u"select place from kept where value = " + database->literalForColumn(wanted)),
                      numberText(place))
                << shown(value);
            ++place;
        }
    }
}
TEST_P(Values, areReadFromTheDatabaseAsTheyWereWritten) { expectToComeBackTheSame(); }

// Some drivers write numbers in the language of the program, such as 18,75.
TEST_P(Values, areReadFromTheDatabaseAsTheyWereWrittenIfTheProgramSpeaksGerman) {
    const SpeaksGerman german;
    // This run uses the connection that was opened before the language changed. The second run
    // below uses a new one.
    expectToComeBackTheSame();
    database = Database::connect(parameters);  // this connection is opened after the language was set
    expectToComeBackTheSame();

    DatabaseRequest request(*database);
    request.prepare(u"select cast(18.75 as decimal(6, 2))");
    // The result is bound as text, so the number is turned into characters before the test sees
    // it, and a decimal comma would show up here.
    request.bindResults({{DatabaseType::text}});
    request.execute();
    RowBlock rows;
    ASSERT_TRUE(request.fetch(rows));
    EXPECT_EQ(shown(rows.value(0, 0)), "18.75");
}
ON_ALL_DATABASES(Values);
