// How paragraphs are divided into lines, and drawn. Only the files of this folder include this header.
#pragma once

#include "platform/draw/paragraph.h"
#include "platform/richtext/pages.h"
#include "platform/text/direction.h"

#include <algorithm>
#include <cmath>

inline std::size_t at(int number) { return static_cast<std::size_t>(number); }
inline int rounded(double length) { return static_cast<int>(std::lround(std::clamp(length, -1e8, 1e8))); }

FontHandle fontFor(const CharacterStyle& style, double pixelsPerInch);
// Returns how far the text is above the baseline of the line, in twips. Below 0 for subscripts.
int baselineShiftOf(const CharacterStyle& style);
// Returns the factor by which a table row is made narrower. It is 1 unless the row is too wide. As in word processors,
// a row may reach a little into the right margin.
double scaleOf(const TableRow& row, int width);

// Return what a run shows if it is a field or a page number. In fieldText(), line ends are "\n", or spaces if the field
// has a single line.
FieldLook lookOfRun(const Run& run, const DocumentFormat& format, DocumentFields& fields, PageNumber page);
std::u16string fieldText(const FieldLook& look);

// A piece of what a paragraph shows: text in one style, the text of a field, a page number, a picture, or a field with
// a fixed width. A line never breaks within a picture or a field with a fixed width. Positions in the shown text differ
// from positions in the paragraph, because the shown text contains the texts of fields.
struct ShownPiece {
    const Run* run = nullptr;
    int start = 0, length = 0;  // the position and length of the piece in the shown text
    int source = 0;             // the position of the piece in the paragraph
    FontHandle font;            // the font for 1440 dots per inch, so that it measures in twips
    std::optional<TextParagraph> letters;
    std::unique_ptr<class ParagraphLayout> box;
    Size size;      // the size of a picture, or of a field with a fixed width
    int look = -1;  // for a field or page number: the index in ParagraphLayout::looks_

    bool isWhole() const { return box || run->picture; }
    bool isField() const { return run->field.given(); }
    bool isCount() const { return run->counts != PageCount::none; }
    int end() const { return start + length; }
};

// A part of a line that has its own position: a tab, or a part of one piece that runs in one direction. The stretches
// cover the line from left to right.
struct Stretch {
    const ShownPiece* piece = nullptr;
    int start = 0, end = 0;
    double left = 0, width = 0, blankSpacing = 0;
    bool isTab = false, isRightToLeft = false;
};

struct LineLayout {
    int start = 0, end = 0;  // positions in the shown text, including spaces at the end of the line
    int top = 0, height = 0, ascent = 0;
    double left = 0;
    bool isBroken = false;  // the line is full, and the paragraph continues in the next line
    std::vector<Stretch> stretches;

    bool isGone() const { return height == 0; }
    double right() const { return stretches.empty() ? left : stretches.back().left + stretches.back().width; }
};

class ParagraphLayout {
public:
    // `width` is the space between the margins, or within a field that has a fixed width. A paragraph in a table cell
    // only uses the width of the cell.
    ParagraphLayout(ParagraphRef paragraph, int width, const DocumentFormat& format, DocumentFields& fields,
                    PageNumber page);

    const ParagraphRef& source() const { return source_; }
    const std::vector<LineLayout>& lines() const { return lines_; }
    const std::vector<ShownPiece>& pieces() const { return pieces_; }
    std::u16string_view text(int start, int end) const;
    int left() const { return left_; }  // 0; in a table cell, the distance from the left margin to the cell's text area
    int width() const { return width_; }
    int height() const { return height_; }
    // Returns where to divide a line that is too high for its page. Heights are measured from the top of the line: the
    // page shows the line from `start` on, and has space down to `end`. Returns 0 if the line cannot be divided there.
    int breakWithin(const LineLayout& line, int start, int end) const;
    bool hasFields() const { return !looks_.empty(); }
    // Whether any field shows text. If none does and one of them has removesLine, a paragraph with a single line is
    // left out.
    bool showsField() const;
    bool isAskedToGo() const;

    // Whether the fields show the same on this page as when the lines were made. If they do, the layout can be used
    // again.
    bool holdsFor(DocumentFields& fields, PageNumber page);
    PageNumber page() const { return page_; }

    // Convert positions in the paragraph to positions in the shown text, and back.
    int shownPlace(int character, int inField) const;
    struct SourcePlace {
        int character = 0;
        bool isInField = false;
        int inField = 0;
    };
    SourcePlace sourcePlace(int shown) const;

