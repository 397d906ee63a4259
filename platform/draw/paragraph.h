// A paragraph in one font: where its lines break, and where its characters stand on them.
//
// Whatever shows texts asks here: drawing and measuring, edits and documents. So lines break at the same places for all
// of them, and carets, clicks and selections agree with what is seen, whichever way a script runs.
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

// Where the characters of a line stand
class PlacesOnLine {
public:
    // The parts from left to right. A part of a single character has its own width, others those of their characters,
    // which are given from the first one of the line on.
    PlacesOnLine(std::u16string_view paragraph, std::size_t first, std::vector<double> advances,
                 std::vector<PlacedPart> parts, bool isRightToLeft);

    double left() const { return parts_.empty() ? 0 : parts_.front().left; }
    double right() const { return parts_.empty() ? 0 : parts_.back().left + parts_.back().width; }

    // The caret before a character stands behind the last one, where the next letter of a word is typed.
    double caretAt(std::size_t character) const;
    std::size_t characterAt(double x) const;  // which place is next to x; never within a character

    struct Area {
        double left, right;
    };
    std::vector<Area> areasOf(std::size_t first, std::size_t end) const;  // several where directions are mixed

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

// The font and the text must live as long as the paragraph.
class TextParagraph {
public:
    // Runs as its first letter does, or from right to left.
    TextParagraph(const PreparedFont& font, std::u16string_view text, bool rightToLeft = false);
    // A part of a paragraph, which runs as it does there.
    TextParagraph(const PreparedFont& font, std::u16string_view text, const TextDirection& direction);

    TextParagraph in(const PreparedFont& font) const;  // the same in another size

    std::u16string_view text() const { return text_; }
    bool isRightToLeft() const { return isRightToLeft_; }

    struct Line {
        std::size_t first, end;     // without the blanks behind it, which take no room,
        std::size_t next;           // up to which they reach
        double width;               //
        bool endsInHyphen = false;  // which is drawn where a word is broken
    };
    // Lines break between words; one that is wider than the room does not. A width of tabs makes columns.
    std::vector<Line> linesIn(double room, double tabWidth = 0) const;
    static double nextTab(double x, double tabWidth);
    static constexpr std::u16string_view hyphenSign = u"-";
    TextLine hyphen() const;  // to be drawn behind such a line

    double widthOf(std::size_t first, std::size_t end) const;
    double width() const { return width_; }
    std::size_t lengthIn(double room, std::size_t first = 0) const;  // how many characters from there on have room

    std::vector<double> advances() const { return advancesFrom(0, text_.size()); }  // how far each moves the next one
    PlacesOnLine placesOn(std::size_t first, std::size_t end) const;
    TextLine lineOf(std::size_t first, std::size_t end) const;  // to be drawn, without its place

private:
    void shape(const TextDirection& direction, bool isPlain);
    std::vector<double> advancesFrom(std::size_t first, std::size_t end) const;

    const FaceFont* font_;
    std::u16string_view text_;
    std::shared_ptr<const ShapedText> shaped_;  // null: its characters stand side by side
    bool isRightToLeft_ = false;
    double width_ = 0;
};

// A text as one line shows it: with a blank for each line end. Only one that has any needs the memory.
std::u16string_view inOneLine(std::u16string_view text, std::u16string& memory);

// What the letters of a text are drawn with: the family of the font, and those that have what it lacks.
std::vector<Text> familiesOf(const PreparedFont& font, std::u16string_view text);

// A line with its top left corner, the selected part in the colours of a selection.
void drawMarkedLine(DeviceContext& device, const TextParagraph& paragraph, std::size_t first, std::size_t end,
                    Point corner, std::size_t markedFirst, std::size_t markedEnd);
