// What can only be done when the whole text is known.
#include "engine/compiler/context.h"
#include "engine/compiler/walk.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/model/embedded.h"
#include "engine/model/web_settings.h"

#include <algorithm>
#include <set>
#include <unordered_map>

namespace {

constexpr int lastComputeNumber = 32000;

void numberGroups(VX_INSTANCE& instance) {
    for (std::size_t i = 0; i < instance.groups.size(); ++i) instance.groups[i]->level = static_cast<int>(i);
}

// A computed column is shown as a computed field, in the place of the object that showed the column.
std::unique_ptr<VX_GOB> fieldInPlaceOf(CompileContext& context, VX_GOB_COLUMN& column, const Attr& expression) {
    auto field = std::make_unique<VX_GOB_COMPUTE>();
    field->name = column.name;
    field->visible = column.visible;
    field->tag = column.tag;
    field->pointer = column.pointer;
    field->border = column.border;
    field->x = column.x;
    field->y = column.y;
    field->width = column.width;
    field->height = column.height;
    field->moveable = column.moveable;
    field->resizeable = column.resizeable;
    field->slideLeft = column.slideLeft;
    field->slideUp = column.slideUp;
    field->heightAutosize = column.heightAutosize;
    field->widthAutosize = column.widthAutosize;
    field->accessible = column.accessible;
    field->band = column.band;
    field->font = column.font;
    field->background = column.background;
    field->color = column.color;
    field->alignment = column.alignment;
    field->format = column.format;
    field->expression = expression;
    if (context.instance.nextComputeNumber < lastComputeNumber) field->number = ++context.instance.nextComputeNumber;
    context.computes.push_back(field.get());
    return field;
}

void replaceColumnObjects(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    const auto replace = [&](std::unique_ptr<VX_GOB>& object) {
        auto* column = as<VX_GOB_COLUMN>(object.get());
        if (!column || !instance.table->column(column->column).compute) return;
        auto field = fieldInPlaceOf(context, *column, instance.table->column(column->column).compute);
        if (const auto named = instance.objectNames.find(field->name); named != instance.objectNames.end())
            if (named->second == column) named->second = field.get();
        object = std::move(field);
    };
    forEachBand(instance, [&](VX_BAND& band) { std::ranges::for_each(band.objects, replace); });
    if (!instance.richText) return;
    RichTextSettings& text = *instance.richText;
    std::ranges::for_each(text.columns, replace);
    const auto fields = std::partition(text.columns.begin(), text.columns.end(),
                                       [](const auto& o) { return o->kind == ObjectKind::column; });
    std::move(fields, text.columns.end(), std::back_inserter(text.computes));
    text.columns.erase(fields, text.columns.end());
}

void renumber(VX_INSTANCE& instance, const std::vector<int>& newNumbers) {
    const auto change = [&](int& column) { column = newNumbers[static_cast<std::size_t>(column)]; };
    VX_TABLE& table = *instance.table;
    std::ranges::for_each(table.keyColumns, change);
    forEachObject(instance, [&](VX_GOB& object) {
        if (auto* column = as<VX_GOB_COLUMN>(&object)) change(column->column);
        if (auto* blob = as<VX_GOB_TABLEBLOB>(&object)) change(blob->source.column);
        if (auto* ink = as<VX_GOB_INKPIC>(&object)) change(ink->source.column);
    });
    if (instance.richText)
        for (auto& object : instance.richText->columns) change(as<VX_GOB_COLUMN>(object.get())->column);
    std::set<const VX_ATTR_EXPR*> done;  // objects share values
    forEachValue(instance, [&](Attr& value) {
        if (value->tree && done.insert(value.get()).second) value->tree = withColumns(value->tree, newNumbers);
    });
}

// Computed columns leave the table, and the columns behind them move down.
void vxConvertComputedColumns(CompileContext& context) {
    VX_TABLE& table = *context.instance.table;
    if (std::ranges::none_of(table.columns, [](const VX_COLUMN_DESC& column) { return bool{column.compute}; })) return;
    replaceColumnObjects(context);
    std::vector<int> newNumbers(table.columns.size() + 1);
    int kept = 0;
    for (int column = 1; column <= table.columnCount(); ++column)
        if (!table.column(column).compute) newNumbers[static_cast<std::size_t>(column)] = ++kept;
    renumber(context.instance, newNumbers);
    std::erase_if(table.columns, [](const VX_COLUMN_DESC& column) { return bool{column.compute}; });
    for (auto& row : table.storedRows) {
        std::vector<Value> moved(table.columns.size());
        for (std::size_t old = 1; old < newNumbers.size(); ++old)
            if (newNumbers[old]) moved[static_cast<std::size_t>(newNumbers[old] - 1)] = std::move(row[old - 1]);
        row = std::move(moved);
    }
    vxBuildColumnNameTable(context.instance);
}

// Values wait for fields that are written later, and fields for each other: each round may free the next ones. Two that
// name each other wait for ever, which is no error.
void compilePending(CompileContext& context) {
    std::size_t before = 0;
    do {
        before = context.pending.size();
        std::erase_if(context.pending, [&](const Attr& value) {
            const bool isDone = static_cast<bool>(vxCompilePending(symbolsOf(context.instance), value).value);
            if (isDone && value->tree) context.instance.hasRowDependentAttributes = true;
            return isDone;
        });
    } while (!context.pending.empty() && context.pending.size() != before);
}

void typeFormats(CompileContext& context) {
    for (VX_GOB_COMPUTE* field : context.computes)
        typeFormat(context, field->format, vxColumnTypeOf(field->expression));
}

void registerAggregates(VX_INSTANCE& instance) {
    const VX_GOB_CROSSTAB* crosstab = nullptr;
    if (instance.foreground)
        for (const auto& object : instance.foreground->objects)
            if (!crosstab) crosstab = as<VX_GOB_CROSSTAB>(object.get());
    if (crosstab && crosstab->isDynamic) return;  // its objects are made with the data
    forEachObject(instance, [&](VX_GOB& object) {
        const auto* source = as<VX_GOB_CROSSTAB>(&object);
        if (source && source->crosstabOnly) return;
        forEachValue(instance, object, [&](Attr& value) { vxExprRegisterAggregates(instance, value); });
    });
}

void readSortKeys(VX_INSTANCE& instance, VX_SORT_KEYS& keys) {
    if (keys.source.empty() || !keys.keys.empty()) return;
    vxTableSetSortKeys(symbolsOf(instance), keys.source, keys);
}

}  // namespace

