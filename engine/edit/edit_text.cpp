// The text in the edit: what is stored becomes what is shown, and back.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/default_formats.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/model/evaluation_row.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

namespace {

bool isCoded(VX_INSTANCE& instance) {
    const AnyEditStyle& edit = currentEdit(instance);
    const auto* plain = std::get_if<EditField>(&edit);
    const bool hasCodes = std::holds_alternative<DropDownList>(edit) || (plain && plain->codeTable);
    return hasCodes && !isSortRow(instance, currentRow(instance));
}

Text shownFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& stored) {
    const std::u16string_view value = stored.given() ? stored.view() : nullWord;
    if (isCoded(instance)) {
        const Codes* codes = codesOf(instance, column.column);
        const Codes::Entry* entry = codes ? codes->storing(value) : nullptr;
        if (entry) return entry->shown;
        // A value may be written in another form than the table has it.
        const int row = currentRow(instance);
        if (codes && stored.given() && stored == vxItemEditText(instance, row, column).view())
            return vxItemDisplayText(instance, row, column.column).text;
    }
    if (std::holds_alternative<DropDownOrvex>(currentEdit(instance)) && stored.given()) {
        const int row = vxFindDropDownRow(instance, column, DropDownColumn::stored, stored);
        if (VX_INSTANCE* report = row > 0 ? dropDownReport(instance, column) : nullptr)
            return dropDownText(*report, column, DropDownColumn::shown, row);
    }
    return stored.given() ? stored : Text(u"");
}

Text storedFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& shown) {
    if (isCoded(instance)) {
        const Codes* codes = codesOf(instance, column.column);
        const Codes::Entry* entry = codes ? codes->showing(shown) : nullptr;
        if (entry) return isNullWord(entry->stored) ? Text() : entry->stored;
    }
    if (std::holds_alternative<DropDownOrvex>(currentEdit(instance)))
        return vxDropDownDataOfText(instance, column, shown);
    return shown;
}

// A mask holds a value, not a text.
void putIntoMask(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle window, const Text& text) {
    MaskEditor* mask = maskOf(window);
    if (!mask) return;
    const auto& style = std::get<EditMask>(column.edit);
    const VX_COLUMN_DESC& described = instance.table->column(column.column);
    if (style.mask && style.mask->tree) {
        const EvaluationRow scope(instance, currentRow(instance));
        mask->setMask(vxEvalStringAttr(instance, style.mask), formatKindOf(described.type));
    }
    const std::optional<Value> value = text.given() ? readTypedText(text, described) : Value();
    if (!value || isNull(*value))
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

Text maskValue(WindowHandle window) {
    const MaskEditor* mask = maskOf(window);
    return mask ? mask->value() : Text();
}

}  // namespace

void vxSetEditText(VX_INSTANCE& instance, const Text& text) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return;
    const bool before = std::exchange(state.setsText, true);
    state.text = text;
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (window && std::holds_alternative<EditMask>(currentEdit(instance))) {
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
    vxSetEditText(instance, text);
    editState(instance).isModified = true;
}

Text vxGetEditText(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return {};
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (!window) return state.text;
    if (std::holds_alternative<EditMask>(currentEdit(instance))) return maskValue(window);
    if (!state.isModified) return state.text;
    return storedFor(instance, *column, windowText(window));
}

WindowHandle editControl(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const Editor* editor = editState(instance).editor;
    return column && editor && takesText(instance) ? editor->window : 0;
}
