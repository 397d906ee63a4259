// A paragraph in one font: where its lines break, and where its characters are on them.
//
// drawText(), text fields and documents measure and draw their text with this. So characters have the same widths in
// all of them, and carets, clicks and selections match the drawn text, also in scripts that run from right to left.
#pragma once

#include "platform/draw/font.h"

class FaceFont;
class ShapedText;
struct TextDirection;
struct TextLine;

// A part of a line that runs in one direction
struct PlacedPart {
    std::size_t first = 0, end = 0;
    double left = 0, width = 0;
    bool isRightToLeft = false;
    double blankSpacing = 0;
};

// The positions of the characters on a line, in pixels, or in twips for documents (platform/richtext)
class PlacesOnLine {
public:
    // `advances` has the width of each character, from the first one of the line on. `parts` are sorted from left to
    // right. If a part has only one character, the character is as wide as the part, whatever `advances` says.
    PlacesOnLine(std::u16string_view paragraph, std::size_t first, std::vector<double> advances,
                 std::vector<PlacedPart> parts, bool isRightToLeft);

    double left() const { return parts_.empty() ? 0 : parts_.front().left; }
    double right() const { return parts_.empty() ? 0 : parts_.back().left + parts_.back().width; }

    // The x coordinate of the caret before a character. Where the direction of the text changes, the caret is beside
    // the previous character, because typed letters of the same direction are added there.
    double caretAt(std::size_t character) const;
    // The index before or after the character at x, whichever edge of the character is nearer to x. Never between a
    // letter and its marks.
    std::size_t characterAt(double x) const;

    struct Area {
        double left, right;
    };
    // The areas that these characters cover. There can be several if the text has mixed directions.
    std::vector<Area> areasOf(std::size_t first, std::size_t end) const;

private:
    double advanceOf(const PlacedPart& part, std::size_t character) const;
    double edgeIn(const PlacedPart& part, std::size_t character) const;
    std::size_t nearestIn(const PlacedPart& part, double x) const;

    std::u16string_view paragraph_;
    std::size_t first_;
    std::vector<double> advances_;
    std::vector<PlacedPart> parts_;
    bool isRightToLeft_;
};

// A paragraph, or a part of one, in one font. The font and the text must live as long as this object.
class TextParagraph {
public:
    // The paragraph has the direction of its first letter. If `rightToLeft` is true, it runs from right to left, unless
    // it has no letters.
    TextParagraph(const PreparedFont& font, std::u16string_view text, bool rightToLeft = false);
    // Makes a part of a longer paragraph. `direction` has the directions that its characters have in the whole
    // paragraph.
    TextParagraph(const PreparedFont& font, std::u16string_view text, const TextDirection& direction);

    // Returns the same text in another font, which is fast if both fonts have the same face.
    TextParagraph in(const PreparedFont& font) const;

    std::u16string_view text() const { return text_; }
    bool isRightToLeft() const { return isRightToLeft_; }

    struct Line {
        std::size_t first, end;  // the characters of the line; spaces at its end are left out, except in the last line
        std::size_t next;        // index of the first character on the next line
        double width;
        bool endsInHyphen = false;  // a word is broken here, so a hyphen has to be drawn
    };
    // Breaks the paragraph into lines: after spaces, tabs, soft hyphens and zero-width spaces, beside emoji, and within
    // text of scripts such as Chinese, Korean and Thai. Otherwise words stay whole, even if they are wider than `room`.
    // If `tabWidth` is not 0, tab stops are this far apart.
    std::vector<Line> linesIn(double room, double tabWidth = 0) const;
    static double nextTab(double x, double tabWidth);
    static constexpr std::u16string_view hyphenSign = u"-";
    TextLine hyphen() const;  // to be drawn after a line with `endsInHyphen`

    double widthOf(std::size_t first, std::size_t end) const;
    double width() const { return width_; }
    // How many characters from `first` on fit into this width.
    std::size_t lengthIn(double room, std::size_t first = 0) const;

    std::vector<double> advances() const { return advancesFrom(0, text_.size()); }  // width of each character
    PlacesOnLine placesOn(std::size_t first, std::size_t end) const;
    // A part of the paragraph, to be drawn. The caller sets its position, width and colour.
    TextLine lineOf(std::size_t first, std::size_t end) const;

private:
    void shape(const TextDirection& direction, bool isPlain);
    std::vector<double> advancesFrom(std::size_t first, std::size_t end) const;

    const FaceFont* font_;
    std::u16string_view text_;
    std::shared_ptr<const ShapedText> shaped_;  // null if the text needs no shaping
    bool isRightToLeft_ = false;
    double width_ = 0;
};

// Returns the text with a space in place of each line end. `memory` holds the new text if there are any line ends.
std::u16string_view inOneLine(std::u16string_view text, std::u16string& memory);

// The families that a text is drawn with: that of the font, and those that have the characters it lacks.
std::vector<Text> familiesOf(const PreparedFont& font, std::u16string_view text);

// Draws a line of text with its top left corner at `corner`. The marked characters have the colours of a selection.
void drawMarkedLine(DeviceContext& device, const TextParagraph& paragraph, std::size_t first, std::size_t end,
                    Point corner, std::size_t markedFirst, std::size_t markedEnd);
