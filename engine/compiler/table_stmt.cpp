// The statements for the result set: its columns, where rows come from and go to, and rows that come with the text.
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/expr/symbols.h"
#include "platform/db/select_notation.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>

namespace {

constexpr std::size_t mostColumns = 1000;
constexpr int mostCrosstabTexts = 65534;

struct TableDraft {
    std::unique_ptr<VX_TABLE> table = std::make_unique<VX_TABLE>();
    std::optional<Text> filter, select, procedure;
    bool isUnbound = false;
};

bool readColumn(CompileContext& context, TableDraft& draft) {
    VX_COLUMN_DESC column;
    if (draft.table->columns.size() == mostColumns || !vxParseTableColumn(context, column)) return false;
    draft.table->columns.push_back(std::move(column));
    return true;
}

bool readArguments(Scanner& scanner, std::vector<RetrievalArgument>& arguments) {
    static constexpr struct {
        std::string_view name;
        ColumnType type;
    } types[] = {{"string", ColumnType::text},
                 {"number", ColumnType::number},
                 {"datetime", ColumnType::datetime},
                 {"date", ColumnType::date},
                 {"time", ColumnType::time}};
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
        arguments.push_back({*name, type->type, !isWord(word->content, type->name)});
        scanner.accept(u',');
    }
    return scanner.accept(TokenKind::close);
}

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

// Older texts leave the word for SQL out, so that the next attribute follows at once.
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

// "insert.method", "insert.method.type" and "insert.method.arguments", and the same for update and delete.
std::optional<bool> readMethod(CompileContext& context, std::u16string_view name, VX_TABLE& table) {
    const struct {
        std::string_view name;
        std::unique_ptr<UpdateMethod>* method;
    } methods[] = {{"insert.method", &table.insertMethod},
                   {"update.method", &table.updateMethod},
                   {"delete.method", &table.deleteMethod}};
    for (const auto& row : methods) {
        const std::string base(row.name);
        const bool isText = isWord(name, base), isType = isWord(name, base + ".type");
        if (!isText && !isType && !isWord(name, base + ".arguments")) continue;
        if (!*row.method) *row.method = std::make_unique<UpdateMethod>();
        if (isType) return readMethodType(context.scanner, (*row.method)->type);
        if (!isText) {
            auto arguments = readMethodArguments(context);
            if (arguments) (*row.method)->arguments = std::move(*arguments);
            return arguments.has_value();
        }
        const auto text = readQuoted(context.scanner);
        if (text) (*row.method)->text = *text;
        return text.has_value();
    }
    return {};
}

bool readCrosstabData(Scanner& scanner, VX_TABLE& table, bool hasIndex, int index) {
    const auto text = readQuoted(scanner);
    if (!text || index < 0 || index > mostCrosstabTexts) return false;
    const auto place = static_cast<std::size_t>(hasIndex ? index : 0);
    if (table.crosstabData.size() <= place) table.crosstabData.resize(place + 1);
    table.crosstabData[place] = *text;
    return true;
}

bool readTableText(CompileContext& context, std::u16string_view name, TableDraft& draft, bool& isKnown) {
    VX_TABLE& table = *draft.table;
    Text dropped;
    std::optional<Text>* const kept = isWord(name, "filter")      ? &draft.filter
                                      : isWord(name, "retrieve")  ? &draft.select
                                      : isWord(name, "procedure") ? &draft.procedure
                                                                  : nullptr;
    const struct {
        std::string_view name;
        Text* text;
    } texts[] = {{"language", &table.language},  {"sort", &table.sort.source}, {"sort.sequence", &table.sortSequence},
                 {"update", &table.updateTable}, {"data", &dropped},           {"unbound", &dropped}};
    const auto row = std::ranges::find_if(texts, [&](const auto& each) { return isWord(name, each.name); });
    isKnown = kept || row != std::end(texts);
    if (!isKnown) return false;
    const auto text = readQuoted(context.scanner);
    if (!text) return false;
    if (kept)
        *kept = *text;
    else
        *row->text = *text;
    draft.isUnbound |= isWord(name, "unbound");
    return true;
}

bool readTableAttribute(CompileContext& context, std::u16string_view name, TableDraft& draft) {
    Scanner& scanner = context.scanner;
    VX_TABLE& table = *draft.table;
    if (isWord(name, "column")) return readColumn(context, draft);
    if (isWord(name, "arguments")) return readArguments(scanner, table.arguments);
    if (const auto method = readMethod(context, name, table)) return *method;
    bool isText = false;
    const bool wasRead = readTableText(context, name, draft, isText);
    if (isText) return wasRead;
    if (isWord(name, "retrieve.asneeded") || isWord(name, "updatekeyinplace")) {
        const auto flag = readBoolean(scanner);
        (isWord(name, "updatekeyinplace") ? table.updateKeyInPlace : table.retrieveAsNeeded) = flag.value_or(false);
        return flag.has_value();
    }
    if (isWord(name, "updatewhere")) {
        const auto mode = readLong(scanner);
        if (!mode || *mode < 0 || *mode > 2) return false;
        table.updateWhere = static_cast<VX_TABLE::WhereClause>(*mode);
        return true;
    }
    if (!isWord(name, "data.storage")) return false;
    const auto place = scanner.take(TokenKind::word);
    table.keepsRowsOnDisk = place && isWord(place->content, "disk");
    return place && (table.keepsRowsOnDisk || isWord(place->content, "memory"));
}

