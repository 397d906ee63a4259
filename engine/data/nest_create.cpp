// Creates nested reports when they are needed, and gets the rows that a nested report shows in one row of its parent.
#include "engine/data/arguments.h"
#include "engine/data/data.h"
#include "engine/data/database/select.h"
#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/report_library.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/expr/value_text.h"
#include "engine/messages/messages.h"
#include "engine/model/embedded.h"
#include "engine/notify/notify.h"

#include <algorithm>
#include <optional>
#include <utility>

VX_INSTANCE& connectionOwnerFor(VX_INSTANCE& parent) {
    VX_INSTANCE& top = outermost(parent);
    VX_INSTANCE& owner = outermost(ownerOfRows(top));
    return !isConnectable(retrieveState(top)) && isConnectable(retrieveState(owner)) ? owner : top;
}

namespace {

int numberOf(VX_INSTANCE& parent, const VX_GOB& wanted) {
    int number = 0, found = 0;
    forEachObject(parent, [&](const VX_GOB& object) {
        if (object.kind == ObjectKind::report) ++number;
        if (&object == &wanted) found = number;
    });
    return found;
}

// Sets the counter of changes of the parent back at the end of its block, because creating a child increases the
// counter. Nothing has to be computed again: the code that creates the child uses it at once, for example to compute a
// height.
class UnnoticedChange {
public:
    explicit UnnoticedChange(VX_INSTANCE& parent) : view_(parent.rows.view) {
        if (view_->children) before_ = view_->children->changes;
    }
    ~UnnoticedChange() {
        if (view_->children) view_->children->changes = before_;
    }
    UnnoticedChange(const UnnoticedChange&) = delete;
    UnnoticedChange& operator=(const UnnoticedChange&) = delete;

private:
    const std::shared_ptr<RowView> view_;
    std::uint64_t before_ = 0;
};

VX_INSTANCE* refuse(VX_INSTANCE& parent, const VX_GOB_REPORT& object, MessageName message) {
    nestState(parent).withoutChild.push_back(&object);
    // Keep the message for the program, too. Without a window, showMessage() does not show it.
    VX_INSTANCE& shown = outermost(parent);
    shown.messageText = vxFormatMessage(message, {object.dataObject});
    showMessage(shown, shown.messageText);
    return nullptr;
}

// Returns the child of a report object. There is one child for all rows of the parent. Returns null if it cannot be
// created.
VX_INSTANCE* childOf(VX_INSTANCE& parent, const VX_GOB_REPORT& object) {
    if (VX_INSTANCE* const child = sharedChild(parent, object)) return child;
    for (const auto* refused : {&nestState(parent).withoutChild, &nestState(parent).unopened})
        if (std::ranges::find(*refused, &object) != refused->end()) return nullptr;
    if (object.dataObject.empty()) return nullptr;
    if (wouldNestInItself(parent, object.dataObject)) return refuse(parent, object, MessageName::nestedInItself);
    // Note the object before openReport() can show an error message. The window may be painted while the user reads it,
    // and must not try to open the report again.
    nestState(parent).unopened.push_back(&object);
    VX_INSTANCE* const child = openReport(parent, object.dataObject, ReportUse::nested);
    if (!child) return nullptr;
    std::erase(nestState(parent).unopened, &object);
    const bool isCrosstab = child->processing == Processing::crosstab;
    if (child->processing == Processing::richText ||
        (isCrosstab && !object.arguments.empty() && parent.processing != Processing::composite)) {
        destroyInstance(*child);
        return refuse(parent, object, isCrosstab ? MessageName::nestedCrosstabArguments : MessageName::nestedRichText);
    }
    child->entryName = object.dataObject;
    child->zoom = parent.zoom;
    child->previewZoom = parent.previewZoom;
    child->print.preview = parent.print.preview;
    nestState(*child).objectNumber = numberOf(parent, object);
    // Add the child even if its rows have to wait for the database (see mustWait()). Otherwise sharedChild() would not
    // find it, and each attempt would open the report again.
    addChild(parent, object, *child);
    return child;
}

// Evaluates the arguments that a report object passes to its child. Returns std::nullopt if they do not match those
// that the child declares. A child that declares none gets none.
std::optional<GivenArguments> vxEvalNestedArguments(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row,
                                                    RowBuffer buffer, VX_INSTANCE& child) {
    const std::vector<RetrievalArgument>& declared = child.table->arguments;
    GivenArguments given;
    if (declared.empty()) return given;
    VX_EVAL_CONTEXT context(parent, row);
    context.buffer = buffer;
    const auto isMoment = [](ColumnType type) { return type == ColumnType::datetime || type == ColumnType::date; };
    bool suits = object.arguments.size() == declared.size();
    for (std::size_t i = 0; suits && i < declared.size(); ++i) {
        const Value value = evalExactValue(object.arguments[i], context);
        checkPinned();
        const ColumnType wanted = declared[i].type, type = columnTypeOf(object.arguments[i]);
        const bool isText = type == ColumnType::text;
        const bool sameKind = wanted == ColumnType::text   ? isText
                              : isMoment(wanted)           ? isMoment(type)
                              : wanted == ColumnType::time ? type == ColumnType::time
                                                           : !isText && !isMoment(type) && type != ColumnType::time;
        suits = sameKind || (declared[i].isList && isText);
        if (isNull(value))
            given.push_back({.type = wanted, .values = {Value()}, .isList = declared[i].isList});
        else if (declared[i].isList)
            given.push_back(vxRetrievalArgFromText(declared[i], vxValueToPlainText(value, type), NumberForm::regional));
        else
            given.push_back({.type = wanted, .values = {value}});
    }
    if (suits) return given;
    VX_INSTANCE& shown = outermost(parent);
    shown.messageText = vxFormatMessage(MessageName::badNestArguments);
    // Shows no message if a composite report passes no arguments. Its only row has no values to pass, and the program
    // retrieves the children itself.
    const bool isForProgram = parent.processing == Processing::composite && object.arguments.empty();
    if (!isForProgram && !std::exchange(nestState(child).toldOfArguments, true)) showMessage(shown, shown.messageText);
    return {};
}

void copyRows(const RowSet& from, RowSet& to) {
    for (const RowId row : from.rows()) {
        const RowId copied = to.append();
        for (int column = 1; column <= from.columnCount(); ++column) to.store(copied, column, from.value(row, column));
    }
}

// Returns rows that can be copied, so that none have to be retrieved. These are the rows that the child had when it was
// opened. A crosstab needs the same rows for each row of the parent, because its columns are made from its rows. So if
// it already has rows for another row of the parent, these can be copied, too.
const RowSet* readyRows(VX_INSTANCE& child, const RowSet& own) {
    if (own.count() > 0) return &own;
    if (child.processing != Processing::crosstab) return nullptr;
    for (const ShownRows* rows : allRowsOf(child))
        if (rows->set && rows->set->count() > 0) return rows->set.get();
    return nullptr;
}

// If there is no database, an event gives the program the chance to provide one.
bool hasDatabase(VX_INSTANCE& child, VX_INSTANCE& parent) {
    const auto isThere = [&] { return isConnectable(retrieveState(connectionOwnerFor(parent))); };
    if (retrieveState(child).transaction || isThere()) return true;
    vxNotifyHost(outermost(parent), VX_EVENT_TRANSACTION_NEEDED);
    checkPinned();
    return isThere() || isConnectable(retrieveState(child));
}

bool retrieve(VX_INSTANCE& child, VX_INSTANCE& parent, const GivenArguments& arguments) {
    RetrieveState& state = retrieveState(child);
    RetrieveState& top = retrieveState(connectionOwnerFor(parent));
    const bool borrows = !state.transaction;
    if (borrows) state.transaction = top.transaction;
    if (borrows && !state.transaction) state.parameters = top.parameters;
    const bool isRead = vxRetrieveRows(child, {.arguments = &arguments, .isWatched = false}).status() == Status::ok;
    checkPinned();
    if (borrows) state.transaction.reset();
    return isRead;
}

// Whether the child has to be retrieved later, because the database is still computing other rows, such as those of the
// parent. The window may be painted meanwhile.
bool mustWait(VX_INSTANCE& child, VX_INSTANCE& parent) {
    const auto& own = retrieveState(child).transaction;
    const auto& database = own ? own : retrieveState(connectionOwnerFor(parent)).transaction;
    return database && database->isComputing();
}

bool isEntered(const std::shared_ptr<NestEntry>& entry) {
    const VX_INSTANCE* const child = findInstance(entry->child);
    return child && child->nest->entered == entry;
}

// Removes the children that could not be retrieved and have no rows, so that they are tried again. Those that are in
// use stay.
void forgetUnread(RowView& view) {
    if (!view.children) return;
    for (auto& [row, entries] : view.children->entries) {
        std::erase_if(entries, [](const std::shared_ptr<NestEntry>& entry) {
            const bool isRead = entry->read == NestEntry::Read::done || entry->read == NestEntry::Read::old;
            // Even if the rows could not be retrieved, the program or the user may have added some.
            const bool isEmpty = !entry->rows.set || entry->rows.set->count() == 0;
            return !isRead && isEmpty && !isEntered(entry);
        });
        for (const auto& entry : entries) forgetUnread(*entry->rows.view);
    }
    ++view.children->changes;
}

// Whether the rows of this report, or of one around it, were loaded from a file. Such a report may have no database at
// all.
bool cameFromFile(const VX_INSTANCE& parent) {
    for (const VX_INSTANCE* level = &parent; level; level = level->nest ? level->nest->parent : nullptr)
        if (level->rows.view->children && level->rows.view->children->stored) return true;
    return false;
}

// Whether the child already has an entry (NestEntry) for this row of the parent. The entry can be without rows, for
// example because the arguments of the report object did not match those that the child declares. If the child was
// closed, or if the entry is outdated and not in use, removes the entry and returns false.
bool isThere(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, RowBuffer buffer) {
    const std::shared_ptr<NestEntry> entry = vxNestGetChildEntry(parent, object, row, buffer);
    if (!entry) return false;
    if (isEntered(entry) || (entry->read != NestEntry::Read::old && findInstance(entry->child))) return true;
    std::erase(parent.rows.view->children->entries[parent.rows.set->rows(buffer)[row]], entry);
    return false;
}

// Gets the rows of a child for one row of the parent. Call vxNestEnterChild() for this row first.
NestEntry::Read readChild(VX_INSTANCE& child, const RowSet& own, VX_INSTANCE& parent, const VX_GOB_REPORT& object,
                          int row, RowBuffer buffer) {
    using enum NestEntry::Read;
    using Found = StoredChildRows::Found;
    const std::shared_ptr<StoredChildRows> stored = parent.rows.view->children->stored;
    const Found found = stored ? stored->load(child) : Found::nothing;
    if (found == Found::rows) return done;
    if (const RowSet* const ready = readyRows(child, own)) {
        copyRows(*ready, *child.rows.set);
        vxRegroupRows(child);
        return done;
    }
    const bool needsFile = found == Found::damage;
    if (!object.criteria.empty()) {
        // Leaves the child without rows, because without the criteria it would get all of them.
        if (!takesCriteria(child)) return done;
        queryState(child).added = criteriaFromText(child, object.criteria);
    }
    const auto arguments = vxEvalNestedArguments(parent, object, row, buffer, child);
    if (!arguments) return failed;
    if (child.table->dataSource == VX_TABLE::DataSource::none) return needsFile ? failed : done;
    if (child.table->dataSource == VX_TABLE::DataSource::unbound) return makeTheOneRow(child), done;
    const bool isConnected = hasDatabase(child, parent);
    if (isConnected || !cameFromFile(parent)) {
        child.nest->entered->isFromDatabase = true;
        return retrieve(child, parent, *arguments) ? done : failed;
    }
    if (needsFile) return failed;
    if (!vxSetRetrieveArgs(child, *arguments)) return failed;
    return stored && stored->lend(child) == Found::rows ? done : nowhere;
}

}  // namespace

