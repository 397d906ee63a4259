// Checks what the user types into the cells of a report in query mode, and finds columns that need a condition.
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/messages/messages.h"
#include "engine/model/column_object.h"
#include "engine/model/evaluation_row.h"
#include "platform/settings/regional.h"
#include "platform/text/unicode.h"
#include "platform/values/display_format.h"

#include <algorithm>

namespace {

constexpr int sortChoiceCount = 3;

bool isRequired(const VX_INSTANCE& instance, int column) {
    const auto* shown = as<VX_GOB_COLUMN>(instance.table->column(column).shownBy);
    return shown && shown->criteriaRequired;
}

// Checks the criteria of a column that requires some. At least one of them must be an equality. If there are other
// comparisons, too, the criteria after the first one must be joined by AND, because OR would add more rows.
class EqualityRule {
public:
    void add(const Criterion& criterion) {
        const bool isAlternative =
            criterion.joint == Criterion::Joint::byOr || (criterion.joint == Criterion::Joint::usual && hasValue_);
        hasValue_ = true;
        hasAlternatives_ |= isAlternative;
        (criterion.isEquality() ? hasEquality_ : hasOthers_) = true;
    }
    bool isBroken() const { return !hasEquality_ || (hasOthers_ && hasAlternatives_); }

private:
    bool hasValue_ = false, hasAlternatives_ = false, hasEquality_ = false, hasOthers_ = false;
};

// Reads the cells of a report in query mode, and checks a new text for one of them.
class Cells {
public:
    Cells(VX_INSTANCE& instance, const RowSet& criteria, int firstRow)
        : instance_(instance), criteria_(criteria), firstRow_(firstRow) {}

    std::optional<Criterion> read(const Text& text, int column) const {
        if (text.empty()) return {};
        const QueryState* const state = instance_.data->query ? &*instance_.data->query : nullptr;
        const auto* const known = state && state->references ? &*state->references : nullptr;
        auto criterion = criterionFor(instance_, column, text, known || isNestedChild(instance_));
        const bool isUnknown = known && criterion && criterion->reference.given() &&
                               std::ranges::find(*known, criterion->reference) == known->end();
        return isUnknown ? std::nullopt : std::move(criterion);
    }

    std::optional<Text> accept(Text text, int column, int row) const {
        text = quotedIfWord(text);
        const std::optional<Criterion> criterion = read(text, column);
        if (!text.empty() && (!criterion || (criterion->joint != Criterion::Joint::usual && !hasBefore(row, column))))
            return {};
        if (isRequired(instance_, column) && breaksRule(column, row, criterion)) return {};
        return text.empty() ? Text() : withDecimalSign(text, *criterion, column);
    }

    bool breaksRule(int column, int changedRow, const std::optional<Criterion>& changed) const {
        EqualityRule rule;
        for (int row = firstRow_; row < criteria_.count(); ++row)
            if (const auto criterion = row == changedRow ? changed : at(row, column)) rule.add(*criterion);
        return rule.isBroken();
    }

    // The row that the user has to correct.
    int rowOfMistake(int column) const {
        for (int row = firstRow_; row < criteria_.count(); ++row)
            if (const auto criterion = at(row, column); criterion && !criterion->isEquality()) return row;
        return firstRow_;
    }

private:
    Text textOf(int row, int column) const { return criteria_.text(criteria_.rows()[row], column); }
    std::optional<Criterion> at(int row, int column) const { return read(textOf(row, column), column); }

    // If a word such as "in" is all that was typed, it is a value, and needs quotes.
    static Text quotedIfWord(const Text& text) {
        const bool isWordHere = std::ranges::any_of(std::initializer_list<std::string_view>{"and", "or", "in", "like"},
                                                    [&](std::string_view word) { return isWord(text, word); });
        return isWordHere ? Text(u'\'' + std::u16string(text.view()) + u'\'') : text;
    }

    // Replaces the decimal point of a single number by the decimal separator of the region. The text stays as it was
    // typed if it has several numbers, if its number was not read as a `double`, or if the point separates thousands.
    Text withDecimalSign(const Text& text, const Criterion& criterion, int column) const {
        const auto numberIn = [](const Criterion& read) {
            return read.values.size() == 1 ? std::get_if<double>(&read.values[0].value) : nullptr;
        };
        std::u16string shown(text.view());
        std::ranges::replace(shown, u'.', regionalSettings().decimal);
        const double* const number = numberIn(criterion);
        const auto again = number ? read(Text(shown), column) : std::nullopt;
        const double* const same = again ? numberIn(*again) : nullptr;
        return same && *same == *number ? Text(shown) : text;
    }

    bool hasBefore(int row, int column) const {
        for (int before = firstRow_; before <= row && before < criteria_.count(); ++before)
            for (int other = 1; other <= criteria_.columnCount() && (before < row || other < column); ++other)
                if (!textOf(before, other).empty()) return true;
        return false;
    }

    VX_INSTANCE& instance_;
    const RowSet& criteria_;
    const int firstRow_;
};

// Criteria can be written as a text, with a line for each row and tabs between the columns (see criteriaFromText()).
// Returns the columns that this text has.
std::vector<int> columnsWithText(const VX_INSTANCE& instance) {
    std::vector<int> columns;
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        const VX_COLUMN_DESC& column = instance.table->column(number);
        if (!column.isDestroyed && column.type != ColumnType::blob) columns.push_back(number);
    }
    return columns;
}

