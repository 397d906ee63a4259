#include "engine/compiler/unread.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/expr/compile.h"
#include "engine/expr/key_clause.h"
#include "engine/expr/sort_spec.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "platform/values/number_text.h"

namespace {

class Unread {
public:
    explicit Unread(VX_INSTANCE& instance) : instance_(instance) {}

    void check(const std::u16string& name, const Attr& value) {
        if (!value || !value->pending) return;
        const CompiledExpr compiled = completeExpression(symbolsOf(instance_), value);
        if (!compiled.value) tell(name, compiled.error, value->source);
    }
    void check(const std::u16string& name, Subject subject) {
        forEachEntry(*subject.schema, [&](const AttributeEntry& entry) {
            const void* place = entry.reach(subject.owner, Purpose::look);
            if (place && entry.attribute->place.holds == Holds::attr)
                check(name + u'.' + std::u16string(entry.name.begin(), entry.name.end()),
                      *static_cast<const Attr*>(place));
        });
    }
    void check(const std::u16string& name, const VX_SORT_KEYS& sort) {
        const VX_SYMBOL_TABLE& symbols = symbolsOf(instance_);
        const std::u16string_view unread = unreadKeys(symbols, sort.source);
        if (!unread.empty()) tell(name, vxCompileExpr(symbols, unread, Root::any, Written::expression).error, unread);
    }
    void check(VX_GOB& object) {
        if (object.kind == ObjectKind::crosstab) return;  // its expressions are for the rows of its source
        const std::size_t before = found.size();
        check(u"", subjectOf(instance_, object));
        if (const BlobSource* source = blobSourceOf(&object)) check(*source);
        if (const auto* report = as<VX_GOB_REPORT>(&object))
            for (const Attr& argument : report->arguments) check(u".nest_arguments", argument);
        if (before < found.size() && object.name.empty()) vxMakeUniqueObjectName(instance_, &object);
        for (std::size_t i = before; i < found.size(); ++i) found[i].attribute.insert(0, object.name.view());
    }

    std::vector<UnreadValue> found;

private:
    void check(const BlobSource& source) {
        for (const KeyClausePart& part : partsOfKeyClause(instance_, source.keyClause))
            if (part.isReference && part.column == 0)
                tell(u".keyclause", vxFormatMessage(MessageName::noSuchField, {part.text}), {});
    }
    // `reason` is empty if the expression is empty.
    void tell(const std::u16string& name, const Text& reason, const Text& value) {
        found.push_back({name, reason.empty() ? vxFormatMessage(MessageName::expressionMissing, {}) : reason, value});
    }

    VX_INSTANCE& instance_;
};

}  // namespace

std::vector<UnreadValue> unreadValues(VX_INSTANCE& instance) {
    Unread unread(instance);
    unread.check(u"orvex", subjectOf(instance, &instance, orvexTable));
    unread.check(u"orvex.table.filter", instance.table->filter);
    unread.check(u"orvex.table.sort", instance.table->sort);
    for (VX_COLUMN_DESC& column : instance.table->columns)
        unread.check(std::u16string(column.name.view()), subjectOf(instance, &column, tableColumnTable));
    int number = 0;
    for (const auto& group : instance.groups) {
        const std::u16string name = u"group " + decimalText(++number);
        for (const Attr& key : group->keys) unread.check(name, key);
        unread.check(name + u".sort", group->sort);
        unread.check(name, subjectOf(instance, group.get(), groupTable));
    }
    forEachObjectAndField(instance, [&](VX_GOB& object) { unread.check(object); });
    if (instance.richTextView)
        for (const auto& [attribute, reason] : instance.richTextView->faults())
            unread.found.push_back({std::u16string(attribute), reason, {}});
    return std::move(unread.found);
}
