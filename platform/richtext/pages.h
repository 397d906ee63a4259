// A document on pages: where its lines break, and how a page is drawn.
//
// The layout knows no device. It is made once, in twips, and drawn at any size on any device, so the lines break at
// the same places on the screen, in the preview and on paper.
#pragma once

#include "platform/draw/surface.h"
#include "platform/richtext/fields.h"

#include <array>
#include <functional>
#include <optional>
#include <span>

class DocumentLayout;
class ParagraphLayout;

// In twips. Header and footer stand within the margins; the body has the room between them.
struct DocumentPaper {
    Size size = {11906, 16838};
    Rect margins = {1134, 1134, 1134, 1134};  // how wide they are, not where
    // Margins that leave nothing are taken as narrower.
    Size room() const {
        return {std::max(twipsPerInch, size.width - margins.left - margins.right),
                std::max(twipsPerInch, size.height - margins.top - margins.bottom)};
    }
    friend bool operator==(const DocumentPaper&, const DocumentPaper&) = default;
};

// What is seen beside the text itself. On paper the marks are off.
struct DocumentMarks {
    bool returns = false, tabs = false, spaces = false;
    bool pictureFrames = false;
    std::optional<Color> fieldBackground;
    std::optional<Color> letterColor;  // of everything, in place of its own
    friend bool operator==(const DocumentMarks&, const DocumentMarks&) = default;
};

struct DocumentFormat {
    DocumentPaper paper;
    bool hasHeaderAndFooter = true;
    bool breaksLines = true;  // else lines end only with their paragraph, and the rest is cut off
    bool showsFieldNames = false;
    DocumentPart edited = DocumentPart::body;  // an empty header or footer takes no room, unless somebody writes in it
    friend bool operator==(const DocumentFormat&, const DocumentFormat&) = default;
};

// A place in a document as people see it: between two letters, also those that a field shows.
struct ShownPlace {
    DocumentPlace place;  // of the field, when it is within one
    bool isInField = false;
    int inField = 0;  // characters of its text before the place
    friend bool operator==(const ShownPlace&, const ShownPlace&) = default;
};
struct PointedPlace {
    DocumentPart part = DocumentPart::body;
    ShownPlace place;
    bool isOnText = false;  // else the point is beside or below it, and this is the nearest place
};
// On the paper of a page, in twips
struct PaperArea {
    int page = 0;
    Rect area;
};

// Pages count from 0. Header and footer are on each, so whoever asks for places in them names the page.
class DocumentPages {
public:
    explicit DocumentPages(DocumentFields& fields);
    ~DocumentPages();

    // Lays out what changed since the last time. The fields are asked again only with `fieldsChanged`.
    void layOut(const DocumentTexts& texts, const DocumentFormat& format, bool fieldsChanged = true);

    int count() const { return count_; }
    int widestLine() const;  // more than the paper's room where lines don't break
    const DocumentFormat& format() const { return format_; }

    // Draws a page; `corner` is the upper left corner of its paper, in pixels of the device.
    void draw(DeviceContext& device, int page, Point corner, double pixelsPerInch, const DocumentMarks& marks = {});

    // For carets and the mouse
    PaperArea caretAt(DocumentPart part, const ShownPlace& place, int page = 0);
    std::vector<Rect> areasOf(DocumentPart part, const ShownPlace& start, const ShownPlace& end, int page);
    PointedPlace placeAt(int page, Point onPaper);
    PointedPlace nearestPlace(DocumentPart part, int page, Point onPaper);  // while the mouse selects within a part
    Rect areaOf(DocumentPart part, int page);                               // on the paper

    // The same distance from the margin, some lines above or below; nothing where no line is.
    std::optional<ShownPlace> placeOnNextLine(DocumentPart part, const ShownPlace& place, int by, int x, int page);
    // The place at the start or the end of the line that a caret stands in
    enum class LineEnd : std::uint8_t { start, end };
    ShownPlace endOfLine(DocumentPart part, const ShownPlace& place, LineEnd end);

private:
    struct PlacedLine {
        int paragraph = 0, line = 0, page = 0;
        int top = 0;             // of its paragraph, on the paper
        int start = 0, end = 0;  // what is seen of its height: a field with many lines goes on on the next page
    };
    struct Part {
        std::unique_ptr<DocumentLayout> layout;
        bool isShown = true;
    };
    struct PlacedRow {
        int paragraph = 0, page = 0;  // its first one
        int top = 0, bottom = 0;      // on this page
    };
    // Where the next line goes
    struct Spot {
        int page = 0, top = 0;
        Rect room;            // of the text on this page
        bool isFirst = true;  // on its page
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
    std::vector<PlacedLine> lines_;        // of the body,
    std::vector<std::size_t> pageStarts_;  // the first line of each page,
    std::vector<PlacedLine> stacked_;      // and of the header or footer that was asked for last
    std::vector<PlacedRow> rows_, stackedRows_;
};
