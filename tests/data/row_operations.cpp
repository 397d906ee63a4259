// Moves and deletes rows, and changes their status. Also tests reports that share their rows, and nested reports.
#include "engine/data/nest.h"
#include "engine/model/shapes.h"
#include "engine/notify/notify.h"
#include "tests/data/full_disk.h"
#include "tests/data/report.h"

#include <gtest/gtest.h>

namespace {

// Uses the number of the status as an index into `names`, so the texts must stay in the order of
// the ItemStatus values that rowStatus returns.
std::string status(const SmallReport& report, RowId row) {
    const char* const names[] = {"not modified", "modified", "new", "new and modified"};
    return names[static_cast<int>(rowStatus(report.rows(), row))];
}

}  // namespace

TEST(RowOperations, deletedRowsAreKeptForTheNextUpdate) {
    SmallReport report({"a", "b", "c", "d"});
    VX_INSTANCE& instance = report.instance();
    report.instance().rows.view->select(2, true);
    vxRowDelete(instance, 0);
    // While the table has no updateTable, a deleted row is dropped instead of being moved to the
    // deleted buffer.
    EXPECT_EQ(report.rows().count(RowBuffer::deleted), 0) << "nothing to update";

    instance.table->updateTable = u"people";
    // This takes a row id, not a row number. Ids count from 1 in the order of adding, so 3 is c,
    // although c is at row 1 by now.
    setRowStatus(report.rows(), 3, ItemStatus::isNew);
    // Rows move up after each deletion. The first call removes b from row 0, and the second
    // removes c, which has taken its place.
    vxRowDelete(instance, 0);
    vxRowDelete(instance, 0);
    EXPECT_EQ(report.names(), "d");
    EXPECT_EQ(report.names(RowBuffer::deleted), "b") << "the new row c is unknown to the database";

    // Row numbers count from 0 and change with deletions, while an id stays with its row: d is row
    // 0 and still has id 4.
    EXPECT_EQ(vxGetRowIdFromRow(instance, 0, RowBuffer::primary), 4);
    EXPECT_EQ(vxGetRowIdFromRow(instance, 1, RowBuffer::primary), Status::badRow);
    EXPECT_EQ(vxGetRowFromRowId(instance, 2, RowBuffer::deleted), 0);
    // There are two kinds of failure. Id 2 exists but is in another buffer, which gives -1. Id 5
    // was never given to a row, which gives badRow.
    EXPECT_EQ(vxGetRowFromRowId(instance, 2, RowBuffer::primary), -1);
    EXPECT_EQ(vxGetRowFromRowId(instance, 5, RowBuffer::primary), Status::badRow);
    vxResetRows(instance);
    report.add({"e"});
    // A reset also starts the ids again, so e gets id 1 and not 5.
    EXPECT_EQ(vxGetRowIdFromRow(instance, 0, RowBuffer::primary), 1);
}

