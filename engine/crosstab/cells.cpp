#include "engine/crosstab/cells.h"

#include "engine/crosstab/date_texts.h"
#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/compile.h"
#include "engine/expr/eval.h"
#include "engine/expr/row_compare.h"
#include "engine/model/evaluation_row.h"
#include "engine/rows/rows.h"
#include "platform/text/scanner.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <algorithm>
#include <array>
#include <bit>
#include <unordered_map>

namespace {

using Expressions = std::vector<Attr>;

class CellReader {
public:
    CellReader(VX_INSTANCE& source, Expressions columns, Expressions rows, Expressions values,
               const std::vector<std::vector<Text>>& designedKeys)
        : source_(source),
          columns_(std::move(columns)),
          rows_(std::move(rows)),
          values_(std::move(values)),
          context_(source, 0),
          count_(source.rows.set->count()),
          designedKeys_(designedKeys) {
        for (Attr& value : values_) vxExprRegisterAggregates(source, value);
    }

    std::unique_ptr<CrosstabCells> read() {
        auto cells = std::make_unique<CrosstabCells>();
        for (const Attr& row : rows_) cells->rowTypes.push_back(columnTypeOf(row));
        for (const Attr& value : values_) cells->valueTypes.push_back(columnTypeOf(value));

        std::vector<RowKeys> keys;
        for (const Expressions* list : {&columns_, &rows_})
            for (const Attr& key : *list) keys.emplace_back(key, SortOrder::ascendingByCode, context_, 0, count_);
        const std::vector<int> sorted = orderOf(keys, count_);
        const ObjectRowOrder order(source_, sorted);

        const std::size_t columnKeys = columns_.size();
        for (int begin = 0; begin < count_;) {
            const int first = sorted[begin];
            // The index of the first key in which a row differs from the first row of the cell. If all keys are equal,
            // the row belongs to the same cell.
            const auto differs = [&](int place) {
                const int row = sorted[place];
                return std::ranges::find_if(keys, [&](const RowKeys& key) { return key.compare(row, first) != 0; }) -
                       keys.begin();
            };
            int end = begin + 1;
            while (end < count_ && differs(end) == static_cast<std::ptrdiff_t>(keys.size())) ++end;
            const int last = sorted[end - 1];
            if (isNewColumn_) isShown_ = addColumn(*cells, last);
            if (cells->hasTooMany) break;
            if (isShown_)
                addCell(*cells, begin, end, last);
            else
                rowFor(*cells, last);
            isNewColumn_ = end < count_ && differs(end) < static_cast<std::ptrdiff_t>(columnKeys);
            begin = end;
        }
        for (CrosstabCells::Row& row : cells->rows) row.values.resize(cells->columnKeys.size() * values_.size());
        return cells;
    }

private:
    // Replaces tabs by spaces, because keys are stored in lists with tabs between them.
    static Text withoutTabs(const Text& key) {
        std::u16string text(key.view());
        std::ranges::replace(text, u'\t', u' ');
        return Text(text);
    }
    Text keptTextAt(const Attr& key, int row) {
        context_.moveTo(row);
        const Value value = evalKey(key, context_);
        if (const double* const number = std::get_if<double>(&value)) return plainText(*number);
        if (const auto* const decimal = std::get_if<VX_DECIMAL>(&value)) return plainText(withoutZeros(*decimal));
        const auto* const moment = std::get_if<VX_DATETIME>(&value);
        if (!moment) return textAt(key, row);
        const bool isDay = hasDate(*moment) && (!hasTime(*moment) || isMidnight(*moment));
        const DateTimeMode parts = isDay              ? DateTimeMode::date
                                   : hasDate(*moment) ? DateTimeMode::datetime
                                                      : DateTimeMode::time;
        return plainText(*moment, parts);
    }
    static VX_DECIMAL withoutZeros(VX_DECIMAL number) {
        while (scaleOf(number) > 0) {
            const std::optional<VX_DECIMAL> shorter = rescaled(number, scaleOf(number) - 1);
            if (!shorter || compareDecimals(*shorter, number) != 0) break;
            number = *shorter;
        }
        return number;
    }
    Text textAt(const Attr& key, int row) {
        const EvaluationRow scope(source_, row);
        const Text text = vxEvalExprText(source_, key);
        return text.given() ? text : Text(u"");
    }

    bool addColumn(CrosstabCells& cells, int row) {
        std::vector<Text> keys, shown;
        for (const Attr& column : columns_) {
            keys.push_back(withoutTabs(keptTextAt(column, row)));
            shown.push_back(withoutTabs(textAt(column, row)));
        }
        const auto isDesigned = [&](const std::vector<Text>& designed) {
            return designed == keys || designed == shown;
        };
        if (!designedKeys_.empty() && std::ranges::none_of(designedKeys_, isDesigned)) return false;
        const std::size_t taken = rows_.size() + cells.columnKeys.size() * values_.size();
        cells.hasTooMany = columns_.size() * values_.size() + taken > maxCrosstabColumns;
        if (cells.hasTooMany) return false;
        cells.columnKeys.push_back(std::move(keys));
        cells.shownKeys.push_back(std::move(shown));
        return true;
    }

