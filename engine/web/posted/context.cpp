#include "engine/web/posted/context.h"

#include "engine/model/column_types.h"
#include "engine/model/instance.h"
#include "engine/model/update_rule.h"
#include "engine/rows/rows.h"
#include "engine/web/script/values.h"
#include "platform/settings/settings.h"
#include "platform/settings/user_secret.h"
#include "platform/text/scanner.h"
#include "platform/text/unicode.h"
#include "platform/values/encryption.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <unordered_map>

namespace {

struct Unreadable {};

class ContextReader {
public:
    explicit ContextReader(std::u16string_view text) : scanner_(text) {}

    CvxHTMLVXContext read() {
        expect(TokenKind::open);
        word();
        context_.pageFirstRow = number();
        expect(TokenKind::close);
        if (scanner_.accept(TokenKind::open)) {
            readGeneration();
            readEntries(context_.knownToServer);
        }
        if (scanner_.accept(TokenKind::open)) readEntries(context_.fromPage);
        readTurns();
        return std::move(context_);
    }

private:
    void expect(TokenKind kind) {
        if (!scanner_.accept(kind)) throw Unreadable();
    }
    Token take(TokenKind kind) {
        auto token = scanner_.take(kind);
        if (!token) throw Unreadable();
        return *std::move(token);
    }
    Text word() { return take(TokenKind::word).text(); }

    int number() {
        constexpr double most = 1'000'000'000;  // adding one does not overflow
        const bool isNegative = scanner_.accept(u'-');
        const double value = std::min(most, leadingNumber(take(TokenKind::integer).content, NumberForm::neutral));
        return static_cast<int>(isNegative ? -value : value);
    }

    void readGeneration() {
        if (scanner_.peek().kind == TokenKind::word && isWord(word(), "xml")) {
            context_.session = number();
            context_.sessionPage = number();
        }
        context_.generation = number();
    }

    std::vector<VX_HTML_VALUE> values() {
        std::vector<VX_HTML_VALUE> values;
        expect(TokenKind::open);
        while (scanner_.accept(TokenKind::open)) {
            constexpr int isText = 0, isLocked = 2;
            VX_HTML_VALUE value{number(), {}};
            if (const int form = number(); form == isText || form == isLocked) {
                const Text text = take(TokenKind::string).text();
                value.text = text.given() ? text : Text(u"");
                value.isLocked = form == isLocked;
            }
            expect(TokenKind::close);
            values.push_back(std::move(value));
        }
        expect(TokenKind::close);
        return values;
    }

    std::vector<VX_HTML_VALUE> valuesIfGiven() {
        return scanner_.peek().kind == TokenKind::open ? values() : std::vector<VX_HTML_VALUE>();
    }

    // Reads a key, which may be enclosed in another pair of parentheses.
    std::vector<VX_HTML_VALUE> keyOfRow() {
        const Token outer = take(TokenKind::open);
        const bool isWrapped = scanner_.accept(TokenKind::open) &&
                               (scanner_.accept(TokenKind::open) || scanner_.accept(TokenKind::close));  // "(())"
        scanner_.putBack(outer);
        if (isWrapped) expect(TokenKind::open);
        std::vector<VX_HTML_VALUE> key = values();
        if (isWrapped) expect(TokenKind::close);
        return key;
    }

    void readEntries(std::vector<VX_HTML_CHANGE>& changes) {
        while (const auto start = scanner_.take(TokenKind::open)) {
            if (&changes == &context_.knownToServer) {
                if (!context_.seal.empty()) throw Unreadable();  // the seal has to be the last of these entries
                context_.sealedLength = start->start;
            }
            readEntry(changes);
            expect(TokenKind::close);
        }
        expect(TokenKind::close);
    }

    void readEntry(std::vector<VX_HTML_CHANGE>& changes) {
        const Text name = word();
        const auto is = [&](std::string_view known) { return isWord(name, known); };
        const auto add = [&](VX_HTML_CHANGE::Kind kind) -> VX_HTML_CHANGE& {
            return changes.emplace_back(VX_HTML_CHANGE{.kind = kind});
        };
        if (is("currentcol")) {
            context_.currentColumn = number();
        } else if (is("currentrow")) {
            context_.currentRow = number();
        } else if (is("sortstring")) {
            (&changes == &context_.knownToServer ? context_.order : context_.sort) = take(TokenKind::string).text();
        } else if (is("deleterow")) {
            VX_HTML_CHANGE& change = add(VX_HTML_CHANGE::remove);
            change.key = values();
            change.before = valuesIfGiven();
        } else if (is("insertrow")) {
            VX_HTML_CHANGE& change = add(VX_HTML_CHANGE::insert);
            change.pageRow = number();
            change.values = values();
        } else if (is("modifyrow")) {
            VX_HTML_CHANGE& change = add(VX_HTML_CHANGE::modify);
            change.pageRow = number();
            change.key = values();
            change.values = values();
            change.before = valuesIfGiven();
        } else if (is("unmodifyrow")) {
            add(VX_HTML_CHANGE::unmodify).pageRow = number();
        } else if (is("row")) {
            context_.actionRow = number();
            if (scanner_.peek().kind == TokenKind::open) context_.actionKey = keyOfRow();
            context_.actionBefore = valuesIfGiven();
        } else if (is("columns")) {
            context_.columnCount = number();
            context_.columns = take(TokenKind::string).text();
        } else if (is("seal")) {
            context_.seal = take(TokenKind::string).text();
        } else if (name.view().starts_with(u'p')) {
            constexpr std::size_t enough = 16;
            (&changes == &context_.knownToServer ? context_.visitor : context_.tab) = name.view().substr(1, enough);
        }
    }

