// One paint on its way over the bands, and the drawers of the objects. Only files of this room look here.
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
    PagePlace overPages;  // of the object, where its text goes on on the next page
    std::unordered_map<const VX_FONT_ATTRS*, FontHandle> fonts;  // null: others for other rows

    // Computed fields read each other, so what they are in a row is kept for all objects that show it.
    std::optional<VX_EVAL_CONTEXT> values;
    std::uint64_t valuesAt = 0;  // RowSet::changes()

    bool isPrinted() const { return mediumOf(instance) == Medium::printer; }
    bool onPaper() const { return LayoutScale(instance).isPaper(); }
};

// The drawers. The box is the object's in pixels of the device; the evaluation row is the one that the object shows.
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

// Without its first digits a number, a date or a time is another one. Who sees only the beginning of a date knows it.
enum class MayBeCut : std::uint8_t { anywhere, atRight, nowhere };
constexpr MayBeCut mayBeCut(ColumnType type) {
    return holdsNumbers(type) ? MayBeCut::nowhere : holdsDatesOrTimes(type) ? MayBeCut::atRight : MayBeCut::anywhere;
}

// A text with what its object wants of it.
struct TextLook {
    const VX_FONT_ATTRS* font = nullptr;
    const Attr* alignment = nullptr;
    unsigned format = 0;  // besides alignment and line breaks, which follow from the object
    Background background;
    Color color = black;
    int border = 0;                  // around the box
    bool breaksLines = true;         // where the text is wider than the box
    bool alignsRight = false;        // whatever the alignment says
    int margin = 0;                  // beside the text, where it is aligned to
    const VX_GOB* object = nullptr;  // whose whole box the text fills
    MayBeCut mayBeCut = MayBeCut::anywhere;
};
void drawTextIn(VX_PAINT_CONTEXT& context, std::u16string_view text, const Rect& box, const TextLook& look);

// The colours of a text: those of the highlight on a selected row, and of the cell that it stands in.
void applyHighlight(const VX_PAINT_CONTEXT& context, TextLook& look);
void applyCellSelection(const VX_PAINT_CONTEXT& context, const VX_GOB& object, TextLook& look);

// Around the box; codes that are none draw nothing. The gap is left open.
void vxDrawBorder(VX_PAINT_CONTEXT& context, const Rect& box, int border, bool isGroupBox = false, Rect gap = {});
int borderOf(VX_PAINT_CONTEXT& context, const VX_GOB& object);

// A file as a picture in the box.
void vxDrawPictureCell(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName, int row);
void drawPicture(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box, const Text& fileName,
                 const PictureOptions& options, int row = -1);

// The pixels that a picture has on the device; none where it may be drawn again in another size.
PictureBox pixelsOf(const VX_PAINT_CONTEXT& context, const Rect& box);
// The largest place in the box in which a picture keeps its proportions.
Rect fittedIn(const Rect& box, Size picture);

void vxPaintPreviewPage(VX_INSTANCE& instance, DeviceContext& device, Pane pane);
