#include "engine/compiler/write.h"

#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/model/column_object.h"
#include "engine/model/export_settings.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <ranges>

namespace {

constexpr std::u16string_view lineEnd = u"\r\n";

// The output. Several texts can be appended at once: out(u" ", name, u"=").
class Writer {
public:
    template <class... Parts>
    void operator()(const Parts&... parts) {
        (add(parts), ...);
    }
    std::u16string text;

private:
    void add(std::u16string_view part) { text += part; }
    void add(const char16_t* part) { text += part; }
    void add(std::string_view ascii) { text.append(ascii.begin(), ascii.end()); }
};

bool isRichText(const VX_INSTANCE& instance) {
    return instance.processing == Processing::richText && instance.richText;
}

template <class Keyword>
void writeStatement(Writer& out, const Keyword& keyword, Subject subject, std::u16string_view end = lineEnd) {
    out(keyword, u"(");
    writeAttributes(out.text, subject);
    out(u")", end);
}

void writeReport(Writer& out, VX_INSTANCE& instance, std::initializer_list<std::string_view> further) {
    const Subject subject = subjectOf(instance, &instance, orvexTable);
    out(u"orvex (");
    writeAttributes(out.text, subject);
    for (const std::string_view name : further) {
        const AttributeEntry& entry = *subject.schema->find(name);
        if (!isGiven(subject, entry)) continue;
        out(u" ", name, u"=");
        appendValue(out.text, subject, entry);
    }
    out(u")", lineEnd);
}

void writeBand(Writer& out, VX_INSTANCE& instance, VX_BAND& band) {
    writeStatement(out, bandName(instance, &band),
                   subjectOf(instance, &band, &band == &instance.detail ? detailTable : bandTable));
}

void writeBands(Writer& out, VX_INSTANCE& instance) {
    if (isRichText(instance)) {
        RichTextSettings& settings = *instance.richText;
        writeStatement(out, u" detail", subjectOf(instance, &settings.detailText, documentPartTable));
        writeStatement(out, u" header", subjectOf(instance, &settings.headerText, documentPartTable));
        writeStatement(out, u" footer", subjectOf(instance, &settings.footerText, documentPartTable));
        return;
    }
    writeBand(out, instance, instance.header);
    for (const auto& band : instance.furtherHeaders) writeBand(out, instance, *band);
    writeBand(out, instance, instance.summary);
    writeBand(out, instance, instance.footer);
    writeBand(out, instance, instance.detail);
}

void writeObject(Writer& out, VX_INSTANCE& instance, VX_GOB& object, const AttributeTable& table) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    if (column && writtenColumnNumber(*instance.table, column->column) == 0) return;
    writeStatement(out, table.statement, subjectOf(instance, &object, table));
}

void writeObjects(Writer& out, VX_INSTANCE& instance) {
    const auto write = [&](VX_BAND& band) {
        for (auto& object : band.objects) writeObject(out, instance, *object, tableOf(object->kind));
    };
    if (instance.background) write(*instance.background);
    write(instance.header);
    for (auto& band : instance.furtherHeaders) write(*band);
    write(instance.summary);
    write(instance.footer);
    write(instance.detail);
    if (instance.foreground) write(*instance.foreground);
    for (auto& group : instance.groups) {
        write(group->header);
        write(group->trailer);
    }
}

void writeFields(Writer& out, VX_INSTANCE& instance) {
    for (const auto& object : instance.richText->columns) writeObject(out, instance, *object, columnFieldTable);
    // `computes` begins with the field that was read last, so the fields are written in reverse order.
    for (const auto& object : std::views::reverse(instance.richText->computes))
        writeObject(out, instance, *object, computeFieldTable);
}

template <class Settings>
void writeSettings(Writer& out, VX_INSTANCE& instance, const Block<Settings>& settings, const AttributeTable& table,
                   std::u16string_view end = lineEnd) {
    if (settings) writeStatement(out, table.statement, subjectOf(instance, settings.get(), table), end);
}

void writeWeb(Writer& out, VX_INSTANCE& instance) {
    const WebState& web = *instance.web;
    writeSettings(out, instance, web.htmlTable, htmlTableTable);
    writeSettings(out, instance, web.htmlGen, htmlGenTable);
    writeSettings(out, instance, web.xhtmlGen, xhtmlGenTable, u" ");
    writeSettings(out, instance, web.cssGen, cssGenTable);
    writeSettings(out, instance, web.xmlGen, xmlGenTable);
    writeSettings(out, instance, web.xsltGen, xsltGenTable);
    writeSettings(out, instance, web.jsGen, jsGenTable);
}

void writeExports(Writer& out, VX_INSTANCE& instance) {
    const ExportState& exports = *instance.exports;
    writeSettings(out, instance, exports.xml, xmlExportTable);
    writeSettings(out, instance, exports.xmlImport, xmlImportTable);
    writeSettings(out, instance, exports.pdf, pdfExportTable);
    writeSettings(out, instance, exports.xhtml, xhtmlExportTable);
}

}  // namespace

