// "table(...)" gives a live report another result set. Objects find their columns again by name.
#include "engine/props/statements.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/symbols.h"
#include "engine/layout/objects.h"
#include "engine/model/embedded.h"
#include "engine/model/life.h"
#include "engine/model/rich_text.h"
#include "engine/props/delegates.h"
#include "platform/text/unicode.h"

#include <memory>
#include <unordered_map>
#include <utility>

namespace {

using NewTable = std::unique_ptr<VX_TABLE>;

// Reads the new table while the old one is put aside, so that a mistake changes nothing. Returns null after a mistake.
NewTable readTable(ModifyRequest& change) {
    VX_INSTANCE& instance = change.target;
    struct Aside {
        VX_INSTANCE& instance;
        NewTable table = std::move(instance.table);
        ~Aside() {
            instance.table = std::move(table);
            vxBuildColumnNameTable(instance);
        }
    } const kept{instance};
    if (!vxParseTable(change.compile) || !change.scanner().accept(TokenKind::close)) return nullptr;
    return std::move(instance.table);
}

// The number of each old column in the new table, from 1. 0 if the column is gone.
std::vector<int> newNumbers(const VX_TABLE& before, const VX_TABLE& after) {
    std::unordered_map<Text, int, NameHash, SameName> named;
    for (int column = 1; column <= after.columnCount(); ++column)
        if (!after.column(column).name.empty()) named.try_emplace(after.column(column).name, column);
    std::vector<int> numbers(before.columns.size() + 1);
    for (int column = 1; column <= before.columnCount(); ++column) {
        const auto found = named.find(before.column(column).name);
        if (!before.column(column).isDestroyed && found != named.end()) numbers[column] = found->second;
    }
    return numbers;
}

// Whether the left edge of an object is above or below a column, in another band. In a grid, such an object is removed
// with the column.
bool standsWith(const VX_GOB& object, const VX_GOB& column) {
    const Rect own = designedRect(object), lost = designedRect(column);
    return object.band != column.band && own.left >= lost.left && own.left < lost.right;
}

std::vector<VX_GOB*> lostObjects(VX_INSTANCE& instance, const std::vector<int>& numbers) {
    std::vector<VX_GOB*> lost;
    const auto isLost = [&](const VX_GOB& object) {
        const int column = columnShownBy(object);
        return column > 0 && numbers[column] == 0;
    };
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        if (isLost(object)) lost.push_back(&object);
    });
    if (!instance.isTabular()) return lost;
    const std::size_t columns = lost.size();
    forEachObject(instance, [&](VX_GOB& object) {
        for (std::size_t i = 0; i < columns; ++i)
            if (!isLost(object) && standsWith(object, *lost[i])) {
                lost.push_back(&object);
                return;
            }
    });
    return lost;
}

void follow(VX_GOB& object, const std::vector<int>& numbers, VX_TABLE& table) {
    const int column = numbers[columnShownBy(object)];
    if (auto* shown = as<VX_GOB_COLUMN>(&object)) {
        shown->column = column;
        if (!table.column(column).shownBy) table.column(column).shownBy = shown;
    } else if (BlobSource* source = blobSourceOf(&object)) {
        source->column = column;
    }
}

void typeFormats(ModifyRequest& change, VX_GOB_COLUMN& shown) {
    const ColumnType type = change.target.table->column(shown.column).type;
    typeFormat(change.compile, shown.format, type);
    if (auto* field = as<EditField>(shown.edit)) typeFormat(change.compile, field->format, type);
}

// Discards the rows, and ends everything that uses them. This can send events.
void letRowsGo(VX_INSTANCE& instance) {
    vxRetrieveEnd(instance);
    checkPinned();
    vxShareDataStop(instance);
    checkPinned();
    vxResetRows(instance);
    checkPinned();
    vxNestFreeAllChildren(instance);
}

void install(ModifyRequest& change, NewTable table, const std::vector<int>& numbers) {
    VX_INSTANCE& instance = change.target;
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        if (columnShownBy(object) > 0) follow(object, numbers, *table);
    });
    // The OLE client belongs to the report, although the table stores its class and name.
    change.compile.oleClientClass = instance.table->oleClientClass;
    change.compile.oleClientName = instance.table->oleClientName;
    instance.table.reset();
    // Let the expressions of the report be compiled again, with the columns of the new table. Do this before the new
    // table is set, because the expressions in the new table need not be compiled again.
    deferExpressions(change.compile);
    instance.table = std::move(table);
    vxBuildColumnNameTable(instance);
    startRowsOfTable(instance);
}

// Compiles the expressions of the report again, after install() has replaced its table of columns. Removes fields whose
// expression cannot be compiled, for example because it uses a column that is gone.
void compileAgain(ModifyRequest& change) {
    VX_INSTANCE& instance = change.target;
    std::vector<VX_GOB_COMPUTE*> fields;
    change.compile.computes.clear();
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        if (auto* field = as<VX_GOB_COMPUTE>(&object)) change.compile.computes.push_back(field);
        if (auto* shown = as<VX_GOB_COLUMN>(&object)) typeFormats(change, *shown);
    });
    fields = change.compile.computes;
    change.compile.computedColumnsDone = false;
    vxParseFinish(change.compile);
    change.compile.computes.clear();
    for (VX_GOB_COMPUTE* field : fields)
        if (field->expression->pending) destroyObject(change, *field);
}

}  // namespace

Outcome tableStatement(ModifyRequest& change) {
    VX_INSTANCE& instance = change.target;
    const bool isBusy = isDatabaseWorking(instance) || instance.rows.set->isWalked();
    if (isBusy || !change.scanner().accept(TokenKind::open)) return Outcome::failed;
    NewTable table = readTable(change);
    if (!table) return Outcome::failed;

    const Operation operation(instance);
    const bool wasInQueryMode = instance.queryMode;
    if (wasInQueryMode && !vxToggleQueryMode(instance)) return Outcome::failed;
    letRowsGo(instance);
    const std::vector<int> numbers = newNumbers(*instance.table, *table);
    for (VX_GOB* object : lostObjects(instance, numbers)) destroyObject(change, *object);
    install(change, std::move(table), numbers);
    criteriaFollowColumns(instance, numbers);
    compileAgain(change);

    forEachObjectAndField(instance, [&](VX_GOB& object) {
        viewOf(instance).objectChanged(instance, object);
        if (auto* shown = as<VX_GOB_COLUMN>(&object)) change.noteEditor(*shown);
    });
    tellRowsChanged(instance);
    change.retrieveAsDefined();
    propertyState(instance).mayWait = true;
    if (wasInQueryMode) vxToggleQueryMode(instance);  // back to query mode; fails if the new select takes no criteria
    change.recalcAggregates = change.remeasureWidth = true;
    change.rebuildGrid |= instance.isTabular();
    change.follow(Then::relayoutNow | Then::relayoutRows);
    return Outcome::done;
}