void typeFormat(CompileContext& context, Attr& format, ColumnType type) {
    if (!format || format->valueType == type) return;
    format = format->source == u"[general]" ? defaultFormat(context, type) : Attr::make(*format);
    format->valueType = type;
}

void letExpressionsWait(CompileContext& context) {
    std::unordered_map<const VX_ATTR_EXPR*, Attr> renewed;  // objects share values
    forEachValue(context.instance, [&](Attr& value) {
        if (!value->tree && value->items.empty() && !value->pending) return;
        Attr& waiting = renewed[value.get()];
        if (!waiting) {
            const bool keepsRoot = value->readAsText || value->root == Root::list;
            waiting = vxNewAttrRecord(value->source, keepsRoot ? value->root : Root::any,
                                      value->readAsText ? Written::value : Written::expression)
                          .value;
            waiting->units = value->units;
            waiting->valueType = value->valueType;
            if (value->readAsText) waiting->literal = waiting->cached = value->literal;
            context.pending.push_back(waiting);
        }
        value = waiting;
    });
    for (auto& group : context.instance.groups) group->sort.keys.clear();  // read again from their text
}

void finishNewObjects(CompileContext& context) {
    compilePending(context);
    typeFormats(context);
    context.computes.clear();
}

void compileComputedColumns(CompileContext& context) {
    if (std::exchange(context.computedColumnsDone, true)) return;
    VX_INSTANCE& instance = context.instance;
    if (!instance.table) return;
    for (VX_COLUMN_DESC& column : instance.table->columns) {
        if (!column.compute || !column.compute->pending) continue;
        const CompiledExpr compiled = vxCompilePending(symbolsOf(instance), column.compute);
        if (compiled.value) {
            column.type = compiled.type;
            column.displayLength = compiled.displayLength;
        } else {
            context.pending.push_back(column.compute);
        }
    }
    vxBuildColumnNameTable(instance);
}

void vxParseFinish(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    numberGroups(instance);
    context.whileWhole = false;
    compileComputedColumns(context);
    vxConvertComputedColumns(context);
    for (auto* method : {&instance.table->insertMethod, &instance.table->updateMethod, &instance.table->deleteMethod})
        if (*method) vxResolveMethodArgColumns(*instance.table, (*method)->arguments);
    compilePending(context);
    typeFormats(context);
    registerAggregates(instance);
    for (auto& group : instance.groups) readSortKeys(instance, group->sort);
    readSortKeys(instance, instance.table->sort);
    instance.table->oleClientClass = context.oleClientClass;
    instance.table->oleClientName = context.oleClientName;
}
