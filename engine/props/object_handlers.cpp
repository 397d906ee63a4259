// Functions with which Describe and Modify handle the attributes of objects. Those for columns are in
// column_handlers.cpp.
#include "engine/compiler/write.h"
#include "engine/data/nest.h"
#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"
#include "engine/layout/looks.h"
#include "engine/model/embedded.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"

#include <algorithm>

// Returns the value of the attribute "attributes": the names of the attributes of an object or a report, with TABs
// between them. Attributes for which `listed` is false in the tables of attributes are left out. Groups for which
// `listedApart` is true, such as fonts, come last.
bool describeAttributes(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    std::u16string names;
    for (int part = 0; part < subject.schema->parts(); ++part)
        for (const AttributeEntry& entry : subject.schema->entries()) {
            if (entry.part != part || !entry.attribute->more.listed) continue;
            if (!names.empty()) names += u'\t';
            names.append(entry.name.begin(), entry.name.end());
        }
    return request.answer(names);
}

namespace {

VX_GOB& objectOf(Subject subject) { return *static_cast<VX_GOB*>(subject.owner); }

bool describeType(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(subject.schema->table().statement);
}

bool describeBand(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const std::u16string name = bandName(subject.instance, objectOf(subject).band);
    return name.empty() ? request.answer(u"?") : request.answer(name);
}

constexpr AttributeHandler everyObject[] = {
    {.name = "attributes", .describe = describeAttributes, .withoutObject = true},
    {.name = "type", .describe = describeType, .withoutObject = true},
    {.name = "band", .describe = describeBand},
};

// Computed fields

VX_GOB_COMPUTE& fieldOf(Subject subject) { return *as<VX_GOB_COMPUTE>(&objectOf(subject)); }

bool describeFieldType(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    switch (columnTypeOf(fieldOf(subject).expression)) {
        case ColumnType::number:
            return request.answer(u"number");
        case ColumnType::datetime:
            return request.answer(u"datetime");
        case ColumnType::time:
            return request.answer(u"time");
        default:
            return request.answer(u"char");
    }
}

void typeFormat(ModifyRequest&, Subject subject, const AttributeEntry&) {
    fieldOf(subject).format->valueType = columnTypeOf(fieldOf(subject).expression);
}

// Changes the expression of a computed field. The new expression must not use the field itself. The display format is
// adapted to the type of the new values.
Outcome changeExpression(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    VX_SYMBOL_TABLE& names = symbolsOf(subject.instance);
    const Root rootBefore = fieldOf(subject).expression->root;
    names.beingChanged = fieldOf(subject).expression.get();
    const Outcome outcome = changeByRow(change, subject, entry);
    names.beingChanged = nullptr;
    if (outcome != Outcome::done) return outcome;
    typeFormat(change.compile, fieldOf(subject).format, columnTypeOf(fieldOf(subject).expression));
    if (fieldOf(subject).expression->root != rootBefore) change.noteChangedField(fieldOf(subject).name);
    return outcome;
}

constexpr AttributeHandler computedField[] = {
    {.name = "expression", .modify = changeExpression},
    {.name = "coltype", .describe = describeFieldType},
    {.name = "format", .after = typeFormat},
};

// Nested reports

VX_GOB_REPORT& reportOf(Subject subject) { return *as<VX_GOB_REPORT>(&objectOf(subject)); }

Outcome changeDataObject(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    FormValue name = readChange(change.compile, entry.attribute->form);
    const Text* text = std::get_if<Text>(&name);
    if (!text) return Outcome::done;
    if (!viewOf(change.target).reportExists(change.target, *text)) return Outcome::failed;
    nestFreeChildren(change.target, objectOf(subject));
    changeTo(change, subject, entry, std::move(name));
    change.follow(entry.then);
    return Outcome::done;
}

// Criteria that consist only of tabs and line ends are discarded.
void checkCriteria(ModifyRequest&, Subject subject, const AttributeEntry&) {
    Text& criteria = reportOf(subject).criteria;
    if (criteria.view().find_first_not_of(u"\t\r\n") == std::u16string_view::npos) criteria = {};
}

bool describeNestArguments(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const VX_GOB_REPORT& report = reportOf(subject);
    if (report.arguments.empty()) return request.answer(u"?");
    std::u16string list = u"(";
    for (const Attr& argument : report.arguments) {
        if (&argument != &report.arguments.front()) list += u',';
        ((list += u"(\"").append(argument->source)) += u"\")";
    }
    return request.answer(list + u")");
}

Outcome changeNestArguments(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    auto arguments = readValueList(change.compile);
    if (!arguments) return Outcome::failed;
    VX_GOB_REPORT& report = reportOf(subject);
    const bool areOthers = !std::ranges::equal(report.arguments, *arguments,
                                               [](const Attr& a, const Attr& b) { return a->source == b->source; });
    report.arguments = std::move(*arguments);
    report.hasArguments = true;
    if (areOthers) markChildrenStale(change.target, report);
    return Outcome::done;
}

// Changes the page break or the footer of a nested report. Both are possible only in the detail band. If the nested
// report is in another band, the value is not read. Modify then mistakes the value for the next statement, which fails.
Outcome changeInDetail(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    if (objectOf(subject).band != &change.target.detail) return Outcome::done;
    return changeByRow(change, subject, entry);
}

constexpr AttributeHandler nestedReport[] = {
    {.name = "dataobject", .modify = changeDataObject},
    {.name = "criteria", .after = checkCriteria},
    {.name = "nest_arguments", .describe = describeNestArguments, .modify = changeNestArguments},
    {.name = "newpage", .modify = changeInDetail},
    {.name = "trail_footer", .modify = changeInDetail},
};

// Lets Modify compute the aggregates again if the values of a chart contain any.
void recalculateIfAggregate(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    const Attr& values = *entry.look<Attr>(subject.owner);
    change.recalcAggregates |=
        std::ranges::any_of(values->items, [](const Attr& item) { return vxExprHasAggregate(item->tree.get()); });
}
constexpr AttributeHandler chart[] = {
    {.name = "values", .after = recalculateIfAggregate},
};

// Takes the name as a text. In a definition, it is an expression.
Outcome changeClientName(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    FormValue name = readChange(change.compile, Form::text);
    if (!isRead(name)) return Outcome::failed;
    changeTo(change, subject, entry, std::move(name));
    return Outcome::done;
}
constexpr AttributeHandler blob[] = {
    {.name = "clientname", .modify = changeClientName},
};

// Replaces a system color by the color that it means now, because drawings cannot use system colors.
void makePlainColor(ModifyRequest&, Subject subject, const AttributeEntry& entry) {
    auto& color = *static_cast<std::int32_t*>(entry.reach(subject.owner, Purpose::change));
    color = static_cast<std::int32_t>(vxColorToRGB(static_cast<std::uint32_t>(color)));
}
constexpr AttributeHandler inkPicture[] = {
    {.name = "inkpic.backcolor", .after = makePlainColor},
    {.name = "ink.color", .after = makePlainColor},
};

}  // namespace

const std::span<const AttributeHandler> objectCode = everyObject, computeCode = computedField,
                                        reportCode = nestedReport, graphCode = chart, tableBlobCode = blob,
                                        inkPictureCode = inkPicture;
