// Reads the statements for the whole report, its bands and groups, web pages and exports.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/expr/symbols.h"
#include "engine/model/export_settings.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"

#include <algorithm>

namespace {

// Resets numbers and flags to their defaults, because an earlier statement of the same kind may have set them.
void forgetPlainSettings(Subject subject) {
    VX_INSTANCE defaults;
    if (subject.instance.richText) defaults.richText.make();
    for (const AttributeEntry& entry : subject.schema->entries()) {
        const Holds holds = entry.attribute->place.holds;
        const bool isPlain = holds == Holds::flag || holds == Holds::number || holds == Holds::code;
        if (!isPlain || has(entry.refuse, By::compile)) continue;
        if (const void* place = entry.reach(&defaults, Purpose::look))
            storeValue(subject, entry, numberAt(entry, place), Purpose::compile);
    }
}

}  // namespace

bool vxParseOrvexStmt(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    const Schema& schema = schemaOf(orvexTable);
    const Subject subject{&instance, &schema, instance};
    forgetPlainSettings(subject);
    const auto given = readGiven(context, subject);
    if (!given) return false;
    if (!(*given)[schema.find(std::string_view("selected.mouse"))->index])
        instance.selectedMouse = instance.isTabular();
    if (instance.processing == Processing::richText && !instance.richText) instance.richText.make();
    return true;
}

bool parseBandStmt(CompileContext& context, VX_BAND& band) {
    VX_INSTANCE& instance = context.instance;
    if (instance.processing == Processing::richText && &band != &instance.summary) {
        if (!instance.richText) instance.richText.make();
        RichTextSettings& settings = *instance.richText;
        Text& part = &band == &instance.detail   ? settings.detailText
                     : &band == &instance.footer ? settings.footerText
                                                 : settings.headerText;
        return readAttributes(context, subjectOf(instance, &part, documentPartTable));
    }
    const AttributeTable& table = &band == &instance.detail ? detailTable : bandTable;
    if (!readAttributes(context, subjectOf(instance, &band, table))) return false;
    instance.hasPointers |= static_cast<bool>(band.pointer);
    return true;
}

bool vxParseHeaderStmt(CompileContext& context, int level) {
    VX_INSTANCE& instance = context.instance;
    if (level < 1) return false;
    if (VX_BAND* known = headerOfLevel(instance, level)) return parseBandStmt(context, *known);
    auto band = std::make_unique<VX_BAND>();
    band->level = level - 1;
    VX_BAND& added = *band;
    const auto place =
        std::ranges::find_if(instance.furtherHeaders, [&](const auto& other) { return other->level >= added.level; });
    instance.furtherHeaders.insert(place, std::move(band));
    return parseBandStmt(context, added);
}

bool vxParseGroupStmt(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    if (!instance.table) return false;
    auto group = std::make_unique<VX_GROUP>();
    if (!readAttributes(context, subjectOf(instance, group.get(), groupTable))) return false;
    instance.hasPointers |= group->header.pointer || group->trailer.pointer;
    const auto place =
        std::ranges::find_if(instance.groups, [&](const auto& other) { return other->level >= group->level; });
    instance.groups.insert(place, std::move(group));
    vxBuildColumnNameTable(instance);
    return true;
}

bool parseWebStmt(CompileContext& context, std::string_view statement) {
    VX_INSTANCE& instance = context.instance;
    if (!instance.web) instance.web.make();
    WebState& web = *instance.web;
    const auto read = [&](auto& settings, const AttributeTable& table) {
        return readAttributes(context, subjectOf(instance, &settings.make(), table));
    };
    const auto again = [&](auto& settings, const AttributeTable& table) {  // a second statement adds to the first
        return settings ? readAttributes(context, subjectOf(instance, settings.get(), table)) : read(settings, table);
    };
    if (statement == "htmltable") return again(web.htmlTable, htmlTableTable);
    if (statement == "htmlgen") return again(web.htmlGen, htmlGenTable);
    if (statement == "xhtmlgen") return again(web.xhtmlGen, xhtmlGenTable);
    if (statement == "cssgen") return again(web.cssGen, cssGenTable);
    if (statement == "xmlgen") return again(web.xmlGen, xmlGenTable);
    if (statement == "xsltgen") return again(web.xsltGen, xsltGenTable);
    if (statement == "jsgen") return again(web.jsGen, jsGenTable);
    return false;
}

// Reads a statement with the settings for an export or import, such as export.xml. If a definition has the same
// statement twice, the second one replaces the first one.
bool vxParseExportSection(CompileContext& context, std::string_view statement) {
    VX_INSTANCE& instance = context.instance;
    if (!instance.exports) instance.exports.make();
    ExportState& exports = *instance.exports;
    const auto read = [&](auto& settings, const AttributeTable& table) {
        settings.reset();
        return readAttributes(context, subjectOf(instance, &settings.make(), table));
    };
    if (statement == "export.xml") return read(exports.xml, xmlExportTable);
    if (statement == "import.xml") return read(exports.xmlImport, xmlImportTable);
    if (statement == "export.pdf") return read(exports.pdf, pdfExportTable);
    return statement == "export.xhtml" && read(exports.xhtml, xhtmlExportTable);
}
