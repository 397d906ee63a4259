// Completes a definition when all its names are known: replaces computed columns by fields, and compiles the
// expressions that had to wait. Changes of a live report use the same steps.
#include "engine/compiler/context.h"
#include "engine/compiler/walk.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace {

void numberGroups(VX_INSTANCE& instance) {
    for (std::size_t i = 0; i < instance.groups.size(); ++i) instance.groups[i]->level = static_cast<int>(i);
}

}  // namespace

std::unique_ptr<VX_GOB> computedFieldFor(CompileContext& context, const VX_GOB_COLUMN& column, const Attr& expression) {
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
    field->hideSnaked = column.hideSnaked;
    field->rightToLeft = column.rightToLeft;
    field->heightAutosize = column.heightAutosize;
    field->widthAutosize = column.widthAutosize;
    field->accessible = column.accessible;
    field->band = column.band;
    field->font = column.font;
    field->background = column.background;
    field->color = column.color;
    field->alignment = column.alignment;
    field->format = column.format;
    field->link = column.link;
    field->valueIsHtml = column.valueIsHtml;
    field->appendedHtml = column.appendedHtml;
    field->expression = expression;
    context.addCompute(*field);
    return field;
}

VX_GOB* keepHiddenColumn(CompileContext& context, const VX_COLUMN_DESC& column) {
    VX_INSTANCE& instance = context.instance;
    // A crosstab gets no hidden fields. A dynamic crosstab destroys its objects when it makes new ones for the keys in
    // its rows, and hidden fields would be lost with them.
    if (instance.processing == Processing::crosstab) return nullptr;
    if (column.name.empty() || instance.objectNames.contains(column.name)) return nullptr;
    const auto nothing = [&](Units units) { return compileValue(context, u"0", Root::whole, Written::value, units); };
    VX_GOB_COLUMN hidden;
    hidden.name = column.name;
    hidden.band = instance.richText ? nullptr : &instance.detail;
    hidden.visible = nothing(Units::none);
    hidden.x = hidden.width = nothing(Units::across);
    hidden.y = hidden.height = nothing(Units::down);
    auto& objects = instance.richText ? instance.richText->computes : instance.detail.objects;
    objects.push_back(computedFieldFor(context, hidden, column.compute));
    instance.objectNames.try_emplace(column.name, objects.back().get());
    return objects.back().get();
}

