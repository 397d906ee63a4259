// Nested reports: a report object shows another report, its child, once for every row of the parent.
//
// One child instance serves all these rows. What belongs to a row of the parent, the child's rows with all that the
// child knows of them and its filter, waits in an entry of this row. To work with the child is to enter it for a row:
// its own rows and those of the entry change places until the child is left. It can be entered for one row at a time,
// and again for the same one; leave it as often.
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

// The child of one report object for one row of the parent.
struct NestEntry {
    const VX_GOB* object = nullptr;
    InstanceHandle child = 0;
    ShownRows rows;  // while the child is entered: the child's own
    Attr filter;
    enum class Read : std::uint8_t {
        done,
        failed,   // the database, or the file, did not give its rows
        nowhere,  // it came from a file that has none for it, and there is no database
        old       // its arguments are others now
    } read = Read::done;
    bool isFromDatabase = false;
    std::uint64_t changesWhenRead = 0;  // of its rows
    bool wasEntered = false;            // since somebody looked whether it is still needed
};

// Rows of children that came from a file with the rows around them. They belong to these rows until the report that
// shows them, or the child, is read again.
struct StoredChildRows {
    virtual ~StoredChildRows() = default;
    enum class Found : std::uint8_t { rows, nothing, damage };
    virtual Found load(VX_INSTANCE& child) = 0;  // that is entered
    // Those of another row that were read for the same arguments, which the child has already
    virtual Found lend(VX_INSTANCE& child) = 0;
    virtual void forget(const VX_GOB& object) = 0;  // it shows something else now
};

struct NestedRows {
    std::uint64_t changes = 0;  // advances when rows of a child may have changed
    std::unordered_map<RowId, std::vector<std::shared_ptr<NestEntry>>> entries;  // by row of the parent
    std::shared_ptr<StoredChildRows> stored;                                     // null for none

    // Rows of children that were dropped are read again. By object and row of the parent: what was in them, or 0.
    std::unordered_map<const VX_GOB*, std::vector<std::uint32_t>> dropped;
    std::vector<RowId> changedOnReload;  // each time when the rows that were read again are not what they were
};

// The rows of one child that were read, in the order in which that happened. Those that nobody needs any more and that
// can be read again make room for others.
class ReadRows {
public:
    void add(VX_INSTANCE& parent, VX_INSTANCE& child, RowId row, const std::shared_ptr<NestEntry>& entry);

    static inline std::int64_t most = 400'000;   // tests keep fewer
    static inline std::ptrdiff_t minSets = 500;  // more than are seen at once, however many rows each has

private:
    struct OfRow {
        std::weak_ptr<NestEntry> entry;
        std::weak_ptr<RowSet> rowsAround;
        std::weak_ptr<RowView> viewAround;
        RowId row;  // around it
        std::int64_t weight;
    };
    void dropOldest(bool canRead);

    std::deque<OfRow> all_;
    std::int64_t weight_ = 0;
};

// What an instance knows of the reports around and in it.
struct NestState {
    VX_INSTANCE* parent = nullptr;  // none for the outermost
    const VX_GOB* object = nullptr;
    int objectNumber = 0;  // of the report object, from 1
    std::vector<InstanceHandle> children;
    std::vector<const VX_GOB*> withoutChild;  // report objects that can have none: nobody tries again
    std::vector<const VX_GOB*> unopened;      // whose report was not found, or has a mistake

    std::shared_ptr<NestEntry> entered;
    RowId parentRow = 0;  // it is entered for
    int enterCount = 0;
    std::uint64_t changesBefore = 0;  // of its rows, when it was entered
    bool isAwaited = false;           // meanwhile, by another row of the parent that has never been read
    bool toldOfArguments = false;     // that they do not suit it: once, not for each row of the parent
    ReadRows readRows;

    void close();  // destroys the children
};
NestState& nestState(VX_INSTANCE& instance);
inline bool isNestedChild(const VX_INSTANCE& instance) { return instance.nest && instance.nest->parent; }
VX_INSTANCE& outermost(VX_INSTANCE& instance);  // of the reports around it, or itself

// Makes the child of a report object for a row of the parent and fills it, unless it is there. False when there can be
// none; why, was told. While it is entered for another row, this one has to wait.
bool vxNestCreateChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, RowBuffer buffer = {});

VX_INSTANCE* sharedChild(VX_INSTANCE& parent, const VX_GOB& object);  // of all rows; null until one needs it

// For whoever prints or saves a report with its children. What could not be opened or read for the window is tried
// again.
class NeededChildren {
public:
    explicit NeededChildren(VX_INSTANCE& parent);
    bool areRead() const;  // those that were wanted since

private:
    VX_INSTANCE& parent_;
    const int unreadBefore_;
};

// Makes the child show rows of its own for a row of the parent. An object has the same child for all rows.
NestEntry& addNestEntry(VX_INSTANCE& parent, const VX_GOB& object, int row, VX_INSTANCE& child, RowBuffer buffer = {});
std::shared_ptr<NestEntry> vxNestGetChildEntry(VX_INSTANCE& parent, const VX_GOB& object, int row,
                                               RowBuffer buffer = {});  // or null
void vxNestFreeAllChildren(VX_INSTANCE& parent);                        // of all rows
void nestFreeChildren(VX_INSTANCE& parent, const VX_GOB& object);       // of one object
// when they are wanted; what was changed there stays
void markChildrenStale(VX_INSTANCE& parent, const VX_GOB& object);

std::uint64_t changesOf(const ShownRows& rows);  // and of those within them

// All rows that an instance can show: a child has others for every row of its parent.
std::vector<ShownRows*> allRowsOf(VX_INSTANCE& instance);

// Null when the row has no child there, or the child is entered for another row.
VX_INSTANCE* vxNestEnterChild(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer = {});
void vxNestLeaveChild(VX_INSTANCE& child);

// Enters a child and leaves it at the end, whatever happens.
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
    Operation operation_;  // pins the child, which the host may destroy meanwhile
    VX_INSTANCE* child_;
};

// Those within each other: the innermost is left first.
struct EnteredReports {
    // Enters a child, and before it those around it, for their first rows. False when there are no rows for one.
    bool enter(VX_INSTANCE& child, int row);

    std::vector<std::unique_ptr<EnteredChild>> all;
    ~EnteredReports() {
        while (!all.empty()) all.pop_back();
    }
};

// A report made of others has one row, which holds them.
void makeTheOneRow(VX_INSTANCE& instance);

// Visits the children of every row, each entered, and then those within them.
void forEachNestedChild(VX_INSTANCE& parent, const std::function<void(VX_INSTANCE& child)>& visit);

int vxNestDepth(const VX_INSTANCE& instance);  // 0 for the outermost
bool wouldNestInItself(const VX_INSTANCE& parent, const Text& definition);

// Names of stored data of a child: the numbers of the report objects, or of the parents' rows from 1, innermost first.
Text vxNestObjectPathName(const VX_INSTANCE& child);
Text vxNestRowPathName(const VX_INSTANCE& child);
