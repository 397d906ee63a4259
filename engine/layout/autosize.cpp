/*
 * Measures texts by laying them out without drawing, and derives from this the sizes of objects
 * and the heights of lines. shownTextOf() picks the font, alignment and flags of an object,
 * textRoomOf() turns them into a font and a width in pixels, and heightOf() lets drawText()
 * measure. DetailHeights sorts the objects of the detail band once in its constructor, so that for
 * each row only those are measured that can change. HeightReads measures nothing: it walks the
 * expressions to find out how far away the rows are that a height depends on.
 */
#include "engine/layout/autosize.h"

#include "engine/expr/attr_value.h"
#include "engine/expr/functions.h"
#include "engine/expr/tree.h"
#include "engine/items/item_text.h"
#include "engine/layout/looks.h"
#include "engine/layout/state.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/shapes.h"
#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "platform/draw/paragraph.h"

#include <algorithm>

namespace {

// How an object shows its text.
struct ShownText {
    const VX_FONT_ATTRS* font = nullptr;  // null if it is not a column, a computed field or a text
    const Attr* alignment = nullptr;
    unsigned format = textWordBreak | textNoMnemonics;
};

// Columns and computed fields turn mnemonics off, so that an ampersand in the data is measured as
// a character. Text objects leave them on.
ShownText shownTextOf(const VX_GOB& object) {
    if (const auto* column = as<VX_GOB_COLUMN>(&object))
        return {&column->font, &column->alignment,
                textWordBreak | textNoMnemonics | (column->internalLeading ? unsigned{textExternalLeading} : 0)};
    if (const auto* field = as<VX_GOB_COMPUTE>(&object)) return {&field->font, &field->alignment};
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return {&text->font, &text->alignment, textWordBreak};
    return {};
}

// Only spaces count as blank, so a text with a tab or a line break is measured. An empty text is
// blank too.
bool isBlank(std::u16string_view text) { return text.find_first_not_of(u' ') == std::u16string_view::npos; }

// Finds out which rows above and below a row can change its height with their values.
class HeightReads {
public:
    explicit HeightReads(const VX_INSTANCE& instance) : instance_(instance) {}

    void add(const VX_GOB& object) {
        const auto* field = as<VX_GOB_COMPUTE>(&object);
        const auto* text = as<VX_GOB_TEXT>(&object);
        // The font and the content can change the height only if the object grows with its text.
        // Visibility, position and size count for each object.
        if (const ShownText shown = shownTextOf(object); object.heightAutosize) {
            if (shown.font) add(*shown.font);
            if (field) add(field->expression);
            if (text) add(text->text);
        }
        for (const Attr* value : {&object.visible, &object.x, &object.y, &object.width, &object.height}) add(*value);
    }
    std::optional<NearRows> rows() const {
        constexpr int most = 20;  // a height that depends on rows farther away counts as depending on any row
        return areKnown_ && rows_.above <= most && rows_.below <= most ? std::optional(rows_) : std::nullopt;
    }

private:
    void add(const VX_FONT_ATTRS& font) {
        for (const Attr* value : {&font.face, &font.height, &font.weight, &font.width, &font.italic, &font.escapement})
            add(*value);
    }

    void add(const Attr& value) {
        // After one expression whose reach is unknown, the answer is settled, and later
        // expressions are not walked.
        if (areKnown_ && value)
            areKnown_ = holdsWithFields(instance_, value->tree.get(), [this](const auto& node) { return add(node); });
    }
    // Returns false if the value of this node may depend on more than rows at a known distance.
    bool add(const VX_EXPR_NODE& node) {
        switch (formOf(node.kind)) {
            case ExprForm::column:
                // An offset of -2 makes `above` at least 2, and an offset of 3 makes `below` at
                // least 3. The current row has the offset 0 and changes neither.
                rows_.above = std::max(rows_.above, -node.rowOffset);
                rows_.below = std::max(rows_.below, node.rowOffset);
                return !node.original;
            case ExprForm::crosstab:
            case ExprForm::crosstabOfKey:
            case ExprForm::call:
            case ExprForm::aggregate:
            case ExprForm::ordered:
                return false;
            default:
                // Other nodes are accepted if they read nothing but their arguments.
                return readsOf(node.kind) == Reads::arguments;
        }
    }