namespace {

void replaceColumnObjects(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    const auto replace = [&](std::unique_ptr<VX_GOB>& object) {
        auto* column = as<VX_GOB_COLUMN>(object.get());
        if (!column || !instance.table->column(column->column).compute) return;
        auto field = computedFieldFor(context, *column, instance.table->column(column->column).compute);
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
    const auto change = [&](int& column) { column = newNumbers[column]; };
    VX_TABLE& table = *instance.table;
    std::ranges::for_each(table.keyColumns, change);
    forEachObject(instance, [&](VX_GOB& object) {
        if (auto* column = as<VX_GOB_COLUMN>(&object)) change(column->column);
        if (BlobSource* source = blobSourceOf(&object)) change(source->column);
    });
    if (instance.richText)
        for (auto& object : instance.richText->columns) change(as<VX_GOB_COLUMN>(object.get())->column);
    std::unordered_set<const VX_ATTR_EXPR*> done;  // objects share values
    forEachValue(instance, [&](Attr& value) {
        if (value->tree && done.insert(value.get()).second) value->tree = withColumns(value->tree, newNumbers);
    });
}

// Removes computed columns from the table. The columns after them get lower numbers.
void vxConvertComputedColumns(CompileContext& context) {
    VX_TABLE& table = *context.instance.table;
    if (std::ranges::none_of(table.columns, [](const VX_COLUMN_DESC& column) { return bool{column.compute}; })) return;
    for (const VX_COLUMN_DESC& column : table.columns)
        if (column.compute && !column.shownBy) keepHiddenColumn(context, column);
    replaceColumnObjects(context);
    std::vector<int> newNumbers(table.columns.size() + 1);
    int kept = 0;
    for (int column = 1; column <= table.columnCount(); ++column)
        if (!table.column(column).compute) newNumbers[column] = ++kept;
    renumber(context.instance, newNumbers);
    std::erase_if(table.columns, [](const VX_COLUMN_DESC& column) { return bool{column.compute}; });
    for (auto& row : table.storedRows) {
        std::vector<Value> moved(table.columns.size());
        for (std::size_t old = 1; old < newNumbers.size(); ++old)
            if (newNumbers[old]) moved[newNumbers[old] - 1] = std::move(row[old - 1]);
        row = std::move(moved);
    }
    vxBuildColumnNameTable(context.instance);
}

// Finds the computed fields that a value uses, and returns those of their expressions that are not compiled yet.
std::vector<const VX_ATTR_EXPR*> awaitedBy(const VX_INSTANCE& instance, const VX_ATTR_EXPR& value) {
    std::vector<const VX_ATTR_EXPR*> awaited;
    Scanner scanner(value.source);
    for (Token token = scanner.next(); token.kind != TokenKind::end; token = scanner.next()) {
        if (token.kind != TokenKind::word) continue;
        const auto* field = as<VX_GOB_COMPUTE>(objectNamed(instance, lowerCase(token.text())));
        if (field && field->expression->pending && field->expression.get() != &value)
            awaited.push_back(field->expression.get());
    }
    return awaited;
}

}  // namespace

// Values can use fields that are defined later, and fields can use each other. When the expression of a field has been
// compiled, the values that use the field are tried again. Fields that wait for each other in a circle stay uncompiled,
// which is not an error.
void compilePending(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    std::unordered_map<const VX_ATTR_EXPR*, std::vector<Attr>> waiting;
    std::vector<Attr> ready = std::move(context.pending);
    while (!ready.empty()) {
        const Attr value = std::move(ready.back());
        ready.pop_back();
        if (!value->pending) continue;
        const bool isValue = value->readAsText;
        if (!completeExpression(symbolsOf(instance), value).value) {
            for (const VX_ATTR_EXPR* awaited : awaitedBy(instance, *value)) waiting[awaited].push_back(value);
            continue;
        }
        if (value->tree && isValue) instance.hasRowDependentAttributes = true;
        if (auto woken = waiting.extract(value.get())) std::ranges::move(woken.mapped(), std::back_inserter(ready));
    }
}

namespace {

// Sets the type of the values in the display formats of computed fields. Call this after compilePending(), because the
// type of a field is known only after its expression was compiled.
void typeFormats(CompileContext& context) {
    for (VX_GOB_COMPUTE* field : context.computes) {
        const ColumnType type = columnTypeOf(field->expression);
        if (!field->format) field->format = defaultFormat(context, type);
        typeFormat(context, field->format, type);
    }
}

// Compiles validation messages again. A message that names a field was taken for a plain text if the field did not
// exist yet.
void readMessagesAgain(VX_INSTANCE& instance) {
    for (VX_COLUMN_DESC& column : instance.table->columns) {
        const Attr& message = column.validationMessage;
        if (!message || message->tree) continue;
        const CompiledExpr read = vxCompileExpr(symbolsOf(instance), message->source, Root::text, Written::expression);
        if (read.value) column.validationMessage = read.value;
    }
}

void registerAggregates(VX_INSTANCE& instance) {
    const auto add = [&](Attr& value) { vxExprRegisterAggregates(instance, value); };
    forEachValueBesideObjects(instance, add);
    const VX_GOB_CROSSTAB* crosstab = crosstabOf(instance);
    if (crosstab && crosstab->isDynamic) return;  // the objects of a dynamic crosstab are created later
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        const auto* source = as<VX_GOB_CROSSTAB>(&object);
        if (source && source->crosstabOnly) return;
        forEachValue(instance, object, add);
    });
}

void readSortKeys(VX_INSTANCE& instance, VX_SORT_KEYS& keys) {
    if (keys.source.empty()) return;
    vxTableSetSortKeys(symbolsOf(instance), keys.source, keys);
    for (const SortKey& key : keys.keys) vxExprRegisterAggregates(instance, key.key);
}

void bindMethods(VX_TABLE& table) {
    for (auto* method : {&table.insertMethod, &table.updateMethod, &table.deleteMethod})
        if (*method) vxResolveMethodArgColumns(table, (*method)->arguments);
}

}  // namespace

void typeFormat(CompileContext& context, Attr& format, ColumnType type) {
    if (!format || format->valueType == type) return;
    const bool isDefault = format->source == u"[general]" || format->source == defaultFormatText(format->valueType);
    format = isDefault ? defaultFormat(context, type) : Attr::make(*format);
    format->valueType = type;
}

bool hasExpression(const Attr& value) { return value->tree || !value->items.empty() || value->pending; }

Attr deferAgain(CompileContext& context, const Attr& value, std::u16string_view source) {
    const bool keepsRoot = value->readAsText || value->root == Root::list;
    Attr waiting = vxNewAttrRecord(source, keepsRoot ? value->root : Root::any,
                                   value->readAsText ? Written::value : Written::expression)
                       .value;
    waiting->units = value->units;
    waiting->valueType = value->valueType;
    context.pending.push_back(waiting);
    return waiting;
}

