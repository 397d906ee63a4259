// Converts between the stored text of an item and the text that its edit shows.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/default_formats.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"
#include "platform/memory/temporary_change.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"

#include <tuple>

namespace {

// Whether a cell of query mode has no condition. Such a cell is empty, even if the code table of the column has a text
// for null.
bool isWithoutCriterion(const VX_INSTANCE& instance, const Text& stored) {
    return instance.queryMode && !stored.given();
}

Text shownFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& stored) {
    if (isWithoutCriterion(instance, stored)) return Text(u"");
    const auto choices = choicesOf(instance, column, row);
    const Text shown = choices ? choices->shownFor(stored) : stored;
    return shown.given() ? shown : Text(u"");
}

Text storedFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& shown) {
    const auto choices = choicesOf(instance, column, currentRow(instance));
    return choices ? choices->storedFor(shown) : shown;
}

// Whether the edit style makes an empty field null. If so, the field is null even if the list of choices has an entry
// with an empty text.
bool clearsToNull(const AnyEditStyle& edit) {
    return byStyle(
        edit, [](const MarkEdit&) { return false; },
        [](const DropDownEdit& style) { return style.allowEdit && style.nilIsNull; },
        [](const TypedEdit& style) { return style.nilIsNull; });
}

Text readFrom(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& typed) {
    return typed.empty() && clearsToNull(currentEdit(instance)) ? Text() : storedFor(instance, column, typed);
}

// Puts a stored text into a mask. Masks contain values, so the text has to be read first.
void fill(MaskEditor& mask, VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text) {
    const auto& style = *as<EditMask>(column.edit);
    const VX_COLUMN_DESC& described = instance.table->column(column.column);
    const std::optional<Value> value = text.given() ? readTypedText(text, described, {NumberForm::typed}) : Value();
    const bool hasCodes = style.codeTable && !isWithoutCriterion(instance, text);
    const CodeTable* codes = hasCodes ? codeTableOf(instance, column.column) : nullptr;
    if (const CodeTable::Entry* code = codes && value ? codeFor(*codes, *value, described.type) : nullptr)
        mask.setText(code->stored);
    else if (!value)
        mask.showWhole(text);
    else if (isNull(*value))
        mask.setNull();
    else if (const auto* moment = std::get_if<VX_DATETIME>(&*value))
        mask.setDateTime(*moment);
    else if (const auto* decimal = std::get_if<VX_DECIMAL>(&*value))
        mask.setDecimal(*decimal);
    else if (const auto* number = std::get_if<double>(&*value))
        mask.setNumber(*number);
    else
        mask.setText(std::get<Text>(*value));
}

void takeMask(MaskEditor& mask, VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const EvaluationRow scope(instance, row);
    mask.setMask(vxEvalStringAttr(instance, as<EditMask>(column.edit)->mask),
                 formatKindOf(instance.table->column(column.column).type));
}

void putIntoMask(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle window, const Text& text) {
    MaskEditor* mask = maskOf(window);
    if (!mask) return;
    const Attr& pattern = as<EditMask>(column.edit)->mask;
    if (pattern && pattern->tree) takeMask(*mask, instance, column, currentRow(instance));
    const MaskEditor before = *mask;
    fill(*mask, instance, column, text);
    mask->selectAs(before);
    maskChanged(window);
}

// The mask of a column in a rich text report. The user types without a mask there. The mask only formats the value that
// is shown, and reads the typed text.
std::optional<MaskEditor> maskWithoutWindow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const auto* style = instance.richTextView ? as<EditMask>(editOf(instance, column, row)) : nullptr;
    if (!style || style->codeTable) return {};
    MaskEditor mask;
    takeMask(mask, instance, column, row);
    return mask;
}
std::optional<MaskEditor> maskWithTyped(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& typed) {
    std::optional<MaskEditor> mask = maskWithoutWindow(instance, column, currentRow(instance));
    if (!mask) return mask;
    // Begin with the old value. The mask may show only a part of it, and the hidden part has to be kept.
    fill(*mask, instance, column, textOfItem(instance));
    const ColumnType type = instance.table->column(column.column).type;
    if (holdsNumbers(type) && leavesPoint(mask->text(), typed)) {
        mask->showWhole(typed);
    } else if (trimmed(typed).empty()) {
        mask->setNull();
    } else if (holdsDatesOrTimes(type)) {
        mask->correct(typed);
    } else {
        mask->enter();
        mask->paste(typed);
    }
    return mask;
}
Text shownInDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Text& stored) {
    std::optional<MaskEditor> mask = maskWithoutWindow(instance, column, row);
    if (!mask) return shownFor(instance, column, row, stored);
    // A text that the column cannot hold, such as 30 February, is shown unchanged.
    if (stored.given() && !readTypedText(stored, instance.table->column(column.column))) return stored;
    fill(*mask, instance, column, stored);
    return mask->isNull() ? Text(u"") : Text(mask->text());
}
Text readFromDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& typed) {
    const std::optional<MaskEditor> mask = maskWithTyped(instance, column, typed);
    return mask ? mask->value() : readFrom(instance, column, typed);
}