std::u16string quotedText(std::u16string_view text) {
    std::u16string quoted(1, u'"');
    appendEscaped(quoted, text);
    return quoted += u'"';
}

std::u16string wordOrQuoted(std::u16string_view name) {
    Scanner scanner(name);
    const bool isWord = scanner.take(TokenKind::word) && scanner.rest().empty();
    return isWord ? std::u16string(name) : quotedText(name);
}

std::u16string bandName(const VX_INSTANCE& instance, const VX_BAND* band) {
    if (band == &instance.header && instance.furtherHeaders.empty()) return u"header";
    if (band == &instance.header) return u"header[1]";
    for (const auto& header : instance.furtherHeaders)
        if (header.get() == band) return u"header[" + decimalText(band->level + 1) + u"]";
    if (band == &instance.detail) return u"detail";
    if (band == &instance.footer) return u"footer";
    if (band == &instance.summary) return u"summary";
    if (band && band == instance.background.get()) return u"background";
    if (band && band == instance.foreground.get()) return u"foreground";
    int number = 0;
    for (const auto& group : instance.groups) {
        ++number;
        if (band == &group->header) return u"header." + decimalText(number);
        if (band == &group->trailer) return u"trailer." + decimalText(number);
    }
    return {};
}

int writtenColumnNumber(const VX_TABLE& table, int column) {
    if (!table.hasColumn(column) || table.column(column).isDestroyed) return 0;
    int number = column;
    for (int before = 1; before < column; ++before) number -= int{table.column(before).isDestroyed};
    return number;
}

std::u16string selectText(const SqlText& sql) {
    std::u16string text;
    for (const SqlText::Piece& piece : sql.pieces) text += piece.text.view();
    return text;
}

std::u16string argumentTypeText(const RetrievalArgument& argument) {
    static constexpr std::u16string_view names[] = {u"string", u"number", u"datetime", u"date", u"time"};
    std::u16string text(names[static_cast<std::size_t>(argument.type) - 1]);
    return argument.isList ? text + u"list" : text;
}

void appendArgumentList(std::u16string& out, const std::vector<RetrievalArgument>& arguments) {
    out += u" arguments=(";
    for (const RetrievalArgument& argument : arguments) {
        if (&argument != &arguments.front()) out += u", ";
        out += u'(' + quotedText(argument.name) + u", " + argumentTypeText(argument) + u')';
    }
    out += u")\r\n";
}

std::u16string sortText(const VX_SORT_KEYS& keys) {
    static constexpr std::u16string_view orders[] = {u" A", u" D", u" S", u" DS"};
    std::u16string text;
    if (keys.keys.empty()) text = trimmed(keys.source);
    for (const SortKey& key : keys.keys) {
        if (!text.empty()) text += u", ";
        (text += key.key->source.view()) += orders[static_cast<std::size_t>(key.order)];
    }
    return text;
}

void appendMethodArguments(std::u16string& out, const std::vector<MethodArgument>& arguments) {
    static constexpr std::u16string_view directions[] = {u"", u"IN", u"OUT", u"INOUT"};
    out += u"( ";
    for (const MethodArgument& argument : arguments) {
        if (&argument != &arguments.front()) out += u", ";
        out += u"( " + quotedText(argument.name) + u", ";
        switch (argument.source) {
            case MethodArgument::Source::column:
                out +=
                    u"COLUMN=(" + quotedText(argument.sourceName) + (argument.originalValue ? u", ORIG, " : u", NEW, ");
                out += directions[static_cast<std::size_t>(argument.direction)];
                out += u')';
                break;
            case MethodArgument::Source::compute:
                out += u"COMPUTE=(" + quotedText(argument.sourceName) + u')';
                break;
            case MethodArgument::Source::expression:
                out += u"EXPRESSION=(" + quotedText(argument.expression->source) + u')';
                break;
            default:
                out += u"UNUSED";
        }
        out += u')';
    }
    out += arguments.empty() ? u")" : u" )";
}

std::u16string vxWriteSyntax(VX_INSTANCE& instance, std::initializer_list<std::string_view> further,
                             VX_INSTANCE* settings) {
    VX_INSTANCE& whole = settings ? *settings : instance;
    if (instance.richTextView) instance.richTextView->storeTexts();
    Writer out;
    constexpr std::size_t usualObject = 500;
    out.text.reserve((instance.objectNames.size() + 10) * usualObject);
    out(u"release 10;", lineEnd);
    writeReport(out, whole, further);
    writeBands(out, instance);
    writeStatement(out, u"table", subjectOf(instance, instance.table.get(), tableTable));
    for (const auto& group : instance.groups)
        writeStatement(out, u"group", subjectOf(instance, group.get(), groupTable));
    if (isRichText(instance)) {
        writeFields(out, instance);
        return std::move(out.text);
    }
    writeObjects(out, instance);
    if (!instance.sparseNames.empty()) out(u"sparse(names=", quotedText(instance.sparseNames), u")", lineEnd);
    if (whole.web) writeWeb(out, whole);
    if (whole.exports) writeExports(out, whole);
    return std::move(out.text);
}
