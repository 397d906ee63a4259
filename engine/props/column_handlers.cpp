// Handlers for the attributes of columns in the result set, and of the objects that show them.
#include "engine/compiler/code_table.h"
#include "engine/compiler/write.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/default_formats.h"
#include "engine/expr/symbols.h"
#include "engine/model/table.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "platform/values/edit_mask.h"

#include <algorithm>

namespace {

VX_GOB_COLUMN& shownBy(Subject subject) { return *as<VX_GOB_COLUMN>(static_cast<VX_GOB*>(subject.owner)); }

Outcome outcomeOf(bool succeeded) { return succeeded ? Outcome::done : Outcome::failed; }

// The object

bool describeName(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const Text& name = subject.owner ? shownBy(subject).name : Text();
    if (!name.empty()) return request.answer(name);
    const Text& column = request.target->table->column(request.column).name;
    return column.empty() ? request.answer(u"?") : request.answer(column);
}

bool describeNumber(DescribeRequest& request, Subject, const AttributeEntry&) {
    return request.answerNumber(request.column);
}

bool describeEditStyle(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answer(std::visit([](const auto& style) { return style.word; }, shownBy(subject).edit));
}

// All edit styles store their limit in the same member. It is the greatest number of characters, or for radio buttons
// the number of buttons side by side. If Modify sets the limit of a style that the column does not have, this member
// changes, but not the style.
bool describeLimit(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    return request.answerNumber(commonOf(shownBy(subject).edit).limit);
}
bool describeButtonColumns(DescribeRequest& request, Subject subject, const AttributeEntry& entry) {
    const bool hasButtons = as<RadioButtons>(shownBy(subject).edit);
    return hasButtons ? describeLimit(request, subject, entry) : request.answer(u"?");
}
Outcome changeLimit(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    constexpr int longestText = 32000;
    const FormValue limit = readChange(change.compile, Form::number);
    if (!isRead(limit) || !subject.owner) return Outcome::failed;
    commonOf(shownBy(subject).edit).limit = std::min(std::get<std::int32_t>(limit), longestText);
    change.follow(entry.then);
    return Outcome::done;
}

// There is no ink control that could have a status.
bool describeInkStatus(DescribeRequest& request, Subject, const AttributeEntry&) { return request.answer(u"0"); }
Outcome ignoreInkStatus(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    readChange(change.compile, Form::number);
    return outcomeOf(subject.owner != nullptr);
}

void noteAccess(ModifyRequest& change, Subject subject, const AttributeEntry&) { change.noteAccess(shownBy(subject)); }

// The Tab key can only reach columns in the detail band, and columns of a rich text report.
bool canHaveTabStop(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    return instance.processing == Processing::richText || column.band == &instance.detail;
}
bool describeTabSequence(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const VX_GOB_COLUMN& column = shownBy(subject);
    const bool isStop = column.tabSequence != VX_GOB_COLUMN::noTabStop && canHaveTabStop(*request.target, column);
    return request.answerNumber(isStop ? column.tabSequence : 0);
}
Outcome changeTabSequence(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    const FormValue value = readChange(change.compile, Form::number);
    const std::int32_t* place = std::get_if<std::int32_t>(&value);
    if (!subject.owner) return Outcome::failed;
    VX_GOB_COLUMN& column = shownBy(subject);
    if (!place || *place < 0 || !canHaveTabStop(change.target, column)) return Outcome::done;
    changeTo(change, subject, entry, *place == 0 ? VX_GOB_COLUMN::noTabStop : *place);
    viewOf(change.target).objectChanged(change.target, column);
    viewOf(change.owner).tabOrderChanged(change.owner, column);
    change.follow(entry.then);
    return Outcome::done;
}

void typeFormat(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    (*entry.look<Attr>(subject.owner))->valueType = change.target.table->column(shownBy(subject).column).type;
}

Outcome changeMask(ModifyRequest& change, Subject subject, const AttributeEntry& entry) {
    if (!subject.owner) return Outcome::failed;
    const std::size_t styleBefore = shownBy(subject).edit.index();
    entry.reach(subject.owner, Purpose::change);
    FormValue mask = readChange(change.compile, Form::text);
    const Attr* text = std::get_if<Attr>(&mask);
    const ColumnType type = change.target.table->column(shownBy(subject).column).type;
    const bool fits =
        text && ((*text)->tree || MaskEditor().setMask(std::get<Text>((*text)->literal), formatKindOf(type)));
    if (fits) changeTo(change, subject, entry, std::move(mask));
    change.follow(entry.then, fits || shownBy(subject).edit.index() != styleBefore);
    return outcomeOf(fits);
}

// Gives the column a spin control, because Modify has set its increment or its range.
void spin(ModifyRequest&, Subject subject, const AttributeEntry&) { as<EditMask>(shownBy(subject).edit)->spin = true; }
void spinCodes(ModifyRequest&, Subject subject, const AttributeEntry&) {
    auto& mask = *as<EditMask>(shownBy(subject).edit);
    mask.spin |= mask.codeTable;
}

// Makes the code table of a column from the texts of its check box. The compiler does the same for a definition.
void takeCodes(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    VX_GOB_COLUMN& shown = shownBy(subject);
    auto& box = *as<CheckBox>(shown.edit);
    for (Text* text : {&box.text, &box.on, &box.off})  // definitions are written with "" for a missing text
        if (!text->given()) *text = Text(u"");
    change.target.table->column(shown.column).values = codeTableOf(box);
}
// If the code table is used to check values, it must also be used to show them. The compiler makes sure of this in
// definitions, and this function does so after Modify has switched the check on.
void showCheckedCodes(ModifyRequest&, Subject subject, const AttributeEntry&) {
    auto& field = *as<EditField>(shownBy(subject).edit);
    field.codeTable |= field.validateCode;
}
void checkShownCodes(ModifyRequest&, Subject subject, const AttributeEntry&) {
    auto& field = *as<EditField>(shownBy(subject).edit);
    field.validateCode &= field.codeTable;
}

constexpr AttributeHandler object[] = {
    {.name = "name", .describe = describeName, .withoutObject = true},
    {.name = "id", .describe = describeNumber, .withoutObject = true},
    {.name = "visible", .after = noteAccess},
    {.name = "protect", .after = noteAccess},
    {.name = "format", .after = typeFormat},
    {.name = "tabsequence", .describe = describeTabSequence, .modify = changeTabSequence},
    {.name = "edit.style", .describe = describeEditStyle},
    {.name = "edit.limit", .describe = describeLimit, .modify = changeLimit},
    {.name = "ddlb.limit", .describe = describeLimit, .modify = changeLimit},
    {.name = "ddvx.limit", .describe = describeLimit, .modify = changeLimit},
    {.name = "inkedit.limit", .describe = describeLimit, .modify = changeLimit},
    {.name = "radiobuttons.columns", .describe = describeButtonColumns, .modify = changeLimit},
    {.name = "edit.format", .after = typeFormat},
    {.name = "edit.codetable", .after = checkShownCodes},
    {.name = "edit.validatecode", .after = showCheckedCodes},
    {.name = "checkbox.text", .after = takeCodes},
    {.name = "checkbox.on", .after = takeCodes},
    {.name = "checkbox.off", .after = takeCodes},
    {.name = "checkbox.other", .after = takeCodes},
    {.name = "checkbox.lefttext", .after = takeCodes},
    {.name = "checkbox.scale", .after = takeCodes},
    {.name = "checkbox.threed", .after = takeCodes},
    {.name = "editmask.mask", .modify = changeMask},
    {.name = "editmask.codetable", .after = spinCodes},
    {.name = "editmask.spinincr", .after = spin},
    {.name = "editmask.spinrange", .after = spin},
    {.name = "inkedit.status", .describe = describeInkStatus, .modify = ignoreInkStatus, .withoutObject = true},
};

// The column

VX_COLUMN_DESC& columnOf(Subject subject) { return *static_cast<VX_COLUMN_DESC*>(subject.owner); }

bool describeColumnType(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    const std::u16string type = columnTypeText(columnOf(subject));
    return type.empty() ? request.answer(u"?") : request.answer(type);
}

bool describeValues(DescribeRequest& request, Subject subject, const AttributeEntry&) {
    std::u16string list;
    for (const CodeEntry& code : readCodeTable(columnOf(subject).values)) appendCode(list, code.shown, code.stored);
    return request.answer(list.empty() ? u"?" : list);
}
void refillLists(ModifyRequest& change, Subject, const AttributeEntry&) {
    change.recalcAggregates = true;  // a text from the list may be a key of groups
    change.relayoutRows |= !change.target.groups.empty();
    auto* shown = as<VX_GOB_COLUMN>(change.object);
    if (!shown) return;
    change.noteEditor(*shown);
    viewOf(change.target).objectChanged(change.target, *shown);
}

void listKeys(ModifyRequest& change, Subject, const AttributeEntry&) {
    VX_TABLE& table = *change.target.table;
    table.keyColumns.clear();
    for (int column = 1; column <= table.columnCount(); ++column)
        if (table.column(column).isKey && !table.column(column).compute) table.keyColumns.push_back(column);
}

// Changes the validation rule of a column. An empty text removes the rule. Any other text must be a condition.
Outcome changeRule(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(change.scanner());
    if (!text) return Outcome::failed;
    Attr rule;
    if (!text->empty()) {
        rule = vxCompileExprForInstance(change.target, *text, Root::any);
        if (!rule || rule->root != Root::boolean) return Outcome::failed;
        vxExprRegisterAggregates(change.target, rule);
    }
    columnOf(subject).validation = rule;
    return Outcome::done;
}
// If the value of the attribute is an expression that returns a text, the message is the result of this expression.
// Otherwise the message is the value itself.
void readMessage(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    Attr& message = columnOf(subject).validationMessage;
    if (message->source.empty()) {
        message = {};
    } else if (!message->tree) {
        const auto read = vxCompileExpr(symbolsOf(change.target), message->source, Root::text, Written::expression);
        if (read.value) message = read.value;
        vxExprRegisterAggregates(change.target, message);
    }
}

constexpr AttributeHandler ofTable[] = {
    {.name = "coltype", .describe = describeColumnType},
    {.name = "key", .after = listKeys},
    {.name = "validation", .modify = changeRule},
    {.name = "validationmsg", .after = readMessage},
    {.name = "values", .describe = describeValues, .after = refillLists},
};

}  // namespace

const std::span<const AttributeHandler> columnCode = object, tableColumnCode = ofTable;
