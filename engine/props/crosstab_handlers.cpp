// Attributes whose names begin with "orvex.crosstab.", such as the lists of expressions from which a crosstab is made.
#include "engine/compiler/attributes/tables.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/props/attribute_handlers.h"
#include "engine/props/delegates.h"
#include "platform/text/unicode.h"

namespace {

// Describes an attribute of the crosstab object. This object has no name that a request could use. So its attributes
// are read like attributes of the report, for example as `orvex.crosstab.columns`.
bool describePart(DescribeRequest& request, Subject subject, const AttributeEntry& entry) {
    VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(subject.instance);
    const Schema& schema = schemaOf(ObjectKind::crosstab);
    const std::string_view name = entry.name;
    const AttributeEntry* part = schema.find(name.substr(name.find('.') + 1));
    return crosstab && describeAttribute(request, {crosstab, &schema, subject.instance}, part);
}

CrosstabLists listsOf(const VX_GOB_CROSSTAB& crosstab) {
    const auto text = [](const Attr& list) { return list ? list->source : Text(); };
    return {text(crosstab.columns), text(crosstab.rows), text(crosstab.values)};
}

Text* listCalled(CrosstabLists& lists, std::u16string_view name) {
    return isWord(name, "orvex.crosstab.columns")  ? &lists.columns
           : isWord(name, "orvex.crosstab.rows")   ? &lists.rows
           : isWord(name, "orvex.crosstab.values") ? &lists.values
                                                   : nullptr;
}

// Changes the lists of expressions. If the statements for several lists follow each other, all these lists are changed
// at once, because one of the new lists alone may not suit the old ones.
template <Text CrosstabLists::*first>
Outcome changeLists(ModifyRequest& change, Subject, const AttributeEntry&) {
    const VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(change.owner);
    if (!crosstab) return Outcome::failed;
    CrosstabLists lists = listsOf(*crosstab);
    Scanner& scanner = change.scanner();
    Text* list = &(lists.*first);
    do {
        const auto text = readQuoted(scanner);
        if (!text) return Outcome::failed;
        *list = *text;
        const Token next = scanner.peek();
        list = next.kind == TokenKind::word ? listCalled(lists, next.content) : nullptr;
        if (list) scanner.next();
    } while (list && scanner.accept(u'='));
    if (list) return Outcome::failed;
    change.otherLists = lists;
    return Outcome::finished;
}

// Makes the crosstab dynamic: its columns are then made from the keys in the rows of its source. This cannot be
// switched off again.
Outcome makeDynamic(ModifyRequest& change, Subject, const AttributeEntry&) {
    const VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(change.owner);
    const auto isWanted = readBoolean(change.scanner());
    if (!crosstab || crosstab->isDynamic || !isWanted.value_or(false)) return Outcome::failed;
    change.otherLists = listsOf(*crosstab);
    return Outcome::finished;
}

Outcome changeSourceNames(ModifyRequest& change, Subject subject, const AttributeEntry&) {
    const auto names = readQuoted(change.scanner());
    VX_GOB_CROSSTAB* const crosstab = vxGetCrosstabDef(subject.instance);
    if (!names || !crosstab) return Outcome::failed;
    crosstab->sourceNames = *names;
    if (VX_GOB_CROSSTAB* shown = vxGetCrosstabDef(change.owner)) shown->sourceNames = *names;
    change.carried = true;
    return Outcome::done;
}

bool describeStaticMode(DescribeRequest& request, Subject, const AttributeEntry&) {
    const bool* isStatic = propertyState(request.owner).crosstab->staticMode(request.owner);
    return isStatic && request.answerFlag(*isStatic);
}
Outcome changeStaticMode(ModifyRequest& change, Subject, const AttributeEntry&) {
    bool* const isStatic = propertyState(change.owner).crosstab->staticMode(change.owner);
    const auto value = readBoolean(change.scanner());
    if (!isStatic || !value) return Outcome::failed;
    *isStatic = *value;
    change.carried = true;
    return Outcome::finished;
}

constexpr AttributeHandler crosstab[] = {
    {.name = "crosstab.columns", .describe = describePart, .modify = changeLists<&CrosstabLists::columns>},
    {.name = "crosstab.rows", .describe = describePart, .modify = changeLists<&CrosstabLists::rows>},
    {.name = "crosstab.values", .describe = describePart, .modify = changeLists<&CrosstabLists::values>},
    {.name = "crosstab.sourcenames", .describe = describePart, .modify = changeSourceNames},
    {.name = "crosstab.staticmode", .describe = describeStaticMode, .modify = changeStaticMode},
    {.name = "crosstab.dynamic", .modify = makeDynamic},
    {.name = "crosstab.ignorenew", .modify = makeDynamic},
};

}  // namespace

const std::span<const AttributeHandler> crosstabCode = crosstab;
