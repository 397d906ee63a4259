// Nested reports: a report object shows another report, its child, once for each row of the parent.
//
// There is one child instance for all these rows. What belongs to a row of the parent is kept in an entry for this row:
// the rows of the child, everything that is known about them, and their filter. To work with the child, you enter it
// for a row. Then its own rows and those of the entry are exchanged, until you leave the child. It can be entered for
// one row at a time, but several times for the same row. Leave it as often as you have entered it.
//
// The rows of a nested report are retrieved when they are needed: to draw, print or read them. If there are many, those
// that were not used lately and have no changes are dropped, and retrieved again when needed (ReadRows). So code that
// goes through all rows of the parent calls vxNestCreateChild() for each of them, and keeps no pointer to the rows.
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
    ShownRows rows;  // While the child is entered for this row, these are the rows that the child had before.
    Attr filter;
    enum class Read : std::uint8_t {
        done,
        failed,   // the rows could not be read from the database or the file
        nowhere,  // the file from which the reports were loaded has no rows for the child, and there is no database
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
    virtual Found load(VX_INSTANCE& child) = 0;  // the child must be entered
    // Loads the rows that were stored for another row of the parent with the same arguments. The child must have these
    // arguments already.
    virtual Found lend(VX_INSTANCE& child) = 0;
    virtual void forget(const VX_GOB& object) = 0;  // call it if the object shows something else now
};

struct NestedRows {
    std::uint64_t changes = 0;  // grows when rows of a child may have changed
    std::unordered_map<RowId, std::vector<std::shared_ptr<NestEntry>>> entries;  // by row of the parent
    std::shared_ptr<StoredChildRows> stored;                                     // null if there are none

    // For each report object, by row of the parent: a hash of the child's rows if they were dropped, otherwise 0.
    std::unordered_map<const VX_GOB*, std::vector<std::uint32_t>> dropped;
    // Rows of the parent for which a child had other rows when it was retrieved again.
    std::vector<RowId> changedOnReload;
};

// The rows that were retrieved for one child, the oldest first. If there are too many, those that are not needed now
// and can be retrieved again are dropped.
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
    int objectNumber = 0;  // its number among the report objects of the parent, from 1
    std::vector<InstanceHandle> children;
    // Report objects that cannot have a child. Creating one is not tried again.
    std::vector<const VX_GOB*> withoutChild;
    std::vector<const VX_GOB*> unopened;  // report objects whose report was not found or is not valid

    std::shared_ptr<NestEntry> entered;
    RowId parentRow = 0;  // the row of the parent for which the child is entered
    int enterCount = 0;
    std::uint64_t changesBefore = 0;  // changesOf(rows) when the child was entered
    // Another row of the parent needs the child while it is entered, and has no rows for it yet.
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
// false if there is no child, for example because the report cannot be opened, or because the database is busy. If the
// child is entered for another row, this row has to wait until the child is left.
bool vxNestCreateChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, RowBuffer buffer = {});

// The child that a report object has for all rows of the parent. Null until it is needed.
VX_INSTANCE* sharedChild(VX_INSTANCE& parent, const VX_GOB& object);

// Create this before you print or save a report with its children. Those that could not be opened or retrieved for the
// window are then tried again.
class NeededChildren {
public:
    explicit NeededChildren(VX_INSTANCE& parent);
    bool areRead() const;  // false if a child was needed since then, but could not be opened or retrieved

private:
    VX_INSTANCE& parent_;
    const int unreadBefore_;
};

// Adds the entry of a child for a row of the parent, with no rows yet.
NestEntry& addNestEntry(VX_INSTANCE& parent, const VX_GOB& object, int row, VX_INSTANCE& child, RowBuffer buffer = {});
std::shared_ptr<NestEntry> vxNestGetChildEntry(VX_INSTANCE& parent, const VX_GOB& object, int row,
                                               RowBuffer buffer = {});  // null if there is none
void vxNestFreeAllChildren(VX_INSTANCE& parent);                        // the children of all rows
void nestFreeChildren(VX_INSTANCE& parent, const VX_GOB& object);       // the children of one report object
// Marks the rows that the child of this object has, in all rows of the parent, as outdated. They are retrieved again
// when they are needed. For a row of the parent in which the child has unsaved changes, they stay as they are.
void markChildrenStale(VX_INSTANCE& parent, const VX_GOB& object);

std::uint64_t changesOf(const ShownRows& rows);  // also counts changes in nested reports

// All rows that an instance can show. A child has others for each row of its parent.
std::vector<ShownRows*> allRowsOf(VX_INSTANCE& instance);

// Enters a child for a row of the parent. Returns null if the row has no such child, or if the child is entered for
// another row.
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

// Several children within each other. The innermost is left first.
struct EnteredReports {
    // Enters a child for a row of its parent. If the reports around it are not entered yet, enters them first, each for
    // its first row. Returns false if that is not possible, for example because one of them has no rows.
    bool enter(VX_INSTANCE& child, int row);

    std::vector<std::unique_ptr<EnteredChild>> all;
    ~EnteredReports() {
        while (!all.empty()) all.pop_back();
    }
};

// Inserts the only row of a composite report. Such a report consists of other reports, which are in this row.
void makeTheOneRow(VX_INSTANCE& instance);

// Visits the existing children of every row, each entered, and then those within them.
void forEachNestedChild(VX_INSTANCE& parent, const std::function<void(VX_INSTANCE& child)>& visit);

int vxNestDepth(const VX_INSTANCE& instance);  // 0 for the outermost
bool wouldNestInItself(const VX_INSTANCE& parent, const Text& definition);

// Names under which the rows of a child are stored, such as "3_1_2". They consist of the numbers of the report objects,
// or of the rows, around the child. The innermost comes first, and all count from 1.
Text vxNestObjectPathName(const VX_INSTANCE& child);
Text vxNestRowPathName(const VX_INSTANCE& child);
