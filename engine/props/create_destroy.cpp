#include "engine/props/statements.h"

#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/symbols.h"
#include "engine/grid/grid.h"
#include "engine/model/kept_parts.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>

namespace {

// Watches the summary. The layout has a summary only if that band contains objects, so the rows are laid out again if
// this changes.
class SummaryWatch {
public:
    explicit SummaryWatch(ModifyRequest& change) : change_(change), wasEmpty_(isEmpty()) {}
    ~SummaryWatch() { change_.relayoutRows |= wasEmpty_ != isEmpty(); }
    SummaryWatch(const SummaryWatch&) = delete;
    SummaryWatch& operator=(const SummaryWatch&) = delete;

private:
    bool isEmpty() const { return change_.target.summary.objects.empty(); }

    ModifyRequest& change_;
    const bool wasEmpty_;
};

// Create

constexpr struct {
    std::string_view name;
    bool inCrosstab = true;
} creatable[] = {
    {"bitmap"},           {"button"},      {"column", false}, {"compute"},   {"ellipse"},       {"graph"},
    {"groupbox"},         {"line"},        {"oval"},          {"rectangle"}, {"report", false}, {"roundrectangle"},
    {"tableblob", false}, {"tablecolumn"}, {"text"},
};

// Adds a column to the table, and to the rows that the report can show, see allRowsOf(). If other reports show these
// rows, too, the rows may already have more columns than this report knows.
int addToTable(VX_INSTANCE& instance, VX_COLUMN_DESC column) {
    VX_TABLE& table = *instance.table;
    const DataRows data(instance);
    const ColumnType type = column.type;
    const bool isShared = instance.rows.set->shownBy.size() > 1;
    const auto isFree = [](const VX_COLUMN_DESC& each) { return each.isDestroyed && !each.compute; };
    const auto free = isShared ? table.columns.end() : std::ranges::find_if(table.columns, isFree);
    if (free != table.columns.end()) {
        *free = std::move(column);
        const int number = static_cast<int>(free - table.columns.begin()) + 1;
        for (ShownRows* rows : allRowsOf(instance)) rows->set->replaceColumn(number, type);
        criteriaGetColumn(instance, number);
        return number;
    }
    while (table.columnCount() < instance.rows.set->columnCount()) table.columns.emplace_back().isDestroyed = true;
    table.columns.push_back(std::move(column));
    for (ShownRows* rows : allRowsOf(instance)) rows->set->addColumn(type);
    criteriaGetColumn(instance, table.columnCount());
    return table.columnCount();
}

// Makes a new column null in the rows that are part of the definition. Its number may have belonged to a removed
// column, whose values are still there.
void addToStoredRows(VX_TABLE& table, int number) {
    for (std::vector<Value>& row : table.storedRows) {
        row.resize(table.columns.size());
        row[number - 1] = {};
    }
}

// Reads the rest of "tablecolumn(type=...)" or "tablecolumn((type=...))". `open` is the first parenthesis, which has
// already been read.
bool readColumn(ModifyRequest& change, const Token& open, VX_COLUMN_DESC& column) {
    Scanner& scanner = change.scanner();
    const bool isDoubled = scanner.peek().kind == TokenKind::open;
    if (!isDoubled) scanner.putBack(open);
    return vxParseTableColumn(change.compile, column) && (!isDoubled || scanner.accept(TokenKind::close));
}

// Does what the report needs after an object was added to it. Work that can wait until the end of Modify is only noted
// in `change`.
void settle(ModifyRequest& change, VX_GOB& object) {
    VX_INSTANCE& instance = change.target;
    change.relayoutRows |= object.band && object.band->heightAutosize;
    change.setupLabels |= instance.processing == Processing::label;
    change.recalcAggregates |= object.kind == ObjectKind::compute || object.kind == ObjectKind::graph;
    if (auto* column = as<VX_GOB_COLUMN>(&object)) change.noteEditor(*column);
    if (object.kind != ObjectKind::report) return;
    nestState(instance);
    // Reports with nested reports begin in the preview, so switch it on.
    if (!instance.print.preview) switchPreview(change, true);
}

void welcome(ModifyRequest& change, VX_GOB& object) {
    change.noteCreated(object);
    settle(change, object);
    viewOf(change.target).objectChanged(change.target, object);
    change.rebuildGrid |= change.target.isTabular();
}

// Marks a computed column as removed from the table, and lets keepHiddenColumn() replace it by a computed field. The
// number of the column stays in use, so that objects which are created later can refer to it.
void leaveTable(ModifyRequest& change, VX_COLUMN_DESC& column) {
    column.isDestroyed = true;
    if (VX_GOB* const field = keepHiddenColumn(change.compile, column)) welcome(change, *field);
}

Outcome createTableColumn(ModifyRequest& change, const Token& open) {
    VX_INSTANCE& instance = change.target;
    VX_COLUMN_DESC column;
    if (!readColumn(change, open, column)) return Outcome::failed;
    if (column.name.given() && columnCalled(instance, column.name) != 0) return Outcome::failed;
    // The column gets a VX_ATTR_EXPR of its own, because destroyColumn() finds the fields that show the column by the
    // address of the expression.
    if (column.compute) column.compute = Attr::make(*column.compute);
    change.deferDependents();
    change.noteNewColumn();
    const int number = addToTable(instance, std::move(column));
    addToStoredRows(*instance.table, number);
    vxBuildColumnNameTable(instance);
    VX_COLUMN_DESC& added = instance.table->column(number);
    // If a field has the same name, expressions that use this name may have to use the column now, because columns take
    // precedence over fields. So note the field as changed, and these expressions are compiled again.
    change.noteChangedField(added.name);
    compileColumnRules(change.compile, added);
    change.compile.computedColumnsDone = false;
    compileComputedColumns(change.compile);
    if (added.compute) leaveTable(change, added);
    return Outcome::done;
}

// A computed column can have an invisible field, see keepHiddenColumn(). This function removes the invisible field if
// the new object `shown` shows the same column under the same name.
void replaceHidden(ModifyRequest& change, const VX_GOB& shown) {
    const auto* field = as<VX_GOB_COMPUTE>(&shown);
    auto* named = field ? as<VX_GOB_COMPUTE>(objectNamed(change.target, field->name)) : nullptr;
    if (!named || named == field || named->expression != field->expression) return;
    const auto isNothing = [](const Attr& value) { return value && value->source == u"0"; };
    if (isNothing(named->visible) && isNothing(named->width)) destroyObject(change, *named);
}

Outcome createObject(ModifyRequest& change, std::string_view kind) {
    VX_INSTANCE& instance = change.target;
    const SummaryWatch watch(change);
    const int widthBefore = instance.rightmostEdge;
    VX_GOB* const object = parseObjectStmt(change.compile, kind);
    if (!object) return Outcome::failed;
    change.object = object;
    change.updateScrollBars |= instance.rightmostEdge > widthBefore;
    welcome(change, *object);
    replaceHidden(change, *object);
    return change.scanner().accept(TokenKind::close) ? Outcome::done : Outcome::failed;  // the object stays in any case
}

// Destroy

using Objects = std::vector<std::unique_ptr<VX_GOB>>;

Objects& listOf(VX_INSTANCE& instance, const VX_GOB& object) {
    if (object.band) return object.band->objects;
    return object.kind == ObjectKind::column ? instance.richText->columns : instance.richText->computes;
}

template <class Wanted>
std::vector<VX_GOB*> objectsThat(VX_INSTANCE& instance, Wanted wanted) {
    std::vector<VX_GOB*> found;
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        if (wanted(object)) found.push_back(&object);
    });
    return found;
}

