// How objects want to be drawn: colours, fonts, pens and brushes from their attributes, for the evaluation row.
//
// Everything is made for a scale, so it is as large on paper as the report says and fits the zoom.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "engine/model/scale.h"
#include "platform/draw/surface.h"

// Colours as definitions store them: a colour, or a name of the system's look
bool isTransparent(std::uint32_t color);
Color vxColorToRGB(std::uint32_t color);
// Of a band where it shows this row; transparent where it has none, and the report shows through. Windows, edits over
// their cells, web pages and files all ask here.
std::uint32_t colorOfBand(VX_INSTANCE& instance, const VX_BAND& band, int row);

// Sizes
double vxZoomFactor(const LayoutScale& scale);
// Of a frame that is notably higher than a single line this one takes the middle. A line below the text is no frame.
constexpr bool isInMiddleOfFrame(int border, int room, int lineHeight) {
    return border != Border::none && border != Border::underlined && 4 * (room - lineHeight) >= lineHeight;
}
double vxPrinterScaleX(const LayoutScale& scale);  // pixels of the printer for one of the screen; 1 on the screen
double vxPrinterScaleY(const LayoutScale& scale);
int vxScaleAtLeastOne(int length, double factor);

// What the number of an alignment means; other numbers are none of these.
enum class TextAlignment : int { left, right, center, justified };
TextAlignment alignmentOf(VX_INSTANCE& instance, const Attr& alignment);
// Whether a column is written from right to left and aligned like that. A setting keeps such texts where others are.
bool beginsAtTheRight(const VX_GOB& column);

// Texts in the cells of a grid keep off its lines: room beside one that is aligned to the left or right.
int cellMargin(const ScaledReport& report, const VX_GOB& object);

FontDescription vxMakeLogFont(const ScaledReport& report, const VX_FONT_ATTRS& font);
FontHandle fontOf(const ScaledReport& report, const VX_FONT_ATTRS& font);
bool isSameForAllRows(const VX_FONT_ATTRS& font);
Pen penOf(const ScaledReport& report, const VX_PEN_ATTRS& pen);
const VX_PEN_ATTRS* penOf(const VX_GOB& object);    // null: it is no line or shape
const VX_FONT_ATTRS* fontOf(const VX_GOB& object);  // null: it shows no text
// What an object may cover around its box: thick lines do, and some letters hang over beside it.
Size overhangOf(const ScaledReport& report, const VX_GOB& object);
Brush brushOf(VX_INSTANCE& instance, const VX_BRUSH_ATTRS& brush);
struct Background {
    bool opaque = false;
    Color color = white;
};
Background backgroundOf(VX_INSTANCE& instance, const VX_BACKGROUND_ATTRS& background);

// Lines that the engine itself draws. Dotted on a screen, solid on paper; they run across or down.
void vxDrawGridLine(const LayoutScale& scale, DeviceContext& device, Point from, Point to);
void vxDrawFocusRect(const LayoutScale& scale, DeviceContext& device, const Rect& area);  // not on paper

// A tab keeps words a letter apart; in columns that grow it is four blanks where the report wants that.
constexpr unsigned textShownTabs = textExpandTabs | textShortTabs;
Text withTabsReplaced(const VX_INSTANCE& instance, const Text& text);
Size vxGetTextExtentMultiline(const PreparedFont& font, std::u16string_view text, bool mnemonics);
