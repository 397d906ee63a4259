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

#include <algorithm>
#include <concepts>
#include <ranges>

namespace {

constexpr std::u16string_view lineEnd = u"\r\n";

// The output, written like a sentence: out(u" units=", 1, u" color=", 255).
class Writer {
public:
    template <class... Parts>
    void operator()(const Parts&... parts) {
        (add(parts), ...);
    }
    void value(std::u16string_view name, const Attr& value) {
        if (value) (*this)(name, u"=", quotedText(value->source), u" ");
    }
    std::u16string text;

private:
    void add(std::u16string_view part) { text += part; }
    void add(const char16_t* part) { text += part; }
    void add(std::integral auto number) { appendNumber(text, number); }
};

bool isRichText(const VX_INSTANCE& instance) {
    return instance.processing == Processing::richText && instance.richText;
}

const char16_t* yesNo(bool flag) { return flag ? u"yes" : u"no"; }

void writeOrvex(Writer& out, VX_INSTANCE& instance) {
    out(u"orvex (");
    writeAttributes(out.text, subjectOf(instance, &instance, orvexTable));
    out(u")", lineEnd);
}

void writeBand(Writer& out, VX_INSTANCE& instance, VX_BAND& band) {
    out(bandName(instance, &band), u"(");
    writeAttributes(out.text, subjectOf(instance, &band, &band == &instance.detail ? detailTable : bandTable));
    out(u")", lineEnd);
}

void writeBands(Writer& out, VX_INSTANCE& instance) {
    if (isRichText(instance)) {
        out(u" detail(text=", quotedText(instance.richText->detailText), u")", lineEnd);
        out(u" header(text=", quotedText(instance.richText->headerText), u")", lineEnd);
        out(u" footer(text=", quotedText(instance.richText->footerText), u")", lineEnd);
        return;
    }
    writeBand(out, instance, instance.header);
    for (const auto& band : instance.furtherHeaders) writeBand(out, instance, *band);
    writeBand(out, instance, instance.summary);
    writeBand(out, instance, instance.footer);
    writeBand(out, instance, instance.detail);
}

void writeTable(Writer& out, VX_INSTANCE& instance) {
    out(u"table(");
    writeAttributes(out.text, subjectOf(instance, instance.table.get(), tableTable));
    out(u")", lineEnd);
}

void writeGroups(Writer& out, const VX_INSTANCE& instance) {
    int level = 0;
    for (const auto& group : instance.groups) {
        out(u"group(level=", ++level, u" header.height=", group->header.height, u" trailer.height=",
            group->trailer.height, u" by=(");
        for (const Attr& key : group->keys) out(quotedText(key->source), u" ");
        out(u" ) ");
        out.value(u"header.color", group->header.color);
        out.value(u"header.pointer", group->header.pointer);
        out.value(u"trailer.color", group->trailer.color);
        out.value(u"trailer.pointer", group->trailer.pointer);
        if (!group->sort.source.empty()) { out(u" sort=", quotedText(u" " + sortText(group->sort) + u" ")); }
        if (group->newPage) out(u"newpage=yes ");
        if (group->resetPageCount) out(u"resetpagecount=yes ");
        out(u")", lineEnd);
    }
}

void writeObject(Writer& out, VX_INSTANCE& instance, VX_GOB& object) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    if (column && writtenColumnNumber(*instance.table, column->column) == 0) return;
    const std::string_view statement = tableOf(object.kind).statement;
    out.text.append(statement.begin(), statement.end());
    out(u"(");
    writeAttributes(out.text, subjectOf(instance, object));
    out(u")", lineEnd);
}

void writeObjects(Writer& out, VX_INSTANCE& instance) {
    const auto write = [&](VX_BAND& band) {
        for (auto& object : band.objects) writeObject(out, instance, *object);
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

void writeRichTextFields(Writer& out, VX_INSTANCE& instance) {
    const auto flag = [&](const char16_t* name, bool value) { out(name, u"=", yesNo(value), u" "); };
    for (const auto& object : instance.richText->columns) {
        const auto& column = *as<VX_GOB_COLUMN>(object.get());
        const int number = writtenColumnNumber(*instance.table, column.column);
        if (number == 0) continue;
        out(u"column(id=", number, u" ");
        // The text knows the field by its name.
        if (column.name != instance.table->column(column.column).name) out(u"name=", wordOrQuoted(column.name), u" ");
        out.value(u"width", column.width);
        out.value(u"alignment", column.alignment);
        out.value(u"format", column.format);
        out.value(u"visible", column.visible);
        out(u"tabsequence=", column.tabSequence == VX_GOB_COLUMN::noTabStop ? 0 : column.tabSequence, u" ");
        flag(u"lineremove", column.lineRemove);
        flag(u"multiline", column.multiLine);
        flag(u"width.autosize", column.widthAutosize);
        out(u")", lineEnd);
    }
    for (const auto& object : std::views::reverse(instance.richText->computes)) {  // the last one read stands first
        const auto& field = *as<VX_GOB_COMPUTE>(object.get());
        out(u"compute(");
        if (!field.name.empty()) out(u"name=", wordOrQuoted(field.name));
        out(u" lineremove=", yesNo(field.lineRemove), u" ");
        flag(u"multiline", field.multiLine);
        flag(u"width.autosize", field.widthAutosize);
        out.value(u"width", field.width);
        out.value(u"alignment", field.alignment);
        out.value(u"format", field.format);
        out.value(u"expression", field.expression);
        out.value(u"visible", field.visible);
        out(u")", lineEnd);
    }
}

template <class Settings>
void writeSettings(Writer& out, VX_INSTANCE& instance, const Block<Settings>& settings, const Table& table,
                   std::u16string_view end = lineEnd) {
    if (!settings) return;
    out.text.append(table.statement.begin(), table.statement.end());
    out(u"(");
    writeAttributes(out.text, subjectOf(instance, settings.get(), table));
    out(u")", end);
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

std::u16string vxWriteSyntax(VX_INSTANCE& instance) {
    if (instance.richTextView) instance.richTextView->storeTexts();
    Writer out;
    constexpr std::size_t usualObject = 500;
    out.text.reserve((instance.objectNames.size() + 10) * usualObject);
    out(u"release 10;", lineEnd);
    writeOrvex(out, instance);
    writeBands(out, instance);
    writeTable(out, instance);
    writeGroups(out, instance);
    if (isRichText(instance)) {
        writeRichTextFields(out, instance);
        return std::move(out.text);
    }
    writeObjects(out, instance);
    if (!instance.sparseNames.empty()) out(u"sparse(names=", quotedText(instance.sparseNames), u")", lineEnd);
    if (instance.web) writeWeb(out, instance);
    if (instance.exports) writeExports(out, instance);
    return std::move(out.text);
}
