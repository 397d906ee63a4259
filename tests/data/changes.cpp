// Reports exchange their changes as bytes. Other programs read and write the same format.
#include "engine/data/changes/changes.h"
#include "engine/data/changes/data_blob.h"
#include "engine/data/changes/exchange.h"
#include "orvex/report.h"
#include "platform/values/date_time.h"

#include "tests/data/report.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

std::string hex(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte byte : bytes) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02X", std::to_integer<unsigned>(byte));
        text += digits;
    }
    return text;
}

std::vector<std::byte> bytesOf(std::string_view hex) {
    std::vector<std::byte> bytes;
    std::string digits;
    for (const char digit : hex)
        if (digit != ' ') digits += digit;
    for (std::size_t i = 0; i < digits.size(); i += 2)
        bytes.push_back(static_cast<std::byte>(std::stoi(digits.substr(i, 2), nullptr, 16)));
    return bytes;
}

// A report with one column for each format in which values are sent
struct EveryType {
    EveryType()
        : report(findInstance(vxCompile(
              uR"(release 10; table(column=(type=char(9) key=yes name=a dbname="a") column=(type=number name=b )"
              uR"(dbname="b") column=(type=datetime name=c dbname="c") column=(type=decimal(2) name=d )"
              uR"(dbname="d") column=(type=real name=e dbname="e") column=(type=long name=f dbname="f") )"
              uR"(column=(type=timestamp name=g dbname="g") column=(type=blob name=h dbname="h")))",
              nullptr, nullptr, nullptr))) {
        vxInstanceInit(report->handle);
    }
    ~EveryType() { destroyInstance(*report); }
    VX_INSTANCE* report;
};

constexpr std::string_view head =
    // The name of the format
    "00000012 004B 006F 0076 0072 0069 006E 0020 0043 0068 0061 006E 0067 0065 0042 006C 006F 0062 0000"
    "0000000D 0056 0065 0072 0073 0069 006F 006E 0020 0031 0030 002E 0030 0000"  // version 10.0
    "00000009 00000010 00000004 00000001 00000002 00000003 0000000A 0000000B 0000000C 00000006 00000007";
constexpr std::string_view rows =
    "00000005 0044 0041 0054 0041 0000 00000001"  // DATA, one row
    // The row and its key are marked as modified. The number of the row is written twice. The last 0 says which report
    // once added the row: the first one in the list that is written before these rows.
    "5000 00000001 00000001 00000000 00000000"
    "00 00000003 0061 00E4 0000 02 00000001 0000"            // the text, and the previous one, which was empty
    "00 3FF8000000000000 04"                                 // 1.5, never changed
    "00 00000007 006B 00 1F 17 3B 00 03"                     // 31 January 2007, 23:59:00.000007; previously null
    "00 00FA 0000 0000 0000 0000 0000 0200 04"               // 2.50
    "00 3F000000 04"                                         // 0.5
    "01 02 FFFFFFFF"                                         // null, previously -1
    "00000007 0044 0045 004C 0045 0054 0045 0000 00000000"   // DELETE
    "00000007 0046 0049 004C 0054 0045 0052 0000 00000000";  // FILTER

std::vector<std::byte> blob(std::string_view table) {
    return bytesOf(std::string(head) + std::string(table) + std::string(rows));
}

