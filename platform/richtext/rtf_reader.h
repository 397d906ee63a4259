// The RTF reader, and what it has to remember while it reads. Only its own source files include this header.
#pragma once

#include "platform/richtext/rtf.h"

#include <algorithm>
#include <unordered_map>

// Limits for files with absurdly many groups, tabs or cells. Groups that are nested deeper share the style of the group
// around them. Further tabs and cells are left out.
constexpr std::size_t deepest = 4096, maxTabs = 64, maxCells = 64;
constexpr int longest = 31680;        // 22 inches in twips, which is more than most paper
constexpr int cannotBeRead = 0xFFFD;  // replaces objectCharacter, and \u without a number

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

// What is restored at the end of a group
struct RtfGroup {
    CharacterStyle letters = {.points = 12};
    ParagraphStyle paragraph;
    TabStop::Kind nextTab = TabStop::Kind::left;
    Destination destination = Destination::text;
    int codePage = 0;         // the code page of the font; 0 for the code page of the document
    int unicodeReplaced = 1;  // how many characters after \u are for readers that do not know it; we skip them
    bool isInTable = false;
    // The text is the number of a list item. \plain does not reset its style, so that the number can look like the
    // item.
    bool isNumber = false;
    bool isHidden = false, isDeleted = false;  // isDeleted means that a recorded change has deleted the text
};

struct FontEntry {
    std::u16string name;
    Text face;  // the name without spaces around it, set when the font is first used
    int codePage = 0;
};

// The font and size that a paragraph style gives to text that has none of its own
struct StyleEntry {
    int number = 0, basedOn = -1;
    std::optional<int> font, halfPoints;  // if these are not set, useStyle() looks for them in the style `basedOn`
};

struct PictureData {
    std::string file;
    int half = -1;  // the first hexadecimal digit of a byte, until the second one is read
    int width = 0, height = 0, pixelsAcross = 0, pixelsDown = 0, scaleAcross = 100, scaleDown = 100;
    bool lacksHead = false;
    std::u16string_view format = {};  // only set for formats that we may be unable to show
};

// A table row that is being read. In the file, its format can come before its cells or after them.
struct OpenRow {
    std::vector<std::vector<ParagraphRef>> cells;  // the paragraphs of each finished cell, and of the current one
    int left = 0;
    TableRow look;
    std::vector<bool> isMerged;  // for each cell: whether it is merged with the previous cell
    Rect padding, nextPadding;   // the padding of cells that don't set their own, and the padding of the next cell
    Borders nextBorders;
    bool isNextMerged = false;
};

// The position of a frame, picture or drawing that is not in a line of the text
struct ShapePlace {
    int left = 0, top = 0, right = 0, bottom = 0;
    // Whether `left` counts from the edge of the paper, and `top` from the paragraph.
    bool isFromPaper = false, isFromParagraph = true;
    bool isAlone = false;  // no text is beside the shape
    bool isColored = false, isShown = false;
};

// A sequence of paragraphs. In a file, headers, notes and frames are in the middle of other text, but they have
// sequences of their own here.
struct Flow {
    std::vector<ParagraphRef> paragraphs;
    Paragraph paragraph;
    std::vector<ParagraphRef> behind;  // frames and pictures to be added after the current paragraph
    // The last frame or picture, if something beside it may still have to be reported.
    std::optional<ShapePlace> shape;
    OpenRow row;
    bool startsPage = false;
    // The value that `startsPage` had before the last section began. It is restored if the section continues on the
    // same page.
    std::optional<bool> startedPage;
};

struct OpenPart {
    enum Kind : std::uint8_t { header, footer, firstHeader, firstFooter, note, frame } kind;
    std::size_t depth = 0;  // the number of open "{" in the file where this part begins
    Flow around;
    ShapePlace place;
};

struct OpenField {
    std::size_t depth = 0;  // the number of open "{" in the file where this field begins
    std::u16string instruction;
    std::optional<CharacterStyle> letters;  // the character style of its result
};