    const VX_INSTANCE& instance_;
    // The largest distances so far. They start at 0 and never shrink.
    NearRows rows_;
    bool areKnown_ = true;
};

// Returns the text as it is drawn in an object that grows with it. In columns, tabs may be replaced by spaces.
Text drawnText(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const Text text = textShownBy(instance, object, row);
    return object.kind == ObjectKind::column ? withTabsReplaced(instance, text) : text;
}

// The object must be one for which shownTextOf() gives a font, because the font and the alignment
// are dereferenced here.
TextRoom textRoomOf(VX_INSTANCE& instance, const VX_GOB& object) {
    const ShownText shown = shownTextOf(object);
    const TextAlignment alignment = alignmentOf(instance, *shown.alignment);
    // Centered text may use the whole width. Otherwise an object 50 pixels wide with a margin of 4
    // leaves 46 for the lines.
    const int margin = alignment == TextAlignment::center ? 0 : cellMargin(instance, object);
    const unsigned justify = alignment == TextAlignment::justified ? unsigned{textJustified} : 0;
    return {fontOf(instance, *shown.font), std::max(0, vxGetObjectWidth(instance, object) - margin),
            shown.format | justify};
}

int heightOf(VX_INSTANCE& instance, const Text& text, const TextRoom& room, PagePlace place = {}) {
    DeviceContext& device = layoutState(instance).device;
    // The lines break according to the font set in the device, so it has to be set before
    // measuring.
    device.setFont(room.font);
    const LaidOutText onPages = {{}, 0, 0, double(place.remaining()), double(place.page)};
    // The rectangle has no height, because only the width limits the text. The height is the
    // result.
    return drawText(device, text, Rect{0, 0, room.width, 0}, room.format | textShownTabs | textMeasureOnly, onPages);
}

// The height of an object whose text is empty. It is 0, except for fields in the tab order on the screen, because the
// user may type into them.
int heightOfBlank(VX_INSTANCE& instance, const VX_GOB& object) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    const bool takesInput = column && mediumOf(instance) == Medium::screen && isTabStop(instance, *column);
    return takesInput ? vxGetObjectHeight(instance, object) : 0;
}

// An attribute is constant if it is not set or has no expression tree.
bool isConstant(const Attr& value) { return !value || !value->tree; }

// Whether the font and the alignment of an object's text, and the designed size of the object, are the same in all
// rows. Returns false for an object that is not a column, a computed field or a text.
bool hasConstantRoom(const VX_GOB& object) {
    const ShownText shown = shownTextOf(object);
    return shown.font && isSameForAllRows(*shown.font) && isConstant(object.width) && isConstant(object.height) &&
           isConstant(*shown.alignment);
}

// Whether the top edge and the visibility can be taken once for all rows. Objects for which this
// is false are asked for their box in each row.
bool standsStill(const VX_GOB& object) {
    const auto* column = as<VX_GOB_COLUMN>(&object);
    return object.slideUp == SlideUp::no && !object.sizeToDisplay && isConstant(object.y) &&
           isConstant(object.visible) && (!column || column->rowInDetail < 2);
}

}  // namespace

Text textShownBy(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    // Expressions are evaluated for this row as long as the scope lives, so it must come before
    // the first evaluation.
    const EvaluationRow scope(instance, row);
    if (const auto* column = as<VX_GOB_COLUMN>(&object)) return shownText(instance, *column, row).text;
    if (const auto* text = as<VX_GOB_TEXT>(&object)) return vxEvalStringAttr(instance, text->text);
    return vxComputeDisplayText(instance, object).text;
}

int vxMeasureAutoHeight(VX_INSTANCE& instance, const VX_GOB& object, int row, PagePlace place) {
    // Needed even for objects that do not grow, because their designed height can be an expression
    // too.
    const EvaluationRow scope(instance, row);
    if (!object.heightAutosize || !shownTextOf(object).font) return vxGetObjectHeight(instance, object);
    const Text text = drawnText(instance, object, row);
    return isBlank(text) ? heightOfBlank(instance, object)
                         : heightOf(instance, text, textRoomOf(instance, object), place);
}

int heightOfText(VX_INSTANCE& instance, const VX_GOB& object, const Text& text) {
    // No EvaluationRow is opened here. Expressions for the font or the width are evaluated for the
    // row that the caller has made current.
    return heightOf(instance, text, textRoomOf(instance, object));
}

