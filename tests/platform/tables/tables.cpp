/*
 * Checks the files that createTable() makes, by their bytes or by their cells. written() fills one
 * sample table in the wanted format and returns the content of the file. Text and dBASE files are
 * compared directly, while worksheets are cut into records by recordsIn() and reduced to their
 * values by cellsIn(). For Excel 5 and 8, streamIn() first takes the worksheet out of the compound
 * file. The tests share one path and overwrite each other's file, so they must not run at the same
 * time in the same folder.
 */
#include "platform/tables/table_file.h"

#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <gmock/gmock.h>
#include <gsf/gsf.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>

namespace {

// Binary mode keeps every \r\n as it is in the file. A file that cannot be opened gives an empty
// string.
std::string contentOf(const std::string& path) {
    std::ifstream stream(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

const std::string path = testing::TempDir() + "fruit";

// Writes the same small table in any format, and returns the content of the file.
std::string written(TableFormat format, bool hasHeaders = true) {
    const auto file = createTable(format, {.path = path,
                                           .columns = {{u"name", DatabaseType::text, 12},
                                                       {u"price", DatabaseType::decimal, 0, 2},
                                                       {u"weight", DatabaseType::real},
                                                       {u"since", DatabaseType::date},
                                                       {u"last change", DatabaseType::datetime}},
                                           .rowCount = 3,
                                           .hasHeaders = hasHeaders,
                                           .name = u"fruit"});
    // The half second is given as 500000 microseconds and appears as ".5" in the expected texts.
    const VX_DATETIME day = *makeDate(2007, 3, 9), moment = joinDateTime(day, *makeTime(14, 5, 0, 500000));
    const DatabaseValue rows[][5] = {
        {Text(u"Äpfel, \"red\""), *parseDecimal("1.50", 2), 0.1f, day, moment},
        {Text(u"\"Plum\"\tblue"), *parseDecimal("-12.00", 2), 1e-7f, {}, {}},
        {{}, {}, {}, {}, {}},
    };
    for (const auto& row : rows) EXPECT_TRUE(file->add(row));
    EXPECT_TRUE(file->finish());
    // Read only after finish(), because a table that is not finished does not appear under its
    // path.
    return contentOf(path);
}

TEST(Tables, areWrittenAsTextFiles) {
    // Quotes inside a text do not cause quoting here: the first name stays as it is. The second
    // begins with a quote and contains a tab, so it is enclosed and its quotes are doubled.
    EXPECT_EQ(written(TableFormat::text),
              "name\tprice\tweight\tsince\tlast change\r\n"
              "Äpfel, \"red\"\t1.50\t0.1\t03/09/2007\t03/09/2007 14:05:00.5\r\n"
              "\"\"\"Plum\"\"\tblue\"\t-12.00\t1e-07\t\t\r\n"
              "\t\t\t\t\r\n");
    EXPECT_EQ(written(TableFormat::csv, false),
              "\"Äpfel, \"\"red\"\"\",1.50,0.1,2007-03-09,2007-03-09 14:05:00.5\r\n"
              "\"\"\"Plum\"\"\tblue\",-12.00,1e-07,,\r\n"
              ",,,,\r\n");
    // Only the column name with a space is quoted. Empty values become NULL, whatever the type of
    // the column.
    EXPECT_EQ(
        written(TableFormat::sql),
        R"(INSERT INTO fruit (name, price, weight, since, "last change") VALUES )"
        "('Äpfel, \"red\"', 1.50, 0.1, '2007-03-09', '2007-03-09 14:05:00.5');\r\n"
        R"(INSERT INTO fruit (name, price, weight, since, "last change") VALUES )"
        "('\"Plum\"\tblue', -12.00, 1e-07, NULL, NULL);\r\n"
        "INSERT INTO fruit (name, price, weight, since, \"last change\") VALUES (NULL, NULL, NULL, NULL, NULL);\r\n");
    // The numbers after VECTORS and TUPLES are the 5 columns and the 3 rows.
    const std::string dif = written(TableFormat::dif, false);
    EXPECT_TRUE(
        dif.starts_with("TABLE\r\n0,1\r\n\"\"\r\nVECTORS\r\n0,5\r\n\"\"\r\nTUPLES\r\n0,3\r\n\"\"\r\nDATA\r\n0,0\r\n"
                        "\"\"\r\n-1,0\r\nBOT\r\n1,0\r\n\"Äpfel, \"\"red\"\"\"\r\n0,1.50\r\nV\r\n"))
        << dif;
    // The header takes row Y1, so the first data is in Y2. A date is written as a day number,
    // 39150 for 2007-03-09, after a record that sets its format.
    const std::string sylk = written(TableFormat::sylk);
    EXPECT_NE(sylk.find("C;Y1;X5;K\"last change\"\r\nC;Y2;X1;K\"Äpfel, \"red\"\"\r\nC;Y2;X2;K1.50\r\nC;Y2;X3;K0.1\r\n"
                        "F;P1;FG0G;Y2;X4\r\nC;Y2;X4;K39150\r\n"),
              sylk.npos)
        << sylk;
}

TEST(Tables, areWrittenAsDbaseFiles) {
    const VX_DATETIME today = *makeDate(2024, 2, 29);
    setClock(&today);
    const std::string three = written(TableFormat::dbase3);
    // After the first byte come the date of the clock (0x7C = 124 = 2024 - 1900, then 2 and 29)
    // and the row count 3. The header length 0xC1 = 193 is 6 blocks of 32 bytes and a final \r. A
    // record has 0x57 = 87 bytes: 1 + 12 + 20 + 20 + 8 + 26.
    EXPECT_EQ(three.substr(0, 12), std::string("\x03\x7C\x02\x1D\x03\0\0\0\xC1\0\x57\0", 12));
    // The fifth column is described in the sixth block. Its name is cut to ten characters, and its
    // width 0x1A = 26 has room for a time with six decimal places.
    EXPECT_EQ(three.substr(32 * 5, 17), std::string("LAST_CHANG\0C\0\0\0\0\x1A", 17));
    EXPECT_EQ(three.substr(32 * 6, 88),
              "\r \xC4pfel, \"red\"                1.50                 0.1200703092007-03-09 14:05:00.5     ");
    // The 34 blanks are the empty date (8) and time (26) of the second row. The other 87 are the
    // whole third row.
    EXPECT_EQ(three.substr(32 * 6 + 88),
              " \"Plum\"\tblue               -12.00               1e-07" + std::string(34 + 87, ' ') + '\x1A');
    // Here the row count has two bytes, and the year is last and has two digits (0x18 = 24). A
    // record has 0x59 = 89 bytes, two more than above, because the date is written with hyphens.
    const std::string two = written(TableFormat::dbase2);
    EXPECT_EQ(two.substr(0, 8), std::string("\x02\x03\0\x02\x1D\x18\x59\0", 8));
    EXPECT_EQ(two.size(), 521 + 3 * 0x59 + 1);
    // The date begins after 1 + 12 + 20 + 20 = 53 bytes of the record.
    EXPECT_EQ(two.substr(521 + 53, 36), "2007-03-092007-03-09 14:05:00.5     ");
    // setClock() must not be left with the address of a local variable that is about to end. A
    // failed EXPECT above does not prevent this call.
    setClock(nullptr);
}

// A record of a worksheet. In the file, its kind is followed by the length of the content and the content.
struct Record {
    int kind;
    std::string content;
};
// The contents are copied, so the records stay valid when the stream was a temporary string. The
// heads are copied as they are in memory, which needs a little-endian machine.
std::vector<Record> recordsIn(std::string_view stream) {
    std::vector<Record> records;
    while (!stream.empty()) {
        std::uint16_t head[2];
        std::memcpy(head, stream.data(), sizeof head);
        EXPECT_LE(head[1], stream.size() - 4);
        records.push_back({head[0], std::string(stream.substr(4, head[1]))});
        stream.remove_prefix(4 + head[1]);
    }
    return records;
}

// Joins the values of the text and number records, with "|" after each one. "place" is where the
// text begins within a text record. Records of other kinds are skipped.
std::string cellsIn(const std::vector<Record>& records, int text, int number, std::size_t place) {
    std::string cells;
    for (const Record& record : records) {
        if (record.kind == text) cells += record.content.substr(place) + "|";
        double value;
        if (record.kind != number) continue;
        // A number is the last eight bytes of its record, so the fields before it do not matter.
        std::memcpy(&value, record.content.data() + record.content.size() - 8, 8);
        cells += std::to_string(value) + "|";
    }
    return cells;
}

// Returns the content of a stream in a compound file.
std::string streamIn(const std::string& file, const char* name) {
    // The file must be a compound file with a stream of this name. The three objects are released
    // in the reverse order of their creation.
    GsfInput* input = gsf_input_stdio_new(file.c_str(), nullptr);
    GsfInfile* container = gsf_infile_msole_new(input, nullptr);
    GsfInput* stream = gsf_infile_child_by_name(container, name);
    std::string content(static_cast<std::size_t>(gsf_input_size(stream)), 0);
    gsf_input_read(stream, content.size(), reinterpret_cast<guint8*>(content.data()));
    for (void* object : {static_cast<void*>(stream), static_cast<void*>(container), static_cast<void*>(input)})
        g_object_unref(object);
    return content;
}

TEST(Tables, areWrittenAsWorksheets) {
    const std::vector<Record> first = recordsIn(written(TableFormat::excel2, false));
    EXPECT_EQ(first[0].content, std::string("\x02\0\x10\0", 4));
    // The rows go from 0 to before 3, the columns from 0 to before 5.
    EXPECT_EQ(first[1].content, std::string("\0\0\x03\0\0\0\x05\0", 8));
    // Empty cells have no record, so only eight values appear. Dates are texts in this format, and
    // 1e-7 shows as 0.000000 because std::to_string writes six decimal places.
    EXPECT_EQ(cellsIn(first, 4, 3, 8),
              "\xC4pfel, \"red\"|1.500000|0.100000|03/09/2007|03/09/2007 14:05:00.5|\"Plum\"\tblue|"
              "-12.000000|0.000000|");
    // Texts end with a zero byte here, so the expected string needs its length, 101. The date is a
    // number, but the date with a time is a text.
    EXPECT_EQ(cellsIn(recordsIn(written(TableFormat::wk1, false)), 15, 14, 6),
              std::string("\xC4pfel, \"red\"\0|1.500000|0.100000|39150.000000|2007-03-09 14:05:00.5\0|\"Plum\"\tblue\0|"
                          "-12.000000|0.000000|",
                          101));
    written(TableFormat::excel5, false);
    // The time is the fraction of the day: 14:05:00.5 is 50700.5 of 86400 seconds, or 0.586811.
    EXPECT_EQ(cellsIn(recordsIn(streamIn(path, "Book")), 0x204, 0x203, 8),
              "\xC4pfel, \"red\"|1.500000|0.100000|39150.000000|39150.586811|\"Plum\"\tblue|-12.000000|0.000000|");
}

// In SYLK files, a line break within a text is written as a special sequence, and quotes are ordinary characters.
TEST(Tables, lineBreaksAreEscapedInSylkFiles) {
    // \r\n, a single \r and a single \n each become one sequence. A semicolon is doubled.
    const auto file = createTable(TableFormat::sylk, {.path = path, .columns = {{u"note"}}, .rowCount = 1});
    const DatabaseValue row[] = {Text(u"a;\t\"b\"\r\nc\rd\n")};
    EXPECT_TRUE(file->add(row) && file->finish());
    EXPECT_NE(contentOf(path).find("K\"a;;\t\"b\"\x1B :c\x1B :d\x1B :\"\r\n"), std::string::npos);
}

// A decimal that is too long for its column first loses decimal places. If that is not enough, it is written with an
// exponent.
TEST(Tables, longDecimalsAreRounded) {
    const auto file = createTable(
        TableFormat::dbase3,
        {.path = path, .columns = {{u"n", DatabaseType::decimal, 0, 5}, {u"m", DatabaseType::decimal}}, .rowCount = 1});
    // The column is 20 characters wide. The first number has 23, so three of its five decimal
    // places go and .12567 becomes .13. The second has 22 and no decimal places to lose.
    const DatabaseValue row[] = {*parseDecimal("12345678901234567.12567", 5),
                                 *parseDecimal("-123456789012345678901", 0)};
    EXPECT_TRUE(file->add(row) && file->finish());
    EXPECT_THAT(contentOf(path), testing::EndsWith("12345678901234567.13-1.2345678901235e+20\x1A"));
}

// Texts that are longer than a record continue in the next records. A character is never divided.
TEST(Tables, longTextsContinueInFurtherRecords) {
    const auto file = createTable(TableFormat::excel8, {.path = path, .columns = {{u"text"}}, .rowCount = 40});
    std::u16string all;
    for (int row = 0; row < 40; ++row) {
        // The longest text has 19 * 371 letters and 19 * 40 emojis of two units each, which makes
        // 8569 units or 17138 bytes.
        std::u16string text(static_cast<std::size_t>(row % 20) * 371, static_cast<char16_t>(u'Ā' + row % 20));
        for (int emoji = 0; emoji < row % 20 * 40; ++emoji) text += u"😀";
        // Rows 20 to 39 repeat the texts of the first 20, and a repeated text is expected only
        // once in the file.
        if (row < 20) all += text;
        const DatabaseValue values[] = {Text(text)};
        file->add(values);
    }
    EXPECT_TRUE(file->finish());

    std::u16string read;
    std::size_t rest = 0;  // how many characters of the current text are still to be read
    for (const Record& record : recordsIn(streamIn(path, "Workbook"))) {
        if (record.kind != 0xFC && record.kind != 0x3C) continue;
        // The first record has eight bytes before its texts. A continuation begins with one extra
        // byte only if it goes on within a text.
        std::size_t at = record.kind == 0xFC ? 8 : std::size_t{rest > 0};
        const auto take = [&] {
            std::uint16_t unit;
            std::memcpy(&unit, record.content.data() + at, 2);
            at += 2;
            return unit;
        };
        for (; at < record.content.size(); --rest) {
            // A new text begins with its length and one more byte. This is a loop because an empty
            // text has length 0 and is followed directly by the next length.
            while (rest == 0 && at < record.content.size()) {
                rest = take();
                ++at;
            }
            // Leaving here skips --rest, which would wrap around if rest is 0.
            if (at == record.content.size()) break;
            read += static_cast<char16_t>(take());
        }
        // A record must not end with the first half of a surrogate pair.
        EXPECT_FALSE(!read.empty() && read.back() >= 0xD800 && read.back() < 0xDC00);
    }
    EXPECT_TRUE(read == all);
}

TEST(Tables, tooLargeTablesAreRefused) {
    written(TableFormat::csv);
    // With the header, this table would have 65536 rows.
    EXPECT_FALSE(
        createTable(TableFormat::excel2, {.path = path, .columns = {{u"a"}}, .rowCount = 65535, .hasHeaders = true}));
    EXPECT_FALSE(createTable(TableFormat::dbase2, {.path = path, .columns = std::vector<TableColumn>(33)}));
    EXPECT_FALSE(createTable(TableFormat::csv, {.path = testing::TempDir() + "none/fruit"}));
    // The returned table is destroyed at the end of this statement. The comma after "name" shows
    // that the CSV file from above is still there, since a text file would have a tab.
    createTable(TableFormat::text, {.path = path});  // a file that is never finished does not replace the old one
    EXPECT_TRUE(contentOf(path).starts_with("name,"));
}

}  // namespace
