// Nested reports: a report object shows another report, its child. In the detail band, it shows the child once for each
// row of the parent.
//
// There is one child instance for all these rows. What belongs to a row of the parent is kept in an entry for this row:
// the rows of the child, everything that is known about them, and their filter. To work with the child, you enter it
// for a row. Then its own rows and those of the entry are exchanged, until you leave the child. It can be entered for
// one row at a time, but several times for the same row. Leave it as often as you have entered it.
//
// The rows of a nested report are retrieved when they are needed: to draw, print or read them. If a child has too many
// rows in all its entries together, it can drop the rows of entries that were not used lately and have no changes. They
// are retrieved again when they are needed (ReadRows). So code that goes through all rows of the parent calls
// vxNestCreateChild() for each of them, and keeps no pointer to the rows of the child.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"

#include <deque>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

struct VX_GOB_REPORT;

// What belongs to one row of the parent: the rows that the child has for it, and what is known about them.
struct NestEntry {
    const VX_GOB* object = nullptr;
    InstanceHandle child = 0;
    // The rows of the child for this row of the parent. vxNestEnterChild() exchanges them with the rows that the child
    // has itself, and vxNestLeaveChild() exchanges them back.
    ShownRows rows;
    Attr filter;
    enum class Read : std::uint8_t {
        done,
        failed,   // the rows could not be read, or the arguments do not match those of the child
        nowhere,  // the parent was loaded from a file that has no rows for the child, and there is no database
        old       // the report object passes other arguments now
    } read = Read::done;
    bool isFromDatabase = false;
    std::uint64_t changesWhenRead = 0;  // changesOf(rows) when the rows were read
    bool wasEntered = false;            // since ReadRows has last checked whether it can be dropped
};

// The rows of nested reports that were loaded from a file together with the rows of the parent. They are valid until
// the rows of the parent are discarded, or until forget() is called.
struct StoredChildRows {
    virtual ~StoredChildRows() = default;
    enum class Found : std::uint8_t { rows, nothing, damage };
    // Loads the rows that were stored for one row of the parent. Call vxNestEnterChild() for this row first.
    virtual Found load(VX_INSTANCE& child) = 0;
    // Loads the rows that were stored for another row of the parent with the same arguments. The child must have these
    // arguments already.
    virtual Found lend(VX_INSTANCE& child) = 0;
    virtual void forget(const VX_GOB& object) = 0;  // call it if the object shows something else now
};

struct NestedRows {
    // Grows when rows of a child may have changed, but not when vxNestCreateChild() gets them.
    std::uint64_t changes = 0;
    std::unordered_map<RowId, std::vector<std::shared_ptr<NestEntry>>> entries;  // by row of the parent
    std::shared_ptr<StoredChildRows> stored;                                     // null if there are none

    // For each report object, by row of the parent: a hash of the child's rows if they were dropped, otherwise 0.
    std::unordered_map<const VX_GOB*, std::vector<std::uint32_t>> dropped;
    // Rows of the parent for which a child had other texts or numbers when it was retrieved again.
    std::vector<RowId> changedOnReload;
};

// Keeps track of the sets of rows that were read for one child. If they have too many rows together, drops sets that
// were not used lately, provided that they can be read again.
class ReadRows {
public:
    void add(VX_INSTANCE& parent, VX_INSTANCE& child, RowId row, const std::shared_ptr<NestEntry>& entry);

    static inline std::int64_t most = 400'000;  // about how many rows are kept; tests set a smaller number
    // A window can show this many sets at once, so they are kept however many rows they have.
    static inline std::ptrdiff_t minSets = 500;

private:
    struct OfRow {
        std::weak_ptr<NestEntry> entry;
        std::weak_ptr<RowSet> rowsAround;
        std::weak_ptr<RowView> viewAround;
        RowId row;  // the row of the parent
        std::int64_t weight;
    };
    void dropOldest(bool canRead);

    std::deque<OfRow> all_;
    std::int64_t weight_ = 0;
};

// The reports around an instance, and those within it.
struct NestState {
    VX_INSTANCE* parent = nullptr;  // null for the outermost report
    const VX_GOB* object = nullptr;
    int objectNumber = 0;  // the number of its report object in the parent when the child was created, from 1
    std::vector<InstanceHandle> children;
    // Report objects that cannot have a child. Creating one is not tried again until the children are destroyed.
    std::vector<const VX_GOB*> withoutChild;
    std::vector<const VX_GOB*> unopened;  // report objects whose report was not found or is not valid

    std::shared_ptr<NestEntry> entered;
    // The row of the parent for which the child was last entered. The child has its rows for this row of the parent
    // until vxNestLeaveChild() is called.
    RowId parentRow = 0;
    int enterCount = 0;
    std::uint64_t changesBefore = 0;  // changesOf(rows) when the child was entered
    // The rows of the child were needed for another row of the parent while the child was still working with those for
    // parentRow. So vxNestLeaveChild() has the window painted again, which then gets the rows.
    bool isAwaited = false;
    // The user has been told that the arguments do not match. Otherwise the message would come for each row of the
    // parent.
    bool toldOfArguments = false;
    ReadRows readRows;

    void close();  // destroys the children
};
NestState& nestState(VX_INSTANCE& instance);
inline bool isNestedChild(const VX_INSTANCE& instance) { return instance.nest && instance.nest->parent; }
VX_INSTANCE& outermost(VX_INSTANCE& instance);  // the report itself if it is not nested

