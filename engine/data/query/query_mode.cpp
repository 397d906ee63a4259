/*
 * Lets a report show either its data or a grid of criteria, by swapping its rows with a second set
 * that the query state keeps aside. The toggles first let the edit in progress finish, then check
 * again that nothing uses the rows, and only then swap and notify the windows. While criteria are
 * shown, a DataRows object brings the data back for as long as it lives. Its counter makes the
 * toggles and the clearing refuse to run in the meantime.
 */
#include "engine/data/query/query_mode.h"

#include "engine/compiler/write.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/shown_rows.h"
#include "platform/db/select_notation.h"
#include "platform/db/sql_text.h"
#include "platform/text/unicode.h"

#include <utility>

namespace {

constexpr int criteriaRows = 24;

bool isShared(VX_INSTANCE& instance) { return !instance.data->sharedRows.expired(); }

RowId insertCriteriaRow(RowSet& criteria, int position) {
    const RowId row = criteria.insert(RowBuffer::primary, position);
    criteria.setMarks(row, {.isNew = true});
    return row;
}

// The sort row must be the first one: the order clause is read from the first row of the criteria,
// and the where clause skips that row. Each cell starts with the last sort choice, which adds
// nothing to the order.
void addSortRow(VX_INSTANCE& instance, RowSet& criteria) {
    const RowId row = insertCriteriaRow(criteria, 0);
    const Text notSorted = sortChoices().back();
    for (int column = 1; column <= instance.table->columnCount(); ++column) criteria.store(row, column, notSorted);
}

// Reads `sorts` from the query state, so callers must set it first. With it, the result has 25
// rows instead of 24.
ShownRows newCriteriaRows(VX_INSTANCE& instance) {
    ShownRows rows = {emptyCriteria(instance), std::make_shared<RowView>()};
    rows.set->shownBy = {&instance};
    for (int row = 0; row < criteriaRows; ++row) insertCriteriaRow(*rows.set, row);
    if (queryState(instance).sorts) addSortRow(instance, *rows.set);
    return rows;
}

// `newNumbers` is indexed by the old column number, from 1, and 0 drops the column. With {0, 2, 0,
// 1}, column 1 becomes 2, column 2 is lost and column 3 becomes 1. Rows keep their positions, so a
// sort row lands on the sort row of `to`.
void moveTexts(const RowSet& from, RowSet& to, const std::vector<int>& newNumbers) {
    while (to.count() < from.count()) insertCriteriaRow(to, to.count());
    for (int row = 0; row < from.count(); ++row)
        for (int column = 1; column <= from.columnCount(); ++column)
            if (const int number = newNumbers[column])
                to.store(to.rows()[row], number, from.text(from.rows()[row], column));
}

// Undoes itself when called a second time. The rows and the flag must change together, because the
// flag tells which of the two sets is aside. The query state must exist already.
void changePlaces(VX_INSTANCE& instance) {
    std::swap(instance.rows, instance.data->query->aside);
    instance.queryMode = !instance.queryMode;
}

// Call it after the report has got other rows. Leaves the current item, and notifies the windows.
void startAgain(VX_INSTANCE& instance) {
    instance.data->edit->leaveItem(instance);
    checkPinned();
    tellRowsChanged(instance);
    checkPinned();
}

// Whether something works with the rows. If so, the report cannot switch between its data and its criteria now.
bool isBusy(VX_INSTANCE& instance) {
    return queryState(instance).dataInUse > 0 || isDatabaseWorking(instance) || instance.rows.set->isWalked();
}

bool acceptEdit(VX_INSTANCE& instance) {
    const bool isAccepted = instance.data->edit->acceptBeforeNewRows(instance);
    checkPinned();
    return isAccepted;
}

}  // namespace

// All columns hold text, whatever their type in the report, because a cell contains a condition
// such as > 10.
Criteria emptyCriteria(const VX_INSTANCE& instance) {
    const auto columns = static_cast<std::size_t>(instance.table->columnCount());
    return std::make_shared<RowSet>(std::vector(columns, ColumnType::text));
}

QueryState& queryState(VX_INSTANCE& instance) {
    return instance.data->query ? *instance.data->query : instance.data->query.make();
}

// While DataRows has the data in place, `queryMode` is false, so the counter has to be asked too.
bool showsCriteria(const VX_INSTANCE& instance) {
    return instance.queryMode || (instance.data->query && instance.data->query->dataInUse > 0);
}