bool vxNestCreateChild(VX_INSTANCE& parent, const VX_GOB_REPORT& object, int row, RowBuffer buffer) {
    if (isThere(parent, object, row, buffer)) return true;
    if (!parent.rows.set || row < 0 || row >= parent.rows.set->count(buffer) || parent.queryMode) return false;
    Operation operation(parent);
    const UnnoticedChange unnoticed(parent);
    VX_INSTANCE* const child = childOf(parent, object);
    if (!child) return false;
    operation.pin(*child);
    if (child->nest->entered) return child->nest->isAwaited = true;
    if (mustWait(*child, parent)) {
        retrieveState(parent).owesChildren = true;
        // If the parent is being printed or saved, that has to fail, because these rows would be missing.
        VX_INSTANCE& printed = outermost(parent);
        ++retrieveState(printed).unreadChildren;
        printed.messageText = vxFormatMessage(MessageName::rowsAreComing);
        return false;
    }
    const RowId id = parent.rows.set->rows(buffer)[row];
    addNestEntry(parent, object, row, *child, buffer);
    const std::shared_ptr<NestEntry> entry = vxNestGetChildEntry(parent, object, row, buffer);

    const std::shared_ptr<RowSet> own = child->rows.set;
    {
        const EnteredChild entered(parent, object, row, buffer);
        if (!entered) return true;
        entry->read = readChild(*child, *own, parent, object, row, buffer);
        entry->changesWhenRead = changesOf(child->rows);
    }
    if (entry->read == NestEntry::Read::failed) ++retrieveState(outermost(parent)).unreadChildren;
    nestState(*child).readRows.add(parent, *child, id, entry);
    return true;
}

namespace {

void openAgain(VX_INSTANCE& parent) {
    if (!parent.nest) return;
    parent.nest->unopened.clear();
    for (const InstanceHandle handle : parent.nest->children)
        if (VX_INSTANCE* const child = findInstance(handle)) openAgain(*child);
}

}  // namespace

NeededChildren::NeededChildren(VX_INSTANCE& parent)
    : parent_(parent), unreadBefore_(retrieveState(outermost(parent)).unreadChildren) {
    retrieveState(outermost(parent)).reportedFailures.clear();
    openAgain(parent);
    if (parent.rows.view) forgetUnread(*parent.rows.view);
}

bool NeededChildren::areRead() const { return retrieveState(outermost(parent_)).unreadChildren == unreadBefore_; }
