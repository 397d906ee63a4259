#include "engine/crosstab/rebuild.h"

#include "engine/crosstab/object_copies.h"
#include "engine/crosstab/page_columns.h"
#include "engine/data/data.h"
#include "engine/expr/compile.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/tree.h"
#include "engine/model/names.h"
#include "engine/props/modify_request.h"
#include "engine/props/questions.h"
#include "engine/props/statements.h"
#include "engine/rows/rows.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <utility>

namespace {

// The keys as they are kept with a definition: the innermost of each column, and for each level above them the keys
// with the number of columns that they span.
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
    for (int column = 1; column <= cells.rowColumns(); ++column) {
        columns.push_back(model.column(std::min(column, model.columnCount())));
        meanings.emplace_back();
    }
    UniqueNames names;  // two values may be called amount and amount_1: the next group has neither name
    for (const VX_COLUMN_DESC& column : model.columns) names.add(column.name);
    for (int group = 0; group < groups; ++group)
        for (int value = 1; value <= cells.valueCount(); ++value) {
            VX_COLUMN_DESC& column =
                columns.emplace_back(model.column(std::min(cells.rowColumns() + value, model.columnCount())));
            const Text name = column.name;
            for (int number = group; group > 0 && !names.add(column.name); ++number)
                column.name = column.databaseName = Text(withNumber(name, number));
            meanings.push_back({value, cells.keysOf(group)});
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

// Objects find their bands by the places of those in the definition.
void takeBands(VX_INSTANCE& instance, const VX_INSTANCE& definition) {
    const auto take = [](VX_BAND& band, const VX_BAND& model) {
        band.height = model.height;
        band.heightAutosize = model.heightAutosize;
        band.level = model.level;
        band.color = model.color ? vxExprCopy(model.color) : Attr();
    };
    take(instance.header, definition.header);
    take(instance.detail, definition.detail);
    take(instance.summary, definition.summary);
    take(instance.footer, definition.footer);
    instance.furtherHeaders.clear();
    for (const auto& model : definition.furtherHeaders)
        take(*instance.furtherHeaders.emplace_back(std::make_unique<VX_BAND>()), *model);
    instance.background = definition.background ? std::make_unique<VX_BAND>() : nullptr;
    instance.groups.clear();
    instance.sparseNames = definition.sparseNames;
}

// A filter goes on as far as it names columns that are still there.
void arrangeAsDefined(VX_INSTANCE& instance, VX_INSTANCE& definition) {
    VX_TABLE& table = *instance.table;
    const Text filter = table.filter ? table.filter->source : Text();
    for (VX_INSTANCE* each : {&instance, &definition})
        each->table->filter =
            filter.given() ? vxCompileExpr(symbolsOf(*each), filter, Root::boolean, Written::expression).value : Attr();
    if (!vxTableSetSortKeys(symbolsOf(instance), definition.table->sort.source, table.sort)) table.sort = {};
}

}  // namespace

void storeCells(VX_INSTANCE& instance, const CrosstabCells& cells) {
    RowSet& rows = *instance.rows.set;
    for (const CrosstabCells::Row& row : cells.rows) {
        const RowId added = rows.append();
        int column = 0;
        for (const std::vector<Value>* values : {&row.keys, &row.values})
            for (const Value& value : *values)
                if (++column <= rows.columnCount()) rows.store(added, column, value);
    }
}

void rebuildCrosstab(VX_INSTANCE& instance, VX_INSTANCE& definition, const CrosstabCells& cells) {
    instance.rows.set->mustBeFree();  // before anything of it is gone
    const DefinedPage page(definition, cells.rowColumns());
    ModifyRequest change(instance, instance, u"");
    destroyOldObjects(change, instance);
    const bool isOther = std::exchange(crosstabState(instance).definitionIsOther, false);
    if (isOther) takeBands(instance, definition);
    makeTable(instance, definition, cells);
    if (isOther) arrangeAsDefined(instance, definition);
    storeCells(instance, cells);
    copyObjects(change, definition, page, cells);
    change.recalcAggregates = change.remeasureWidth = change.updateScrollBars = change.rebuildGrid = true;
    change.follow(Then::relayoutRows);
    change.actUnseen();  // the rows are put in order first
}
