// Colours, fonts, pens and brushes of objects, made from the attributes of the objects. An attribute can have a
// different value in each row. Functions without a parameter for the row use the row that was set with EvaluationRow
// (engine/model/evaluation_row.h).
//
// Fonts and pens are made for a LayoutScale, so they have the right size on paper and at any zoom.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "engine/model/scale.h"
#include "platform/draw/surface.h"

// Colours as definitions store them: an RGB value, or the number of a system colour
bool isTransparent(std::uint32_t color);
Color vxColorToRGB(std::uint32_t color);
// The colour of a band for this row. If the band has none, it is transparent, and the colour of the report is visible.
// Windows, edits over cells, web pages and XSL-FO files all use this function.
std::uint32_t colorOfBand(VX_INSTANCE& instance, const VX_BAND& band, int row);

// Sizes
double vxZoomFactor(const LayoutScale& scale);
// Whether a single line of text is centred vertically on the screen, because it has a frame that is notably higher than
// the line. An underline does not count as a frame.
constexpr bool isInMiddleOfFrame(int border, int room, int lineHeight) {
    return border != Border::none && border != Border::underlined && 4 * (room - lineHeight) >= lineHeight;
}
double vxPrinterScaleX(const LayoutScale& scale);  // pixels of the printer for one pixel of the screen; 1 on the screen
double vxPrinterScaleY(const LayoutScale& scale);
int vxScaleAtLeastOne(int length, double factor);

// The numbers of alignments in definitions. If a definition contains another number, or an expression results in one,
// alignmentOf() returns that number unchanged.
enum class TextAlignment : int { left, right, center, justified };
TextAlignment alignmentOf(VX_INSTANCE& instance, const Attr& alignment);
// Whether a right-to-left column is also aligned to the right. With the setting "RTL_NoAlignment", it is aligned like
// other columns.
bool beginsAtTheRight(const VX_GOB& column);

// In a grid or crosstab, texts keep a distance from the lines between the cells. This is the space beside a text that
// is aligned to the left or right. It is 0 in other reports, and in the background and the foreground.
int cellMargin(const ScaledReport& report, const VX_GOB& object);

FontDescription vxMakeLogFont(const ScaledReport& report, const VX_FONT_ATTRS& font);
FontHandle fontOf(const ScaledReport& report, const VX_FONT_ATTRS& font);
bool isSameForAllRows(const VX_FONT_ATTRS& font);
Pen penOf(const ScaledReport& report, const VX_PEN_ATTRS& pen);
const VX_PEN_ATTRS* penOf(const VX_GOB& object);    // null if it is not a line or shape
const VX_FONT_ATTRS* fontOf(const VX_GOB& object);  // null if it is not a column, a computed field or a text
// How far an object can be drawn beyond its rectangle, because of a thick line or an overhanging character.
Size overhangOf(const ScaledReport& report, const VX_GOB& object);
Brush brushOf(VX_INSTANCE& instance, const VX_BRUSH_ATTRS& brush);
struct Background {
    bool opaque = false;
    Color color = white;
};
Background backgroundOf(VX_INSTANCE& instance, const VX_BACKGROUND_ATTRS& background);

// Lines that do not belong to objects. A grid line is dotted on the screen and solid on paper. It must be horizontal or
// vertical.
void vxDrawGridLine(const LayoutScale& scale, DeviceContext& device, Point from, Point to);
void vxDrawFocusRect(const LayoutScale& scale, DeviceContext& device, const Rect& area);  // not on paper

// A tab is at most as wide as an average character. But if VX_INSTANCE::replacesTabs is set, columns that grow with
// their content show four spaces instead of each tab.
constexpr unsigned textShownTabs = textExpandTabs | textShortTabs;
Text withTabsReplaced(const VX_INSTANCE& instance, const Text& text);
Size vxGetTextExtentMultiline(const PreparedFont& font, std::u16string_view text, bool mnemonics);
