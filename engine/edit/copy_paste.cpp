// Copying from the edit, and pasting into it. The edit is the window over the current item.
#include "engine/edit/copy_paste.h"

#include "engine/edit/state.h"
#include "engine/items/item_text.h"
#include "platform/text/typing_rules.h"

#include <algorithm>

namespace {

// Remembers a text that was copied completely from a single-line field. See EditState::copiedWhole.
void keepIfWhole(VX_INSTANCE& instance, WindowHandle edit) {
    const bool isKept = isAllSelected(edit) && !breaksLines(instance) && !(styleOf(edit) & editPassword);
    editState(instance).copiedWhole = isKept ? windowText(edit) : Text();
}

// Remembers the value of an item whose whole text is copied, unless the user has changed this text. The text may say
// less than the value: the year of a date may have two digits, and numbers may be rounded. If this text replaces the
// one in the same column of another row, the value is stored. Pasted into its own row, the text counts as newly typed.
void keepValue(VX_INSTANCE& instance, WindowHandle edit) {
    EditState& state = editState(instance);
    state.copied.reset();
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const MaskEditor* const mask = maskOf(edit);
    // An empty mask may still show characters such as "/", but it is copied as an empty text.
    const Text text = mask && mask->isNull() ? Text(u"") : windowText(edit);
    const bool isWhole = mask ? mask->hasSelection() && mask->selectedText() == text.view() : isAllSelected(edit);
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

// The text to paste into a field in which Enter does not begin a new line. The user could not see line ends and tabs
// there. They usually come from the cells of other applications, so only the first line is pasted, without the tabs
// around it. But in a text column, a text that was copied completely from such a field of this report keeps its lines.
std::u16string textToPaste(VX_INSTANCE& instance, const Text& copied) {
    const auto isOutside = [](char16_t each) { return each == u'\t' || each == u'\r' || each == u'\n'; };
    const bool isText = instance.table->column(currentColumn(instance)->column).type == ColumnType::text;
    const bool isWhole = isText && copied == editState(instance).copiedWhole;
    std::u16string_view text = copied;
    while (!text.empty() && isOutside(text.front())) text.remove_prefix(1);
    if (!isWhole) text = firstLineOf(text);
    while (!text.empty() && isOutside(text.back())) text.remove_suffix(1);
    std::u16string pasted(text);
    // Only in text columns, tabs within the first line become spaces. In other columns they stay, because two numbers
    // with a space between them could be read as one.
    if (isText && !isWhole) std::ranges::replace(pasted, u'\t', u' ');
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
    if (isCopied && text.empty()) return sendMessage(edit, messageClear);  // the copied field was empty
    const std::intptr_t answer = pastesOneLine(instance, edit) ? 0 : passOn();
    checkPinned();
    const bool isPasted = isCopied && currentColumn(instance) == column && editState(instance).isModified;
    // The rest of this function is only needed if the text was copied together with its value (see keepValue()), and if
    // the program has not replaced the pasted text.
    if (!isPasted || editState(instance).isAssigned) return answer;
    // If the mask has not accepted the whole text, show it in full, as in the row from which it was copied.
    if (MaskEditor* const mask = maskOf(edit); mask && windowText(edit) != text) {
        mask->showWhole(text);
        maskChanged(edit);
        checkPinned();
    }
    if (!maskOf(edit) && windowText(edit).size() < text.size())
        // Pasting has removed something, such as further lines. The copied value has them, so put them back.
        setWindowText(edit, text);
    if (windowText(edit) == text) editState(instance).pasted = text;
    return answer;
}
