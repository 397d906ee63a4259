// Reads the statements for objects, and connects each object with its column and its band.
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/code_table.h"
#include "engine/compiler/context.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"

#include <algorithm>
#include <optional>

namespace {

std::optional<ObjectKind> kindOfStatement(std::string_view name) {
    if (name == "oval") return ObjectKind::ellipse;
    const auto& kinds = allKinds<ObjectKind>;
    const auto found = std::ranges::find(kinds, name, [](ObjectKind kind) { return tableOf(kind).statement; });
    return found == kinds.end() ? std::nullopt : std::optional(*found);
}

int literalOf(const Attr& value) {
    const double* number = value ? std::get_if<double>(&value->literal) : nullptr;
    return number && *number < 1e9 && *number > -1e9 ? static_cast<int>(*number) : 0;
}

// How many pixels the border of an object adds to rightEdgeOf(). Some borders do not count.
int borderWidth(const VX_GOB& object) {
    constexpr int sizingFrame = 4;
    const bool isWithin =
        object.kind == ObjectKind::button || object.kind == ObjectKind::ole || object.kind == ObjectKind::groupBox;
    if (isWithin) return 0;
    switch (literalOf(object.border)) {
        case 1:
            return 4;
        case 2:
            return 1;
        case 3:
            return sizingFrame;
        case 5:
        case 6:
            return 2;
        default:
            return 0;
    }
}

}  // namespace

void CompileContext::addCompute(VX_GOB_COMPUTE& field) {
    constexpr int lastNumber = 32000;
    if (instance.nextComputeNumber < lastNumber) field.number = ++instance.nextComputeNumber;
    computes.push_back(&field);
}

void settleEditStyle(VX_GOB_COLUMN& column, const VX_COLUMN_DESC& described) {
    if (column.drafts) {
        column.edit = column.drafts->first();
    } else if (!described.values.empty()) {  // a list of the values; the user can also type others
        DropDownList list = DropDownList::assumed();
        list.allowEdit = true;
        column.edit = list;
    }
    column.drafts.reset();
}

bool bindColumn(VX_GOB_COLUMN& column, VX_COLUMN_DESC& described) {
    const auto* const list = as<DropDownOrvex>(column.edit);
    const auto* const box = as<CheckBox>(column.edit);
    if (list && !(list->name.given() && list->dataColumn.given() && list->displayColumn.given())) return false;
    if (box && !(box->text.given() && box->on.given() && box->off.given())) return false;
    if (!described.shownBy) described.shownBy = &column;
    if (box) described.values = codeTableOf(*box);
    return true;
}

namespace {

bool finishColumn(CompileContext& context, VX_GOB_COLUMN& column) {
    VX_COLUMN_DESC& described = context.instance.table->column(column.column);
    settleEditStyle(column, described);
    if (!column.name.given()) column.name = described.name;
    if (described.compute) column.tabSequence = VX_GOB_COLUMN::noTabStop;
    if (column.format) {
        column.format->valueType = described.type;
        column.format = shareFormat(context, column.format);
    } else {
        column.format = defaultFormat(context, described.type);
    }
    if (auto* edit = as<EditField>(column.edit)) {
        if (edit->format) edit->format->valueType = described.type;
        edit->codeTable |= edit->validateCode;  // a value that is checked with the code table is also shown with it
    }
    return bindColumn(column, described);
}

void finishCompute(CompileContext& context, VX_GOB_COMPUTE& field) {
    if (!context.whileWhole && !field.format) field.format = defaultFormat(context, columnTypeOf(field.expression));
    context.addCompute(field);
}

void finishOthers(CompileContext& context, VX_GOB& object) {
    if (auto* crosstab = as<VX_GOB_CROSSTAB>(&object)) crosstab->isDynamic = context.crosstabIsDynamic;
    noteObjectKinds(context.instance, object);
}

// Adds a field to a rich text report. Such a field is in the text, not in a band. If a column and a computed field have
// the same name, `objectNames` has the computed field.
VX_GOB* keepInRichText(CompileContext& context, std::unique_ptr<VX_GOB> object) {
    if (!context.instance.richText) context.instance.richText.make();
    RichTextSettings& settings = *context.instance.richText;
    object->band = nullptr;  // ignores a band that the statement names
    auto& fields = object->kind == ObjectKind::column ? settings.columns : settings.computes;
    if (!object->name.empty()) {
        VX_GOB*& named = context.instance.objectNames[object->name];
        if (!named || object->kind == ObjectKind::compute) named = object.get();
    }
    const auto place = object->kind == ObjectKind::column ? fields.end() : fields.begin();
    return fields.insert(place, std::move(object))->get();
}

}  // namespace

void noteObjectKinds(VX_INSTANCE& instance, const VX_GOB& object) {
    instance.hasGraphs |= object.kind == ObjectKind::graph;
    instance.hasReports |= object.kind == ObjectKind::report;
    instance.hasOleObjects |= object.kind == ObjectKind::ole;
    instance.hasPointers |= object.pointer || object.moveable || object.resizeable;
}

bool isObjectStatement(std::string_view name) { return kindOfStatement(name).has_value(); }

int rightEdgeOf(const VX_INSTANCE& instance, const VX_GOB& object) {
    if (const auto* line = as<VX_GOB_LINE>(&object)) return std::max(literalOf(line->x1), literalOf(line->x2));
    if (object.kind == ObjectKind::crosstab) return 0;
    return literalOf(object.x) + literalOf(object.width) + vxPixelsToUnitsX(instance, borderWidth(object));
}

void vxRegisterObject(CompileContext& context, VX_BAND& band, std::unique_ptr<VX_GOB> object) {
    VX_INSTANCE& instance = context.instance;
    if (!object->sizeToDisplay)
        instance.rightmostEdge = std::max(instance.rightmostEdge, rightEdgeOf(instance, *object));
    object->band = &band;
    if (!object->name.empty()) instance.objectNames.try_emplace(object->name, object.get());
    band.objects.push_back(std::move(object));
}

VX_GOB* parseObjectStmt(CompileContext& context, std::string_view name) {
    VX_INSTANCE& instance = context.instance;
    std::unique_ptr<VX_GOB> object = newObject(*kindOfStatement(name));
    if (object->kind == ObjectKind::column) compileComputedColumns(context);
    if (!readAttributes(context, subjectOf(instance, *object))) return nullptr;
    // Modify can create an object in a live report, which continues after a mistake. So the report must not know the
    // object before its attributes are checked.
    const bool isField = object->kind == ObjectKind::column || object->kind == ObjectKind::compute;
    const bool isInText = instance.processing == Processing::richText && isField;
    if (!isInText && !object->band) return nullptr;
    if (const auto* blob = as<VX_GOB_TABLEBLOB>(object.get()); blob && !blob->oleClass && !blob->source.fileTemplate)
        return nullptr;

    if (auto* column = as<VX_GOB_COLUMN>(object.get()); column && !finishColumn(context, *column)) return nullptr;
    if (auto* field = as<VX_GOB_COMPUTE>(object.get())) finishCompute(context, *field);
    if (auto* column = as<VX_GOB_COLUMN>(object.get()); column && !context.whileWhole) {
        if (VX_COLUMN_DESC& described = instance.table->column(column->column); described.compute) {
            described.shownBy = nullptr;
            object = computedFieldFor(context, *column, described.compute);
        }
    }
    finishOthers(context, *object);
    if (isInText) return keepInRichText(context, std::move(object));
    VX_GOB* const registered = object.get();
    VX_BAND& band = *object->band;
    vxRegisterObject(context, band, std::move(object));
    return registered;
}