TEST(Changes, haveAFixedFormat) {
    EveryType from;
    RowSet& values = *from.report->rows.set;
    const RowId row = values.append();
    const VX_DATETIME moment = {7, 107, 0, 31, 23, 59, 0, 0};
    const Value items[] = {Text(u"a\u00E4"), 1.5, moment, VX_DECIMAL{{250, 0, 0, 0, 0, 0, 0x200, 0}}, 0.5, {}};
    for (int column = 1; column <= 6; ++column) values.store(row, column, items[column - 1]);
    values.setOriginal(row, 1, Text(u""));
    values.setOriginal(row, 3, Value());
    values.setOriginal(row, 6, -1.0);
    values.setMarks(row, {.modified = true});

    const Changes changes = changesToSend(*from.report);
    EXPECT_EQ(changes.rows, 1);
    std::string written = hex(changes.blob);
    // After the head comes a list with one report. The id and the counters of this report can differ from those in
    // blob().
    const std::size_t table = bytesOf(head).size() * 2;
    EXPECT_EQ(written.substr(table, 8), "00000001");
    EXPECT_EQ(written.substr(table + 16, 8), written.substr(table + 24, 8));
    written.erase(table, 32);
    const std::string known = hex(blob(""));
    EXPECT_EQ(written.substr(0, known.size()), known);

    EveryType to;
    ASSERT_EQ(takeChanges(*to.report, blob("00000001 12345678 00000003 00000003")), Status::ok);
    const RowSet& taken = *to.report->rows.set;
    ASSERT_EQ(taken.count(), 1);
    const RowId same = taken.rows()[0];
    for (int column = 1; column <= 8; ++column) {
        EXPECT_EQ(SmallReport::shown(taken.value(same, column)), SmallReport::shown(values.value(row, column)));
        EXPECT_EQ(taken.original(same, column).has_value(), values.original(row, column).has_value()) << column;
    }
    EXPECT_EQ(taken.number(same, 4), 2.5);
    EXPECT_EQ(taken.datetime(same, 3).microsecond, 7u);
    EXPECT_TRUE(taken.marks(same).modified);
}

// If the bytes are cut off or one of them is wrong, either all changes are applied or none.
TEST(Changes, areAppliedCompletelyOrNotAtAll) {
    const std::vector<std::byte> whole = blob("00000001 12345678 00000003 00000003");
    for (std::size_t length = 0; length < whole.size(); ++length) {
        EveryType to;
        EXPECT_NE(takeChanges(*to.report, std::span(whole).first(length)), Status::ok);
        EXPECT_EQ(to.report->rows.set->count(), 0);
    }
    for (std::size_t at = 0; at < whole.size(); ++at) {
        std::vector<std::byte> damaged = whole;
        damaged[at] = std::byte{0xFF};
        EveryType to;
        const bool isTaken = takeChanges(*to.report, damaged) == Status::ok;
        EXPECT_EQ(to.report->rows.set->lastId(), isTaken ? 1u : 0u) << at;
    }
    EveryType to;
    EXPECT_EQ(takeChanges(*to.report, blob("00000003 00000001 0 0 0 0 0 0 0 0")),
              Status::mustSendFirst);  // lists three reports, but at most two can exchange changes
}

// A report with two columns for large objects. Only the first one is shown.
VX_INSTANCE& withDrawings() {
    const VX_HANDLE report = vxCompile(
        uR"(release 10; table(column=(type=blob name=a dbname="a") column=(type=blob name=b dbname="b")))"
        uR"(inkpic(band=detail id=1 table="t" keyclause="k" backimage="" x="0" y="0" width="9" )"
        uR"(height="9"))",
        nullptr, nullptr, nullptr);
    vxInstanceInit(report);
    return *findInstance(report);
}

// The changes are cut off after each byte in turn. Older programs do not write the last two parts of the changes. So
// changes that end before one of these parts are complete, and are applied. If they end anywhere else, nothing is
// applied.
TEST(Changes, withLargeObjectsAreAppliedCompletelyOrNotAtAll) {
    VX_INSTANCE& from = withDrawings();
    RowSet& rows = *from.rows.set;
    const RowId row = rows.append();
    rows.storeLargeObject(row, 1, {LargeBytes(bytesOf("01")), {}, LargeBytes(bytesOf("01"))});
    rows.editLargeObject(row, 1, {LargeBytes(bytesOf("02")), {}});
    const std::vector<std::byte> whole = changesToSend(from).blob;
    EXPECT_EQ(changesToSend(from).blob, whole);
    int taken = 0;
    const auto take = [&](std::span<const std::byte> bytes) {
        VX_INSTANCE& to = withDrawings();
        const bool isTaken = takeChanges(to, bytes) == Status::ok;
        EXPECT_EQ(to.rows.set->lastId(), isTaken ? 1u : 0u);
        taken += isTaken;
        destroyInstance(to);
    };
    for (std::size_t length = 0; length < whole.size(); ++length) take(std::span(whole).first(length));
    EXPECT_EQ(taken, 2);
    for (std::size_t at = 0; at < whole.size(); ++at) {
        std::vector<std::byte> damaged = whole;
        damaged[at] = std::byte{0xFF};
        take(damaged);
    }
    destroyInstance(from);
}

