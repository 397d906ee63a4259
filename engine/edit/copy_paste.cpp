// Copying from the edit, and pasting into it.
#include "engine/edit/copy_paste.h"

#include "engine/edit/state.h"
#include "engine/items/item_text.h"
#include "platform/text/typing_rules.h"

#include <algorithm>

namespace {

// A long text in a field of one line: all that people see of it.
void keepIfWhole(VX_INSTANCE& instance, WindowHandle edit) {
    const bool isKept = isAllSelected(edit) && !breaksLines(instance) && !(styleOf(edit) & editPassword);
    editState(instance).copiedWhole = isKept ? windowText(edit) : Text();
}

// The text of an item may say less than its value: two digits of a year, or a rounded number. In the same column of
// another row it stands for the value that it was copied from. In its own row it is a number that somebody entered.
void keepValue(VX_INSTANCE& instance, WindowHandle edit) {
    EditState& state = editState(instance);
    state.copied.reset();
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const MaskEditor* const mask = maskOf(edit);
    const Text text = windowText(edit);
    const bool isWhole = mask ? !text.empty() && mask->selectedText() == text.view() : isAllSelected(edit);
    if (!column || !isWhole || state.isModified || instance.queryMode || (styleOf(edit) & editPassword)) return;
    const VX_COLUMN_DESC& described = instance.table->column(column->column);
    state.copied = {.column = column->column,
                    .type = described.type,
                    .length = described.length,
                    .decimalPlaces = described.decimalPlaces,
                    .row = state.row,
                    .value = itemValue(instance, currentRow(instance), column->column),
                    .text = text};
}

// Where Enter breaks no line, nobody sees line ends and TABs. They come with cells of other programs and are not meant;
// but the whole text of such a field is the same in the next one.
std::u16string textToPaste(VX_INSTANCE& instance, const Text& copied) {
    const auto isOutside = [](char16_t each) { return each == u'\t' || each == u'\r' || each == u'\n'; };
    const bool isText = instance.table->column(currentColumn(instance)->column).type == ColumnType::text;
    const bool isWhole = isText && copied == editState(instance).copiedWhole;
    std::u16string_view text = copied;
    while (!text.empty() && isOutside(text.front())) text.remove_prefix(1);
    if (!isWhole) text = firstLineOf(text);
    while (!text.empty() && isOutside(text.back())) text.remove_suffix(1);
    std::u16string pasted(text);
    if (isText && !isWhole) std::ranges::replace(pasted, u'\t', u' ');  // two numbers are none
    return pasted;
}

bool pastesOneLine(VX_INSTANCE& instance, WindowHandle edit) {
    if (!currentColumn(instance) || breaksLines(instance) || maskOf(edit) || (styleOf(edit) & editReadOnly))
        return false;
    const std::u16string text = textToPaste(instance, clipboardText());
    if (text.empty()) return true;
    editState(instance).replacesAll = isAllSelected(edit);
    replaceInEdit(edit, text);
    return true;
}

bool isReplaced(WindowHandle edit) {
    const MaskEditor* const mask = maskOf(edit);
    return mask ? mask->isNull() || mask->selectedText() == mask->text()
                : windowText(edit).empty() || isAllSelected(edit);
}

}  // namespace

bool isAllSelected(WindowHandle edit) {
    const int length = static_cast<int>(windowText(edit).size());
    return length > 0 && editSelection(edit) == TextRange{0, length};
}

void rememberCopied(VX_INSTANCE& instance, WindowHandle edit) {
    keepIfWhole(instance, edit);
    keepValue(instance, edit);
}

std::intptr_t paste(VX_INSTANCE& instance, WindowHandle edit, const std::function<std::intptr_t()>& passOn) {
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const auto& copied = editState(instance).copied;
    const bool isCopied = copied && column && !instance.queryMode && copied->row != editState(instance).row &&
                          copied->isOf(column->column, instance.table->column(column->column)) && isReplaced(edit) &&
                          clipboardText() == copied->text;
    const Text text = isCopied ? copied->text : Text();
    const std::intptr_t answer = pastesOneLine(instance, edit) ? 0 : passOn();
    checkPinned();
    const bool isPasted = isCopied && currentColumn(instance) == column && editState(instance).isModified;
    if (!isPasted || editState(instance).isAssigned) return answer;  // by the program, which corrected it
    if (MaskEditor* const mask = maskOf(edit); mask && windowText(edit) != text) {  // it did not fit before either
        mask->showWhole(text);
        maskChanged(edit);
        checkPinned();
    }
    if (!maskOf(edit) && windowText(edit).size() < text.size())
        setWindowText(edit, text);  // lines that nobody could type
    if (windowText(edit) == text) editState(instance).pasted = text;
    return answer;
}