// Creates the child of a report object for a row of the parent and gets its rows, unless that was done before. Returns
// true even if the rows cannot be retrieved. Returns false if there is no child, for example because the report cannot
// be opened, or because the database is busy.
//
// The child may be working with its rows for another row of the parent (see vxNestEnterChild()). Then this function
// returns true without getting any rows. When the child is left, the window is painted again, which calls this function
// again.
bool vxNestCreateChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, RowBuffer buffer = {});

// The child that a report object has for all rows of the parent. Null until it is needed.
VX_INSTANCE* sharedChild(VX_INSTANCE& parent, const VX_GOB& object);

// Create this before you print or save a report with its children. Those that could not be opened or retrieved for the
// window are then tried again.
class NeededChildren {
public:
    explicit NeededChildren(VX_INSTANCE& parent);
    // False if opening or retrieving a child has failed since the constructor was called.
    bool areRead() const;

private:
    VX_INSTANCE& parent_;
    const int unreadBefore_;
};

// Makes an instance the child of a report object. It is destroyed with the parent.
void addChild(VX_INSTANCE& parent, const VX_GOB& object, VX_INSTANCE& child);
// Adds the entry of a child for a row of the parent, with no rows yet. Calls addChild() if necessary.
NestEntry& addNestEntry(VX_INSTANCE& parent, const VX_GOB& object, int row, VX_INSTANCE& child, RowBuffer buffer = {});
std::shared_ptr<NestEntry> vxNestGetChildEntry(VX_INSTANCE& parent, const VX_GOB& object, int row,
                                               RowBuffer buffer = {});  // null if there is none
// Frees the children of all rows that the parent has now.
void vxNestFreeAllChildren(VX_INSTANCE& parent);
void nestFreeChildren(VX_INSTANCE& parent, const VX_GOB& object);  // the children of one report object
// Marks the rows of this object's child as outdated, so that they are retrieved again when they are needed. Does this
// for all rows of the parent, also those that it does not show now (see allEntriesOf()). Leaves out a row of the parent
// if the child, or a report that is nested in it, has unsaved changes for this row.
void markChildrenStale(VX_INSTANCE& parent, const VX_GOB& object);

std::uint64_t changesOf(const ShownRows& rows);  // also counts changes in nested reports

// Returns the entries of a nested report for all rows of its parent; none if the report is not nested. This includes
// rows that the parent does not show now, because it is in query mode, or because they belong to other rows of the
// report around the parent.
std::vector<NestEntry*> allEntriesOf(const VX_INSTANCE& instance);
// Returns the sets of rows that an instance can show. A nested report has one in each of its entries, and one that
// belongs to no row.
std::vector<ShownRows*> allRowsOf(VX_INSTANCE& instance);

// Gives a child the rows and the filter that it has for this row of the parent, until vxNestLeaveChild() is called.
// Returns null if the row of the parent has no such child, or if the child is still working with its rows for another
// row.
VX_INSTANCE* vxNestEnterChild(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer = {});
void vxNestLeaveChild(VX_INSTANCE& child);

// Enters a child, and leaves it at the end of the block.
class EnteredChild {
public:
    EnteredChild(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer = {});
    ~EnteredChild();
    EnteredChild(const EnteredChild&) = delete;
    EnteredChild& operator=(const EnteredChild&) = delete;

    explicit operator bool() const { return child_; }
    VX_INSTANCE& operator*() const { return *child_; }
    VX_INSTANCE* operator->() const { return child_; }

private:
    Operation operation_;  // pins the child, because the program may destroy it meanwhile
    VX_INSTANCE* child_;
};

// Enters several reports that are nested in each other (see vxNestEnterChild()). The destructor leaves them, the
// innermost report first.
struct EnteredReports {
    // Enters a child for a row of its parent, as vxNestEnterChild() does. If the child was not created for this row
    // yet, calls vxNestCreateChild() first. If the reports around the child are not entered yet, enters them, too, each
    // for the first row of its own parent. Returns false if that is not possible, for example because one of them has
    // no rows.
    bool enter(VX_INSTANCE& child, int row);

    std::vector<std::unique_ptr<EnteredChild>> all;
    ~EnteredReports() {
        while (!all.empty()) all.pop_back();
    }
};

// Inserts the only row of a composite report. Such a report consists of other reports, which are in this row.
void makeTheOneRow(VX_INSTANCE& instance);

// Goes through the rows in the primary buffer. Enters each child that was created for the row (see vxNestEnterChild()),
// and calls `visit` while it is entered. Does the same for the reports nested in the child. Leaves out a child that is
// already working with its rows for another row.
void forEachNestedChild(VX_INSTANCE& parent, const std::function<void(VX_INSTANCE& child)>& visit);

int vxNestDepth(const VX_INSTANCE& instance);  // 0 for the outermost
bool wouldNestInItself(const VX_INSTANCE& parent, const Text& definition);

// Return parts of the names under which the rows of a child are stored, such as "3_1_2". There is a number for the
// child, one for the report in which it is nested, and so on, without the outermost report. vxNestObjectPathName()
// takes the numbers of the report objects that show these reports. vxNestRowPathName() takes the numbers of the rows in
// which these reports are shown. All numbers count from 1.
Text vxNestObjectPathName(const VX_INSTANCE& child);
Text vxNestRowPathName(const VX_INSTANCE& child);