bool isNameUnit(char16_t unit) { return isLetter(unit) || isDigit(unit) || unit == u'_' || unit == u'$'; }

// What holds no references
constexpr struct {
    std::u16string_view begin, end;
} skippedParts[] = {{u"'", u"'"}, {u"\"", u"\""}, {u"/*", u"*/"}, {u"--", u"\n"}};

// Where a part that begins here ends. One of colons is an operator, such as the cast "id::text".
std::size_t endOfSkipped(std::u16string_view sql, std::size_t begin, bool isNotation) {
    const std::u16string_view rest = sql.substr(begin);
    if (rest.starts_with(u"::")) return begin + std::min(rest.find_first_not_of(u':'), rest.size());
    for (const auto& part : skippedParts) {
        if (!rest.starts_with(part.begin) || (isNotation && part.begin == u"\""))
            continue;  // there it quotes conditions
        const std::size_t end = rest.find(part.end, part.begin.size());
        return end == rest.npos ? sql.size() : begin + end + part.end.size();
    }
    return begin;
}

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

void vxResolveMethodArgColumns(const VX_TABLE& table, std::vector<MethodArgument>& arguments) {
    for (MethodArgument& argument : arguments) {
        if (argument.source != MethodArgument::Source::column) continue;
        for (int column = 1; column <= table.columnCount(); ++column)
            if (sameName(table.column(column).name, argument.sourceName) ||
                sameName(table.column(column).databaseName, argument.sourceName))
                argument.column = column;
    }
}

SqlText vxSqlExtractHostVars(std::u16string_view sql) {
    SqlText text;
    const bool isNotation = isSelectNotation(sql);
    std::size_t begin = 0;
    for (std::size_t i = 0; i < sql.size();) {
        if (const std::size_t end = endOfSkipped(sql, i, isNotation); end > i) {
            i = end;
            continue;
        }
        if (sql[i] != u':' || i + 1 == sql.size() || !isLetter(sql[i + 1])) {
            ++i;
            continue;
        }
        std::size_t end = i + 1;
        while (end < sql.size() && isNameUnit(sql[end])) ++end;
        if (i > begin) text.pieces.push_back({Text(sql.substr(begin, i - begin))});
        text.pieces.push_back({Text(sql.substr(i, end - i)), -1, true});
        begin = i = end;
    }
    if (begin < sql.size()) text.pieces.push_back({Text(sql.substr(begin))});
    return text;
}

bool vxResolveHostVarArgs(SqlText& sql, const std::vector<RetrievalArgument>& arguments) {
    for (SqlText::Piece& piece : sql.pieces) {
        if (!piece.isReference) continue;
        const auto named = std::ranges::find_if(
            arguments, [&](const RetrievalArgument& a) { return sameName(a.name, piece.text.view().substr(1)); });
        if (named == arguments.end()) return false;
        piece.argument = static_cast<int>(named - arguments.begin());
    }
    return true;
}

bool vxParseTableColumn(CompileContext& context, VX_COLUMN_DESC& column) {
    if (!context.scanner.accept(TokenKind::open)) return false;
    if (!readAttributes(context, subjectOf(context.instance, &column, tableColumnTable))) return false;
    const bool isComplete = column.compute || (column.type != ColumnType::unknown && column.databaseName.given());
    return isComplete && context.scanner.accept(TokenKind::close);
}

void compileColumnRules(CompileContext& context, VX_COLUMN_DESC& column) {
    if (column.validation)
        column.validation = compileValue(context, column.validation->source, Root::boolean, Written::expression);
    if (!column.validationMessage) return;
    // The message may be an expression; a text that is none is the message itself.
    const Text message = column.validationMessage->source;
    column.validationMessage =
        vxCompileExpr(symbolsOf(context.instance), message, Root::text, Written::expression).value;
    if (!column.validationMessage)
        column.validationMessage = compileValue(context, message, Root::text, Written::value);
}

namespace {

// Another one follows. Expressions hold the numbers of the columns, so they are compiled again.
void forgetTable(CompileContext& context) {
    context.instance.table.reset();
    vxBuildColumnNameTable(context.instance);
    letExpressionsWait(context);
    context.values.clear();
    context.computedColumnsDone = false;
}

}  // namespace