    void readTurns() {
        std::unordered_map<int, int> turns;  // by row
        while (scanner_.accept(TokenKind::open) && scanner_.peek().kind == TokenKind::integer) {
            const int row = number();
            turns[row] = number();
            expect(TokenKind::close);
        }
        for (VX_HTML_CHANGE& change : context_.fromPage)
            if (const auto turn = turns.find(change.pageRow); turn != turns.end()) change.turn = turn->second;
    }

    Scanner scanner_;
    CvxHTMLVXContext context_;
};

bool isOfDatabase(const VX_COLUMN_DESC& column) { return !column.compute && !column.isDestroyed; }

}  // namespace

std::optional<CvxHTMLVXContext> parseContext(std::u16string_view text) {
    try {
        return ContextReader(text).read();
    } catch (const Unreadable&) { return {}; }
}

std::vector<int> columnsCompared(const VX_INSTANCE& instance) {
    std::vector<int> columns;
    const VX_TABLE& table = *instance.table;
    const bool hasTimestamp = !timestampsOf(table).empty();
    if (hasTimestamp && table.keyColumns.empty()) return columns;  // then no row can be changed or deleted
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        const bool mayChange = column.isUpdatable && !column.isKey && column.type != ColumnType::timestamp;
        const bool isAsked = mayChange && (hasTimestamp || isCompared(table.updateWhere, column, mayChange));
        if (isAsked && isOfDatabase(column) && !isLargeObject(column.type)) columns.push_back(number);
    }
    return columns;
}

std::vector<int> timestampsOf(const VX_TABLE& table) {
    std::vector<int> columns;
    for (int number = 1; number <= table.columnCount(); ++number)
        if (table.column(number).type == ColumnType::timestamp && isOfDatabase(table.column(number)))
            columns.push_back(number);
    return columns;
}

namespace {

Text signOfSecret(const VX_INSTANCE& instance, RowId row, int column) {
    constexpr std::size_t enough = 16;
    const RowSet& rows = *instance.rows.set;
    std::u16string text = decimalText(column);
    for (const int key : instance.table->keyColumns) (text += u'\n') += sortText(rows.valueBefore(row, key));
    (text += u'\n') += sortText(rows.valueBefore(row, column));
    return Text(signatureOf(contextKey(), text).substr(0, enough));
}

}  // namespace

SeenValue valueSeen(const VX_INSTANCE& instance, RowId row, int column, bool isPassword) {
    const RowSet& rows = *instance.rows.set;
    const ColumnType type = rows.type(column);
    if (isPassword) return {ColumnType::text, signOfSecret(instance, row, column)};
    const std::optional<Value> held = rows.unrounded(row, column);
    // If the database writes dates or numbers in its own way, `held` may be a text of the database. The page needs the
    // value itself.
    const bool isNotation = held && std::holds_alternative<Text>(*held) && type != ColumnType::text;
    return {type, held && !isNotation ? *held : rows.valueBefore(row, column)};
}

std::u16string fingerprintOfColumns(const VX_INSTANCE& instance, int count) {
    constexpr std::size_t enough = 8;
    const VX_TABLE& table = *instance.table;
    std::u16string names;
    for (int column = 1; column <= std::min(count, table.columnCount()); ++column)
        (names += table.column(column).name) += u'\n';
    return signatureOf({}, names).substr(0, enough);
}

std::u16string contextKey() {
    if (const Text shared = setting(u"VureDirud Behavior", u"HTMLContextKey"); !shared.empty())
        return std::u16string(shared);
    static const std::u16string own = userSecret().value_or(newKey());
    return own;
}

std::u16string signatureOfState(const VX_INSTANCE& instance, std::u16string_view state) {
    // Include the table and its columns. Otherwise a page of another report could be used to bypass the rules of this
    // one.
    std::u16string sealed(instance.table->updateTable.view());
    for (const VX_COLUMN_DESC& column : instance.table->columns) (sealed += u'\n') += column.name;
    (sealed += u'\n') += state;
    return signatureOf(contextKey(), sealed);
}
