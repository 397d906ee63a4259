#include "engine/rows/rows.h"
#include "platform/db/row_block.h"
#include "platform/values/decimal.h"
#include "tests/data/full_disk.h"
#include "tests/given_number.h"

#include <gmock/gmock.h>

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <limits>
#include <random>

namespace {

using enum ColumnType;
constexpr ColumnType timeOfDay = ColumnType::time;
using testing::ElementsAre;

constexpr VX_DATETIME noon = {5, 120, 1, 29, 12, 30, 15, 0};

const std::vector<ColumnType> everyType = {text,      number,  datetime, date,        time,
                                           timestamp, decimal, real,     wholeNumber, unsignedNumber};

Value decimalOf(std::string_view digits) { return *parseDecimal(digits, keepScale); }

// Returns the value that the tests store in this row. The texts are long, so that a row set on disk soon has to write
// rows to its file.
Value valueFor(ColumnType type, RowId row) {
    if (row % 7 == 0) return {};
    switch (type) {
        case text:
        case timestamp:
            return Text(std::u16string(row % 50, u'a') + static_cast<char16_t>(u'A' + row % 26));
        case datetime:
            return VX_DATETIME{row, 120, 1, 2, 3, 4, 5, 0};
        case date:
            return VX_DATETIME{0, static_cast<std::int16_t>(row % 200), 1, 2, ORVEX_NO_TIME, 0, 0, 0};
        case timeOfDay:
            return VX_DATETIME{row, ORVEX_NO_DATE, 0, 0, 3, 4, 5, 0};
        case decimal:
            return *makeDecimal(std::int64_t{row}, 2);
        default:
            return double(row);
    }
}

bool equal(const Value& a, const Value& b) {
    if (a.index() != b.index() || isNull(a)) return a.index() == b.index();
    if (const auto* date = std::get_if<VX_DATETIME>(&a))
        return !std::memcmp(date, &std::get<VX_DATETIME>(b), sizeof *date);
    if (const auto* exact = std::get_if<VX_DECIMAL>(&a)) return compareDecimals(*exact, std::get<VX_DECIMAL>(b)) == 0;
    if (const auto* characters = std::get_if<Text>(&a)) return *characters == std::get<Text>(b);
    return std::get<double>(a) == std::get<double>(b);
}

void fill(RowSet& rows, RowId count) {
    while (rows.lastId() < count) {
        const RowId row = rows.append();
        for (int column = 1; column <= rows.columnCount(); ++column)
            rows.store(row, column, valueFor(rows.type(column), row));
    }
}

void expectFilled(const RowSet& rows, RowId first = 1) {
    for (RowId row = first; row <= rows.lastId(); ++row) {
        for (int column = 1; column <= rows.columnCount(); ++column)
            ASSERT_TRUE(equal(rows.value(row, column), valueFor(rows.type(column), row))) << row << ", " << column;
    }
}

}  // namespace

TEST(RowSet, convertsValuesToTheTypeOfTheirColumn) {
    const struct {
        ColumnType type;
        Value stored, read;
    } cases[] = {
        {text, Text(u""), Text(u"")},
        {text, Text(), {}},
        {text, 5.0, {}},
        {number, nullNumber, {}},
        {number, -0.5, -0.5},
        {number, decimalOf("1.25"), 1.25},
        {decimal, decimalOf("0.1"), decimalOf("0.1")},
        {decimal, 0.1, decimalOf("0.1")},
        {real, 0.5, 0.5},
        {wholeNumber, -2.7, -2.0},
        {wholeNumber, double(std::numeric_limits<std::int32_t>::min()), -2147483648.0},
        {unsignedNumber, 4294967295.0, 4294967295.0},
        {datetime, noon, noon},
        {datetime, VX_DATETIME{0, 120, 1, 29, ORVEX_NO_TIME, 0, 0, 0}, VX_DATETIME{0, 120, 1, 29, 0, 0, 0, 0}},
        {date, noon, VX_DATETIME{0, 120, 1, 29, ORVEX_NO_TIME, 0, 0, 0}},
        {timeOfDay, noon, VX_DATETIME{5, ORVEX_NO_DATE, 0, 0, 12, 30, 15, 0}},
        {date, VX_DATETIME{0, ORVEX_NO_DATE, 0, 0, 1, 2, 3, 0}, {}},
        {blob, Text(u"x"), {}},
    };
    for (const auto& [type, stored, read] : cases) {
        RowSet rows({type});
        const RowId row = rows.append();
        rows.store(row, 1, stored);
        EXPECT_TRUE(equal(rows.value(row, 1), read)) << int(type);
        EXPECT_EQ(rows.isNull(row, 1), isNull(read)) << int(type);
        if (read.index() == 1) { EXPECT_EQ(rows.number(row, 1), std::get<double>(read)); }
        rows.store(row, 1, {});
        EXPECT_TRUE(rows.isNull(row, 1)) << int(type);
    }
}