// Returns the search condition that the user has typed into a mask. If the typed text begins with a comparison, such as
// ">=", the mask reads only the text after the comparison.
Text criterionIn(const MaskEditor& mask) {
    const std::u16string_view typed = mask.text();
    const std::size_t start = typed.find_first_not_of(u"<>= ");
    if (mask.isComplete() || start == 0 || start == typed.npos) return mask.value();
    MaskEditor value = mask;
    value.setNull();
    value.paste(typed.substr(start));
    return value.isComplete() ? Text(std::u16string(typed.substr(0, start)).append(withoutZeroTime(value.value())))
                              : mask.value();
}

// Returns the selection, so that it can be applied to another text: the anchor and the caret, or 0 and -1 if the whole
// text is selected. -1 stands for the end of the text, because the other text can have another length.
TextRange selectionFor(WindowHandle window) {
    const TextRange selected = editSelection(window);
    const int caret = editCaret(window), anchor = caret == selected.start ? selected.end : selected.start;
    const int length = static_cast<int>(windowText(window).size());
    if (selected == TextRange{0, length} && length > 0) return {0, -1};
    return caret == length && anchor == length ? TextRange{-1, -1} : TextRange{anchor, caret};
}

// Replaces the text, and keeps the caret and the selection as far as the new text reaches. Without a selection, a caret
// at the end of the old text moves to the end of the new text. If the whole old text was selected, the whole new text
// is selected.
void putIntoEdit(WindowHandle window, const Text& text) {
    const TextRange selection = selectionFor(window);
    setWindowText(window, text);
    forgetEditUndo(window);
    selectInEdit(window, selection);
}

}  // namespace

void vxSetEditText(VX_INSTANCE& instance, const Text& text) {
    // To show the text, the functions below may look it up in the choices of the column. This may run code of the
    // program, which could destroy the report.
    const Operation operation(instance);
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return;
    const TemporaryChange sets(state.setsText, true);
    state.text = text;
    state.valueBeforeNewChoices.reset();
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (window && as<EditMask>(currentEdit(instance))) {
        putIntoMask(instance, *column, window, text);
    } else if (window) {
        const Text shown = shownFor(instance, *column, currentRow(instance), text);
        putIntoEdit(window, shown);
        showTextInList(instance, shown);
    }
}

Text textInDocument(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const bool isThere = !isNull(itemValue(instance, row, column.column));
    return shownInDocument(instance, column, row, isThere ? vxItemEditText(instance, row, column) : Text());
}

std::optional<Text> typedInLetter(VX_INSTANCE& instance) {
    return instance.richTextView ? instance.richTextView->typedText() : std::nullopt;
}

void typeIntoEdit(VX_INSTANCE& instance, const Text& text) {
    const VX_GOB_COLUMN* column = instance.richTextView ? currentColumn(instance) : nullptr;
    if (column && instance.richTextView->type(shownInDocument(instance, *column, currentRow(instance), text))) return;
    vxSetEditText(instance, text);
    editState(instance).isAssigned = true;
    editState(instance).isTypedAnew = false;
    markTextModified(instance);
}

Text toStoredText(VX_INSTANCE& instance, const Text& text) {
    const VX_GOB_COLUMN* column = text.given() ? currentColumn(instance) : nullptr;
    const auto choices = column ? choicesOf(instance, *column, currentRow(instance)) : nullptr;
    const bool isShown = choices && choices->shownFor(text) == text;  // otherwise it is a stored value
    return isShown ? choices->storedFor(text) : text;
}

void markTextModified(VX_INSTANCE& instance) {
    editState(instance).isModified = true;
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    if (!column || rows->shownBy.size() < 2) return;
    for (VX_INSTANCE* other : std::vector(rows->shownBy)) {
        if (other == &instance || other->rows.set != rows || !editState(*other).isModified) continue;
        const VX_GOB_COLUMN* const theirs = currentColumn(*other);
        const bool isSameItem =
            theirs && theirs->column == column->column && currentRow(*other) == currentRow(instance);
        if (isSameItem && !editState(*other).tellsItemChanged) reloadText(*other);
    }
}

void onTextTyped(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (!state.hasStartedTyping) state.knownTexts = {state.text};
    markTextModified(instance);
    ++state.timesTyped;
    state.valueBeforeNewChoices.reset();
    state.hasStartedTyping = true;
    state.isAssigned = state.worksForButton = false;
}

EditSnapshot snapshotEdit(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const WindowHandle window = state.editor ? state.editor->window : 0;
    const MaskEditor* mask = window ? maskOf(window) : nullptr;
    TextRange selection = {0, -1};
    if (window && state.editor->className != displayClass) selection = selectionFor(window);
    if (instance.richTextView) std::tie(selection.start, selection.end) = instance.richTextView->selectionInField();
    const auto inDocument = typedInLetter(instance);
    EditSnapshot kept = {.typed = state,
                         .shown = window ? windowText(window) : inDocument.value_or(Text()),
                         .window = window,
                         .selection = selection,
                         .mask = mask ? std::optional(*mask) : std::nullopt};
    kept.typed.text = vxGetEditText(instance);
    // If `valueBeforeNewChoices` was set, vxGetEditText() has returned its value, which is now in `text`.
    kept.typed.valueBeforeNewChoices.reset();
    return kept;
}

