// A document on pages: where its lines break, and how a page is drawn.
//
// The layout depends on the paper, but not on the device. It is made in twips, and can be drawn at any size on any
// device, always with the same line breaks.
#pragma once

#include "platform/draw/surface.h"
#include "platform/richtext/fields.h"

#include <array>
#include <functional>
#include <optional>
#include <span>

class DocumentLayout;
class ParagraphLayout;

// Lengths are in twips. Header, body and footer share the area within the margins.
struct DocumentPaper {
    Size size = {11906, 16838};
    Rect margins = {1134, 1134, 1134, 1134};  // the width of the margin on each side
    // The size of the area within the margins. It is at least an inch wide and high.
    Size room() const {
        return {std::max(twipsPerInch, size.width - margins.left - margins.right),
                std::max(twipsPerInch, size.height - margins.top - margins.bottom)};
    }
    friend bool operator==(const DocumentPaper&, const DocumentPaper&) = default;
};

// What the editor shows in addition to the text. Nothing of this is printed.
struct DocumentMarks {
    bool returns = false, tabs = false, spaces = false;
    bool pictureFrames = false;
    std::optional<Color> fieldBackground;
    std::optional<Color> letterColor;  // replaces the colours of all text
    friend bool operator==(const DocumentMarks&, const DocumentMarks&) = default;
};

struct DocumentFormat {
    DocumentPaper paper;
    bool hasHeaderAndFooter = true;
    bool breaksLines = true;  // if false, long lines are not broken, and can be wider than the paper
    bool showsFieldNames = false;
    // For DocumentPages::layOut(): the part that the user is editing. An empty header or footer takes no space, unless
    // it is this part.
    DocumentPart edited = DocumentPart::body;
    friend bool operator==(const DocumentFormat&, const DocumentFormat&) = default;
};

// A position between two characters that the user sees. These characters can also belong to the text of a field.
struct ShownPlace {
    DocumentPlace place;  // the position of the field, if the characters belong to one
    bool isInField = false;
    int inField = 0;  // how many characters of the field are before the position
    friend bool operator==(const ShownPlace&, const ShownPlace&) = default;
};
struct PointedPlace {
    DocumentPart part = DocumentPart::body;
    ShownPlace place;
    bool isOnText = false;  // false if the point is beside, above or below the text
};
// An area on the paper of a page, in twips
struct PaperArea {
    int page = 0;
    Rect area;
};

// The pages of a document, counted from 0. Header and footer are on each page, so the area of a place in them depends
// on the page.
class DocumentPages {
public:
    explicit DocumentPages(DocumentFields& fields);
    ~DocumentPages();

    // Lays out what has changed since the last call. Set `fieldsChanged` if fields may show something else than before,
    // although the text is the same.
    void layOut(const DocumentTexts& texts, const DocumentFormat& format, bool fieldsChanged = true);

    int count() const { return count_; }
    // The width in twips that unbroken lines of the body need; at least the space between the margins.
    int widestLine() const;
    const DocumentFormat& format() const { return format_; }

    // Draws a page; `corner` is the upper left corner of its paper, in pixels of the device.
    void draw(DeviceContext& device, int page, Point corner, double pixelsPerInch, const DocumentMarks& marks = {});

    // Places on the pages, for carets and the mouse
    PaperArea caretAt(DocumentPart part, const ShownPlace& place, int page = 0);
    std::vector<Rect> areasOf(DocumentPart part, const ShownPlace& start, const ShownPlace& end, int page);
    PointedPlace placeAt(int page, Point onPaper);
    // Returns the place at a point, always within the given part. So a selection with the mouse stays within its part.
    // If the point is between two lines, the upper line counts.
    PointedPlace nearestPlace(DocumentPart part, int page, Point onPaper);
    Rect areaOf(DocumentPart part, int page);  // returns the area of the part on the paper

    // Returns the place at x on the next line above or below, or std::nullopt if there is no such line.
    std::optional<ShownPlace> placeOnNextLine(DocumentPart part, const ShownPlace& place, int by, int x, int page);
    enum class LineEnd : std::uint8_t { start, end };
    // Returns the first or last place on the line that contains `place`.
    ShownPlace endOfLine(DocumentPart part, const ShownPlace& place, LineEnd end);

private:
    struct PlacedLine {
        int paragraph = 0, line = 0, page = 0;
        // The top of the paragraph on the paper of this page. It is above the text area if the paragraph begins on an
        // earlier page.
        int top = 0;
        // The part of the line that this page shows, in twips from the top of the line. A field with a fixed width can
        // have many lines of its own. The line of the document that contains the field can then continue on the next
        // page.
        int start = 0, end = 0;
    };
    struct Part {
        std::unique_ptr<DocumentLayout> layout;
        bool isShown = true;
    };
    struct PlacedRow {
        int paragraph = 0, page = 0;  // the first paragraph of the row, and one of the pages that show the row
        int top = 0, bottom = 0;      // the position of the row on this page
    };
    // The position of the next line
    struct Spot {
        int page = 0, top = 0;
        Rect room;            // the area for text on this page
        bool isFirst = true;  // no line is above this position in `room`
    };
    struct Flow {
        DocumentPart part;
        Spot spot;
        std::vector<PlacedLine> lines;
        std::vector<PlacedRow> rows;
    };
    Part& part(DocumentPart part) { return parts_[static_cast<std::size_t>(part)]; }
    const ParagraphLayout& paragraph(DocumentPart part, int number, int page);
    int heightOf(DocumentPart part, int page);
    void breakPages();
    Spot startOf(int page);
    void place(Flow& flow);
    void placeLine(Flow& flow, const ParagraphLayout& layout, int paragraph, int number);
    void placeParagraph(Flow& flow, int number);
    void placeRow(Flow& flow, int first, int end);
    void addRow(Flow& flow, int first, const Spot& start);
    bool placeCells(Flow& flow, int first, int end, const Spot& start);
    bool isRowGone(Flow& flow, int first, int end);
    const ParagraphLayout& laidOut(const Flow& flow, int number);
    Flow stacked(DocumentPart part, int page);
    std::span<const PlacedLine> linesOf(DocumentPart part, int page);
    void drawBorders(DeviceContext& device, DocumentPart part, int page, double pixelsPerTwip);
    void stackLines(DocumentPart part, int page);
    int leftOf(const ParagraphLayout& paragraph) const;
    bool isAcross(const PlacedLine& line, DocumentPart part, int x);
    PlacedLine lineAt(DocumentPart part, int paragraph, int line, int page, int within = 0);

    DocumentFields& fields_;
    DocumentFormat format_;
    std::array<Part, 3> parts_;
    int count_ = 1;
    std::vector<PlacedLine> lines_;        // the lines of the body
    std::vector<std::size_t> pageStarts_;  // for each page, the index of its first line
    std::vector<PlacedLine> stacked_;      // the lines of the header or footer that was used last
    std::vector<PlacedRow> rows_, stackedRows_;
};
