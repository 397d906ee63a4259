#include "engine/dialogs/expression_parts.h"

#include "engine/dialogs/dialog.h"
#include "engine/expr/symbols.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

// Returns the label of a column that has a name only in the database, for example "#3=total".
std::u16string labelOf(const VX_COLUMN_DESC& column, int number) {
    std::u16string label = u"#";
    appendNumber(label, number);
    const std::u16string_view name = column.databaseName;
    const std::size_t last = name.rfind(u'.') != name.npos ? name.rfind(u'.') : name.rfind(u')');
    label += u'=';
    return label.append(last == name.npos ? name : name.substr(last + 1));
}

// The lists of functions offer texts such as "abs( x )", in which "x" is a placeholder. Returns the range that is
// selected after such a text was inserted, so that the user can type the real arguments: the first placeholder that
// begins with "#", or otherwise everything between the brackets. The range is empty if the text has no brackets.
TextRange argumentIn(std::u16string_view text) {
    const std::size_t open = text.find(u'(');
    if (open == text.npos) return {};
    const std::size_t marked = text.find(u'#', open), close = text.find(u')', open);
    if (marked != text.npos) {
        const std::size_t end = std::min(text.find_first_of(u" ,)", marked), text.size());
        return {static_cast<int>(marked), static_cast<int>(end)};
    }
    return close == text.npos ? TextRange() : TextRange{static_cast<int>(open + 1), static_cast<int>(close)};
}

}  // namespace

std::vector<int> columnsToOffer(const VX_TABLE& table) {
    std::vector<int> numbers;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const VX_COLUMN_DESC& column = table.column(number);
        if (!column.compute && !column.isDestroyed && column.type != ColumnType::blob) numbers.push_back(number);
    }
    return numbers;
}

std::vector<Text> offerColumns(WindowHandle list, const VX_TABLE& table) {
    std::vector<Text> shown, written;
    for (const int number : columnsToOffer(table)) {
        const VX_COLUMN_DESC& column = table.column(number);
        std::u16string reference = u" #";
        appendNumber(reference, number);
        shown.push_back(column.name.empty() ? Text(labelOf(column, number)) : column.name);
        const bool hasName = canBeNamed(column.name);
        written.emplace_back((hasName ? u" " + std::u16string(column.name.view()) : reference) + u" ");
    }
    setListTexts(list, std::move(shown));
    return written;
}

bool isBlank(std::u16string_view text) { return std::ranges::all_of(text, isWhiteSpace); }

void startExpressionField(WindowHandle edit) { replaceProcedure(edit, leaveKeysToDialog); }

void insertIntoExpression(WindowHandle edit, std::u16string_view text) {
    const int start = editSelection(edit).start;
    replaceInEdit(edit, text);
    if (const TextRange argument = argumentIn(text); argument.start < argument.end)
        selectInEdit(edit, {start + argument.start, start + argument.end});
    setFocus(edit);
}
