// The state while a report is being painted, and the drawing functions of all objects. Only this folder includes this
// header.
#pragma once

#include "engine/expr/context.h"
#include "engine/layout/bands.h"
#include "engine/layout/looks.h"
#include "engine/model/column_object.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/shapes.h"
#include "engine/paint/state.h"

#include <optional>
#include <unordered_map>

struct VX_PAINT_CONTEXT {
    VX_INSTANCE& instance;
    DeviceContext& device;
    Pane pane = Pane::left;
    bool rowIsHighlighted = false;  // the row is selected and its band was filled with the highlight colour
    bool rowIsSelected = false;
    // The position of the object that is being drawn, if the object grows with its content and its row needs several
    // pages. Otherwise empty.
    PagePlace overPages;
    std::unordered_map<const VX_FONT_ATTRS*, FontHandle> fonts;  // null if the font can differ from row to row

    // Computed fields can use each other. So the values that they have in a row are kept for all objects of this row.
    std::optional<VX_EVAL_CONTEXT> values;
    std::uint64_t valuesAt = 0;  // RowSet::changes() when the values were computed

    bool isPrinted() const { return mediumOf(instance) == Medium::printer; }
    bool onPaper() const { return LayoutScale(instance).isPaper(); }
};

// The drawing functions. `box` is the rectangle of the object in pixels of the device. The evaluation row must be the
// row that the object shows.
using Drawer = void (*)(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawColumnObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawComputeObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawTextObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawLineObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawRectangleObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawRoundRectangleObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawEllipseObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawPictureObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawButtonObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void vxDrawGroupBoxObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void drawEmbeddedObject(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void drawNestedFrame(VX_PAINT_CONTEXT& context, const VX_GOB_REPORT& object, const Rect& box);
void drawOleDocument(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);
void drawInkPicture(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box);

// Where a text may be cut off if it is too wide. A number without its first or last digits looks like another number.
// Dates and times may be cut off at the end, because the user can see that something is missing.
enum class MayBeCut : std::uint8_t { anywhere, atRight, nowhere };
constexpr MayBeCut mayBeCut(ColumnType type) {
    return holdsNumbers(type) ? MayBeCut::nowhere : holdsDatesOrTimes(type) ? MayBeCut::atRight : MayBeCut::anywhere;
}

struct TextLook {
    const VX_FONT_ATTRS* font = nullptr;
    const Attr* alignment = nullptr;
    // Flags for drawText(), such as textNoClip; drawTextIn() adds those for alignment and line breaks.
    unsigned format = 0;
    Background background;
    Color color = black;
    int border = 0;                  // around the box
    bool breaksLines = true;         // if the text is too wide and there is space for several lines
    bool alignsRight = false;        // even if `alignment` says something else
    int margin = 0;                  // space on the side to which the text is aligned
    const VX_GOB* object = nullptr;  // the object whose whole box the text fills; null if it fills only a part
    MayBeCut mayBeCut = MayBeCut::anywhere;
};
void drawTextIn(VX_PAINT_CONTEXT& context, std::u16string_view text, const Rect& box, const TextLook& look);

// These set the colours of a text in a selected row, and in a selected cell.
void applyHighlight(const VX_PAINT_CONTEXT& context, TextLook& look);
void applyCellSelection(const VX_PAINT_CONTEXT& context, const VX_GOB& object, TextLook& look);

// Draws a border around the box, except within `gap`. Unknown codes draw nothing.
void vxDrawBorder(VX_PAINT_CONTEXT& context, const Rect& box, int border, bool isGroupBox = false, Rect gap = {});
int borderOf(VX_PAINT_CONTEXT& context, const VX_GOB& object);

// These draw a picture from a file or from the web.
void vxDrawPictureCell(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName, int row);
void drawPicture(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName,
                 const PictureOptions& options, int row = -1);

// The space for a picture on the device. Empty if the device is a Recording, because a Recording does not keep the
// pixels of pictures.
PictureBox pixelsOf(const VX_PAINT_CONTEXT& context, const Rect& box);
// The largest rectangle in the box in which a picture keeps its proportions.
Rect fittedIn(const Rect& box, Size picture);

void vxPaintPreviewPage(VX_INSTANCE& instance, DeviceContext& device, Pane pane);