// If the removed object was the `shownBy` of its column, another object that shows the column takes its place.
void forgetShownColumn(VX_INSTANCE& instance, const VX_GOB_COLUMN& gone) {
    if (!instance.table->hasColumn(gone.column)) return;
    VX_COLUMN_DESC& column = instance.table->column(gone.column);
    if (column.shownBy != &gone) return;
    const auto others = objectsThat(instance, [&](const VX_GOB& object) {
        const auto* shown = as<VX_GOB_COLUMN>(&object);
        return shown && shown != &gone && shown->column == gone.column;
    });
    column.shownBy = others.empty() ? nullptr : others.front();
}

void forgetReport(ModifyRequest& change, const VX_GOB& gone) {
    VX_INSTANCE& instance = change.target;
    nestFreeChildren(instance, gone);
    instance.hasReports = !objectsThat(instance, [&](const VX_GOB& object) {
                               return object.kind == ObjectKind::report && &object != &gone;
                           }).empty();
    change.relayoutRows = true;
}

// Takes the column out of the tab order, which may send events.
void leaveTabOrder(ModifyRequest& change, VX_GOB& object) {
    auto* column = as<VX_GOB_COLUMN>(&object);
    if (!column) return;
    column->tabSequence = VX_GOB_COLUMN::noTabStop;
    viewOf(change.target).objectChanged(change.target, *column);
    viewOf(change.target).tabOrderChanged(change.target, *column);
    checkPinned();
}

