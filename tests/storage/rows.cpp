// The stored form of rows: its exact bytes, older formats, and damaged bytes.
#include "engine/expr/value_text.h"
#include "engine/storage/data_stream.h"
#include "engine/storage/storage.h"
#include "tests/storage/report.h"

#include <gtest/gtest.h>

namespace {

using namespace std::string_literals;

constexpr std::u16string_view twoColumns =
    uR"(column=(type=char(3) name=ab dbname="ab") column=(type=long name=n dbname="n"))";

std::string hex(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte byte : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", std::to_integer<unsigned>(byte));
        text += digits;
    }
    return text;
}

TEST(StoredRows, haveAFixedFormat) {
    const Report report(twoColumns, uR"(data("x", 7, null, null, "", -1))");
    const std::vector<std::byte> stream = vxWriteDataStream(*report, {});
    // The head is the 6-byte mark, 2 bytes and a 4-byte number: 12. A description is 524 bytes
    // that start with the name, a 4-byte number and a 2-byte one: 530.
    constexpr std::size_t head = 12, description = 530;
    const std::span all(stream);
    EXPECT_EQ(hex(all.first(head)),
              "444154313030"  // DAT100
              "0000"
              "03000000");
    // There are three descriptions, one for the row as a whole and one for each column. This is
    // the 3 at the end of the head.
    const auto row = all.subspan(head, description), ab = all.subspan(head + description, description);
    EXPECT_EQ(hex(row.subspan(524)),
              "1a000000"
              "1000");
    // Names are UTF-16 with the lowest byte first, and end with a zero.
    EXPECT_EQ(hex(ab.first(6)), "610062000000");
    EXPECT_EQ(hex(ab.subspan(524)),
              "04000000"
              "0100");
    // The 3 is the number of rows. Each row starts with ffffffff, and each value with its length
    // in bytes. The text x takes 4 bytes with its closing zero. A null has the length ffffffff and
    // no bytes, so the second row is ffffffff three times. An empty text has the length 2 for its
    // closing zero, which keeps it apart from null. The last ffffffff is the number -1 after its
    // length 4.
    EXPECT_EQ(hex(all.subspan(head + 3 * description)),
              "03000000"
              "ffffffff"
              "04000000"
              "78000000"
              "04000000"
              "07000000"
              "ffffffff"
              "ffffffff"
              "ffffffff"
              "ffffffff"
              "02000000"
              "0000"
              "04000000"
              "ffffffff");
}

TEST(StoredRows, keepEveryTypeOfValue) {
    constexpr std::u16string_view columns =
        uR"(column=(type=char(9) name=a dbname="a") column=(type=number name=b dbname="b"))"
        uR"( column=(type=datetime name=c dbname="c") column=(type=date name=d dbname="d"))"
        uR"( column=(type=time name=e dbname="e") column=(type=timestamp name=f dbname="f"))"
        uR"( column=(type=decimal(3) name=g dbname="g") column=(type=real name=h dbname="h"))"
        uR"( column=(type=long name=i dbname="i") column=(type=ulong name=j dbname="j"))"
        uR"( column=(type=blob name=k dbname="k") column=(compute="b * 2" name=l))";
    constexpr std::u16string_view object =
        u"tableblob(name=doc band=detail id=11 x=\"1\" y=\"1\" width=\"9\" height=\"9\" table=\"t\" keyclause=\"k\""
        uR"( clientname="'c'" oleclass="o"))";
    const Report from(columns, object), to(columns, object);
    const VX_DATETIME moment = {0, 103, 0, 31, 10, 20, 30, 0};
    // One value for each of the columns 1 to 10. 4e9 is above 2147483647, the largest signed
    // 32-bit number, so column j must be read as unsigned, and 1.125 needs all three decimals of
    // g. Column 11 is filled separately, and column 12 is computed.
    const Value values[] = {Text(u"a\u00df"), 1.5, moment, moment, moment, Text(u"0000A1"), 1.125, 2.5, -3.0, 4e9};
    const RowId row = from.rows().append();
    for (int column = 1; column <= 10; ++column) from.rows().store(row, column, values[column - 1]);
    const std::vector document(5, std::byte{7});
    from.rows().storeLargeObject(row, 11, {LargeBytes(document), {}});

    vxReadDataStream(*to, vxWriteDataStream(*from, {}), {});
    ASSERT_EQ(to.rows().count(), 1);
    for (int column = 1; column <= from.rows().columnCount(); ++column) {
        const ColumnType type = from.rows().type(column);
        // Nulls are compared on their own, so that a null can't pass for a value with the same
        // text.
        EXPECT_EQ(isNull(from.value(0, column)), isNull(to.value(0, column))) << column;
        EXPECT_EQ(vxValueToPlainText(from.value(0, column), type), vxValueToPlainText(to.value(0, column), type));
    }
    const LargeObject* read = to.rows().largeObject(to.rows().rows()[0], 11);
    ASSERT_TRUE(read);
    EXPECT_TRUE(read->content.holds(document));
}