bool takesCriteria(VX_INSTANCE& instance) {
    const Processing processing = instance.processing;
    if (isShared(instance) || processing == Processing::crosstab || processing == Processing::composite ||
        processing == Processing::ole || processing == Processing::richText)
        return false;
    const std::u16string select = selectText(instance.table->sql);
    // The spaces keep a longer name that contains the word from matching.
    if (isSelectNotation(select)) return upperCase(Text(select)).view().find(u" UNION ") == noPlace;
    const std::size_t first = findKeyword(select, u"select");
    // The second search starts after the first "select", or it would find the same word again. Any
    // further one, as in a subquery, rules out criteria.
    constexpr std::size_t ofWord = 6;
    return first != noPlace && findKeyword(select, u"union", 0, Nesting::anyLevel) == noPlace &&
           findKeyword(select, u"select", first + ofWord, Nesting::anyLevel) == noPlace;
}

bool canShowCriteria(const VX_INSTANCE& instance) {
    return instance.processing != Processing::label && instance.processing != Processing::graph &&
           instance.rowsPerDetail <= 1;
}

bool vxToggleQueryMode(VX_INSTANCE& instance) {
    const Operation operation(instance);
    const bool enters = !instance.queryMode;
    // Leaving is possible even if the report could no longer enter query mode.
    const bool isPossible = !enters || (canShowCriteria(instance) && takesCriteria(instance));
    if (instance.rows.set->isWalked() || !isPossible || !acceptEdit(instance)) return false;
    if (enters) {
        vxRetrieveEnd(instance);
        checkPinned();
        retrieveLists(instance, ListsToRead::empty);  // the user chooses from them
    }
    // The program may have done anything in the events above.
    if (isBusy(instance) || instance.queryMode != !enters) return false;
    // Made only on the first entry. Later the criteria typed before come back.
    if (!queryState(instance).aside.set) queryState(instance).aside = newCriteriaRows(instance);
    changePlaces(instance);
    startAgain(instance);
    return true;
}

bool vxToggleQuerySort(VX_INSTANCE& instance) {
    const Operation operation(instance);
    if (instance.rows.set->isWalked() || !acceptEdit(instance) || (!instance.queryMode && !vxToggleQueryMode(instance)))
        return false;
    // Entering query mode runs events, so the state is checked again before the rows are touched.
    if (isBusy(instance) || !instance.queryMode) return false;
    QueryState& state = queryState(instance);
    state.sorts = !state.sorts;
    RowSet& criteria = *instance.rows.set;
    if (state.sorts)
        addSortRow(instance, criteria);
    else
        criteria.discard(RowBuffer::primary, 0, 1);
    startAgain(instance);
    return true;
}

bool vxQueryClear(VX_INSTANCE& instance) {
    const Operation operation(instance);
    if (isBusy(instance)) return false;
    QueryState& state = queryState(instance);
    // Must come before the new rows are made, or they would get a sort row.
    state.sorts = false;
    if (!instance.queryMode) {
        if (state.aside.set) state.aside = newCriteriaRows(instance);
        return true;
    }
    instance.rows = newCriteriaRows(instance);
    startAgain(instance);
    return true;
}

void criteriaGetColumn(VX_INSTANCE& instance, int column) {
    const std::shared_ptr<RowSet> criteria = instance.data->query ? instance.data->query->aside.set : nullptr;
    if (!criteria) return;
    if (column <= criteria->columnCount())
        criteria->replaceColumn(column, ColumnType::text);
    else
        criteria->addColumn(ColumnType::text);
}

// The new sets are sized by the table, so it must already have its new columns when this is
// called.
void criteriaFollowColumns(VX_INSTANCE& instance, const std::vector<int>& newNumbers) {
    if (!instance.data->query) return;
    QueryState& state = *instance.data->query;
    state.added = nullptr;
    if (state.asked) {
        const Criteria before = std::exchange(state.asked, emptyCriteria(instance));
        moveTexts(*before, *state.asked, newNumbers);
    }
    if (state.aside.set) {
        const ShownRows before = std::exchange(state.aside, newCriteriaRows(instance));
        moveTexts(*before.set, *state.aside.set, newNumbers);
    }
}

DataRows::DataRows(VX_INSTANCE& instance) : DataRows(instance, instance.queryMode) {}

// If the report shows its own rows, they stay as they are, even in query mode.
DataRows::DataRows(VX_INSTANCE& owner, const VX_INSTANCE& shows)
    : DataRows(owner, &owner != &shows && owner.queryMode) {}

// A second object for the same report changes nothing, because the first has already turned
// `queryMode` off. So only the outermost one swaps back.
DataRows::DataRows(VX_INSTANCE& instance, bool changes)
    : operation_(instance), instance_(changes ? &instance : nullptr) {
    if (!instance_) return;
    changePlaces(instance);
    ++instance.data->query->dataInUse;
    // The edit in progress belongs to a criteria cell, so it is put away while the data are in
    // place.
    instance.data->query->edit = std::exchange(instance.data->edit, &defaultEditDelegate());
}

DataRows::~DataRows() {
    if (!instance_ || !instance_->isAlive) return;
    instance_->data->edit = instance_->data->query->edit;
    --instance_->data->query->dataInUse;
    changePlaces(*instance_);
}