TEST(RowSet, keepsOriginalValueOfEditedItem) {
    RowSet rows({text, number});
    const RowId row = rows.append();
    rows.store(row, 1, Text(u"old"));

    rows.edit(row, 1, Text(u"new"));
    rows.edit(row, 1, Text(u"old"));
    rows.edit(row, 2, 1.0);
    EXPECT_TRUE(rows.marks(row).modified);
    EXPECT_EQ(std::get<Text>(*rows.original(row, 1)), u"old") << "typing the old value back leaves the item modified";
    EXPECT_TRUE(isNull(rows.original(row, 2).value())) << "the original was null";

    rows.setOriginal(row, 1, {});
    EXPECT_FALSE(rows.original(row, 1));
    rows.setOriginal(row, 2, {});
    EXPECT_FALSE(rows.hasOriginals(row));

    const RowId added = rows.append();
    rows.setMarks(added, {.isNew = true});
    rows.edit(added, 2, 1.0);
    EXPECT_FALSE(rows.hasOriginals(added));
    EXPECT_TRUE(rows.marks(added).modified && rows.marks(added).isNew);
}

TEST(RowSet, rowsCanBeMoved) {
    RowSet rows({wholeNumber});
    fill(rows, 6);
    rows.move(RowBuffer::primary, 1, 2, RowBuffer::primary, 5);
    EXPECT_THAT(rows.rows(), ElementsAre(1, 4, 5, 2, 3, 6));
    rows.move(RowBuffer::primary, 3, 2, RowBuffer::primary, 0);
    EXPECT_THAT(rows.rows(), ElementsAre(2, 3, 1, 4, 5, 6));
    rows.move(RowBuffer::primary, 1, 2, RowBuffer::primary, 2);  // to a position within the moved rows
    EXPECT_THAT(rows.rows(), ElementsAre(2, 3, 1, 4, 5, 6));
    rows.move(RowBuffer::primary, 4, 2, RowBuffer::filtered, 0);
    EXPECT_THAT(rows.rows(RowBuffer::filtered), ElementsAre(5, 6));

    EXPECT_EQ(rows.positionOf(1, RowBuffer::primary), 2);
    EXPECT_EQ(rows.positionOf(6, RowBuffer::filtered), 1);
    EXPECT_EQ(rows.positionOf(6, RowBuffer::primary), -1);
    EXPECT_EQ(rows.positionOf(rows.append(), RowBuffer::primary), 4);
    rows.discard(RowBuffer::primary, 0, 2);
    EXPECT_EQ(rows.positionOf(1, RowBuffer::primary), 0);
    EXPECT_EQ(rows.positionOf(2, RowBuffer::primary), -1);
    EXPECT_EQ(rows.positionOf(99, RowBuffer::primary), -1);

    rows.discardAll();
    EXPECT_EQ(rows.append(), 1u);
    EXPECT_TRUE(rows.isNull(1, 1));
}

TEST(RowSet, findsRowsAfterRandomChanges) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 7));
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    RowSet rows({ColumnType::number});
    for (int step = 0; step < 5000; ++step) {
        const auto buffer = static_cast<RowBuffer>(below(3)), other = static_cast<RowBuffer>(below(3));
        const int count = rows.count(buffer), change = below(8);
        if (count > 0 && change == 0)
            rows.discard(buffer, below(count), 1);
        else if (count > 0 && change == 1)
            rows.move(buffer, below(count), 1, other, rows.count(other));
        else if (change == 2)
            rows.insert(buffer, below(count + 1));
        else
            rows.append(buffer);
        const RowId row = 1 + static_cast<RowId>(below(static_cast<int>(rows.lastId())));
        const auto all = rows.rows(other);
        const auto found = std::ranges::find(all, row);
        ASSERT_EQ(rows.positionOf(row, other), found == all.end() ? -1 : found - all.begin()) << step;
    }
}

// Removed rows leave a gap in the list, which is closed later. Callers must not notice it.
TEST(RowSet, rowsCanBeRemovedAnywhere) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 7));
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    RowSet rows({ColumnType::number});
    std::vector<RowId> left;
    for (int step = 0; step < 3000; ++step) {
        while (left.size() < 50) left.push_back(rows.append());
        const int first = below(50), count = 1 + below(std::min(3, 50 - first));
        const auto begin = left.begin() + first;
        ASSERT_THAT(rows.rows(RowBuffer::primary, first, count), testing::ElementsAreArray(begin, begin + count));
        if (below(2) == 0)
            rows.discard(RowBuffer::primary, first, count);
        else
            rows.move(RowBuffer::primary, first, count, RowBuffer::deleted, 0);
        left.erase(begin, begin + count);
        ASSERT_EQ(rows.count(), std::ssize(left));
        if (below(5) == 0) { ASSERT_THAT(rows.rows(), testing::ElementsAreArray(left)) << step; }
    }
}

