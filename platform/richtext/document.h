// Documents with formatted text, pictures, tables and fields, as in a word processor.
//
// A paragraph never changes. To change a document, a new paragraph replaces the old one. So a copy of a document costs
// little, and undo and the layout can keep the paragraphs that they need.
//
// Lengths are in twips on every device: 1440 are an inch, and 20 are a point.
#pragma once

#include "platform/draw/bitmap.h"
#include "platform/text/direction.h"
#include "platform/text/text.h"

#include <compare>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

constexpr int twipsPerInch = 1440, twipsPerPoint = 20;

enum class Script : std::uint8_t { normal, above, below };  // superscript and subscript

struct CharacterStyle {
    Text face = u"Arial";
    double points = 10;
    Color color = black;
    bool bold = false, italic = false, underline = false, strikeOut = false;
    Script script = Script::normal;
    bool capitals = false;        // shows small letters as capitals
    std::optional<Color> marked;  // the background colour of the characters
    friend bool operator==(const CharacterStyle&, const CharacterStyle&) = default;
};

enum class Alignment : std::uint8_t { left, right, center, justified };

struct TabStop {
    int at = 0;  // the position of the tab, from the left margin of the page or table cell
    enum class Kind : std::uint8_t { left, right, center, decimal } kind = Kind::left;
    friend bool operator==(const TabStop&, const TabStop&) = default;
};

// Lines around a paragraph or a cell
struct Borders {
    Rect width;  // the thickness on each side, in twips; 0 for none
    Color color = black;
    friend bool operator==(const Borders&, const Borders&) = default;
};

struct ParagraphStyle {
    Alignment alignment = Alignment::left;
    ReadingOrder order = ReadingOrder::ofFirstLetter;
    int left = 0, right = 0;    // the indents of all lines
    int firstLine = 0;          // added to `left` in the first line; below 0 for a hanging indent
    int before = 0, after = 0;  // the space above and below the paragraph
    int lineHeight = 0;         // 0 to fit the content, above 0 for a minimum, below 0 for an exact height
    double lineSpacing = 1;     // a multiple of the height of the font
    bool startsPage = false;
    // In ascending order. A hanging indent adds a tab at `left`. After all of these, there is one every half inch.
    std::vector<TabStop> tabs;
    Borders borders;
    friend bool operator==(const ParagraphStyle&, const ParagraphStyle&) = default;
};

struct DocumentPicture {
    std::string file;  // the content of a picture file; shown if platform/pictures can read it
    // In twips. A picture that is larger than the area within the margins or wider than its table cell is drawn
    // smaller.
    Size size;

    mutable std::shared_ptr<const Bitmap> bitmap;  // set when the picture is drawn for the first time
};

enum class PageCount : std::uint8_t { none, page, pages };  // a page number, or the number of all pages

// Represents an object in the text of a paragraph: a field, a picture or a page number.
constexpr char16_t objectCharacter = 0xFFFC;

struct Run {
    int length = 0;
    CharacterStyle style;
    Text field;  // the name of the field that the run shows; not given() if it shows none
    std::shared_ptr<const DocumentPicture> picture;
    PageCount counts = PageCount::none;

    bool isObject() const { return field.given() || picture || counts != PageCount::none; }
    bool looksLike(const Run& other) const { return style == other.style && !isObject() && !other.isObject(); }
};

// A row of a table
struct TableRow {
    struct Cell {
        int left = 0, right = 0;  // the edges of the cell, from the left margin
        Rect padding;             // the space between the edges and the text, on each side
        Borders borders;
        friend bool operator==(const Cell&, const Cell&) = default;
    };
    std::vector<Cell> cells;
    int height = 0;  // the minimum height of the row
    friend bool operator==(const TableRow&, const TableRow&) = default;
};

// The table cell of a paragraph. The paragraphs of a row follow each other, cell by cell, and have the same `row`.
struct TableCell {
    std::shared_ptr<const TableRow> row;  // null if the paragraph is not in a table
    int number = 0;
    friend bool operator==(const TableCell&, const TableCell&) = default;
};

