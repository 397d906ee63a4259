// The reader of RTF: what it keeps on its way through a text. Only its own files look here.
#pragma once

#include "platform/richtext/rtf.h"

#include <algorithm>
#include <unordered_map>

// Limits against files that are nested or styled beyond all sense: what lies deeper than this shares the style around
// it, and more tabs than any paper has room for are left out.
constexpr std::size_t deepest = 4096, maxTabs = 64, maxCells = 64;
constexpr int longest = 31680;        // twips: 22 inches, more than any paper
constexpr int cannotBeRead = 0xFFFD;  // in place of a character that would mean something else

enum class Destination : std::uint8_t {
    text,
    nothing,
    fonts,
    colors,
    styles,
    picture,
    instruction,
    result,
    shape,
    property,
    value
};

// What the end of a group restores
struct RtfGroup {
    CharacterStyle letters = {.points = 12};
    ParagraphStyle paragraph;
    TabStop::Kind nextTab = TabStop::Kind::left;
    Destination destination = Destination::text;
    int codePage = 0;         // of the font; 0 is that of the document
    int unicodeReplaced = 1;  // characters behind \u, for those who don't know it
    bool isInTable = false;
    bool isNumber = false;                     // of a list, which looks like the text behind it
    bool isHidden = false, isDeleted = false;  // what is deleted was recorded as a change
};

struct FontEntry {
    std::u16string name;
    Text face;  // the same, once it was used
    int codePage = 0;
};

// What paragraphs of a style have where they say nothing else
struct StyleEntry {
    int number = 0, basedOn = -1;
    std::optional<int> font, halfPoints;  // else those of the style that it is based on
};

struct PictureData {
    std::string file;
    int half = -1;  // the first digit of a byte
    int width = 0, height = 0, pixelsAcross = 0, pixelsDown = 0, scaleAcross = 100, scaleDown = 100;
    bool lacksHead = false;
    std::u16string_view format = {};  // of those that may not be known here
};

// A row of a table. What it looks like may stand before its cells or behind them.
struct OpenRow {
    std::vector<std::vector<ParagraphRef>> cells;  // that were read, and the one that is being read
    int left = 0;
    TableRow look;
    std::vector<bool> isMerged;  // each with the cell before it
    Rect padding, nextPadding;   // of all cells, and of the next one
    Borders nextBorders;
    bool isNextMerged = false;
};

// Where a frame, a picture or a drawing stands beside the lines of text
struct ShapePlace {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool isFromPaper = false, isFromParagraph = true;  // across; and down
    bool isAlone = false;                              // between the lines
    bool isColored = false, isShown = false;
};

// Paragraphs that follow each other. Header, notes and frames have some of their own, in the middle of others.
struct Flow {
    std::vector<ParagraphRef> paragraphs;
    Paragraph paragraph;
    std::vector<ParagraphRef> behind;  // of frames that stand below it
    std::optional<ShapePlace> shape;   // the last one, as far as the next paragraph may stand beside it
    OpenRow row;
    bool startsPage = false;
    std::optional<bool> startedPage;  // before a new section, which may go on where the last one ended
};

struct OpenPart {
    enum Kind : std::uint8_t { header, footer, firstHeader, firstFooter, note, frame } kind;
    std::size_t depth = 0;  // of its group
    Flow around;
    ShapePlace place;
};

struct OpenField {
    std::size_t depth = 0;  // of its group
    std::u16string instruction;
    std::optional<CharacterStyle> letters;  // of its result
};

// Whether the result of a field comes from the report, and not from the file.
bool isMadeAnew(std::u16string_view instruction);

class RtfReader {
public:
    RtfReader(std::u16string_view source, bool isBytes) : source_(source), isBytes_(isBytes) {}
    ReadTexts read();

private:
    using Number = std::optional<int>;
    using Use = void (*)(RtfReader& reader, Number number);
    static const std::unordered_map<std::u16string_view, Use>& words();

    // The notation
    void readControl();
    void readSymbol(char16_t symbol);
    Number readNumber();
    void useWord(std::u16string_view word, Number number);
    void openGroup();
    void closeGroup();
    void readBytes(int count);

    // Text, to wherever it goes now
    void addCharacters(std::u16string_view characters);
    void addText(std::u16string_view text);
    void flushBytes();

    bool isSeen() const { return !state_.isHidden && !state_.isDeleted; }
    bool isText() const { return state_.destination == Destination::text && isSeen(); }
    void useFont(int number);
    void useStyle(int number);
    void startBorder(Borders* of, int Rect::*side = nullptr);
    void setBorder(int width);
    std::optional<Color> colorOf(Number number) const;  // 0 is that of the paper
    void addTab(int place, TabStop::Kind kind);
    void endParagraph();
    std::vector<ParagraphRef>& paragraphs();  // where the next one goes
    void addCell(int right);
    void pad(int Rect::*side, int width);  // all cells
    void endCell();
    void endRow();
    void closeRow();
    void startPage();
    void startSection();
    void goOnInSection();
    void endColors(std::u16string_view text);
    void addDigits(std::u16string_view digits);
    void addPicture();
    void endField();

    // Parts of their own
    void startPart(OpenPart::Kind kind);
    void endPart();
    void useFirstPage();
    void startShape();
    void useProperty();
    void placeBeside(std::vector<ParagraphRef> paragraphs, const ShapePlace& place);
    void passShape();
    int textWidth() const { return paperWidth_ - leftMargin_ - rightMargin_; }
    void addNoteNumber();
    void leaveOut(std::u16string_view what);  // tells that this cannot be shown
    void skip(std::u16string_view what);      // the same, with all that it holds

    std::u16string_view source_;
    const bool isBytes_;  // each unit is a byte in the code page of the document
    std::size_t at_ = 0;

    RtfGroup state_;
    std::vector<RtfGroup> groups_;
    std::size_t depth_ = 0;
    bool isIgnorable_ = false;  // the next word begins something that may be skipped
    int toReplace_ = 0;
    std::string bytes_;  // of characters, which may need several

    std::unordered_map<int, FontEntry> fonts_;
    int font_ = 0, defaultFont_ = 0, documentCodePage_ = 1252;
    std::unordered_map<int, StyleEntry> styles_;
    StyleEntry style_;  // that is being read
    std::vector<Color> colors_;
    Borders* borders_ = nullptr;       // that are being read: within the state, or null
    int Rect::*borderSide_ = nullptr;  // null: all sides
    unsigned red_ = 0, green_ = 0, blue_ = 0;
    PictureData picture_;
    std::vector<OpenField> fields_;

    Flow flow_;
    std::vector<OpenPart> parts_;
    ShapePlace shape_;
    std::u16string property_, value_;  // of a shape
    int leftMargin_ = 1800, rightMargin_ = 1800, paperWidth_ = 12240;
    int noteCount_ = 0, sectionCount_ = 0;
    bool isFirstAcross_ = false;  // the first section
    bool hasFirstPage_ = false;   // with a header and a footer of its own
    std::vector<ParagraphRef> notes_;
    ReadTexts read_;
    DocumentTexts first_;  // header and footer of the first page
};
