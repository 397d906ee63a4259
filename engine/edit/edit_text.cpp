// The text in the edit: what is stored becomes what is shown, and back.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/default_formats.h"
#include "engine/items/drop_down.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rich_text.h"

namespace {

// Where nothing is asked for, null is no value that a code stands for.
bool isWithoutCriterion(const VX_INSTANCE& instance, const Text& stored) {
    return instance.queryMode && !stored.given();
}

Text shownFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& stored) {
    if (isWithoutCriterion(instance, stored)) return Text(u"");
    const auto choices = choicesOf(instance, column, currentRow(instance));
    const Text shown = choices ? choices->shownFor(stored) : stored;
    return shown.given() ? shown : Text(u"");
}

Text storedFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& shown) {
    const auto choices = choicesOf(instance, column, currentRow(instance));
    return choices ? choices->storedFor(shown) : shown;
}

// An empty field means null there, even if the list has an entry without a text.
bool clearsToNull(const AnyEditStyle& edit) {
    return byStyle(
        edit, [](const MarkEdit&) { return false; },
        [](const DropDownEdit& style) { return style.allowEdit && style.nilIsNull; },
        [](const TypedEdit& style) { return style.nilIsNull; });
}

// A mask holds a value, not a text.
void putIntoMask(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle window, const Text& text) {
    MaskEditor* mask = maskOf(window);
    if (!mask) return;
    const auto& style = *as<EditMask>(column.edit);
    const VX_COLUMN_DESC& described = instance.table->column(column.column);
    if (style.mask && style.mask->tree) {
        const EvaluationRow scope(instance, currentRow(instance));
        mask->setMask(vxEvalStringAttr(instance, style.mask), formatKindOf(described.type));
    }
    const std::optional<Value> value = text.given() ? readTypedText(text, described, {NumberForm::typed}) : Value();
    const bool hasCodes = style.codeTable && !isWithoutCriterion(instance, text);
    const Codes* codes = hasCodes ? codesOf(instance, column.column) : nullptr;
    if (const Codes::Entry* code = codes && value ? codeFor(*codes, *value, described.type) : nullptr)
        mask->setText(code->stored);
    else if (!value || isNull(*value))
        mask->setNull();
    else if (const auto* moment = std::get_if<VX_DATETIME>(&*value))
        mask->setDateTime(*moment);
    else if (const auto* decimal = std::get_if<VX_DECIMAL>(&*value))
        mask->setDecimal(*decimal);
    else if (const auto* number = std::get_if<double>(&*value))
        mask->setNumber(*number);
    else
        mask->setText(std::get<Text>(*value));
    mask->enter();
    maskChanged(window);
}

}  // namespace

void vxSetEditText(VX_INSTANCE& instance, const Text& text) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return;
    const bool before = std::exchange(state.setsText, true);
    state.text = text;
    state.typed.reset();
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (window && as<EditMask>(currentEdit(instance))) {
        putIntoMask(instance, *column, window, text);
    } else if (window) {
        const Text shown = shownFor(instance, *column, text);
        setWindowText(window, shown);
        forgetEditUndo(window);
        showTextInList(instance, shown);
    }
    state.setsText = before;
}

void typeIntoEdit(VX_INSTANCE& instance, const Text& text) {
    if (instance.richTextView && instance.richTextView->type(text)) return;
    vxSetEditText(instance, text);
    textIsTyped(instance);
}

void textIsTyped(VX_INSTANCE& instance) {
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

Text vxGetEditText(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return {};
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (const auto typed = instance.richTextView ? instance.richTextView->typedText() : std::nullopt) return *typed;
    if (!window) return state.text;
    if (const MaskEditor* mask = maskOf(window)) return isNullWord(mask->value()) ? Text() : mask->value();
    if (!state.isModified) return state.text;
    if (state.typed) return *state.typed;
    const Text typed = windowText(window);
    if (typed.empty()) return clearsToNull(currentEdit(instance)) ? Text() : storedFor(instance, *column, typed);
    // Several values may read alike: the text that was there stands for the one that it came from.
    return typed == shownFor(instance, *column, state.text) ? state.text : storedFor(instance, *column, typed);
}

void readTyped(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.isModified) state.typed = vxGetEditText(instance);
}

WindowHandle editControl(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const Editor* editor = editState(instance).editor;
    return column && editor && takesText(instance) ? editor->window : 0;
}
