// Check boxes and radio buttons: clicks and keys choose another value.
#include "engine/edit/state.h"
#include "engine/items/item_text.h"
#include "engine/layout/item_parts.h"
#include "platform/text/unicode.h"

namespace {

// Query mode is not excluded here: there, clicks also set and remove conditions.
bool canChange(VX_INSTANCE& instance) {
    return !instance.readOnly && !instance.print.preview && currentRow(instance) >= 0;
}

// A null item yields `nullWord`, so it can still match a check box state or code that is stored as
// this word.
Text currentValue(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const int row = currentRow(instance);
    return isNull(itemValue(instance, row, column.column)) ? Text(nullWord) : vxItemEditText(instance, row, column);
}

// `formerButton` is the index, from 0, of the radio button chosen before, or -1 if there was none.
void accept(VX_INSTANCE& instance, const Text& value, int formerButton = -1) {
    vxAcceptText(instance, value);
    checkPinned();
    updateWindow(windowOf(instance));
    itemListener().markChanged(instance, formerButton);
}

}  // namespace

void vxCheckBoxClick(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const auto* style = column ? as<CheckBox>(currentEdit(instance)) : nullptr;
    if (!style || !canChange(instance)) return;
    const Text now = currentValue(instance, *column);
    // A state that is not given matches nothing, so a missing third state is never taken for the
    // current one.
    const auto is = [&](const Text& value) { return value.given() && lowerCase(value) == lowerCase(now); };
    const bool isLast = is(style->other) || (is(style->off) && !style->other.given());
    // With Y, N and no third state, clicks go Y, N, Y. In query mode they go Y, N, no condition,
    // Y. A value that matches no state becomes `on`.
    const Text next = is(style->on)                  ? style->off
                      : is(style->off) && !isLast    ? style->other
                      : isLast && instance.queryMode ? Text(nullWord)  // removes the condition
                                                     : style->on;
    accept(instance, next);
}

// Numbers outside the code table are ignored, and `stepRadioButton()` relies on this at both ends.
void chooseRadioButton(VX_INSTANCE& instance, int number) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column || !as<RadioButtons>(currentEdit(instance)) || !canChange(instance)) return;
    const CodeTable* codes = codeTableOf(instance, column->column);
    if (!codes || codes->entries().size() < 2 || number < 0 || number >= static_cast<int>(codes->entries().size()))
        return;
    const CodeTable::Entry& entry = codes->entries()[number];
    // This points into `entries()`, so comparing addresses identifies the button, and subtraction
    // gives its index.
    const CodeTable::Entry* former = codes->storing(currentValue(instance, *column));
    if (former != &entry)
        accept(instance, entry.stored, former ? static_cast<int>(former - codes->entries().data()) : -1);
    else if (instance.queryMode)
        accept(instance, nullWord);
}

void stepRadioButton(VX_INSTANCE& instance, RadioStep step) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const CodeTable* codes = column ? codeTableOf(instance, column->column) : nullptr;
    if (!codes) return;
    const CodeTable::Entry* chosen = codes->storing(currentValue(instance, *column));
    const int now = chosen ? static_cast<int>(chosen - codes->entries().data()) : -1;
    // Steps do not wrap around: with three buttons, next from index 2 gives 3, which is refused.
    // If none is chosen, either direction chooses the first.
    chooseRadioButton(instance, now < 0 ? 0 : now + (step == RadioStep::next ? 1 : -1));
}