// Whether the engine computes the result of a field, and does not take it from the file.
bool isMadeAnew(std::u16string_view instruction);

class RtfReader {
public:
    RtfReader(std::u16string_view source, bool isBytes) : source_(source), isBytes_(isBytes) {}
    ReadTexts read();

private:
    using Number = std::optional<int>;
    using Use = void (*)(RtfReader& reader, Number number);
    static const std::unordered_map<std::u16string_view, Use>& words();

    // Read the syntax.
    void readControl();
    void readSymbol(char16_t symbol);
    Number readNumber();
    void useWord(std::u16string_view word, Number number);
    void openGroup();
    void closeGroup();
    void readBytes(int count);

    // Add text to the current destination.
    void addCharacters(std::u16string_view characters);
    void addText(std::u16string_view text);
    void flushBytes();

    bool isSeen() const { return !state_.isHidden && !state_.isDeleted; }
    bool isText() const { return state_.destination == Destination::text && isSeen(); }
    void useFont(int number);
    void useStyle(int number);
    void startBorder(Borders* of, int Rect::*side = nullptr);
    void setBorder(int width);
    std::optional<Color> colorOf(Number number) const;  // std::nullopt if 0 (the automatic colour) or unknown
    void addTab(int place, TabStop::Kind kind);
    void endParagraph();
    std::vector<ParagraphRef>& paragraphs();  // the list to which the next paragraph is added
    void addCell(int right);
    void pad(int Rect::*side, int width);  // sets the left, top, right or bottom padding of the next cells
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

    // Read headers, footers, notes and frames.
    void startPart(OpenPart::Kind kind);
    void endPart();
    void useFirstPage();
    void startShape();
    void useProperty();
    void placeBeside(std::vector<ParagraphRef> paragraphs, const ShapePlace& place);
    void passShape();
    int textWidth() const { return paperWidth_ - leftMargin_ - rightMargin_; }
    void addNoteNumber();
    // Adds `what` to ReadTexts::leftOut, unless it belongs to a style, or to hidden or deleted text.
    void leaveOut(std::u16string_view what);
    void skip(std::u16string_view what);  // works like leaveOut(), and skips the rest of the group

    std::u16string_view source_;
    const bool isBytes_;  // each unit of source_ is a byte of the file
    std::size_t at_ = 0;

    RtfGroup state_;
    std::vector<RtfGroup> groups_;
    std::size_t depth_ = 0;
    bool isIgnorable_ = false;  // the group with the next word can be skipped if the word is unknown
    int toReplace_ = 0;
    std::string bytes_;  // bytes of text in a code page; a character may need several

    std::unordered_map<int, FontEntry> fonts_;
    int font_ = 0, defaultFont_ = 0, documentCodePage_ = 1252;
    std::unordered_map<int, StyleEntry> styles_;
    StyleEntry style_;  // the style that is being read
    std::vector<Color> colors_;
    Borders* borders_ = nullptr;       // the borders that are being read, or null
    int Rect::*borderSide_ = nullptr;  // the side of the border that is being read; null for all sides
    unsigned red_ = 0, green_ = 0, blue_ = 0;
    PictureData picture_;
    std::vector<OpenField> fields_;

    Flow flow_;
    std::vector<OpenPart> parts_;
    ShapePlace shape_;
    std::u16string property_, value_;  // the name and value of a property of a shape
    int leftMargin_ = 1800, rightMargin_ = 1800, paperWidth_ = 12240;
    int noteCount_ = 0, sectionCount_ = 0;
    bool isFirstAcross_ = false;  // whether the first section has landscape pages
    bool hasFirstPage_ = false;   // whether the first page has its own header and footer
    std::vector<ParagraphRef> notes_;
    ReadTexts read_;
    DocumentTexts first_;  // header and footer of the first page
};
