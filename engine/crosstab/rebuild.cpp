#include "engine/crosstab/rebuild.h"

#include "engine/crosstab/object_copies.h"
#include "engine/crosstab/page_columns.h"
#include "engine/data/data.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/tree.h"
#include "engine/expr/value_text.h"
#include "engine/model/kept_parts.h"
#include "engine/model/names.h"
#include "engine/props/delegates.h"
#include "engine/props/modify_request.h"
#include "engine/props/statements.h"
#include "engine/rows/rows.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

namespace {

// Returns the keys as definitions store them. The first text has the innermost key of each column. Each further text is
// for the next outer level. There, each key is followed by the number of columns below it.
std::vector<Text> textsOfKeys(const CrosstabCells& cells) {
    const int groups = cells.groupCount();
    const std::size_t levels = cells.levelCount();
    std::vector<Text> texts;
    for (std::size_t level = 0; level < levels; ++level) {
        const std::size_t place = levels - 1 - level;
        std::u16string text;
        for (int group = 0, next; group < groups; group = next) {
            next = group + 1;
            while (level > 0 && next < groups && !cells.beginsAt(next, place + 1)) ++next;
            const Text& key = cells.keysOf(group)[place];
            if (level > 0) {
                text.append(key).append(u" ");
                appendNumber(text, (next - group) * cells.valueCount());
                text += u'\t';
            } else {
                for (int value = 0; value < cells.valueCount(); ++value) text.append(key).append(u"\t");
            }
        }
        text.pop_back();
        texts.emplace_back(text);
    }
    return texts;
}

void makeTable(VX_INSTANCE& instance, const VX_INSTANCE& definition, const CrosstabCells& cells) {
    VX_TABLE& table = *instance.table;
    const VX_TABLE& model = *definition.table;
    const int groups = cells.groupCount();
    std::vector<VX_COLUMN_DESC> columns;
    std::vector<CrosstabColumn>& meanings = crosstabState(instance).columns;
    meanings.clear();
    // The definition can have columns named amount and amount_1. Then a copy of amount must not get the name amount_1.
    UniqueNames names;
    for (const VX_COLUMN_DESC& column : model.columns) names.add(column.name);
    // The definition can have fewer columns than the crosstab has expressions. The missing columns are added, but no
    // object shows them.
    const auto add = [&](int number, ColumnType type) -> VX_COLUMN_DESC& {
        if (model.hasColumn(number)) return columns.emplace_back(model.column(number));
        VX_COLUMN_DESC& column = columns.emplace_back();
        column.name = column.databaseName = names.vxMakeUniqueName(u"column");
        column.type = type;
        return column;
    };
    for (int column = 1; column <= cells.rowColumns(); ++column) {
        add(column, cells.rowTypes[column - 1]);
        meanings.emplace_back();
    }
    for (int group = 0; group < groups; ++group)
        for (int value = 1; value <= cells.valueCount(); ++value) {
            VX_COLUMN_DESC& column = add(cells.rowColumns() + value, cells.valueTypes[value - 1]);
            const Text name = column.name;
            for (int number = group; group > 0 && !names.add(column.name); ++number)
                column.name = column.databaseName = Text(withNumber(name, number));
            meanings.push_back({value, cells.keysOf(group), cells.shownKeysOf(group)});
        }
    for (VX_COLUMN_DESC& column : columns) column.shownBy = nullptr;
    table.columns = std::move(columns);
    table.crosstabData = textsOfKeys(cells);
    vxBuildColumnNameTable(instance);
    startRowsOfTable(instance);
}

void destroyOldObjects(ModifyRequest& change, VX_INSTANCE& instance) {
    std::vector<VX_GOB*> old;
    forEachObject(instance, [&](VX_GOB& object) {
        if (object.kind != ObjectKind::crosstab) old.push_back(&object);
    });
    for (VX_GOB* object : old) destroyObject(change, *object);
    crosstabState(instance).copies.clear();
}

void take(VX_BAND& band, const VX_BAND& model) {
    band.height = model.height;
    band.heightAutosize = model.heightAutosize;
    band.level = model.level;
    band.color = vxExprCopy(model.color);
    band.pointer = vxExprCopy(model.pointer);
}

// Copies the bands of the definition, except for the foreground. The copies have the same order, because objects find
// their band by its position. Replaced bands are kept in memory like the old objects, because code that uses them may
// still be running.
void takeBands(VX_INSTANCE& instance, const VX_INSTANCE& definition) {
    const auto letGo = [&](auto& bands) {
        for (auto& band : bands) keepWhilePinned(instance, std::move(band));
        bands.clear();
    };
    take(instance.header, definition.header);
    take(instance.detail, definition.detail);
    take(instance.summary, definition.summary);
    take(instance.footer, definition.footer);
    letGo(instance.furtherHeaders);
    for (const auto& model : definition.furtherHeaders)
        take(*instance.furtherHeaders.emplace_back(std::make_unique<VX_BAND>()), *model);
    keepWhilePinned(instance, std::move(instance.background));
    instance.background = definition.background ? std::make_unique<VX_BAND>() : nullptr;
    letGo(instance.groups);
    for (const auto& model : definition.groups) {
        VX_GROUP& group = *instance.groups.emplace_back(std::make_unique<VX_GROUP>());
        group.level = model->level;
        group.newPage = model->newPage;
        group.resetPageCount = model->resetPageCount;
        take(group.header, model->header);
        take(group.trailer, model->trailer);
    }
    instance.sparseNames = definition.sparseNames;
}

// Compiles the filter again, because the report has other columns now. If the filter uses a column that no longer
// exists, the report gets no filter.
void keepFilter(VX_INSTANCE& instance, const Text& filter) {
    Attr& kept = instance.table->filter;
    kept =
        filter.given() ? vxCompileExpr(symbolsOf(instance), filter, Root::boolean, Written::expression).value : Attr();
    vxExprRegisterAggregates(instance, kept);
}

void arrangeAsDefined(VX_INSTANCE& instance, VX_INSTANCE& definition, const Text& filter) {
    VX_TABLE& table = *instance.table;
    keepFilter(definition, filter);
    if (!vxTableSetSortKeys(symbolsOf(instance), definition.table->sort.source, table.sort)) table.sort = {};
    for (std::size_t level = 0; level < instance.groups.size(); ++level)
        for (const Attr& key : definition.groups[level]->keys)
            if (const auto own = vxCompileExpr(symbolsOf(instance), key->source, Root::any, Written::expression);
                own.value)
                instance.groups[level]->keys.push_back(own.value);
}

}  // namespace