int widthOfText(VX_INSTANCE& instance, const VX_GOB& object, std::u16string_view text) {
    const ShownText shown = shownTextOf(object);
    if (!shown.font) return 0;
    const FontHandle font = fontOf(instance, *shown.font);
    const auto isInOneLine = [&] {  // on exported pages the text is always broken into lines
        return !object.heightAutosize && mediumOf(instance) != Medium::page &&
               !hasRoomForSecondLine(vxGetObjectHeight(instance, object), font->metrics().height);
    };
    // Has to outlive the measuring below, because `text` may then point into it.
    std::u16string memory;
    if (text.find(u'\r') != text.npos && isInOneLine()) text = inOneLine(text, memory);
    return vxGetTextExtentMultiline(*font, text, !(shown.format & textNoMnemonics)).width;
}

int vxGetObjectAutoWidth(VX_INSTANCE& instance, const VX_GOB& object, int row) {
    const EvaluationRow scope(instance, row);
    const int designed = vxGetObjectWidth(instance, object);
    const ShownText shown = shownTextOf(object);
    // The width returned further down is that of the text alone, without the cell margin that
    // textRoomOf() subtracts.
    if (!shown.font || alignmentOf(instance, *shown.alignment) != TextAlignment::left) return designed;
    const auto* column = as<VX_GOB_COLUMN>(&object);
    if (column && as<MarkEdit>(column->edit)) return designed;
    return widthOfText(instance, object, drawnText(instance, object, row));
}

// If the result is one row above and none below, a new value in row 5 can change the heights of
// rows 5 and 6.
std::optional<NearRows> rowsReadByHeights(const VX_INSTANCE& instance) {
    HeightReads reads(instance);
    for (const auto& object : instance.detail.objects) reads.add(*object);
    return reads.rows();
}

// Finds the space that the definition leaves below the lowest object, and the objects that have to be measured in each
// row.
DetailHeights::DetailHeights(VX_INSTANCE& instance)
    : instance_(instance),
      boxes_(instance, instance.detail, 0),
      least_(std::max(0, vxUnitsToPixelsY(instance, instance.detail.height))) {
    // All visible objects count here with their designed size, also those that grow, because the
    // space below them is a property of the definition.
    int lowest = 0;
    for (std::size_t place = 0; place < instance.detail.objects.size(); ++place) {
        const VX_GOB& object = *instance.detail.objects[place];
        if (isHidden(instance, object)) continue;
        const Rect designed = designedRect(object);
        const int top = vxUnitsToPixelsY(instance, designed.top);
        const int bottom = top + vxUnitsToPixelsY(instance, designed.height());
        lowest = std::max(lowest, bottom);
        const bool isFixed = !object.heightAutosize && isConstant(object.height);
        // An object goes to one of three places. Those that can move, or whose font or size can
        // change, are measured through boxes_ in each row. Fixed ones only leave their lowest
        // bottom edge. For growing texts, everything but the content is computed now.
        if (!standsStill(object) || !(isFixed || hasConstantRoom(object)))
            others_.push_back(place);
        else if (isFixed)
            lowestFixed_ = std::max(lowestFixed_, bottom);
        else
            texts_.push_back({&object, top, textRoomOf(instance, object), heightOfBlank(instance, object)});
    }
    // In a band of 100 pixels whose lowest object ends at 90, the space is 10. If a text then
    // grows down to 150, the line is 160 high.
    spaceBelow_ = std::max(0, least_ - lowest);
}

int DetailHeights::ofObjects(int row, PagePlace place) {
    int lowest = lowestFixed_;
    for (const GrowingText& each : texts_) {
        const Text text = drawnText(instance_, *each.object, row);
        // The place is moved to the top edge of this text, because the ends of pages fall between
        // its lines according to where it begins.
        const int height =
            isBlank(text) ? each.blank : heightOf(instance_, text, each.room, place.movedDownBy(each.top));
        // An empty text of height 0 is left out. Otherwise its top edge alone would make the line
        // higher.
        if (height > 0) lowest = std::max(lowest, each.top + height);
    }
    // The boxes must be at this row before they are asked for visibility and edges.
    if (!others_.empty()) boxes_.moveTo(row);
    for (const std::size_t object : others_)
        if (boxes_.isVisible(object)) lowest = std::max(lowest, boxes_.bottomOf(object));
    return lowest;
}

int DetailHeights::overPages(int row, PagePlace place) {
    const int objects = ofObjects(row, place), height = withSpace(objects);
    if (place.page == 0) return height;
    // Rounds up to the pages that the objects need, without the space below them. With pages of
    // 1000 pixels, a top of 900, objects of 90 and a space of 20, this is 1989 / 1000 = 1 page.
    // The line then gets 100 pixels instead of 110, and the space does not begin a second page.
    const int pages = std::max(1, (place.top + objects + place.page - 1) / place.page);
    return std::min(height, pages * place.page - place.top);
}