// If the texts of a column repeat often, a row set stores equal texts only once. Otherwise it stops searching for equal
// texts after some rows. This test has enough rows for both.
TEST(RowSet, appendsBlocksFromDatabase) {
    RowSet rows({text, number, wholeNumber, text});
    rows.append();
    const auto digits = [](int number) { return std::u16string(2, static_cast<char16_t>(u'0' + number % 10)); };
    const auto units = [](int number) { return std::u16string{u'x', static_cast<char16_t>(number + 1)}; };
    RowBlock block;
    const auto setText = [&](int column, int row, std::u16string_view characters) {
        std::ranges::copy(characters, block.textMemory().begin(characters.size()));
        block.column(column).set(row, block.textMemory().end(characters.size()));
    };
    constexpr int blockCount = 20;
    for (int started = 0; started < blockCount * 1000; started += 1000) {
        block.start({DatabaseType::wholeNumber, DatabaseType::text, DatabaseType::text, DatabaseType::text}, 1000);
        for (int i = 0; i < 1000; ++i) {
            if (i % 3)
                block.column(0).set(i, started + i);
            else
                block.column(0).setNull(i);
            setText(1, i, digits(i));
            block.column(2).setNull(i);
            setText(3, i, units(started + i));
            block.rowEnded();
        }
        rows.append(block, std::vector{3, 1, 0, 4});
    }
    ASSERT_EQ(rows.count(), blockCount * 1000 + 1);
    for (int i = 0; i < blockCount * 1000; ++i) {
        const RowId id = rows.rows()[static_cast<std::size_t>(i + 1)];
        ASSERT_EQ(rows.number(id, 3), i % 1000 % 3 ? i : nullNumber) << i;
        ASSERT_EQ(rows.text(id, 1), digits(i));
        ASSERT_EQ(rows.text(id, 4), units(i));
        ASSERT_TRUE(rows.isNull(id, 2));
    }
    EXPECT_THROW(rows.append(block, std::vector{1, 3, 0, 0}), std::invalid_argument);
}

TEST(RowSet, columnsCanBeAdded) {
    RowSet rows({text, wholeNumber});
    fill(rows, 300);
    rows.addColumn(number);
    EXPECT_TRUE(rows.isNull(299, 3));
    rows.store(299, 3, 4.5);
    EXPECT_EQ(rows.number(299, 3), 4.5);
    EXPECT_TRUE(equal(rows.value(299, 1), valueFor(text, 299)));
    EXPECT_TRUE(equal(rows.value(299, 2), valueFor(wholeNumber, 299)));
}

// More rows than a row set holds in memory if it keeps its rows on disk. So it must write rows to its file and read
// them again.
constexpr RowId manyRows = 80'000;

TEST(RowsOnDisk, haveSameValuesAsRowsInMemory) {
    RowSet rows(everyType);
    fill(rows, manyRows / 2);
    rows.keepOnDisk(true);
    fill(rows, manyRows);
    expectFilled(rows);

    Text kept = rows.text(50, 1);  // A text stays valid when its page leaves memory.
    rows.edit(50, 1, Text(u"changed"));
    rows.discard(RowBuffer::primary, 0, 40);
    expectFilled(rows, 51);
    EXPECT_EQ(rows.text(50, 1), u"changed");
    EXPECT_EQ(std::get<Text>(rows.valueBefore(50, 1)), kept);

    rows.keepOnDisk(false);
    expectFilled(rows, 51);
    EXPECT_EQ(rows.text(50, 1), u"changed");
}

TEST(RowsOnDisk, returnToMemoryIfTheDiskIsFull) {
    RowSet rows(everyType);
    rows.keepOnDisk(true);
    fill(rows, manyRows - 1000);
    EXPECT_TRUE(rows.isOnDisk());
    {
        const FullDisk full;
        fill(rows, manyRows);
    }
    EXPECT_FALSE(rows.isOnDisk());
    EXPECT_TRUE(rows.lostDisk());
    expectFilled(rows);
}

TEST(RowsOnDisk, throwIfTheFileCannotBeRead) {
    RowSet rows({wholeNumber});
    rows.keepOnDisk(true);
    fill(rows, manyRows);
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int descriptor = std::stoi(open.path().filename());
        std::error_code gone;
        const std::string name = std::filesystem::read_symlink(open.path(), gone).string();
        if (name.ends_with("(deleted)")) { ASSERT_EQ(ftruncate(descriptor, 0), 0); }
    }
    EXPECT_THROW((void)rows.number(2, 1), RowsUnreadable);
    EXPECT_EQ(rows.number(manyRows, 1), manyRows);
}