void storeCells(VX_INSTANCE& instance, const CrosstabCells& cells) {
    RowSet& rows = *instance.rows.set;
    // A column can have another type than the expression whose results it gets. So numbers and dates are converted for
    // a column of texts, and texts for a column of dates.
    const auto storable = [&](int column, const Value& value) {
        const Text* const text = std::get_if<Text>(&value);
        VX_DATETIME moment;
        if (text && holdsDatesOrTimes(rows.type(column)) &&
            readDateTime(toUtf8(*text), fetchedAs(rows.type(column)), moment))
            return Value(moment);
        if (!holdsTexts(rows.type(column)) || isNull(value) || text) return value;
        const VX_DATETIME* const date = std::get_if<VX_DATETIME>(&value);
        return Value(date ? fromUtf8(dateTimeText(*date, DatabaseType::datetime))
                          : vxValueToPlainText(value, ColumnType::number));
    };
    for (const CrosstabCells::Row& row : cells.rows) {
        const RowId added = rows.append();
        int column = 0;
        for (const std::vector<Value>* values : {&row.keys, &row.values})
            for (const Value& value : *values)
                if (++column <= rows.columnCount()) rows.store(added, column, storable(column, value));
    }
}

void rebuildCrosstab(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells) {
    instance.rows.set->throwIfBusy();  // before this function changes anything
    const DefinedPage page(definition, cells.rowColumns());
    ModifyRequest change(instance, instance, u"");
    destroyOldObjects(change, instance);
    const bool isOther = std::exchange(crosstabState(instance).definitionIsOther, false);
    if (isOther) takeBands(instance, definition);
    const Text filter = instance.table->filter ? instance.table->filter->source : Text();
    makeTable(instance, definition, cells);
    if (isOther) arrangeAsDefined(instance, definition, filter);
    storeCells(instance, cells);
    copyObjects(change, definition, page, cells);
    change.recalcAggregates = change.remeasureWidth = change.updateScrollBars = change.rebuildGrid = true;
    change.follow(Then::relayoutRows);
    change.actUnseen();  // the caller updates the window, after it has sorted and grouped the rows
    keepFilter(instance, filter);
}