TEST(RowOperations, aFullDiskIsReported) {
    SmallReport report;
    VX_INSTANCE& instance = report.instance();
    // The lambda below captures nothing, so it can only write to a variable that is static.
    static std::string heard;
    notifyState(instance).masks[0] = ~0u;
    notifyState(instance).function = [](VX_HANDLE handle, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
        // The upper 16 bits of `event` hold the event code. The text of the error is the second
        // argument, in slots[1], as a pointer to UTF-16 text.
        if (event >> 16 != VX_EVENT_DATABASE_ERROR) return;
        heard = toUtf8(reinterpret_cast<const char16_t*>(notifyState(*findInstance(handle)).slots[1]));
    };
    vxSetStorageMode(instance, true);
    {
        // The disk counts as full only within this block, while the rows are being stored.
        const FullDisk full;
        for (int row = 1; row <= 70'000; ++row) report.rows().store(report.rows().append(), 2, double(row));
    }
    tellRowsChanged(instance);
    EXPECT_EQ(heard, "The disk is full. The other rows are kept in memory.");
    EXPECT_FALSE(instance.table->keepsRowsOnDisk);
    // The sum is 70,000 * 70,001 / 2 = 2,450,035,000, shown with six digits. Losing even the row
    // with the value 1 would give 2.45003e+09, so this checks that each row has survived the
    // change to memory.
    EXPECT_EQ(report.evaluate("sum(x)"), "2.45004e+09");
}

TEST(RowOperations, moveRangesOfRows) {
    // A range includes its first row and excludes its last: {1, 4} is b, c and d. An end after the
    // last row is cut off, but an empty range, a start outside the rows or a negative target is
    // refused. `toRow` counts the rows before anything is moved, so {1, 4} to 4 puts b, c and d in
    // front of e, where they already are.
    const struct {
        RowsToMove moved;
        int toRow;
        RowBuffer to;
        Status result;
        const char *primary, *filtered;
    } cases[] = {
        {{{1, 4}}, 2, RowBuffer::primary, Status::ok, "a b c d e", ""},  // to a position within the moved rows
        {{{1, 4}}, 4, RowBuffer::primary, Status::ok, "a b c d e", ""},  // to where the moved rows already are
        {{{1, 3}}, 98, RowBuffer::primary, Status::ok, "a d e b c", ""},
        {{{3, 99}}, 0, RowBuffer::primary, Status::ok, "d e a b c", ""},
        {{{0, 2}}, 0, RowBuffer::filtered, Status::ok, "c d e", "a b"},
        {{{0, 2}, RowBuffer::primary, true}, 1, RowBuffer::primary, Status::ok, "a a b b c d e", ""},
        {{{2, 2}}, 0, RowBuffer::primary, Status::refused, "a b c d e", ""},
        {{{5, 7}}, 0, RowBuffer::primary, Status::refused, "a b c d e", ""},
        {{{-1, 2}}, 0, RowBuffer::primary, Status::refused, "a b c d e", ""},
        {{{0, 2}}, -1, RowBuffer::primary, Status::refused, "a b c d e", ""},
    };
    for (const auto& [moved, toRow, to, result, primary, hidden] : cases) {
        // Each case needs a new report, because a successful move changes the order for the next
        // one.
        SmallReport report({"a", "b", "c", "d", "e"});
        EXPECT_EQ(vxRowsMoveCopy(report.instance(), moved, report.instance(), toRow, to), result);
        EXPECT_EQ(report.names(), primary);
        EXPECT_EQ(report.names(RowBuffer::filtered), hidden);
    }

    SmallReport from({"a 1", "b 2"}), to({"c 3"});
    EXPECT_EQ(vxRowsMoveCopy(from.instance(), {.range = {1, 2}}, to.instance(), 0, RowBuffer::primary), Status::ok);
    EXPECT_EQ(from.names() + ", " + to.names(), "a, b c");
    // For the receiving report the row is not in the database yet, so it arrives as new and
    // modified and not with its old status.
    EXPECT_EQ(status(to, to.rows().rows()[0]), "new and modified");
    EXPECT_EQ(to.evaluate("x", 0), "2");
    // `columns` counts from 0, so this is column 2, x, whose type now differs between the two
    // reports.
    to.instance().table->columns[1].type = ColumnType::text;
    EXPECT_EQ(vxRowsMoveCopy(from.instance(), {}, to.instance(), 0, RowBuffer::primary), Status::refused);

    // The end is cut off at the last row, so only c is discarded. The next range starts after the
    // only row left, and is refused.
    EXPECT_EQ(vxDiscardRowRange(to.instance(), {1, 99}, RowBuffer::primary), Status::ok);
    EXPECT_EQ(vxDiscardRowRange(to.instance(), {1, 2}, RowBuffer::primary), Status::refused);
    EXPECT_EQ(to.names(), "b");
}

TEST(RowOperations, changeTheStatusOfRowsAndItems) {
    SmallReport report({"a 1"});
    RowSet& rows = report.rows();
    EXPECT_EQ(status(report, 1), "not modified");
    // Marks the item without changing its value. The status of the row follows from the marks of
    // its items.
    setItemModified(rows, 1, 2, true);
    EXPECT_TRUE(isItemModified(rows, 1, 2));
    EXPECT_FALSE(isItemModified(rows, 1, 1));
    EXPECT_EQ(status(report, 1), "modified");
    rows.edit(1, 2, 5.0);
    // The value before the edit is kept even though the item was already marked when the edit
    // came.
    EXPECT_EQ(std::get<double>(rows.valueBefore(1, 2)), 1.0);
    setItemModified(rows, 1, 2, false);
    EXPECT_EQ(status(report, 1), "not modified");

    rows.edit(1, 2, 7.0);
    // Setting the status of the row also clears the marks of its items.
    setRowStatus(rows, 1, ItemStatus::notModified);
    EXPECT_FALSE(isItemModified(rows, 1, 2));
    setRowStatus(rows, 1, ItemStatus::isNew);
    EXPECT_EQ(status(report, 1), "new");
    EXPECT_FALSE(isItemModified(rows, 1, 1));
    // One edit is enough to make a new row count as modified, and then column 1 counts as modified
    // too, though nobody edited it. Column 3, for which "a 1" has no value, does not.
    rows.edit(1, 2, 8.0);
    EXPECT_EQ(status(report, 1), "new and modified");
    EXPECT_TRUE(isItemModified(rows, 1, 1)) << "an INSERT sends every value";
    EXPECT_FALSE(isItemModified(rows, 1, 3));
    setRowStatus(rows, 1, ItemStatus::modified);
    EXPECT_EQ(status(report, 1), "modified");
}

TEST(SharedRows, haveCommonValuesButSeparateSelections) {
    SmallReport owner({"a 1", "b 2"}), first({"lost"}), second;
    EXPECT_EQ(vxShareDataStart(owner.instance(), first.instance()), Status::ok);
    // `first` has no rows of its own to give, so `second` is connected to the owner directly, as
    // ownerOfRows shows below. Sharing again with the same owner is accepted.
    EXPECT_EQ(vxShareDataStart(first.instance(), second.instance()), Status::ok) << "with the owner behind it";
    EXPECT_EQ(vxShareDataStart(owner.instance(), second.instance()), Status::ok);
    // An owner cannot take its rows from a report that depends on it, nor from itself, as the
    // search for the owner would then go round in a circle.
    EXPECT_EQ(vxShareDataStart(first.instance(), owner.instance()), Status::refused);
    EXPECT_EQ(vxShareDataStart(owner.instance(), owner.instance()), Status::refused);
    EXPECT_EQ(&ownerOfRows(second.instance()), &owner.instance());

    first.groupBy({"name"});
    const Attr ofGroup = first.compile("sum(x for group 1)"), ofAll = second.compile("sum(x)");
    EXPECT_EQ(first.evaluate(ofGroup, 1) + " " + second.evaluate(ofAll), "2 3");
    // Row 1 counts from 0, so x of b changes from 2 to 5. The group of b then gives 5 and the
    // total 1 + 5 = 6. Both expressions were evaluated before, so a result kept from that time
    // would show up here.
    vxRowSetItemValue(second.instance(), 1, 2, 5.0);
    EXPECT_EQ(first.evaluate(ofGroup, 1) + " " + second.evaluate(ofAll), "5 6");
    // The order is set in one report and applied through another. It belongs to the shared rows,
    // so the owner is sorted too.
    sortBy(first.instance(), u"1D");
    vxResortRows(second.instance());
    EXPECT_EQ(owner.names() + ", " + first.names(), "b a, b a");

    first.instance().rows.view->select(1, true);
    EXPECT_FALSE(owner.instance().rows.view->isSelected(1));

    vxShareDataStop(first.instance());
    // After the end of sharing, `first` is empty: its earlier row "lost" does not come back.
    EXPECT_EQ(first.names() + second.names(), "b a");
    destroyInstance(owner.instance());
    // A report that outlives the owner is left with an empty set of rows of its own, which can be
    // filled again.
    EXPECT_EQ(second.names(), "");
    second.add({"c"});
    EXPECT_EQ(second.names(), "c");
}

TEST(SharedRows, needColumnsOfTheSameTypes) {
    SmallReport owner({"a"}), view({"b"});
    view.instance().table->columns[2].type = ColumnType::datetime;
    EXPECT_EQ(vxShareDataStart(owner.instance(), view.instance()), Status::ok) << "dates and datetimes are alike";
    vxShareDataStop(view.instance());
    view.instance().table->columns[0].type = ColumnType::number;
    EXPECT_EQ(vxShareDataStart(owner.instance(), view.instance()), Status::refused);
}

namespace {

// A report with a nested report, which has rows of its own for each row of the parent.
struct Nested {
    SmallReport parent{"a", "b"}, child{"own"};
    VX_GOB_TEXT object;

    Nested() {
        for (const int row : {0, 1}) addNestEntry(parent.instance(), object, row, child.instance());
        child.instance().nest->objectNumber = 3;
        // While `second` exists, the child works with the rows that belong to row 1 of the parent,
        // so x and y go there. Afterwards it has its own rows again, here "own".
        const EnteredChild second(parent.instance(), object, 1);
        child.add({"x", "y"});
    }
    std::string namesFor(int row) const {
        // Entering fails if the parent's row has no entry for the child, or if the child is
        // already entered for another row.
        const EnteredChild entered(parent.instance(), object, row);
        return entered ? child.names() : "none";
    }
};

}  // namespace

TEST(NestedRows, belongToTheRowOfTheParent) {
    Nested nest;
    // Row 0 has an entry without rows, which gives an empty text. Row 2 has no entry at all, which
    // gives "none".
    EXPECT_EQ(nest.namesFor(0) + "|" + nest.namesFor(1) + "|" + nest.namesFor(2), "|x y|none");
    EXPECT_EQ(nest.child.names(), "own");
    {
        const EnteredChild first(nest.parent.instance(), nest.object, 0);
        EXPECT_EQ(nest.namesFor(1), "none") << "it is entered for another row";
        EXPECT_EQ(nest.namesFor(0), "");
        // The inner entry for row 0 has ended in namesFor, but the outer one still holds, so z
        // goes to row 0 of the parent.
        nest.child.add({"z"});
        EXPECT_EQ(toUtf8(vxNestRowPathName(nest.child.instance())), "1");
        EXPECT_EQ(toUtf8(vxNestObjectPathName(nest.child.instance())), "3");
    }
    sortBy(nest.parent.instance(), u"1D");
    vxResortRows(nest.parent.instance());
    EXPECT_EQ(nest.namesFor(0) + "|" + nest.namesFor(1), "x y|z") << "they go where the row goes";

    vxRowDelete(nest.parent.instance(), 0);
    EXPECT_EQ(nest.namesFor(0), "z");
    int children = 0;
    forEachNestedChild(nest.parent.instance(), [&](VX_INSTANCE&) { ++children; });
    EXPECT_EQ(children, 1);

    // The handle is taken before the reset, which destroys the nested report. Only a handle can be
    // looked up afterwards.
    const InstanceHandle child = nest.child.instance().handle;
    vxResetRows(nest.parent.instance());
    EXPECT_EQ(findInstance(child), nullptr);
}

TEST(NestedRows, canComeFromAReportThatSharesItsRows) {
    Nested nest;
    SmallReport source({"s"});
    // A nested report can receive shared rows but cannot be the owner of them.
    EXPECT_EQ(vxShareDataStart(nest.child.instance(), source.instance()), Status::refused);
    EXPECT_EQ(vxShareDataStart(source.instance(), nest.child.instance()), Status::ok);
    EXPECT_EQ(nest.namesFor(0) + "|" + nest.namesFor(1), "s|x y") << "a composite shows its child in the first row";
    destroyInstance(source.instance());
    EXPECT_EQ(nest.namesFor(0), "");
}

// The program destroys the parent report while the engine is working with a nested one.
TEST(NestedRows, areKeptWhileTheEngineUsesThem) {
    Nested nest;
    const EnteredChild entered(nest.parent.instance(), nest.object, 1);
    destroyInstance(nest.parent.instance());
    EXPECT_THROW(checkPinned(), InstanceGone);
    // `entered` keeps the nested report and its rows x and y readable after the parent is gone,
    // and checkPinned tells the engine to stop by throwing. As a later local variable, `entered`
    // is also destroyed before `nest`.
    EXPECT_EQ(entered->rows.set->count(), 2);
}