    // Return the area of the caret, the areas that are selected between two places, and the place at a point. All
    // positions are measured from the upper left corner of the paragraph, also within a field with a width of its own.
    Rect caretAt(const ShownPlace& place) const;
    std::vector<Rect> markedOn(const LineLayout& line, const ShownPlace* start, const ShownPlace* end) const;
    SourcePlace placeAt(const LineLayout& line, Point at) const;
    // Returns the place at a point, like placeAt(). But if the point is on the text of a field, the place is in this
    // field. There is one exception: if the user cannot type in this field, its start can belong to another field
    // directly before it.
    SourcePlace pointedAt(const LineLayout& line, Point at) const;
    // Returns the place at x on the next line above or below within the same field. Returns std::nullopt if there is no
    // such line, or if `from` is not in a field with a fixed width.
    std::optional<SourcePlace> placeOnNextLineInField(const ShownPlace& from, int by, int x) const;

    int lineOf(int shown) const;
    int lastPlaceOn(const LineLayout& line) const;        // the last position of the caret on this line
    int placeIn(const LineLayout& line, double x) const;  // the position in the shown text at x

    void draw(DeviceContext& device, const LineLayout& line, double left, double top, double pixelsPerTwip,
              const DocumentMarks& marks) const;

private:
    void addPieces(DocumentFields& fields);
    void addField(const Run& run, FieldLook look);
    void addPiece(ShownPiece piece, std::u16string_view text);
    void measurePieces();
    void makeBox(ShownPiece& piece, const FieldLook& look, DocumentFields& fields);
    void breakLines();
    int endOfLine(int start, double from, double room) const;
    void placeStretches(LineLayout& line, double from, double room);
    double addStretches(LineLayout& line, int start, int end) const;
    double hyphenBefore(int shown) const;
    struct Blanks {
        int start;
        double width;
    };
    Blanks blanksAtEnd(const LineLayout& line) const;
    static void moveBy(LineLayout& line, double twips);
    void align(LineLayout& line, double room) const;
    void measureHeights();
    std::vector<bool> emptyLines() const;
    const ShownPiece* pieceAt(int shown) const;
    const ShownPiece* boxAt(const ShownPlace& place) const;
    Point cornerOf(const ShownPiece& box) const;
    PlacesOnLine placesOn(const LineLayout& line) const;
    std::vector<Rect> markedBetween(const LineLayout& line, int from, int to) const;
    TabStop tabStopAfter(double x) const;
    void drawBox(DeviceContext& device, const ParagraphLayout& box, const Rect& place, double left, double foot,
                 double pixelsPerTwip, const DocumentMarks& marks) const;
    void drawMarks(DeviceContext& device, const LineLayout& line, const Stretch& stretch, const Rect& place,
                   double pixelsPerTwip, const DocumentMarks& marks) const;

    ParagraphRef source_;
    int left_ = 0, width_;
    DocumentFormat format_;
    PageNumber page_;
    std::u16string text_;
    TextDirection direction_;
    std::vector<std::size_t> breaks_;  // the result of breaksWithoutBlanks(); empty if long lines are not broken
    std::vector<double> advances_;     // the width of each UTF-16 unit
    std::vector<ShownPiece> pieces_;
    std::vector<FieldLook> looks_;  // what the fields and page numbers show, in the order of the text
    std::vector<LineLayout> lines_;
    int height_ = 0;
};

// The layouts of all paragraphs in one part of a document. Paragraphs before and after a change keep their layouts.
class DocumentLayout {
public:
    void layOut(const Document& document, int width, const DocumentFormat& format, bool fieldsChanged);
    // Returns the layout of a paragraph for a page. If the paragraph would look different now, makes a new layout and
    // destroys the previous one.
    const ParagraphLayout& laidOut(int number, DocumentFields& fields, PageNumber page);
    const ParagraphLayout& paragraph(int number) const;  // the last result of laidOut()
    const Paragraph& source(int number) const { return *paragraphs_[at(number)].source; }
    int count() const { return static_cast<int>(paragraphs_.size()); }
    // Returns the number of the next paragraph that is not in the same table row.
    int endOfRow(int number) const;

private:
    struct Kept {
        ParagraphRef source;
        std::unique_ptr<ParagraphLayout> layout;  // null until it is laid out
        bool areFieldsOld = false;
    };
    std::vector<Kept> paragraphs_;
    int width_ = 0;
    DocumentFormat format_;
};