// Rows can only be read into columns with the same types and lengths. The names may differ.
TEST(StoredRows, mustFitTheColumns) {
    const Report from(twoColumns, uR"(data("x", 7))");
    const std::vector<std::byte> stream = vxWriteDataStream(*from, {});
    // In the first case, just the names differ. The others are refused for a longer text, for
    // ulong in place of long, and for a missing column.
    const struct {
        std::u16string_view columns;
        bool suits;
    } cases[] = {
        {uR"(column=(type=char(3) name=other dbname="") column=(type=long name=names dbname=""))", true},
        {uR"(column=(type=char(4) name=ab dbname="") column=(type=long name=n dbname=""))", false},
        {uR"(column=(type=char(3) name=ab dbname="") column=(type=ulong name=n dbname=""))", false},
        {uR"(column=(type=char(3) name=ab dbname=""))", false},
    };
    for (const auto& [columns, suits] : cases) {
        const Report to(columns);
        if (suits)
            EXPECT_NO_THROW(vxReadDataStream(*to, stream, {}));
        else
            EXPECT_THROW(vxReadDataStream(*to, stream, {}), BytesMissing);
    }
}

TEST(StoredRows, areRefusedIfTheEndIsMissing) {
    const Report from(twoColumns, uR"(data("x", 7, "abc", 8))");
    const std::vector<std::byte> stream = vxWriteDataStream(*from, {.hasStatus = true});
    // The head and three descriptions take 12 + 3 * 530 = 1602 bytes, and steps of 50 go through
    // most of them. From 1500 on, each size is tried, so the stream is cut at every byte of the
    // rows and of what follows them.
    for (std::size_t size = 0; size < stream.size(); size += size < 1500 ? 50 : 1) {
        const Report to(twoColumns);
        EXPECT_THROW(vxReadDataStream(*to, std::span(stream).first(size), {.hasStatus = true}), BytesMissing) << size;
    }
}

// Older files have numbers with the highest byte first, 8-bit texts, and shorter descriptions of columns.
TEST(StoredRows, canComeFromOlderVersions) {
    const std::string number(1, '\0'), rowType = "\x10\0"s;
    const auto named = [](std::string name, std::size_t size) { return name.resize(size), name; };
    // A description has 41 + 4 + 2 = 47 bytes here. The two bytes after each size have the lowest
    // byte first, as in the new format, unlike the sizes and counts. The text takes 3 bytes with
    // its closing zero, and the last number is 1 * 256 + 2 = 258.
    const std::string stream = "DAT080\1\0"s + "\0\0\0\3"s                 //
                               + named("", 41) + "\0\0\0\x1a"s + rowType   //
                               + named("ab", 41) + "\0\0\0\4"s + "\1\0"s   //
                               + named("n", 41) + "\0\0\0\4"s + "\x0c\0"s  //
                               + "\0\0\0\1"s + "\xff\xff\xff\xff"          //
                               + "\0\0\0\3"s + "\xe4u\0"s + "\0\0\0\4"s + "\0\0\1\2"s;
    Storage file(StorageFormat::compound);
    const auto bytes = std::as_bytes(std::span(stream));
    file.createStream(u"data")->bytes.assign(bytes.begin(), bytes.end());
    const Report report(twoColumns);
    ASSERT_EQ(loadStoredRows(*report, file, RowState::values), Status::ok);
    ASSERT_EQ(report.rows().count(), 1);
    EXPECT_EQ(std::get<Text>(report.value(0, 1)), u"\u00e4u");
    EXPECT_EQ(std::get<double>(report.value(0, 2)), 258);
    EXPECT_EQ(dataStreamVersion(bytes), 80);
}

}  // namespace