bool vxParseTable(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    const bool isAnother = instance.table != nullptr;
    if (isAnother) forgetTable(context);
    TableDraft draft;
    while (const auto name = context.scanner.take(TokenKind::word)) {
        const bool hasIndex = isWord(name->content, "crosstabdata") && context.scanner.accept(TokenKind::open);
        const int index = hasIndex ? readLong(context.scanner).value_or(-1) : 0;
        if (hasIndex && !context.scanner.accept(TokenKind::close)) return false;
        if (!context.scanner.accept(u'=')) return false;
        const bool wasRead = isWord(name->content, "crosstabdata")
                                 ? readCrosstabData(context.scanner, *draft.table, hasIndex, index)
                                 : readTableAttribute(context, name->content, draft);
        if (!wasRead) return false;
    }

    VX_TABLE& table = *draft.table;
    for (int column = 1; column <= table.columnCount(); ++column)
        if (table.column(column).isKey && !table.column(column).compute) table.keyColumns.push_back(column);
    instance.table = std::move(draft.table);
    vxBuildColumnNameTable(instance);
    if (isAnother && !bindToNewTable(context)) return false;
    for (VX_COLUMN_DESC& column : table.columns) compileColumnRules(context, column);

    using enum VX_TABLE::DataSource;
    table.dataSource = draft.select ? select : draft.procedure ? procedure : draft.isUnbound ? unbound : none;
    if (draft.select || draft.procedure)
        table.sql = vxSqlExtractHostVars(draft.select ? *draft.select : *draft.procedure);
    if (draft.filter) table.filter = compileValue(context, *draft.filter, Root::boolean, Written::expression);
    return vxResolveHostVarArgs(table.sql, table.arguments);
}

bool vxParseSparseStmt(CompileContext& context) {
    bool wasGiven = false;
    while (context.scanner.acceptWord("names")) {
        if (!context.scanner.accept(u'=')) return false;
        const auto names = readQuoted(context.scanner);
        if (!names) return false;
        context.instance.sparseNames = *names;
        wasGiven = true;
    }
    return wasGiven;
}

namespace {

std::optional<Value> readStoredNumber(Scanner& scanner, const VX_COLUMN_DESC& column) {
    const bool isNegative = scanner.accept(u'-');
    const auto token = scanner.takeNumber();
    if (!token || !holdsNumbers(column.type)) return {};
    std::u16string digits = isNegative ? u"-" : u"";
    digits += token->content;
    if (column.type == ColumnType::decimal) {
        const auto exact = parseDecimal(digits, column.decimalPlaces, NumberForm::neutral);
        return exact ? std::optional<Value>(*exact) : std::nullopt;
    }
    return Value(leadingNumber(digits, NumberForm::neutral));
}

std::optional<Value> readStoredMoment(const Token& token, ColumnType type) {
    const bool fits = token.kind == TokenKind::time ? type == ColumnType::time || type == ColumnType::datetime
                                                    : type == ColumnType::date || type == ColumnType::datetime;
    const DateTimeMode mode = token.kind == TokenKind::time   ? DateTimeMode::time
                              : token.kind == TokenKind::date ? DateTimeMode::date
                                                              : DateTimeMode::datetime;
    const auto moment = fits ? parseDateTime(token.content, mode) : std::nullopt;
    return moment ? std::optional<Value>(type == ColumnType::date ? dateOf(*moment) : *moment) : std::nullopt;
}

std::optional<Value> readStoredValue(Scanner& scanner, const VX_COLUMN_DESC& column) {
    const Token token = scanner.peek();
    switch (token.kind) {
        case TokenKind::string:
            if (column.type != ColumnType::text && column.type != ColumnType::timestamp) return {};
            return Value(scanner.next().text());
        case TokenKind::date:
        case TokenKind::time:
        case TokenKind::datetime:
            scanner.next();
            return readStoredMoment(token, column.type);
        case TokenKind::word:
            return scanner.acceptWord("null") ? std::optional<Value>(Value()) : std::nullopt;
        default:
            return readStoredNumber(scanner, column);
    }
}

}  // namespace

bool vxParseDataStmt(CompileContext& context) {
    VX_TABLE* table = context.instance.table.get();
    if (!table) return false;
    std::vector<int> columns;
    for (int column = 1; column <= table->columnCount(); ++column)
        if (!table->column(column).compute && table->column(column).type != ColumnType::blob) columns.push_back(column);
    if (columns.empty()) return true;

    table->storedRows.clear();
    for (std::size_t next = 0; context.scanner.peek().kind != TokenKind::close; next = (next + 1) % columns.size()) {
        if (next == 0) table->storedRows.emplace_back(table->columns.size());
        auto value = readStoredValue(context.scanner, table->column(columns[next]));
        if (!value) return false;
        table->storedRows.back()[static_cast<std::size_t>(columns[next] - 1)] = std::move(*value);
        context.scanner.accept(u',');
    }
    return true;
}