struct Paragraph {
    std::u16string text;    // "\t" is a tab, "\n" begins a new line of the same paragraph
    std::vector<Run> runs;  // the runs cover the whole text
    ParagraphStyle style;
    CharacterStyle end;  // the style of the paragraph's end, and of what is typed into an empty paragraph
    TableCell cell;

    int length() const { return static_cast<int>(text.size()); }
};
using ParagraphRef = std::shared_ptr<const Paragraph>;

struct DocumentPlace {
    int paragraph = 0, character = 0;
    friend auto operator<=>(const DocumentPlace&, const DocumentPlace&) = default;
};

struct DocumentRange {
    DocumentPlace start, end;
    bool empty() const { return start == end; }
    friend bool operator==(const DocumentRange&, const DocumentRange&) = default;
};

class Document {
public:
    Document() : Document(std::u16string_view()) {}
    explicit Document(std::u16string_view plainText, const CharacterStyle& letters = {},
                      const ParagraphStyle& style = {});
    explicit Document(std::vector<ParagraphRef> paragraphs);

    const std::vector<ParagraphRef>& paragraphs() const { return paragraphs_; }  // there is always at least one
    const Paragraph& paragraph(int number) const { return *paragraphs_[number]; }
    int lastParagraph() const { return static_cast<int>(paragraphs_.size()) - 1; }
    DocumentPlace end() const { return {lastParagraph(), paragraph(lastParagraph()).length()}; }
    DocumentRange all() const { return {{}, end()}; }
    bool empty() const { return paragraphs_.size() == 1 && paragraphs_[0]->text.empty(); }
    DocumentPlace nearest(DocumentPlace place) const;  // the same place, or the nearest one in the document

    // Return parts of the document. In plain text, paragraphs are separated by CR and LF, and table cells by a tab.
    // `fieldText` returns the text of a field; without this function, fields are left out, like pictures and page
    // numbers.
    Document part(DocumentRange range) const;
    std::u16string plainText(DocumentRange range, const std::function<Text(const Text& field)>& fieldText = {}) const;
    // Returns the style of text that is typed at this position.
    CharacterStyle characterStyleAt(DocumentPlace place) const;
    Document textLike(DocumentPlace place, std::u16string_view plainText) const;  // a text in the style of this place
    bool hasField(std::u16string_view name) const;                                // ignores the case of the name
    std::vector<Text> fields() const;                                             // the names of all fields, each once

    // Change the document. replace() returns the end of the new text. Text is never moved from one table cell to
    // another.
    DocumentPlace replace(DocumentRange range, const Document& by);
    void replaceParagraphs(int first, int count, const std::vector<ParagraphRef>& by);
    void changeCharacterStyle(DocumentRange range, const std::function<void(CharacterStyle&)>& change);
    void changeParagraphs(int first, int last, const std::function<void(ParagraphStyle&)>& change);

    friend bool operator==(const Document& a, const Document& b);

private:
    Document fittedInto(const Paragraph& place, bool isBehindText) const;
    void clearCells(DocumentRange range);

    std::vector<ParagraphRef> paragraphs_;
};

enum class DocumentPart : std::uint8_t { body, header, footer };

// All texts of a document. There is one header and one footer for all pages.
struct DocumentTexts {
    Document body, header, footer;

    const Document& operator[](DocumentPart part) const {
        return part == DocumentPart::body ? body : part == DocumentPart::header ? header : footer;
    }
    Document& operator[](DocumentPart part) { return const_cast<Document&>(std::as_const(*this)[part]); }
};

void appendRun(Paragraph& paragraph, std::u16string_view text, const CharacterStyle& style);
void appendField(Paragraph& paragraph, const Text& name, const CharacterStyle& style);
void appendPicture(Paragraph& paragraph, DocumentPicture picture, const CharacterStyle& style);
void appendCount(Paragraph& paragraph, PageCount counts, const CharacterStyle& style);
