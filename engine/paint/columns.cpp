// Draws cells: what a column shows in a row, depending on its edit style.
#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/items/item_text.h"
#include "engine/layout/item_parts.h"
#include "engine/paint/context.h"
#include "engine/paint/delegates.h"
#include "platform/draw/controls.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace {

struct Cell {
    VX_PAINT_CONTEXT& context;
    const VX_GOB_COLUMN& column;
    int row;
    Rect box;
    TextLook look;

    bool isProtected() const {
        return column.tabSequence == VX_GOB_COLUMN::noTabStop || numberOf(context.instance, column.protect) != 0;
    }
    bool isHot(int part = -1) const {
        return !context.onPaper() && !isProtected() &&
               paintState(context.instance).edit->isHot(context.instance, column, row, part, context.pane);
    }
    bool isCurrent() const {
        PaintEditDelegate& window = *paintState(context.instance).edit;
        return !context.onPaper() && window.isCurrentItem(context.instance, column, row) &&
               window.hasFocus(context.instance);
    }
};

// The stored value of an item, in the form that code tables and check boxes use.
Text storedText(const Cell& cell) {
    const Value value = itemValue(cell.context.instance, cell.row, cell.column.column);
    return isNull(value) ? Text(nullWord) : vxItemEditText(cell.context.instance, cell.row, cell.column);
}

// The colour inside a flat check box that is on or off. In a selected row or cell, it is the colour of the selection.
// Otherwise it is the background of the column. If the column has none, it is the colour of the report, which is white
// on paper. The colour of the band does not count.
Color colorOfReport(const Cell& cell) {
    if (cell.look.background.opaque) return cell.look.background.color;
    if (cell.context.rowIsHighlighted) return systemColor(colorHighlight);
    return cell.context.onPaper() ? white : backgroundColor(cell.context.instance).value_or(white);
}

// Sets the clip to the field, so that a box or circle is cut off if the field is too narrow for it.
void clipTo(const Cell& cell) {
    DeviceContext& device = cell.context.device;
    device.setClip(device.clip() & Region(cell.box.movedBy(device.state().origin)));
}

// Draws a flat check box, as high as the text beside it.
void drawPlainBox(const Cell& cell, CheckState state, const Rect& box) {
    DeviceContext& device = cell.context.device;
    const TextLook& look = cell.look;
    device.setPen({PenStyle::insideFrame, std::max(1, box.width() / 14), look.color});
    device.setBrush(
        {BrushStyle::solid, state == CheckState::mixed ? systemColor(colorWorkspace) : colorOfReport(cell)});
    device.rectangle(box);
    if (state == CheckState::on) drawCheckMark(device, box, look.color);
}

void drawMarkedText(const Cell& cell, std::u16string_view text, const Rect& area) {
    if (text.empty()) return;
    DeviceContext& device = cell.context.device;
    device.setFont(fontOf(cell.context.instance, *cell.look.font));
    device.setTextColor(cell.look.color);
    device.setOpaque(false);
    drawText(device, text, area,
             cell.column.rightToLeft ? textSingleLine | textRight | textRightToLeft : unsigned{textSingleLine});
}

CheckState checkStateOf(const CheckBox& style, const Text& value) {
    if (style.on == value.view()) return CheckState::on;
    if (style.off.given() && style.off == value.view()) return CheckState::off;
    if (style.other.given() && style.other == value.view()) return CheckState::mixed;
    return style.off.given() ? CheckState::off : CheckState::on;
}

void vxDrawCheckBoxItem(const Cell& cell, const CheckBox& style) {
    DeviceContext& device = cell.context.device;
    if (cell.look.background.opaque) device.fill(cell.box, cell.look.background.color);
    const MarkedText parts = checkBoxParts(cell.context.instance, cell.column, cell.box);
    drawMarkedText(cell, style.text, parts.text);
    const Text stored = storedText(cell);
    // True in query mode if the item has no condition.
    const bool isAny = cell.context.instance.queryMode && stored == nullWord;
    const CheckState state = isAny ? CheckState::off : checkStateOf(style, stored);
    const KeepState keep(device);
    clipTo(cell);
    if (style.scale && !style.threeD && !isAny)
        drawPlainBox(cell, state, parts.mark);
    else
        drawControl(device, ControlPart::checkBox, {.check = state, .hot = cell.isHot(), .disabled = isAny},
                    parts.mark);
}

void vxDrawRadioItem(const Cell& cell) {
    VX_INSTANCE& instance = cell.context.instance;
    const CodeTable* codes = codeTableOf(instance, cell.column.column);
    DeviceContext& device = cell.context.device;
    if (cell.look.background.opaque) device.fill(cell.box, cell.look.background.color);
    if (!codes) return;
    std::vector<Text> texts;
    for (const CodeTable::Entry& entry : codes->entries()) texts.push_back(entry.shown);
    const std::vector<MarkedText> buttons = radioButtonParts(instance, cell.column, cell.box, texts);
    const Text value = storedText(cell);
    const CodeTable::Entry* chosen = codes->storing(value);
    const KeepState keep(device);
    clipTo(cell);
    for (std::size_t i = 0; i < buttons.size(); ++i) {
        const bool isChosen = chosen == &codes->entries()[i];
        drawMarkedText(cell, texts[i], buttons[i].text);
        drawControl(device, ControlPart::radioButton,
                    {.check = isChosen ? CheckState::on : CheckState::off, .hot = cell.isHot(static_cast<int>(i))},
                    buttons[i].mark);
    }
}