Outcome destroyNamed(ModifyRequest& change, const Text& name) {
    const auto& names = change.target.objectNames;
    if (!names.contains(name)) return Outcome::failed;
    leaveTabOrder(change, *names.find(name)->second);
    if (const auto found = names.find(name); found != names.end()) destroyObject(change, *found->second);
    return Outcome::done;
}

// Removes a column from the table, with the objects that show it. Other columns keep their numbers, and a new column
// can get the number of the removed one. Succeeds without any effect if there is no such column. In a crosstab, this
// function does not even read the name of the column. Modify then takes the name for the next statement, which fails.
Outcome destroyColumn(ModifyRequest& change) {
    VX_INSTANCE& instance = change.target;
    if (instance.processing == Processing::crosstab) return Outcome::done;
    const int number = takeColumn(change.scanner(), instance);
    if (number < 0) return Outcome::failed;
    const Attr computed = number == 0 ? Attr() : instance.table->column(number).compute;
    if (number == 0 || (instance.table->column(number).isDestroyed && !computed)) return Outcome::done;

    const auto showsIt = [&](VX_GOB& each) {
        const auto* field = as<VX_GOB_COMPUTE>(&each);
        return columnShownBy(each) == number || (computed && field && field->expression == computed);
    };
    for (VX_GOB* object : objectsThat(instance, showsIt)) leaveTabOrder(change, *object);
    for (VX_GOB* object : objectsThat(instance, showsIt)) destroyObject(change, *object);
    if (instance.rows.set->shownBy.size() == 1)
        for (ShownRows* rows : allRowsOf(instance)) rows->set->replaceColumn(number, rows->set->type(number));
    instance.table->column(number) = {};
    instance.table->column(number).isDestroyed = true;
    std::erase(instance.table->keyColumns, number);
    vxBuildColumnNameTable(instance);
    change.noteRemovedColumn(number);
    change.recalcAggregates = true;
    return Outcome::done;
}

}  // namespace

Outcome createStatement(ModifyRequest& change) {
    Scanner& scanner = change.scanner();
    const auto word = scanner.take(TokenKind::word);
    const auto kind =
        std::ranges::find_if(creatable, [&](const auto& row) { return word && isWord(word->content, row.name); });
    if (kind == std::end(creatable)) return Outcome::failed;
    if (!kind->inCrosstab && change.target.processing == Processing::crosstab) return Outcome::failed;
    const auto open = scanner.take(TokenKind::open);
    if (!open) return Outcome::failed;
    return kind->name == "tablecolumn" ? createTableColumn(change, *open) : createObject(change, kind->name);
}

Outcome destroyStatement(ModifyRequest& change) {
    const auto word = change.scanner().take(TokenKind::word);
    if (!word) return Outcome::failed;
    const SummaryWatch watch(change);
    const Text name(nameIn(*word));
    const Outcome outcome = name == u"column" ? destroyColumn(change) : destroyNamed(change, name);
    change.rebuildGrid |= outcome == Outcome::done && change.target.isTabular();
    return outcome;
}

void destroyObject(ModifyRequest& change, VX_GOB& object) {
    VX_INSTANCE& instance = change.target;
    gridColumnWillBeRemoved(instance, object);
    viewOf(instance).objectWillBeRemoved(instance, object);
    for (ModifyRequest* request : propertyState(instance).running) request->forget(object);
    if (const auto named = instance.objectNames.find(object.name);
        named != instance.objectNames.end() && named->second == &object) {
        instance.objectNames.erase(named);
        const auto others =
            objectsThat(instance, [&](const VX_GOB& other) { return &other != &object && other.name == object.name; });
        if (!others.empty()) instance.objectNames.try_emplace(object.name, others.front());
    }
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) forgetShownColumn(instance, *column);
    if (object.kind == ObjectKind::report) forgetReport(change, object);
    if (object.kind == ObjectKind::compute) change.noteChangedField(object.name);

    // If only hidden objects are left in the rows of a label report, showDesignedObjects() would show them after the
    // report was stored and loaded again. Setting up the labels prevents this.
    change.setupLabels |= instance.processing == Processing::label;
    change.relayoutRows |= object.band && object.band->heightAutosize;
    change.remeasureWidth = true;
    Objects& objects = listOf(instance, object);
    const auto place = std::ranges::find(objects, &object, &std::unique_ptr<VX_GOB>::get);
    keepWhilePinned(instance, std::move(*place));
    objects.erase(place);
}
