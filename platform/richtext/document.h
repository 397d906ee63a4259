// Documents: paragraphs of type, pictures and fields, as a word processor has them, and how they are changed.
//
// A paragraph never changes: whoever changes a document puts another one in its place. So a copy of a document costs
// little, and undo, the clipboard and the layout simply keep what they need.
//
// Lengths are twips, 1440 to the inch and 20 to the point, whatever the document is shown on.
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

enum class Script : std::uint8_t { normal, above, below };  // smaller letters that stand higher or lower

struct CharacterStyle {
    Text face = u"Arial";
    double points = 10;
    Color color = black;
    bool bold = false, italic = false, underline = false, strikeOut = false;
    Script script = Script::normal;
    bool capitals = false;        // shown in place of small letters
    std::optional<Color> marked;  // the colour behind them
    friend bool operator==(const CharacterStyle&, const CharacterStyle&) = default;
};

enum class Alignment : std::uint8_t { left, right, center, justified };

struct TabStop {
    int at = 0;  // from the left margin
    enum class Kind : std::uint8_t { left, right, center, decimal } kind = Kind::left;
    friend bool operator==(const TabStop&, const TabStop&) = default;
};

// Lines around a paragraph or a cell
struct Borders {
    Rect width;  // on each side, in twips; 0 for none
    Color color = black;
    friend bool operator==(const Borders&, const Borders&) = default;
};

struct ParagraphStyle {
    Alignment alignment = Alignment::left;
    ReadingOrder order = ReadingOrder::ofFirstLetter;
    int left = 0, right = 0;    // indents of all lines,
    int firstLine = 0;          // and what the first has more on the left; below 0 it hangs out
    int before = 0, after = 0;  // room above and below
    int lineHeight = 0;         // 0 as the type needs it, above 0 that at least, below 0 exactly that
    double lineSpacing = 1;     // times the height of the type
    bool startsPage = false;
    std::vector<TabStop> tabs;  // in their order; behind the last one follow others every half inch
    Borders borders;
    friend bool operator==(const ParagraphStyle&, const ParagraphStyle&) = default;
};

struct DocumentPicture {
    std::string file;  // of any kind that platform/pictures reads
    Size size;         // in twips

    mutable std::shared_ptr<const Bitmap> bitmap;  // once it was drawn
};

enum class PageCount : std::uint8_t { none, page, pages };  // the number of the page, or how many there are

// A field, a picture and a number of pages take one character of the text, which is this one.
constexpr char16_t objectCharacter = 0xFFFC;

struct Run {
    int length = 0;
    CharacterStyle style;
    Text field;  // given: the run shows the field of this name
    std::shared_ptr<const DocumentPicture> picture;
    PageCount counts = PageCount::none;

    bool isObject() const { return field.given() || picture || counts != PageCount::none; }
    bool looksLike(const Run& other) const { return style == other.style && !isObject() && !other.isObject(); }
};

// A row of a table, whose cells stand side by side
struct TableRow {
    struct Cell {
        int left = 0, right = 0;  // its edges, from the left margin
        Rect padding;             // between them and its text: how wide it is, not where
        Borders borders;
        friend bool operator==(const Cell&, const Cell&) = default;
    };
    std::vector<Cell> cells;
    int height = 0;  // that it has at least
    friend bool operator==(const TableRow&, const TableRow&) = default;
};

// Where a paragraph stands. Those of one row follow each other, cell by cell, and share it.
struct TableCell {
    std::shared_ptr<const TableRow> row;  // null: in no table
    int number = 0;
    friend bool operator==(const TableCell&, const TableCell&) = default;
};

struct Paragraph {
    std::u16string text;    // "\t" is a tab, "\n" begins a new line of the same paragraph
    std::vector<Run> runs;  // cover the text
    ParagraphStyle style;
    CharacterStyle end;  // of what is typed into an empty paragraph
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

    const std::vector<ParagraphRef>& paragraphs() const { return paragraphs_; }  // one at least
    const Paragraph& paragraph(int number) const { return *paragraphs_[number]; }
    int lastParagraph() const { return static_cast<int>(paragraphs_.size()) - 1; }
    DocumentPlace end() const { return {lastParagraph(), paragraph(lastParagraph()).length()}; }
    DocumentRange all() const { return {{}, end()}; }
    bool empty() const { return paragraphs_.size() == 1 && paragraphs_[0]->text.empty(); }
    DocumentPlace nearest(DocumentPlace place) const;  // one that exists

    // Parts of it. In plain text paragraphs end with CR and LF, cells with a tab, a field is what `fieldText` says and
    // a picture nothing.
    Document part(DocumentRange range) const;
    std::u16string plainText(DocumentRange range, const std::function<Text(const Text& field)>& fieldText = {}) const;
    CharacterStyle characterStyleAt(DocumentPlace place) const;                   // of what is typed there
    Document textLike(DocumentPlace place, std::u16string_view plainText) const;  // in the style that the place has
    bool hasField(std::u16string_view name) const;                                // in any case
    std::vector<Text> fields() const;                                             // their names, each once

    // Changes. `replace` answers where the new text ends. No text goes from one cell of a table to another.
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

// What stands on the pages of a document: header and footer on each of them
struct DocumentTexts {
    Document body, header, footer;

    const Document& operator[](DocumentPart part) const {
        return part == DocumentPart::body ? body : part == DocumentPart::header ? header : footer;
    }
    Document& operator[](DocumentPart part) { return const_cast<Document&>(std::as_const(*this)[part]); }
};

// One run of letters in one style, or of an object
void appendRun(Paragraph& paragraph, std::u16string_view text, const CharacterStyle& style);
void appendField(Paragraph& paragraph, const Text& name, const CharacterStyle& style);
void appendPicture(Paragraph& paragraph, DocumentPicture picture, const CharacterStyle& style);
void appendCount(Paragraph& paragraph, PageCount counts, const CharacterStyle& style);