std::vector<std::u16string_view> split(std::u16string_view text, char16_t between) {
    std::vector<std::u16string_view> parts;
    for (std::size_t end = 0; end != text.npos; text.remove_prefix(std::min(text.size(), end + 1))) {
        end = text.find(between);
        parts.push_back(text.substr(0, end));
    }
    return parts;
}

}  // namespace

bool isSortRow(VX_INSTANCE& instance, int row) { return instance.queryMode && row == 0 && queryState(instance).sorts; }

const AnyEditStyle& editOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    static const AnyEditStyle choice = DropDownList::assumed();
    static const AnyEditStyle criterion = [] {
        constexpr int longest = 256;
        EditField field = EditField::assumed();
        field.limit = longest;
        field.autoHScroll = true;
        return field;
    }();
    if (!instance.queryMode) return column.edit;
    if (isSortRow(instance, row)) return choice;
    return column.criteriaOverridesEdit ? criterion : column.edit;
}

std::optional<Criterion> criterionFor(VX_INSTANCE& instance, int column, const Text& text, bool knowsReferences) {
    const VX_COLUMN_DESC& described = instance.table->column(column);
    // The format of the column can depend on the row. A criterion belongs to no row of the data, so take the format for
    // the first row that the report has now.
    const EvaluationRow firstRow(instance, 0);
    const auto* shown = as<VX_GOB_COLUMN>(described.shownBy);
    const auto format = shown ? formatTypedIn(instance, *shown) : nullptr;
    return readCriterion(text, described.holdsWholeNumbers() ? ColumnType::wholeNumber : described.type,
                         knowsReferences, format ? format->datesTyped() : DateHints());
}

std::vector<Text> sortChoices() {
    std::vector<Text> choices;
    for (int choice = 0; choice < sortChoiceCount; ++choice)
        choices.push_back(vxFormatMessage(MessageName::sortOrders + choice));
    return choices;
}

std::optional<Text> vxQueryParseCriteriaCell(VX_INSTANCE& instance, Text text, int column, int row) {
    if (isSortRow(instance, row)) {
        const std::vector<Text> choices = sortChoices();
        if (text.empty()) return choices.back();
        return std::ranges::find(choices, text) == choices.end() ? std::nullopt : std::optional(text);
    }
    return Cells(instance, *instance.rows.set, queryState(instance).sorts).accept(std::move(text), column, row);
}

RequiredItem vxQueryFindRequiredCriteria(VX_INSTANCE& instance, int column) {
    const Cells cells(instance, *instance.rows.set, queryState(instance).sorts);
    for (column = std::max(1, column); column <= instance.table->columnCount(); ++column)
        if (isRequired(instance, column) && cells.breaksRule(column, -1, {}))
            return {cells.rowOfMistake(column), column, instance.table->column(column).name};
    return {};
}

Criteria criteriaFromText(VX_INSTANCE& instance, std::u16string_view text) {
    const std::vector<int> columns = columnsWithText(instance);
    Criteria criteria = emptyCriteria(instance);
    const Cells cells(instance, *criteria, 0);
    for (const std::u16string_view line : split(text, u'\n')) {
        const RowId row = criteria->append();
        const std::vector<std::u16string_view> fields = split(withoutTrailing(line, u'\r'), u'\t');
        for (std::size_t i = 0; i < std::min(fields.size(), columns.size()); ++i)
            if (const Text field(fields[i]); cells.read(field, columns[i])) criteria->store(row, columns[i], field);
    }
    return criteria;
}

Text criteriaAsText(const VX_INSTANCE& instance, const RowSet& criteria) {
    std::vector<int> columns = columnsWithText(instance);
    // A crosstab may have got more columns since the criteria were typed.
    std::erase_if(columns, [&](int column) { return column > criteria.columnCount(); });
    std::u16string text;
    std::size_t used = 0;
    for (const RowId row : criteria.rows()) {
        if (row != criteria.rows().front()) text += u"\r\n";
        for (const int column : columns) {
            if (column != columns.front()) text += u'\t';
            const Text typed = criteria.text(row, column);
            text += typed.view();
            if (!typed.empty()) used = text.size();
        }
    }
    return used == 0 ? Text() : Text(std::u16string_view(text).substr(0, used));
}

Criteria criteriaShown(const VX_INSTANCE& instance) {
    const RowSet& shown = *instance.rows.set;
    const auto columns = static_cast<std::size_t>(shown.columnCount());
    auto criteria = std::make_shared<RowSet>(std::vector(columns, ColumnType::text));
    bool isAnything = false;
    for (const RowId row : shown.rows()) {
        const RowId copy = criteria->append();
        for (int column = 1; column <= shown.columnCount(); ++column) {
            const Text text = shown.text(row, column);
            if (text.empty()) continue;
            criteria->store(copy, column, text);
            isAnything = true;
        }
    }
    return isAnything ? criteria : nullptr;
}

void showCriteria(VX_INSTANCE& instance, const RowSet& criteria) {
    const int columns = std::min(criteria.columnCount(), instance.table->columnCount());
    for (int row = 0; row < criteria.count(); ++row) {
        if (row >= instance.rows.set->count()) vxInsertRow(instance, atTheEnd, ListsOfFirstRow::leave);
        for (int column = 1; column <= columns; ++column) {
            const Text text = criteria.text(criteria.rows()[row], column);
            const bool isSeen = instance.table->column(column).shownBy != nullptr;
            if (isSeen && !text.empty()) vxRowSetItemValue(instance, row, column, text);
        }
    }
}
