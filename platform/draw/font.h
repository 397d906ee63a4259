// Fonts, and text that is measured once and looks the same everywhere.
//
// A text has the same width on the screen, in the preview and on paper: faces come from one table, positions are
// fractions of a pixel that grow exactly with the height of the font, and only the total is rounded, up to whole
// pixels. So that the heights agree too, give them as they are: ten points on a screen of 96 dots per inch are -13.33
// pixels.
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
    double height = 0;   // in pixels: below 0 of the letters (em), above 0 of the whole line; 0 is nine points
    double width = 0;    // average width of a letter; 0 is the natural one
    int weight = 400;    // 0 is 400, bold from 600 on
    int escapement = 0;  // direction of the text in tenths of a degree, counter-clockwise
    bool italic = false, underline = false, strikeOut = false;

    friend bool operator==(const FontDescription&, const FontDescription&) = default;
};

template <>
struct std::hash<FontDescription> {
    std::size_t operator()(const FontDescription& font) const;
};

// The height in pixels that letters of so many points have, as FontDescription takes it.
constexpr double heightOfPoints(double points, int dotsPerInch) { return -points * dotsPerInch / 72; }
constexpr double pointsOfHeight(double height, int dotsPerInch) { return -height * 72 / dotsPerInch; }

struct FontMetrics {
    int height = 0;           // ascent and descent
    int ascent = 0;           // from the top of the line to the foot of the letters
    int descent = 0;          //
    int internalLeading = 0;  // part of the height above the letters
    int externalLeading = 0;  // between two lines
    int averageWidth = 0;

    int lineHeight() const { return height + externalLeading; }
};

// A font ready for use. It never changes, may be kept for any time and used by several threads.
class PreparedFont : public std::enable_shared_from_this<PreparedFont> {
public:
    virtual ~PreparedFont() = default;

    const FontDescription& description() const { return description_; }
    const FontMetrics& metrics() const { return metrics_; }

    // The width of one line without rounding.
    virtual double widthOf(std::u16string_view line) const = 0;

protected:
    FontDescription description_;
    FontMetrics metrics_;
};

using FontHandle = std::shared_ptr<const PreparedFont>;

// Never fails: a face that is not known is replaced. Preparing costs little, there is no need to keep fonts for speed.
FontHandle prepareFont(const FontDescription& description, int dotsPerInch = 96);

// Text in a rectangle. What else is asked about texts, the places of characters above all: platform/draw/paragraph.h.
// The numbers are those that callers store and pass on.
enum TextFormat : unsigned {
    textLeft = 0,
    textCenter = 1,
    textRight = 2,
    textMiddle = 4,               // half-way down; only with textSingleLine
    textBottom = 8,               // only with textSingleLine
    textWordBreak = 0x10,         // lines break between words, a word never
    textSingleLine = 0x20,        // a blank for each line end in the text
    textExpandTabs = 0x40,        // to columns of eight average letters,
    textShortTabs = 0x80,         // or, with this one too, of a single letter
    textNoClip = 0x100,           // may leave the rectangle
    textExternalLeading = 0x200,  // room between lines counts
    textMeasureOnly = 0x400,      // nothing is drawn; the rectangle takes the size of the text
    textNoMnemonics = 0x800,      // "&" is a character like others; else it underlines the next one
    textJustified = 0x1000,       // blanks are stretched until broken lines fill the width
    textRightToLeft = 0x20000,    // reading direction
};

// These use the font and colours of the device.

// One line whose top left corner is given.
void drawLine(DeviceContext& device, Point corner, std::u16string_view line);
// The height of the text. Measuring and drawing break lines at the same places.
int drawText(DeviceContext& device, std::u16string_view text, Rect& area, unsigned format);
int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format);

// A text that was laid out for another device and is drawn smaller or larger here. Whole pixels are too coarse for it:
// lines would break elsewhere, and stand further apart.
struct LaidOutText {
    FontHandle font;        // of that device; null: the text is laid out here
    int room = 0;           // for a line, in its pixels
    double lineHeight = 0;  // here

    // Of a text that goes over pages: what the first one leaves for it, and the height of the others. Each line stands
    // whole on one of them.
    double onFirstPage = 0, page = 0;
};
int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format,
             const LaidOutText& laidOut);

// The text without mnemonics, and which character the last of them underlines: "&File" is "File", "A&&B" is "A&B".
struct MnemonicText {
    std::u16string text;
    std::size_t underlined = std::u16string::npos;

    char16_t key() const { return underlined < text.size() ? text[underlined] : u'\0'; }
};
MnemonicText readMnemonics(std::u16string_view marked);