void vxDrawDropDownItem(Cell& cell, const DisplayText& shown) {
    VX_INSTANCE& instance = cell.context.instance;
    const DropDownButton button = vxDropDownButtonMetrics(instance, cell.column, cell.box);
    if (cell.look.background.opaque) cell.context.device.fill(cell.box, cell.look.background.color);
    cell.look.background.opaque = false;
    cell.look.object = nullptr;
    cell.look.format |= textSingleLine;
    drawTextIn(cell.context, shown.text, button.edit, cell.look);
    if (button.size.width == 0) return;
    Rect face = cell.box;
    (cell.column.rightToLeft ? face.right : face.left) = cell.column.rightToLeft ? button.edit.left : button.edit.right;
    drawControl(cell.context.device, ControlPart::dropDownButton, {.hot = cell.isHot()}, intersection(face, cell.box));
}

// Draws spin buttons, and takes their space from the text, even if the item is not being edited.
void drawSpin(Cell& cell) {
    VX_INSTANCE& instance = cell.context.instance;
    const int width = vxScaleAtLeastOne(scrollBarWidth, vxPrinterScaleX(instance) * vxZoomFactor(instance));
    const Rect buttons = {std::max(cell.box.left, cell.box.right - width), cell.box.top, cell.box.right,
                          cell.box.bottom};
    drawSpinButtons(cell.context.device, buttons);
    cell.box.right = std::max(cell.box.left, buttons.left - 2);
    cell.look.object = nullptr;
}

// Whether the item can show other texts than its value: those of a list or code table, or conditions of query mode.
bool showsWords(VX_INSTANCE& instance, const AnyEditStyle& edit) {
    const auto* field = as<EditField>(edit);
    const auto* mask = as<EditMask>(edit);
    return instance.queryMode || as<DropDownEdit>(edit) || (field && field->codeTable) || (mask && mask->codeTable);
}

bool scrollsAcross(const AnyEditStyle& edit) {
    const auto* typed = as<TypedEdit>(edit);
    const auto* list = as<DropDownEdit>(edit);
    return (typed && typed->autoHScroll) || (list && list->autoHScroll);
}

}  // namespace

void vxDrawColumnObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& column = static_cast<const VX_GOB_COLUMN&>(object);
    VX_INSTANCE& instance = context.instance;
    const int row = instance.evaluationRow();
    if (!instance.rows.set || row < 0 || row >= instance.rows.set->count()) return;

    const DisplayText shown = shownText(instance, column, row);
    const auto color = static_cast<std::uint32_t>(numberOf(instance, column.color));
    Cell cell = {context,
                 column,
                 row,
                 box,
                 {&column.font, &column.alignment, textNoMnemonics, backgroundOf(instance, column.background),
                  shown.color.value_or(vxColorToRGB(color))}};
    applyHighlight(context, cell.look);
    applyCellSelection(context, column, cell.look);
    cell.look.margin = cellMargin(instance, object);
    cell.look.object = &object;
    if (column.rightToLeft) cell.look.format |= textRightToLeft;
    cell.look.alignsRight = beginsAtTheRight(column);
    if (column.internalLeading) cell.look.format |= textExternalLeading;
    // The height of the row was measured with the text that withTabsReplaced() returns, so the same text is drawn.
    const Text text = column.heightAutosize ? withTabsReplaced(instance, shown.text) : shown.text;

    const AnyEditStyle& edit = editOf(instance, column, row);
    const auto* list = as<DropDownEdit>(edit);
    const bool asBorder = list && list->useAsBorder;
    cell.look.border = borderOf(context, object);
    cell.look.breaksLines = column.heightAutosize || !scrollsAcross(edit);
    if (!showsWords(instance, edit)) cell.look.mayBeCut = mayBeCut(instance.table->column(column.column).type);
    const auto drawPlain = [&] {
        if (column.showAsPicture && !instance.queryMode)
            vxDrawPictureCell(context, object, box, shown.text, row);
        else
            drawTextIn(context, text, cell.box, cell.look);
    };
    byStyle(
        edit, [&](const CheckBox& check) { vxDrawCheckBoxItem(cell, check); },
        [&](const RadioButtons&) { vxDrawRadioItem(cell); },
        [&](const DropDownEdit&) {
            const bool hasButton = asBorder || (cell.isCurrent() && !cell.isProtected());
            hasButton ? vxDrawDropDownItem(cell, shown) : drawPlain();
        },
        [&](const EditMask& mask) {
            if (mask.spin) drawSpin(cell);
            drawPlain();
        },
        [&](const TypedEdit&) { drawPlain(); });
    // On paper, the background would cover half of a thin border, so borders are drawn last.
    vxDrawBorder(context, box, asBorder ? Border::box : cell.look.border);
}
