// Attributes of the result set: its columns, where its rows come from, how changes are saved, and the order of rows.
#include "engine/compiler/attributes/forms.h"
#include "engine/compiler/attributes/place.h"
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/compiler/write.h"
#include "engine/model/embedded.h"
#include "engine/model/names.h"
#include "engine/model/update_rule.h"
#include "platform/text/unicode.h"

#include <algorithm>

using enum Form;
using enum Then;

namespace {

constexpr std::size_t maxColumns = 1000;
constexpr int maxCrosstabTexts = 65534;

VX_TABLE& tableOf(Subject subject) { return *static_cast<VX_TABLE*>(subject.owner); }

// Columns

bool readColumn(CompileContext& context, Subject subject, const AttributeEntry&) {
    VX_COLUMN_DESC column;
    auto& columns = tableOf(subject).columns;
    if (columns.size() == maxColumns || !vxParseTableColumn(context, column)) return false;
    columns.push_back(std::move(column));
    return true;
}
void writeColumns(std::u16string& out, Subject subject, const AttributeEntry&) {
    for (VX_COLUMN_DESC& column : tableOf(subject).columns) {
        if (column.isDestroyed) continue;
        out += u"column=(";
        writeAttributes(out, subjectOf(subject.instance, &column, tableColumnTable));
        out += u" )\r\n";
    }
}

bool readCrosstabData(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    if (!text || context.index < 0 || context.index > maxCrosstabTexts) return false;
    auto& texts = tableOf(subject).crosstabData;
    const auto place = static_cast<std::size_t>(context.index);
    if (texts.size() <= place) texts.resize(place + 1);
    texts[place] = *text;
    return true;
}
void writeCrosstabData(std::u16string& out, Subject subject, const AttributeEntry&) {
    if (!crosstabOf(subject.instance)) return;
    int index = 0;
    for (const Text& text : tableOf(subject).crosstabData) {
        out += u"crosstabdata";
        if (index > 0) {
            out += u'(';
            appendNumber(out, index);
            out += u')';
        }
        out += u"=" + quotedText(text) + u" ";
        ++index;
    }
}

// Where rows come from

using DataSource = VX_TABLE::DataSource;

// A definition can name several sources, in any order. A select takes precedence over a procedure, and both take
// precedence over "unbound".
template <DataSource source>
bool readSource(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    if (!text) return false;
    VX_TABLE& table = tableOf(subject);
    if (table.dataSource != DataSource::none && table.dataSource < source) return true;
    table.dataSource = source;
    if (source != DataSource::unbound) table.sql = vxSqlExtractHostVars(*text);
    return true;
}
template <DataSource source>
void writeSource(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const VX_TABLE& table = tableOf(subject);
    if (table.dataSource != source) return;
    if (source == DataSource::unbound)
        out += u" unbound = \"yes\"";
    else
        out += u" " + std::u16string(entry.name.begin(), entry.name.end()) + u"=" + quotedText(selectText(table.sql));
    out += u"\r\n ";
}

bool readArguments(CompileContext& context, Subject subject, const AttributeEntry&) {
    static constexpr struct {
        std::string_view name;
        ColumnType type;
    } types[] = {{"string", ColumnType::text},
                 {"number", ColumnType::number},
                 {"datetime", ColumnType::datetime},
                 {"date", ColumnType::date},
                 {"time", ColumnType::time}};
    Scanner& scanner = context.scanner;
    if (!scanner.accept(TokenKind::open)) return false;
    while (scanner.accept(TokenKind::open)) {
        const auto name = readQuoted(scanner);
        if (!name || !scanner.accept(u',')) return false;
        const auto word = scanner.take(TokenKind::word);
        if (!word) return false;
        const auto type = std::ranges::find_if(types, [&](const auto& row) {
            return isWord(word->content, row.name) || isWord(word->content, std::string(row.name) + "list");
        });
        if (type == std::end(types) || !scanner.accept(TokenKind::close)) return false;
        tableOf(subject).arguments.push_back({*name, type->type, !isWord(word->content, type->name)});
        scanner.accept(u',');
    }
    return scanner.accept(TokenKind::close);
}
void writeArguments(std::u16string& out, Subject subject, const AttributeEntry&) {
    if (!tableOf(subject).arguments.empty()) appendArgumentList(out, tableOf(subject).arguments);
}

void writeLanguage(std::u16string& out, Subject subject, const AttributeEntry&) {
    const Text& language = tableOf(subject).language;
    if (!language.empty()) out += u" language=" + quotedText(language) + u"\r\n ";
}

// The following functions read and write the methods by which changed rows are saved, such as a stored procedure.

bool readColumnArgument(Scanner& scanner, MethodArgument& argument) {
    if (!scanner.accept(u'=') || !scanner.accept(TokenKind::open)) return false;
    const auto name = readQuoted(scanner);
    if (!name || !scanner.accept(u',')) return false;
    argument.source = MethodArgument::Source::column;
    argument.sourceName = *name;
    argument.originalValue = scanner.acceptWord("orig");
    if (!argument.originalValue && !scanner.acceptWord("new")) return false;
    if (!scanner.accept(u',')) return false;
    using enum MethodArgument::Direction;
    if (scanner.acceptWord("in"))
        argument.direction = in;
    else if (scanner.acceptWord("out"))
        argument.direction = out;
    else if (scanner.acceptWord("inout"))
        argument.direction = inOut;
    else
        return false;
    return scanner.accept(TokenKind::close);
}

bool readMethodArgument(CompileContext& context, MethodArgument& argument) {
    Scanner& scanner = context.scanner;
    const auto name = readQuoted(scanner);
    if (!name || !scanner.accept(u',')) return false;
    argument.name = *name;
    if (scanner.acceptWord("column")) return readColumnArgument(scanner, argument);
    if (scanner.acceptWord("unused")) return true;
    const bool isCompute = scanner.acceptWord("compute");
    if (!isCompute && !scanner.acceptWord("expression")) return false;
    if (!scanner.accept(u'=') || !scanner.accept(TokenKind::open)) return false;
    const auto text = readQuoted(scanner);
    if (!text || !scanner.accept(TokenKind::close)) return false;
    argument.source = isCompute ? MethodArgument::Source::compute : MethodArgument::Source::expression;
    if (isCompute)
        argument.sourceName = *text;
    else
        argument.expression = compileValue(context, *text, Root::any, Written::expression);
    return true;
}

// Reads the type of a method: "sql", "sp" for a stored procedure, or another word. Older definitions leave out "sql".
// Then the next attribute follows immediately.
bool readMethodType(Scanner& scanner, UpdateMethod::Type& type) {
    const auto word = scanner.take(TokenKind::word);
    if (!word) return false;
    if (scanner.peek().is(u'=')) {
        scanner.putBack(*word);
        type = UpdateMethod::Type::sql;
        return true;
    }
    type = isWord(word->content, "sql")  ? UpdateMethod::Type::sql
           : isWord(word->content, "sp") ? UpdateMethod::Type::storedProcedure
                                         : UpdateMethod::Type::other;
    return true;
}

using Method = std::unique_ptr<UpdateMethod> VX_TABLE::*;

UpdateMethod& made(Subject subject, Method place) {
    auto& method = tableOf(subject).*place;
    if (!method) method = std::make_unique<UpdateMethod>();
    return *method;
}
template <Method method>
bool readMethod(CompileContext& context, Subject subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    if (text) made(subject, method).text = *text;
    return text.has_value();
}
template <Method method>
bool readType(CompileContext& context, Subject subject, const AttributeEntry&) {
    return readMethodType(context.scanner, made(subject, method).type);
}
template <Method method>
bool readArgumentsOf(CompileContext& context, Subject subject, const AttributeEntry&) {
    auto arguments = readMethodArguments(context);
    if (arguments) made(subject, method).arguments = std::move(*arguments);
    return arguments.has_value();
}
template <Method place>
void writeMethod(std::u16string& out, Subject subject, const AttributeEntry& entry) {
    const UpdateMethod* method = (tableOf(subject).*place).get();
    if (!method) return;
    const std::u16string name = u" " + std::u16string(entry.name.begin(), entry.name.end());
    out += name + (method->type == UpdateMethod::Type::storedProcedure ? u".type = SP" : u".type = SQL");
    out += name + u" = " + quotedText(method->text);
    if (!method->arguments.empty()) {
        out += name + u".arguments = ";
        appendMethodArguments(out, method->arguments);
    }
    out += u"\r\n";
}

void writeUpdate(std::u16string& out, Subject subject, const AttributeEntry&) {  // includes how updates find their rows
    const VX_TABLE& table = tableOf(subject);
    if (table.updateTable.empty()) return;
    out += u" update=" + quotedText(table.updateTable) + u" updatewhere=";
    appendNumber(out, int(table.updateWhere));
    out += table.updateKeyInPlace ? u" updatekeyinplace=yes\r\n " : u" updatekeyinplace=no\r\n ";
}

// The order of the rows, and the filter

bool readFilter(CompileContext& context, Subject, const AttributeEntry&) {
    const auto text = readQuoted(context.scanner);
    if (text) context.filter = *text;
    return text.has_value();
}
void writeSort(std::u16string& out, Subject subject, const AttributeEntry&) {
    const VX_SORT_KEYS& sort = tableOf(subject).sort;
    if (!sort.source.empty()) out += u" sort=" + quotedText(sortText(sort)) + u"\r\n";
}

bool passOver(CompileContext& context, Subject, const AttributeEntry&) {
    return readQuoted(context.scanner).has_value();
}

constexpr Range updateRules = {0, int(lastUpdateRule)};
constexpr Word storagePlaces[] = {{"memory", 0}, {"disk", 1}};

constexpr Attribute tableRows[] = {
    {"column", itself, own, nothing, {.compile = readColumn, .write = writeColumns}},
    {"crosstabdata", itself, own, nothing, {.indexed = true, .compile = readCrosstabData, .write = writeCrosstabData}},
    {"retrieve",
     itself,
     own,
     nothing,
     {.compile = readSource<DataSource::select>, .write = writeSource<DataSource::select>}},
    {"procedure",
     itself,
     own,
     nothing,
     {.compile = readSource<DataSource::procedure>, .write = writeSource<DataSource::procedure>}},
    {"unbound",
     itself,
     own,
     nothing,
     {.compile = readSource<DataSource::unbound>, .write = writeSource<DataSource::unbound>}},
    {"language", at<&VX_TABLE::language>, quoted, nothing, {.write = writeLanguage}},
    {"insert.method",
     itself,
     own,
     nothing,
     {.compile = readMethod<&VX_TABLE::insertMethod>, .write = writeMethod<&VX_TABLE::insertMethod>}},
    {"insert.method.type", itself, own, nothing, {.compile = readType<&VX_TABLE::insertMethod>}},
    {"insert.method.arguments", itself, own, nothing, {.compile = readArgumentsOf<&VX_TABLE::insertMethod>}},
    {"delete.method",
     itself,
     own,
     nothing,
     {.compile = readMethod<&VX_TABLE::deleteMethod>, .write = writeMethod<&VX_TABLE::deleteMethod>}},
    {"delete.method.type", itself, own, nothing, {.compile = readType<&VX_TABLE::deleteMethod>}},
    {"delete.method.arguments", itself, own, nothing, {.compile = readArgumentsOf<&VX_TABLE::deleteMethod>}},
    {"update.method",
     itself,
     own,
     nothing,
     {.compile = readMethod<&VX_TABLE::updateMethod>, .write = writeMethod<&VX_TABLE::updateMethod>}},
    {"update.method.type", itself, own, nothing, {.compile = readType<&VX_TABLE::updateMethod>}},
    {"update.method.arguments", itself, own, nothing, {.compile = readArgumentsOf<&VX_TABLE::updateMethod>}},
    {"update", at<&VX_TABLE::updateTable>, quoted, nothing, {.write = writeUpdate}},
    {"updatewhere", at<&VX_TABLE::updateWhere>, number, nothing, {.range = updateRules}},
    {"updatekeyinplace", at<&VX_TABLE::updateKeyInPlace>, yesNo},
    {"retrieve.asneeded", at<&VX_TABLE::retrieveAsNeeded>, yesNo},
    {"data.storage", at<&VX_TABLE::keepsRowsOnDisk>, choice, nothing, {.words = storagePlaces}},
    {"arguments", itself, own, nothing, {.compile = readArguments, .write = writeArguments}},
    {"sort", at<&VX_TABLE::sort, &VX_SORT_KEYS::source>, quoted, nothing, {.write = writeSort}},
    {"sort.sequence", at<&VX_TABLE::sortSequence>, quoted},
    {"filter", at<&VX_TABLE::filter>, expression, nothing, {.compile = readFilter}},
    {"data", itself, own, nothing, {.compile = passOver, .written = false}},
};
constexpr WrittenItem tableOrder[] = {
    "column",
    "crosstabdata",
    "retrieve",
    "procedure",
    "unbound",
    "language",
    "insert.method",
    "delete.method",
    "update.method",
    "update",
    " retrieve.asneeded=@\r\n ",
    " data.storage=@\r\n ",
    "arguments",
    "sort",
    " filter=@\r\n ",
    " sort.sequence=@\r\n ",
};

// Attributes that have names such as "orvex.table.updatewhere" in Describe and Modify.
constexpr Attribute liveRows[] = {
    {"data.storage", at<&VX_TABLE::keepsRowsOnDisk>, choice, nothing, {.words = storagePlaces}},
    {"language", at<&VX_TABLE::language>, escaped, nothing, {.listed = false, .lenient = true}},
    {"updatekeyinplace", at<&VX_TABLE::updateKeyInPlace>, yesNo},
    {"updatetable", at<&VX_TABLE::updateTable>, escaped, nothing, {.lenient = true}},
    {"updatewhere", at<&VX_TABLE::updateWhere>, number, nothing, {.lenient = true, .range = updateRules}},
};

}  // namespace

std::optional<std::vector<MethodArgument>> readMethodArguments(CompileContext& context) {
    Scanner& scanner = context.scanner;
    if (!scanner.accept(TokenKind::open)) return {};
    std::vector<MethodArgument> arguments;
    while (scanner.accept(TokenKind::open)) {
        MethodArgument& argument = arguments.emplace_back();
        if (!readMethodArgument(context, argument) || !scanner.accept(TokenKind::close)) return {};
        scanner.accept(u',');
    }
    return scanner.accept(TokenKind::close) ? std::optional(std::move(arguments)) : std::nullopt;
}

const AttributeTable tableTable{"table", tableRows, {}, tableOrder};
const AttributeTable liveTableTable{"table.", liveRows};