// Restores the selection and, if possible, what the edit showed. Returns true if a mask shows an unfinished value
// again.
static bool putBackShown(VX_INSTANCE& instance, WindowHandle window, const EditSnapshot& kept) {
    if (MaskEditor* mask = maskOf(window); mask && kept.mask) {
        const bool goesOn = mask->goOnFrom(*kept.mask);
        maskChanged(window);
        return goesOn && !kept.mask->isComplete();
    }
    // Show the typed text again if it still means the same value. If an unfinished word is the code of an entry,
    // vxSetEditText() may have shown the text of this entry instead.
    const VX_GOB_COLUMN& column = *currentColumn(instance);
    const bool isReadAlike =
        !maskOf(window) && kept.typed.isModified && storedFor(instance, column, kept.shown) == kept.typed.text;
    if (isReadAlike && windowText(window) != kept.shown) setWindowText(window, kept.shown);
    selectInEdit(window, kept.selection);
    return false;
}

// Whether the edit can stay as it is: it still shows the typed text, which is not too long for it now and still means
// the same value. Always false for masks.
static bool stillStands(VX_INSTANCE& instance, const EditSnapshot& kept) {
    const WindowHandle window = editState(instance).editor ? editState(instance).editor->window : 0;
    if (!window || window != kept.window || maskOf(window) || !kept.typed.isModified) return false;
    const int limit = commonOf(currentEdit(instance)).limit;
    const bool hasRoom = limit <= 0 || kept.shown.size() <= static_cast<std::size_t>(limit);
    return hasRoom && windowText(window) == kept.shown &&
           storedFor(instance, *currentColumn(instance), kept.shown) == kept.typed.text;
}

bool restoreEdit(VX_INSTANCE& instance, const EditSnapshot& kept) {
    const Operation operation(instance);
    EditState& state = editState(instance);
    // If nothing was typed, take the text of the item again, because a new edit style may write the value in another
    // way.
    const Text now = kept.typed.isModified ? kept.typed.text : textOfItem(instance);
    // Setting the same text again would forget what the user can undo.
    if (!stillStands(instance, kept)) vxSetEditText(instance, now);
    state.typedText() = kept.typed;
    state.text = now;
    if (instance.richTextView) {
        if (kept.shown.given() && instance.richTextView->typedText() != kept.shown)
            instance.richTextView->type(kept.shown);
        instance.richTextView->selectInField(kept.selection.start, kept.selection.end);
        return true;
    }
    const WindowHandle window = state.editor ? state.editor->window : 0;
    const bool isHalfThere = [&] {
        const TemporaryChange sets(state.setsText, true);
        return window && putBackShown(instance, window, kept);
    }();
    state.pasted = kept.typed.pasted;  // may have been cleared by a change of the text
    return isHalfThere || !kept.typed.isModified || vxGetEditText(instance) == kept.typed.text;
}

bool isUserTyping(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    return state.isModified || state.staysInItem || (state.hasStartedTyping && state.hasFocus);
}

Text vxGetEditText(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return {};
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (const auto typed = typedInLetter(instance))
        return state.valueBeforeNewChoices ? *state.valueBeforeNewChoices : readFromDocument(instance, *column, *typed);
    if (!window) return state.text;
    if (const MaskEditor* mask = maskOf(window)) {
        const Text typed = instance.queryMode ? criterionIn(*mask) : mask->value();
        return isNullWord(typed) ? Text() : typed;
    }
    if (!state.isModified) return state.text;
    if (state.valueBeforeNewChoices) return *state.valueBeforeNewChoices;
    const Text typed = windowText(window);
    // Several values can be shown as the same text. If the text is the same as before, and not empty, the value stays
    // the same, too.
    const bool isAsBefore = !typed.empty() && typed == shownFor(instance, *column, currentRow(instance), state.text);
    return isAsBefore ? state.text : readFrom(instance, *column, typed);
}

bool isUnreadInMask(VX_INSTANCE& instance, const Text& text) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const auto typed = column ? typedInLetter(instance) : std::nullopt;
    const auto inDocument = typed ? maskWithTyped(instance, *column, *typed) : std::nullopt;
    const Editor* editor = editState(instance).editor;
    const MaskEditor* mask = inDocument ? &*inDocument : editor && editor->window ? maskOf(editor->window) : nullptr;
    return mask && !mask->isComplete() && mask->value() == text;
}

void readBeforeNewChoices(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.isModified) state.valueBeforeNewChoices = vxGetEditText(instance);
}

WindowHandle editControl(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const Editor* editor = editState(instance).editor;
    return column && editor && takesText(currentEdit(instance)) ? editor->window : 0;
}