// A large object is sent if its column is shown. If the sender's row has no large object, the receiver keeps its own.
TEST(Changes, includeLargeObjectsOfShownColumns) {
    const auto isThere = [](VX_INSTANCE& report) {
        const RowSet& rows = *report.rows.set;
        return rows.largeObject(rows.rows()[0], 1)->content.holds(bytesOf("010203"));
    };
    VX_INSTANCE &from = withDrawings(), &to = withDrawings();
    RowSet& rows = *from.rows.set;
    const RowId row = rows.append();
    rows.setMarks(row, {.modified = true});
    const LargeObject object = {LargeBytes(bytesOf("0102 03")), LargeBytes(bytesOf("FF"))};
    rows.storeLargeObject(row, 1, object);
    rows.storeLargeObject(row, 2, object);  // this column is not shown

    const Changes changes = changesToSend(from);
    EXPECT_THAT(hex(changes.blob), testing::HasSubstr("0000000007"
                                                      "03000000"
                                                      "010203"
                                                      "00"
                                                      "00000007"));
    ASSERT_EQ(takeChanges(to, changes.blob), Status::ok);
    EXPECT_TRUE(isThere(to));

    rows.storeLargeObject(row, 1, {});
    changesToSend(to);
    ASSERT_EQ(takeChanges(to, changesToSend(from).blob), Status::ok);
    EXPECT_TRUE(isThere(to));
    destroyInstance(from);
    destroyInstance(to);
}

// A program sends new prices every second and never gets an answer. The report must not keep all prices that it has
// sent.
TEST(Changes, needLittleMemoryIfNothingIsSentBack) {
    SmallReport report({"Gold 0"});
    RowSet& rows = report.rows();
    const RowId row = rows.rows()[0];
    for (int price = 1; price <= 200; ++price) {
        rows.edit(row, 2, double(price));
        ASSERT_EQ(changesToSend(report.instance()).rows, 1);
    }
    EXPECT_LT(rows.exchange->synced.all.at(row).states.size(), 100U);
}

// Older programs write the rows in another format.
TEST(Changes, canHaveAnOlderFormat) {
    SmallReport to;
    BlobWriter old;
    old.put(Text(u"KOVRIN CHANGEBLOB"));
    old.put(Text(u"tesmark 7.0"));
    for (const std::uint32_t number : {4, 17, 4, 1, 2, 3, 1, 77, 0, 0}) old.put(number);
    old.put(Text(u"data"));
    old.put(std::uint32_t{1});
    old.put(std::uint16_t{0x4000});
    for (const std::uint32_t number : {5, 5, 9, 0}) old.put(number);
    old.put(std::uint8_t{0});
    old.put(Text(u"Ann"));
    old.put(std::uint8_t{0});
    old.put(Text(u"Anna"));
    old.put(std::uint8_t{1});  // null
    old.put(std::uint8_t{0});
    old.put(2.5);
    old.put(std::uint8_t{0});
    old.put(VX_DATETIME{0, 124, 0, 3, 0, 0, 0, 0});
    old.put(std::uint8_t{1});
    for (const char16_t* section : {u"Delete", u"Filter"}) {
        old.put(Text(section));
        old.put(std::uint32_t{0});
    }
    ASSERT_EQ(takeChanges(to.instance(), old.bytes), Status::ok);
    EXPECT_EQ(to.names(), "Ann");
    EXPECT_EQ(SmallReport::shown(*to.rows().original(1, 2)), "2.5");
    EXPECT_FALSE(hasTime(to.rows().datetime(1, 3)));
}

}  // namespace
