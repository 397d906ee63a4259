// Fonts, and functions to measure and draw text.
//
// Relative to the height of its font, a text has the same width on the screen, in the preview and on paper. This is
// because the same faces are used everywhere, and the widths of characters are not rounded to whole pixels. drawText()
// only rounds up the total width of a text. So don't round the height of a font either: ten points at 96 dots per inch
// are 13.33 pixels. FontDescription::height is then -13.33, because a positive number would be the height of the whole
// line.
#pragma once

#include "platform/draw/colors.h"
#include "platform/draw/geometry.h"
#include "platform/text/text.h"

#include <memory>
#include <string_view>
#include <vector>

class DeviceContext;

struct FontDescription {
    Text face;
    // In pixels. A negative height is that of the letters (em), a positive one that of the whole line. 0 means nine
    // points.
    double height = 0;
    double width = 0;    // average width of a letter in pixels; 0 for the usual width
    int weight = 400;    // regular below 600, bold from 600 on
    int escapement = 0;  // direction of the text in tenths of a degree, counter-clockwise
    bool italic = false, underline = false, strikeOut = false;

    friend bool operator==(const FontDescription&, const FontDescription&) = default;
};

template <>
struct std::hash<FontDescription> {
    std::size_t operator()(const FontDescription& font) const;
};

// Converts points to the height of a FontDescription, and back.
constexpr double heightOfPoints(double points, int dotsPerInch) { return -points * dotsPerInch / 72; }
constexpr double pointsOfHeight(double height, int dotsPerInch) { return -height * 72 / dotsPerInch; }

struct FontMetrics {
    int height = 0;           // ascent plus descent
    int ascent = 0;           // from the top of the line to the baseline
    int descent = 0;          // from the baseline to the bottom of the line
    int internalLeading = 0;  // the height minus the font size (em)
    int externalLeading = 0;  // the additional space between two lines
    int averageWidth = 0;

    int lineHeight() const { return height + externalLeading; }
};

// A font ready for use. It never changes and may be kept for any time. Several threads may draw with it.
class PreparedFont : public std::enable_shared_from_this<PreparedFont> {
public:
    virtual ~PreparedFont() = default;

    const FontDescription& description() const { return description_; }
    const FontMetrics& metrics() const { return metrics_; }

    // The width of one line in pixels, not rounded.
    virtual double widthOf(std::u16string_view line) const = 0;

protected:
    FontDescription description_;
    FontMetrics metrics_;
};

using FontHandle = std::shared_ptr<const PreparedFont>;

// Makes a font ready for use. Never fails: an unknown face is replaced. This is fast, so there is no need to keep the
// font.
FontHandle prepareFont(const FontDescription& description, int dotsPerInch = 96);

// How drawText() draws a text in a rectangle. The flags can be combined. If you need more than the size of a text, such
// as the positions of characters, use platform/draw/paragraph.h.
enum TextFormat : unsigned {
    textLeft = 0,
    textCenter = 1,
    textRight = 2,
    textMiddle = 4,               // vertically centred; only with textSingleLine
    textBottom = 8,               // only with textSingleLine
    textWordBreak = 0x10,         // breaks lines between words if the text isn't turned; see linesIn() (paragraph.h)
    textSingleLine = 0x20,        // draws everything on one line, with a space for each line end
    textExpandTabs = 0x40,        // tabs lead to columns, each as wide as eight average letters
    textShortTabs = 0x80,         // with textExpandTabs: columns are as wide as one letter
    textNoClip = 0x100,           // the text may extend beyond the rectangle
    textExternalLeading = 0x200,  // adds the space between lines to their height
    textMeasureOnly = 0x400,      // draws nothing, but gives the rectangle the size that the unturned text has
    textNoMnemonics = 0x800,      // "&" is an ordinary character; otherwise see readMnemonics()
    textJustified = 0x1000,       // widens spaces so that each line fills the width, except the last one of a paragraph
    textRightToLeft = 0x20000,
};

// The following functions use the font and colours of the device.

// Draws one line, with its top left corner at `corner`.
void drawLine(DeviceContext& device, Point corner, std::u16string_view line);
// Draws a text, or only measures it if `format` has textMeasureOnly. Lines break at the same positions in both cases.
// Returns the height of the text before it is turned (FontDescription::escapement).
int drawText(DeviceContext& device, std::u16string_view text, Rect& area, unsigned format);
int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format);

// Describes how a text is laid out on another device, such as the printer, if it is drawn smaller or larger here, as in
// the preview. If the text were laid out in whole pixels of this device, its lines could break at other words and be
// further apart.
struct LaidOutText {
    FontHandle font;        // font on the other device; null if the text is laid out for this one
    int room = 0;           // width of a line, in pixels of the other device
    double lineHeight = 0;  // height of a line, in pixels of this device

    // For a text that continues over pages: the height that is free on the first page, and the height of the others. A
    // line is never divided between two pages.
    double onFirstPage = 0, page = 0;
};
int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format,
             const LaidOutText& laidOut);

// A text without the "&" before its mnemonics, and the index of the character that the last "&" underlines. "&File"
// becomes "File", and "A&&B" becomes "A&B".
struct MnemonicText {
    std::u16string text;
    std::size_t underlined = std::u16string::npos;

    char16_t key() const { return underlined < text.size() ? text[underlined] : u'\0'; }
};
MnemonicText readMnemonics(std::u16string_view marked);