void deferExpressions(CompileContext& context) {
    std::unordered_map<const VX_ATTR_EXPR*, Attr> renewed;  // objects share values
    forEachValue(context.instance, [&](Attr& value) {
        if (!hasExpression(value)) return;
        Attr& waiting = renewed[value.get()];
        if (!waiting) waiting = deferAgain(context, value, value->source);
        value = waiting;
    });
    // The sort keys are compiled again later, from VX_SORT_KEYS::source.
    for (auto& group : context.instance.groups) group->sort.keys.clear();
}

bool deferDependents(CompileContext& context, ChangedNames changed) {
    VX_INSTANCE& instance = context.instance;
    const auto reads = [&](const ExprTree& tree) {
        bool found = false;
        forEachNode(tree.get(), [&](const VX_EXPR_NODE& node) {
            const ExprForm form = formOf(node.kind);
            found |= (form == ExprForm::column && changed.columns.contains(node.column)) ||
                     (form == ExprForm::field && changed.fields.contains(node.text));
        });
        return found;
    };
    bindMethods(*instance.table);
    // Several objects can share a value. If the value has to be compiled again, they also share its copy.
    std::unordered_map<const VX_ATTR_EXPR*, Attr>
        renewed;  // maps each old value to its copy; the old value must not change, because it may be in use
    for (bool isSettled = false; !isSettled;) {
        forEachValue(instance, [&](Attr& value) {
            const auto readsItem = [&](const Attr& item) { return reads(item->tree); };
            if (!reads(value->tree) && std::ranges::none_of(value->items, readsItem)) return;
            Attr& waiting = renewed[value.get()];
            if (!waiting) waiting = deferAgain(context, value, value->source);
            value = waiting;
        });
        isSettled = true;
        forEachObjectAndField(instance, [&](const VX_GOB& object) {  // a pending field may get another type
            const auto* field = as<VX_GOB_COMPUTE>(&object);
            if (field && field->expression->pending) isSettled &= !changed.fields.insert(field->name).second;
        });
    }
    return !renewed.empty();
}

void finishNewObjects(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    compilePending(context);
    typeFormats(context);
    context.computes.clear();
    const auto readAgain = [&](VX_SORT_KEYS& sort) {
        if (sort.keys.empty()) readSortKeys(instance, sort);
    };
    for (auto& group : instance.groups) readAgain(group->sort);
    readAgain(instance.table->sort);
    bindMethods(*instance.table);
}

// Whether the column can have the content of a document or drawing. A computed column cannot, because it is removed
// from the table at the end of the compilation.
bool isBlobColumn(const VX_TABLE& table, int column) {
    if (!table.hasColumn(column) || table.column(column).compute) return false;
    return isLargeObject(table.column(column).type);
}

void nameLikeColumn(VX_INSTANCE& instance, VX_GOB_COLUMN& object) {
    object.name = instance.table->column(object.column).name;
    if (!object.name.empty()) instance.objectNames.try_emplace(object.name, &object);
}

bool bindToNewTable(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    VX_TABLE& table = *instance.table;
    bool isBound = true;
    const auto bind = [&](VX_GOB& object) {
        if (auto* column = as<VX_GOB_COLUMN>(&object)) {
            isBound &= table.hasColumn(column->column) && bindColumn(*column, table.column(column->column));
            if (isBound && !column->name.given()) nameLikeColumn(instance, *column);
        }
        if (const BlobSource* source = blobSourceOf(&object)) isBound &= isBlobColumn(table, source->column);
    };
    forEachObject(instance, bind);
    if (instance.richText)
        for (const auto& field : instance.richText->columns) bind(*field);
    return isBound;
}

void compileComputedColumns(CompileContext& context) {
    if (std::exchange(context.computedColumnsDone, true)) return;
    VX_INSTANCE& instance = context.instance;
    if (!instance.table) return;
    for (VX_COLUMN_DESC& column : instance.table->columns) {
        if (!column.compute || !column.compute->pending) continue;
        const CompiledExpr compiled = completeExpression(symbolsOf(instance), column.compute);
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
    if (const VX_GOB_CROSSTAB* crosstab = crosstabOf(instance); crosstab && !crosstab->crosstabOnly) {
        vxApplyCrosstabSourceNames(instance, *instance.table);
        vxBuildColumnNameTable(instance);
    }
    numberGroups(instance);
    context.whileWhole = false;
    compileComputedColumns(context);
    vxConvertComputedColumns(context);
    bindMethods(*instance.table);
    compilePending(context);
    typeFormats(context);
    readMessagesAgain(instance);
    registerAggregates(instance);
    for (auto& group : instance.groups) readSortKeys(instance, group->sort);
    readSortKeys(instance, instance.table->sort);
    instance.table->oleClientClass = context.oleClientClass;
    instance.table->oleClientName = context.oleClientName;
}
