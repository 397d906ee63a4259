// Paragraphs in lines. Only the files of this room look here.
#pragma once

#include "platform/draw/paragraph.h"
#include "platform/richtext/pages.h"
#include "platform/text/direction.h"

#include <algorithm>
#include <cmath>

inline std::size_t at(int number) { return static_cast<std::size_t>(number); }
inline int rounded(double length) { return static_cast<int>(std::lround(std::clamp(length, -1e8, 1e8))); }

FontHandle fontFor(const CharacterStyle& style, double pixelsPerInch);
int baselineShiftOf(const CharacterStyle& style);  // twips above the foot of the line
// Word processors let tables reach a little into the margins. One that is wider than the paper becomes narrower.
double scaleOf(const TableRow& row, int width);

// What a run shows that is a field or a number of pages. In its text line ends are one character, or blanks where the
// field has a single line.
FieldLook lookOfRun(const Run& run, const DocumentFormat& format, DocumentFields& fields, PageNumber page);
std::u16string fieldText(const FieldLook& look);

// A stretch of what a paragraph shows: letters in one style, the text of a field, or something in one piece: a picture,
// or a field with a width of its own. Places in the shown text are those of the paragraph, with the fields' texts in
// them.
struct ShownPiece {
    const Run* run = nullptr;
    int start = 0, length = 0;  // in the shown text
    int source = 0;             // where it stands in the paragraph
    FontHandle font;            // of 1440 dots per inch
    std::optional<TextParagraph> letters;
    std::unique_ptr<class ParagraphLayout> box;
    Size size;      // of a box or a picture
    int look = -1;  // of a field: which of the looks

    bool isWhole() const { return box || run->picture; }
    bool isField() const { return run->field.given(); }
    bool isCount() const { return run->counts != PageCount::none; }
    int end() const { return start + length; }
};

// A part of a line that is drawn at once: of one piece and in one direction, without tabs, or a tab. Together they
// cover the line, from left to right.
struct Stretch {
    const ShownPiece* piece = nullptr;
    int start = 0, end = 0;
    double left = 0, width = 0, blankSpacing = 0;
    bool isTab = false, isRightToLeft = false;
};

struct LineLayout {
    int start = 0, end = 0;  // in the shown text, with blanks at its end
    int top = 0, height = 0, ascent = 0;
    double left = 0;
    bool isBroken = false;  // the paragraph goes on in the next line because this one is full
    std::vector<Stretch> stretches;

    bool isGone() const { return height == 0; }
    double right() const { return stretches.empty() ? left : stretches.back().left + stretches.back().width; }
};

class ParagraphLayout {
public:
    // `width` is the room between the margins, of which a cell has its part.
    ParagraphLayout(ParagraphRef paragraph, int width, const DocumentFormat& format, DocumentFields& fields,
                    PageNumber page);

    const ParagraphRef& source() const { return source_; }
    const std::vector<LineLayout>& lines() const { return lines_; }
    const std::vector<ShownPiece>& pieces() const { return pieces_; }
    std::u16string_view text(int start, int end) const;
    int left() const { return left_; }  // of its room, from the left margin,
    int width() const { return width_; }
    int height() const { return height_; }
    // Where the next page goes on with a line that is too high: so much of it can be seen before, from its top. 0 when
    // nothing above this end can stand alone.
    int breakWithin(const LineLayout& line, int start, int end) const;
    bool hasFields() const { return !looks_.empty(); }
    // What becomes of a line: one whose fields are all empty goes when one of them asks for it.
    bool showsField() const;
    bool isAskedToGo() const;

    // Whether the fields look the same on this page
    bool holdsFor(DocumentFields& fields, PageNumber page);
    PageNumber page() const { return page_; }

    // Places in the shown text, and in the paragraph
    int shownPlace(int character, int inField) const;
    struct SourcePlace {
        int character = 0;
        bool isInField = false;
        int inField = 0;
    };
    SourcePlace sourcePlace(int shown) const;

    // Where a caret stands, what is marked between two places, and the place under a point: all from the corner of the
    // paragraph. Within a field with a width of its own they lie in its box.
    Rect caretAt(const ShownPlace& place) const;
    std::vector<Rect> markedOn(const LineLayout& line, const ShownPlace* start, const ShownPlace* end) const;
    SourcePlace placeAt(const LineLayout& line, Point at) const;
    SourcePlace pointedAt(const LineLayout& line, Point at) const;  // the same; on the text of a field it is within it

    int lineOf(int shown) const;
    int lastPlaceOn(const LineLayout& line) const;        // where a caret at its end stands
    int placeIn(const LineLayout& line, double x) const;  // the place at x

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
    std::vector<std::size_t> breaks_;  // where lines may begin besides behind blanks
    std::vector<double> advances_;     // of each character
    std::vector<ShownPiece> pieces_;
    std::vector<FieldLook> looks_;  // of the fields, in their order
    std::vector<LineLayout> lines_;
    int height_ = 0;
};

// The paragraphs of one part, one below the other. Those that nobody changed keep their lines.
class DocumentLayout {
public:
    void layOut(const Document& document, int width, const DocumentFormat& format, bool fieldsChanged);
    // Made anew when something of it changed; it is found again until the next one is asked for
    const ParagraphLayout& laidOut(int number, DocumentFields& fields, PageNumber page);
    const ParagraphLayout& paragraph(int number) const;  // as it was laid out last
    const Paragraph& source(int number) const { return *paragraphs_[at(number)].source; }
    int count() const { return static_cast<int>(paragraphs_.size()); }
    int endOfRow(int number) const;  // behind the last one that shares its row of a table, or behind itself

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
