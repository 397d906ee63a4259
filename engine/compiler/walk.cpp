#include "engine/compiler/walk.h"

#include "engine/compiler/attributes/tables.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"

namespace {

using Visit = std::function<void(Attr&)>;

void visitGiven(Attr& value, const Visit& visit) {
    if (value) visit(value);
}

void visitAll(std::vector<Attr>& values, const Visit& visit) {
    for (Attr& value : values) visitGiven(value, visit);
}

void visitLink(VX_HTML_LINK& link, const Visit& visit) {
    for (LinkArgument& argument : link.arguments) visitGiven(argument.value, visit);
}

void visitSubject(Subject subject, const Visit& visit) {
    forEachEntry(*subject.schema, [&](const AttributeEntry& entry) {
        void* place = entry.reach(subject.owner, Purpose::look);
        if (!place) return;
        if (entry.attribute->place.holds == Holds::attr) visitGiven(*static_cast<Attr*>(place), visit);
        if (entry.attribute->form == Form::links) visitLink(*static_cast<VX_HTML_LINK*>(place), visit);
    });
}

void visitKeys(VX_SORT_KEYS& keys, const Visit& visit) {
    for (SortKey& key : keys.keys) visitGiven(key.key, visit);
}

void visitTable(VX_TABLE& table, const Visit& visit) {
    for (VX_COLUMN_DESC& column : table.columns)
        for (Attr* value : {&column.compute, &column.validation, &column.validationMessage}) visitGiven(*value, visit);
    for (auto* method : {&table.insertMethod, &table.updateMethod, &table.deleteMethod})
        if (*method)
            for (MethodArgument& argument : (*method)->arguments) visitGiven(argument.expression, visit);
    visitGiven(table.filter, visit);
    visitKeys(table.sort, visit);
}

void visitWeb(VX_INSTANCE& instance, const Visit& visit) {
    WebState& web = *instance.web;
    const auto each = [&](auto& settings, const AttributeTable& table) {
        if (settings) visitSubject(subjectOf(instance, settings.get(), table), visit);
    };
    each(web.htmlTable, htmlTableTable);
    each(web.htmlGen, htmlGenTable);
    each(web.xhtmlGen, xhtmlGenTable);
    each(web.cssGen, cssGenTable);
    each(web.xmlGen, xmlGenTable);
    each(web.xsltGen, xsltGenTable);
    each(web.jsGen, jsGenTable);
}

}  // namespace

void forEachValue(VX_INSTANCE& instance, VX_GOB& object, const Visit& visit) {
    visitSubject(subjectOf(instance, object), visit);
    if (auto* report = as<VX_GOB_REPORT>(&object)) visitAll(report->arguments, visit);
}

void forEachValueBesideObjects(VX_INSTANCE& instance, const Visit& visit) {
    visitGiven(instance.pointer, visit);
    if (instance.table) visitTable(*instance.table, visit);
    for (auto& group : instance.groups) {
        visitAll(group->keys, visit);
        visitKeys(group->sort, visit);
    }
    forEachBand(instance, [&](VX_BAND& band) {
        visitGiven(band.color, visit);
        visitGiven(band.pointer, visit);
    });
    if (instance.web) visitWeb(instance, visit);
}

void forEachValue(VX_INSTANCE& instance, const Visit& visit) {
    forEachValueBesideObjects(instance, visit);
    forEachObjectAndField(instance, [&](VX_GOB& object) { forEachValue(instance, object, visit); });
}
