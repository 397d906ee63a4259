/*
 * Divides the rectangle of an item into the parts its edit style shows, and places the list of a
 * drop-down. MarkLayout measures the mark and the focus frame for check boxes and radio buttons
 * alike. ButtonGrid gives the cells to both radioButtonParts and radioButtonAt, so a click finds
 * the button drawn there if both get the same item and count. Nothing is kept between calls.
 */
#include "engine/layout/item_parts.h"

#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/looks.h"
#include "platform/draw/controls.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace {

class MarkLayout {
public:
    MarkLayout(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, ControlPart part, const MarkEdit& style)
        : font(fontOf(instance, column.font)), leftText_(style.leftText), rightToLeft_(column.rightToLeft) {
        // When it is printed, or if the report says so, the box or circle is as high as the text beside it.
        const bool isLikeText = style.scale || mediumOf(instance) == Medium::printer;
        size = isLikeText ? font->metrics().lineHeight()
                          : vxScaleAtLeastOne(controlSize(part).height, vxZoomFactor(instance));
    }

    // The box or circle and a gap of half its size, rounded down: 13 pixels take 13 + 6 = 19.
    int room() const { return size + size / 2; }
    // The space that is kept free to the right of the text. In right-to-left columns with the text on the left, the box
    // or circle needs it.
    int roomRight() const { return rightToLeft_ && leftText_ ? 2 * size : 0; }
    int widthOf(std::u16string_view text) const { return vxGetTextExtentMultiline(*font, text, true).width; }

    // The focus frame around the text. `area` is the space for the text and its box or circle.
    Rect focus(const Rect& area, std::u16string_view text) const {
        Rect frame = area;
        (leftText_ ? frame.right : frame.left) += leftText_ ? -room() : room();
        frame.right = std::min(frame.right, frame.left + widthOf(text));
        // Right-to-left text moves to the right end. With an area from 0 to 100, a mark of 10 and
        // a text 30 wide on the left, the frame moves by 100 - 30 - 20 = 50 and covers 50 to 80.
        if (rightToLeft_) frame = frame.movedBy(area.right - frame.right - roomRight(), 0);
        return frame;
    }

    const FontHandle font;
    int size;

private:
    const bool leftText_, rightToLeft_;
};

// Radio buttons are arranged in columns, which are filled one after another.
struct ButtonGrid {
    int rows = 0, width = 0, height = 0;

    ButtonGrid(const VX_GOB_COLUMN& column, const Rect& item, int count) {
        const auto* style = as<RadioButtons>(column.edit);
        const int columns = style ? style->limit : 0;
        // All sizes stay 0 here, so hasRoom() is false. Ask it before dividing by a size of the
        // grid.
        if (columns < 1 || count < 2) return;
        // Rounded up, so the last column may be shorter: 5 buttons in 2 columns need (5 + 1) / 2 =
        // 3 rows.
        rows = (count + columns - 1) / columns;
        width = item.width() / columns;
        height = item.height() / rows;
    }
    bool hasRoom() const { return width > 0 && height > 0; }
};

}  // namespace

MarkedText checkBoxParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item) {
    const auto* style = as<CheckBox>(column.edit);
    if (!style) return {};
    const MarkLayout layout(instance, column, ControlPart::checkBox, *style);
    const bool standsAlone = style->text.empty() && alignmentOf(instance, column.alignment) == TextAlignment::center;

    MarkedText parts{.text = item};
    int left = item.left;
    if (style->leftText)
        left = std::max(left, item.right - layout.size);
    else
        parts.text.left += layout.room();
    parts.text.right -= layout.roomRight();
    // Without a text, a centred column centres the box itself. This replaces the position chosen
    // above.
    if (standsAlone) left = std::max(item.left, (item.left + item.right - layout.size) / 2);
    parts.mark = rectAt({left, item.top}, {layout.size, layout.size});

    const Rect line = {item.left, item.top, item.right, item.top + layout.font->metrics().lineHeight()};
    if (!style->text.empty()) parts.focus = layout.focus(line, style->text);
    return parts;
}

