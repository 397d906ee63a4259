// Reads the statements for the result set ("table"), for rows that are stored in the definition ("data"), and for
// columns whose repeated values stay blank ("sparse").
#include "engine/compiler/attributes/tables.h"
#include "engine/compiler/context.h"
#include "engine/expr/symbols.h"
#include "engine/model/column_types.h"
#include "platform/db/select_notation.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>

namespace {

// Parts of SQL that cannot contain host variables
constexpr struct {
    std::u16string_view begin, end;
} skippedParts[] = {{u"'", u"'"}, {u"\"", u"\""}, {u"`", u"`"}, {u"/*", u"*/"}, {u"--", u"\n"}};

// Returns the end of a part that cannot contain host variables, or `begin` if none begins there. Two or more colons are
// such a part, too, because they are an operator, as in "id::text".
std::size_t endOfSkipped(std::u16string_view sql, std::size_t begin, bool isNotation) {
    const std::u16string_view rest = sql.substr(begin);
    if (rest.starts_with(u"::")) return begin + std::min(rest.find_first_not_of(u':'), rest.size());
    for (const auto& part : skippedParts) {
        if (!rest.starts_with(part.begin) || (isNotation && part.begin == u"\""))
            // In the select notation, conditions are in double quotes. They can contain host variables, so they must
            // not be skipped.
            continue;
        const std::size_t end = rest.find(part.end, part.begin.size());
        return end == rest.npos ? sql.size() : begin + end + part.end.size();
    }
    return begin;
}

}  // namespace

void vxResolveMethodArgColumns(const VX_TABLE& table, std::vector<MethodArgument>& arguments) {
    for (MethodArgument& argument : arguments) {
        if (argument.source != MethodArgument::Source::column) continue;
        argument.column = 0;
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
        while (end < sql.size() && isInName(sql[end])) ++end;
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
    // The message can be an expression. If the text is not a valid one, it is the message itself.
    const Text message = column.validationMessage->source;
    column.validationMessage =
        vxCompileExpr(symbolsOf(context.instance), message, Root::text, Written::expression).value;
    if (!column.validationMessage)
        column.validationMessage = compileValue(context, message, Root::text, Written::value);
}

namespace {

// Discards the table, because the definition contains another one. Expressions are compiled again, because they contain
// the numbers of columns.
void forgetTable(CompileContext& context) {
    context.instance.table.reset();
    vxBuildColumnNameTable(context.instance);
    deferExpressions(context);
    context.values.clear();
    context.computedColumnsDone = false;
}

}  // namespace

bool vxParseTable(CompileContext& context) {
    VX_INSTANCE& instance = context.instance;
    const bool isAnother = instance.table != nullptr;
    if (isAnother) forgetTable(context);
    auto draft = std::make_unique<VX_TABLE>();
    VX_TABLE& table = *draft;
    context.filter = {};
    if (!readAttributes(context, subjectOf(instance, &table, tableTable))) return false;

    for (int column = 1; column <= table.columnCount(); ++column)
        if (table.column(column).isKey && !table.column(column).compute) table.keyColumns.push_back(column);
    instance.table = std::move(draft);
    vxBuildColumnNameTable(instance);
    if (isAnother && !bindToNewTable(context)) return false;
    for (VX_COLUMN_DESC& column : table.columns) compileColumnRules(context, column);

    if (context.filter.given())
        table.filter = compileValue(context, context.filter, Root::boolean, Written::expression);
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

// Returns the number even if it is too large for the column. The definition keeps such a number, so that
// vxDefinitionFaults() can report it. But the rows of the report get null in its place.
std::optional<Value> readStoredNumber(Scanner& scanner, const VX_COLUMN_DESC& column) {
    const bool isNegative = scanner.accept(u'-');
    const auto token = scanner.takeNumber();
    if (!token || !holdsNumbers(column.type)) return {};
    std::u16string digits = isNegative ? u"-" : u"";
    digits += token->content;
    if (column.type == ColumnType::decimal) {
        const auto exact = parseDecimal(digits, column.decimalPlaces, NumberForm::neutral);
        if (exact) return Value(*exact);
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
            if (!holdsTexts(column.type)) return {};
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
        table->storedRows.back()[columns[next] - 1] = std::move(*value);
        context.scanner.accept(u',');
    }
    return true;
}