    // Finds the row of the crosstab for the keys of a source row. If there is none yet, adds it after all others.
    // Different keys can look the same to the user, such as null and an empty text, or numbers with more digits than
    // are shown. They get rows of their own.
    CrosstabCells::Row& rowFor(CrosstabCells& cells, int row) {
        context_.moveTo(row);
        std::vector<Value> keys;
        std::u16string name;
        for (const Attr& key : rows_) {
            const Value& value = keys.emplace_back(evalKey(key, context_));
            if (const double* number = std::get_if<double>(&value)) {
                const auto units = std::bit_cast<std::array<char16_t, 4>>(*number + 0.0);  // adding 0.0 turns -0 into 0
                name.append(units.begin(), units.end());
            } else {
                name += isNull(value) ? u'\1' : u'\2';
                (name += textAt(key, row).view()) += u'\0';
            }
        }
        const auto [known, isNew] = places_.try_emplace(name, cells.rows.size());
        if (isNew) cells.rows.emplace_back().keys = std::move(keys);
        return cells.rows[known->second];
    }

    void addCell(CrosstabCells& cells, int begin, int end, int last) {
        vxCalcObjectAggregates(source_, begin, end);
        CrosstabCells::Row& row = rowFor(cells, last);
        row.values.resize((cells.columnKeys.size() - 1) * values_.size());
        const EvaluationRow scope(source_, last);
        context_.moveTo(last);
        for (std::size_t i = 0; i < values_.size(); ++i) {
            Value value = evalValue(values_[i], context_);
            // An empty text, because null would mean that the cell has no rows.
            if (isNull(value) && cells.valueTypes[i] == ColumnType::text) value = Text(u"");
            row.values.push_back(std::move(value));
        }
    }

    VX_INSTANCE& source_;
    const Expressions columns_, rows_;
    Expressions values_;
    VX_EVAL_CONTEXT context_;
    const int count_;
    const std::vector<std::vector<Text>>& designedKeys_;  // if not empty, the only keys that get columns
    bool isNewColumn_ = true, isShown_ = true;
    std::unordered_map<std::u16string, std::size_t> places_;
};

}  // namespace

// Compiles the expressions of a list one by one. One expression can need the texts of a column as dates, while another
// one needs them as texts.
std::vector<Attr> crosstabItems(VX_INSTANCE& source, const Text& list) {
    Expressions items;
    for (Scanner scanner(list.view()); !scanner.atEnd(); scanner.accept(u',')) {
        const std::size_t start = scanner.peek().start;
        std::size_t end = start;
        for (int open = 0; !scanner.atEnd() && (open > 0 || !scanner.peek().is(u','));) {
            const Token token = scanner.next();
            open += int{token.kind == TokenKind::open} - int{token.kind == TokenKind::close};
            end = token.end;
        }
        items.push_back(readItem(source, Text(list.view().substr(start, end - start))).value);
        if (!items.back()) return {};
    }
    return items;
}

std::unique_ptr<CrosstabCells> computeCells(VX_INSTANCE& source, const VX_GOB_CROSSTAB& crosstab,
                                            const std::vector<std::vector<Text>>& designedKeys) {
    Expressions columns = crosstabItems(source, crosstab.columns), rows = crosstabItems(source, crosstab.rows),
                values = crosstabItems(source, crosstab.values);
    if (columns.empty() || rows.empty() || values.empty()) return nullptr;
    readDatesAlike(source, columns, rows, values);

    std::unique_ptr<CrosstabCells> cells;
    // Computes the cells with these column expressions, and keeps them if they have more columns than the cells
    // computed before. Returns whether there is a column for each of `designedKeys`.
    const auto findAll = [&](const Expressions& across) {
        const RowWalk walk(source);
        auto read = CellReader(source, across, rows, values, designedKeys).read();
        if (!cells || read->groupCount() > cells->groupCount()) cells = std::move(read);
        return cells->groupCount() * cells->valueCount() >= std::ssize(designedKeys);
    };
    if (findAll(columns)) return cells;
    // When the columns were designed, the source may have had texts instead of dates, or dates instead of texts. So try
    // the column expressions with converted values, too.
    for (const bool areTexts : {true, false}) {
        Expressions others = columns;
        for (Attr& column : others)
            if ((columnTypeOf(column) == ColumnType::text) == areTexts) column = withDatesConverted(source, column);
        if (others != columns && findAll(others)) break;
    }
    return cells;
}

std::size_t CrosstabCells::groupWith(const std::vector<Text>& keys) const {
    auto found = std::ranges::find(columnKeys, keys);
    if (found != columnKeys.end()) return static_cast<std::size_t>(found - columnKeys.begin());
    return static_cast<std::size_t>(std::ranges::find(shownKeys, keys) - shownKeys.begin());
}

bool CrosstabCells::beginsAt(int group, std::size_t level) const {
    const auto& now = keysOf(group);
    const auto& before = keysOf(group - 1);
    return !std::equal(now.begin(), now.begin() + static_cast<std::ptrdiff_t>(level), before.begin());
}

int CrosstabCells::levelsClosedBy(int group) const {
    const int levels = static_cast<int>(levelCount());
    if (group + 1 == groupCount()) return levels - 1;
    int closed = 0;
    for (int level = 1; level < levels; ++level) closed += beginsAt(group + 1, static_cast<std::size_t>(level));
    return closed;
}