std::vector<MarkedText> radioButtonParts(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item,
                                         std::span<const Text> texts) {
    std::vector<MarkedText> buttons;
    const ButtonGrid grid(column, item, static_cast<int>(texts.size()));
    // A column without the radio button style also ends here, because its grid stays empty. So the
    // style can be dereferenced below.
    if (!grid.hasRoom()) return buttons;
    const auto& style = *as<RadioButtons>(column.edit);
    const MarkLayout layout(instance, column, ControlPart::radioButton, style);
    const int lineHeight = layout.font->metrics().lineHeight();
    // The space to the left of the circle
    const int before = std::max(1, layout.size * 3 / controlSize(ControlPart::radioButton).height);

    for (int i = 0; i < static_cast<int>(texts.size()); ++i) {
        // With 3 rows, button 4 is in column 4 / 3 = 1 and row 4 % 3 = 1.
        const int left = item.left + i / grid.rows * grid.width;
        const int middle = item.top + i % grid.rows * grid.height + grid.height / 2;
        const int top = std::max(item.top, middle - lineHeight / 2);
        const Rect cell = {left, top, std::min(left + grid.width, item.right), std::min(top + lineHeight, item.bottom)};

        MarkedText button{.text = cell};
        int markLeft = cell.left;
        if (style.leftText)
            markLeft = std::max(markLeft, cell.right - 2 * layout.size);
        else
            button.text.left += layout.room();
        button.text.right -= layout.roomRight();
        button.mark = rectAt({markLeft + before, cell.top}, {layout.size, layout.size});
        button.focus = layout.focus(cell, texts[i]);
        buttons.push_back(button);
    }
    return buttons;
}

std::optional<int> radioButtonAt(const VX_GOB_COLUMN& column, const Rect& item, int count, Point point) {
    const ButtonGrid grid(column, item, count);
    if (!grid.hasRoom() || !item.contains(point)) return {};
    const int row = (point.y - item.top) / grid.height;
    const int button = (point.x - item.left) / grid.width * grid.rows + row;
    // Rounding can leave pixels below the last row. With 3 rows of 30 in an item 91 high, a point
    // at 90 gives row 3, which would otherwise count as the first button of the next column. The
    // count rejects empty cells at the end.
    return row < grid.rows && button < count ? std::optional(button) : std::nullopt;
}

DropDownButton vxDropDownButtonMetrics(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& item) {
    const auto* style = as<DropDownEdit>(editOf(instance, column, instance.evaluationRow()));
    DropDownButton button{.edit = item};
    if (!style || style->showList) return button;
    const double across = vxPrinterScaleX(instance) * vxZoomFactor(instance);
    const double down = vxPrinterScaleY(instance) * vxZoomFactor(instance);
    button.size = {vxScaleAtLeastOne(scrollBarWidth, across), std::max(1, item.height() - 2)};

    // The frame leaves the button's face at least one pixel high.
    const int height = button.size.height;
    int inset = height <= 2 ? 0 : 1, insetDown = inset;
    if (height > 4) {
        inset = vxScaleAtLeastOne(2, across);
        insetDown = vxScaleAtLeastOne(2, down);
        // With a frame scaled to 4, a button 8 high would have no face. The frame becomes (8 - 1)
        // / 2 = 3, which leaves 2 pixels.
        if (height - 2 * insetDown < 1) inset = insetDown = (height - 1) / 2;
    }
    button.insets = {inset, insetDown, inset, insetDown};

    const int face = button.size.width - 2 * inset;
    // If the text can be edited, a sixth of the face stays free beside the button.
    const int taken = button.size.width + (style->allowEdit ? face / 6 : 0);
    (column.rightToLeft ? button.edit.left : button.edit.right) += column.rightToLeft ? taken : -taken;
    return button;
}

Rect vxPlaceDropDownList(const Rect& item, int listHeight, ListWidth wanted, const Rect& screen) {
    const Rect around = item.grownBy(1);
    const bool fitsBelow = around.bottom + listHeight <= screen.bottom;
    // Either way the list overlaps the grown item by one pixel, which the extra pixel of height
    // below makes up for. If it fits on neither side, it starts at the top of the screen.
    const int top = fitsBelow ? around.bottom - 1 : std::max(screen.top, around.top - listHeight);
    int width = around.width();
    if (wanted.percent != 0) width = std::min(width * wanted.percent / 100, screen.width());
    const int left = wanted.growsLeft ? around.right - width : around.left;
    // If the list is wider than the screen, its left edge stays visible.
    return rectAt({std::max(screen.left, std::min(left, screen.right - width)), top}, {width, listHeight + 1});
}
