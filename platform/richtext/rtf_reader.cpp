#include "platform/files/whole_file.h"
#include "platform/pictures/pictures.h"
#include "platform/richtext/rtf.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

namespace {

// Limits against files that are nested or styled beyond all sense: what lies deeper than this shares the style around
// it, and more tabs than any paper has room for are left out.
constexpr std::size_t deepest = 4096, mostTabs = 64;
constexpr int longest = 31680;        // twips: 22 inches, more than any paper
constexpr int twipsPerPixel = 15;     // of pictures that tell only their pixels
constexpr int cannotBeRead = 0xFFFD;  // in place of a character that would mean something else

enum class Destination : std::uint8_t { text, nothing, fonts, colors, picture, instruction, result };

// What the end of a group restores
struct GroupState {
    LetterStyle letters = {.points = 12};
    ParagraphStyle paragraph;
    TabStop::Kind nextTab = TabStop::Kind::left;
    Destination destination = Destination::text;
    int codePage = 0;         // of the font; 0 is that of the document
    int unicodeReplaced = 1;  // characters behind \u, for those who don't know it
    bool isHidden = false;
};

struct FontEntry {
    std::u16string name;
    Text face;  // the same, once it was used
    int codePage = 0;
};

struct PictureData {
    std::string file;
    int half = -1;  // the first digit of a byte
    int width = 0, height = 0, pixelsAcross = 0, pixelsDown = 0, scaleAcross = 100, scaleDown = 100;
    bool lacksHead = false;
};

struct OpenField {
    std::size_t depth = 0;  // of its group
    std::u16string instruction;
    std::optional<LetterStyle> letters;  // of its result
};

// The name in `MERGEFIELD name \* MERGEFORMAT`, which may stand in quotes
std::optional<Text> mergedName(std::u16string_view instruction) {
    constexpr std::u16string_view word = u"mergefield";
    instruction = trimmed(instruction);
    if (!sameName(instruction.substr(0, word.size()), word)) return {};
    instruction = withoutLeading(instruction.substr(word.size()));
    if (!instruction.starts_with(u'"')) return Text(instruction.substr(0, instruction.find_first_of(u" \\")));
    std::u16string name;
    for (std::size_t i = 1; i < instruction.size() && instruction[i] != u'"'; ++i) {
        if (instruction[i] == u'\\' && i + 1 < instruction.size()) ++i;
        name += instruction[i];
    }
    return Text(name);
}

int hexDigit(char16_t unit) {
    if (isDigit(unit)) return unit - u'0';
    const int letter = (unit | 0x20) - u'a';
    return letter >= 0 && letter < 6 && unit < 0x80 ? letter + 10 : -1;
}

class RtfReader {
public:
    RtfReader(std::u16string_view source, bool isBytes) : source_(source), isBytes_(isBytes) {}
    Document read();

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

    bool isText() const { return state_.destination == Destination::text && !state_.isHidden; }
    void useFont(int number);
    void addTab(int place, TabStop::Kind kind);
    void endParagraph();
    void endCell();
    void endRow();
    void startPage();
    void endColors(std::u16string_view text);
    void addDigits(std::u16string_view digits);
    void addPicture();
    void endField();

    std::u16string_view source_;
    const bool isBytes_;  // each unit is a byte in the code page of the document
    std::size_t at_ = 0;

    GroupState state_;
    std::vector<GroupState> groups_;
    std::size_t depth_ = 0;
    bool isIgnorable_ = false;  // the next word begins something that may be skipped
    int toReplace_ = 0;
    std::string bytes_;  // of characters, which may need several

    std::unordered_map<int, FontEntry> fonts_;
    int font_ = 0, defaultFont_ = 0, documentCodePage_ = 1252;
    std::vector<Color> colors_;
    unsigned red_ = 0, green_ = 0, blue_ = 0;
    PictureData picture_;
    std::vector<OpenField> fields_;

    std::vector<ParagraphRef> paragraphs_;
    Paragraph paragraph_;
    std::vector<int> cells_;             // where the cells of a table row end,
    std::vector<Alignment> alignments_;  // and how their texts stand in them
    bool startsPage_ = false;
};

bool isOn(std::optional<int> number) { return number.value_or(1) != 0; }
int length(std::optional<int> number) { return std::clamp(number.value_or(0), -longest, longest); }

// The document

Document RtfReader::read() {
    while (at_ < source_.size()) {
        const char16_t unit = source_[at_];
        if (unit == u'\\') {
            ++at_;
            readControl();
        } else if (unit == u'{') {
            ++at_;
            openGroup();
        } else if (unit == u'}') {
            if (depth_ <= 1) break;  // the styles of the last paragraph end with the document
            ++at_;
            closeGroup();
        } else {
            const std::size_t end = std::min(source_.find_first_of(u"\\{}", at_), source_.size());
            addCharacters(source_.substr(at_, end - at_));
            at_ = end;
        }
    }
    flushBytes();
    if (!paragraph_.text.empty() || paragraphs_.empty()) endParagraph();
    return Document(std::move(paragraphs_));
}

void RtfReader::openGroup() {
    flushBytes();
    toReplace_ = 0;
    isIgnorable_ = false;
    ++depth_;
    if (groups_.size() < deepest) groups_.push_back(state_);
}

void RtfReader::closeGroup() {
    flushBytes();
    toReplace_ = 0;
    isIgnorable_ = false;
    const Destination closed = state_.destination;
    if (depth_ <= groups_.size()) {
        state_ = std::move(groups_.back());
        groups_.pop_back();
    }
    const std::size_t depth = depth_--;
    if (closed == Destination::picture && state_.destination != closed) addPicture();
    if (closed == Destination::fonts && state_.destination != closed) useFont(defaultFont_);
    while (!fields_.empty() && fields_.back().depth >= depth) endField();
}

void RtfReader::readControl() {
    if (at_ == source_.size()) return;
    const auto isWordLetter = [](char16_t unit) { return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z'; };
    const std::size_t start = at_;
    while (at_ < source_.size() && isWordLetter(source_[at_])) ++at_;
    if (at_ == start) return readSymbol(source_[at_++]);
    const std::u16string_view word = source_.substr(start, at_ - start);
    const Number number = readNumber();
    if (at_ < source_.size() && source_[at_] == u' ') ++at_;
    flushBytes();
    toReplace_ = 0;
    useWord(word, number);
}

RtfReader::Number RtfReader::readNumber() {
    const bool isNegative = at_ + 1 < source_.size() && source_[at_] == u'-' && isDigit(source_[at_ + 1]);
    if (isNegative) ++at_;
    if (at_ == source_.size() || !isDigit(source_[at_])) return {};
    constexpr int largest = 100'000'000;
    int number = 0;
    for (; at_ < source_.size() && isDigit(source_[at_]); ++at_)
        number = std::min(largest, number * 10 + (source_[at_] - u'0'));
    return isNegative ? -number : number;
}

void RtfReader::readSymbol(char16_t symbol) {
    if (symbol == u'\'') {
        int byte = 0;
        for (int i = 0; i < 2; ++i, ++at_) {
            const int digit = at_ < source_.size() ? hexDigit(source_[at_]) : -1;
            if (digit < 0) return;
            byte = byte * 16 + digit;
        }
        if (toReplace_ > 0)
            --toReplace_;
        else
            bytes_ += static_cast<char>(byte);
        return;
    }
    flushBytes();
    constexpr std::pair<char16_t, std::u16string_view> characters[] = {
        {u'\\', u"\\"}, {u'{', u"{"}, {u'}', u"}"}, {u'~', u"\u00A0"}, {u'_', u"\u2011"}, {u'\t', u"\t"}};
    if (symbol == u'*') isIgnorable_ = true;
    if ((symbol == u'\r' || symbol == u'\n') && isText()) endParagraph();
    for (const auto& [sign, text] : characters)
        if (sign == symbol) addCharacters(text);
}

void RtfReader::useWord(std::u16string_view word, Number number) {
    const bool mayBeSkipped = std::exchange(isIgnorable_, false);
    if (word == u"bin") return readBytes(number.value_or(0));
    if (state_.destination == Destination::nothing) return;
    const auto known = words().find(word);
    if (known != words().end())
        known->second(*this, number);
    else if (mayBeSkipped)
        state_.destination = Destination::nothing;
}

// Raw bytes, in which no character means anything
void RtfReader::readBytes(int count) {
    const std::u16string_view bytes = source_.substr(at_, std::max(0, count));
    at_ += bytes.size();
    if (state_.destination == Destination::picture)
        for (const char16_t byte : bytes) picture_.file += static_cast<char>(byte);
}

// Text

void RtfReader::addCharacters(std::u16string_view characters) {
    std::u16string text;
    for (const char16_t unit : characters) {
        if (unit == u'\r' || unit == u'\n' || unit == u'\0') continue;
        if (toReplace_ > 0) {
            --toReplace_;
        } else if (isBytes_ && unit >= 0x80) {
            addText(std::exchange(text, {}));
            bytes_ += static_cast<char>(unit);
        } else {
            if (!bytes_.empty()) flushBytes();
            text += unit;
        }
    }
    addText(text);
}

void RtfReader::flushBytes() {
    if (bytes_.empty()) return;
    const std::string bytes = std::exchange(bytes_, {});
    addText(decodeCodePage(bytes, state_.codePage ? state_.codePage : documentCodePage_));
}

void RtfReader::addText(std::u16string_view text) {
    if (text.empty()) return;
    switch (state_.destination) {
        case Destination::text: {
            if (state_.isHidden) return;
            std::u16string shown(text);
            std::erase_if(shown, [](char16_t unit) { return unit < u' ' && unit != u'\t' && unit != u'\n'; });
            std::ranges::replace(shown, objectCharacter, char16_t{cannotBeRead});
            return appendRun(paragraph_, shown, state_.letters);
        }
        case Destination::fonts:
            for (const char16_t unit : text)
                if (unit != u';') fonts_[font_].name += unit;
            return;
        case Destination::colors:
            return endColors(text);
        case Destination::picture:
            return addDigits(text);
        case Destination::instruction:
            if (!fields_.empty()) fields_.back().instruction += text;
            return;
        case Destination::result:
            if (!fields_.empty() && !fields_.back().letters) fields_.back().letters = state_.letters;
            return;
        case Destination::nothing:
            return;
    }
}

void RtfReader::useFont(int number) {
    const auto found = fonts_.find(number);
    if (found == fonts_.end()) return;
    FontEntry& font = found->second;
    if (!font.face.given()) font.face = Text(trimmed(font.name));
    if (!font.face.empty()) state_.letters.face = font.face;
    state_.codePage = font.codePage;
}

void RtfReader::endColors(std::u16string_view text) {
    for (const char16_t unit : text) {
        if (unit != u';') continue;
        colors_.push_back(rgb(red_, green_, blue_));
        red_ = green_ = blue_ = 0;
    }
}

// Paragraphs

void RtfReader::addTab(int place, TabStop::Kind kind) {
    std::vector<TabStop>& tabs = state_.paragraph.tabs;
    const auto behind = std::ranges::lower_bound(tabs, place, {}, &TabStop::at);
    const bool isThere = behind != tabs.end() && behind->at == place;
    if (place > 0 && !isThere && tabs.size() < mostTabs) tabs.insert(behind, {place, kind});
}

void RtfReader::endParagraph() {
    paragraph_.style = state_.paragraph;
    paragraph_.style.startsPage = paragraph_.style.startsPage || std::exchange(startsPage_, false);
    paragraph_.end = state_.letters;
    paragraphs_.push_back(std::make_shared<Paragraph>(std::exchange(paragraph_, {})));
}

void RtfReader::startPage() {
    if (!paragraph_.text.empty()) endParagraph();
    startsPage_ = true;
}

void RtfReader::endCell() {
    if (alignments_.size() <= mostTabs) alignments_.push_back(state_.paragraph.alignment);
    addText(u"\t");
}

// The cells of a table stand behind tabs, which align their text as the cells did.
void RtfReader::endRow() {
    if (paragraph_.text.ends_with(u'\t')) {
        paragraph_.text.pop_back();
        if (--paragraph_.runs.back().length == 0) paragraph_.runs.pop_back();
    }
    const ParagraphStyle style = std::exchange(state_.paragraph, {});
    for (std::size_t i = 1; i < std::min(cells_.size(), alignments_.size()); ++i) {
        const int left = cells_[i - 1], right = cells_[i];
        if (alignments_[i] == Alignment::right)
            addTab(right, TabStop::Kind::right);
        else if (alignments_[i] == Alignment::center)
            addTab((left + right) / 2, TabStop::Kind::center);
        else
            addTab(left, TabStop::Kind::left);
    }
    alignments_.clear();
    endParagraph();
    state_.paragraph = style;
}

// Pictures and fields

void RtfReader::addDigits(std::u16string_view digits) {
    for (const char16_t unit : digits) {
        const int digit = hexDigit(unit);
        if (digit < 0) continue;
        const int half = std::exchange(picture_.half, picture_.half < 0 ? digit : -1);
        if (half >= 0) picture_.file += static_cast<char>(half * 16 + digit);
    }
}

void RtfReader::addPicture() {
    PictureData data = std::exchange(picture_, {});
    if (!isText() || data.file.empty()) return;
    if (data.lacksHead) data.file = withBitmapHead(data.file);
    Size size = {data.width > 0 ? data.width : std::min(data.pixelsAcross, longest) * twipsPerPixel,
                 data.height > 0 ? data.height : std::min(data.pixelsDown, longest) * twipsPerPixel};
    if (size.width <= 0 || size.height <= 0) {
        const auto loaded = loadPicture(std::as_bytes(std::span(data.file)));
        const Size pixels = loaded ? loaded->size() : Size{32, 32};
        size = {pixels.width * twipsPerPixel, pixels.height * twipsPerPixel};
    }
    const auto scaled = [](int twips, int percent) {
        return static_cast<int>(std::clamp<long long>(twips * (long long){std::max(1, percent)} / 100, 1, longest));
    };
    size = {scaled(size.width, data.scaleAcross), scaled(size.height, data.scaleDown)};
    appendPicture(paragraph_, {std::move(data.file), size}, state_.letters);
}

// Of fields that mean nothing here the result was read as text.
void RtfReader::endField() {
    const OpenField field = std::move(fields_.back());
    fields_.pop_back();
    const std::optional<Text> name = mergedName(field.instruction);
    if (name && isText()) appendField(paragraph_, *name, field.letters.value_or(state_.letters));
}

// Everything that is known of the format, by its words

const std::unordered_map<std::u16string_view, RtfReader::Use>& RtfReader::words() {
    using Reader = RtfReader;
    using enum Destination;
    static const std::unordered_map<std::u16string_view, Use> known = {
        // Parts of the file
        {u"ansicpg", [](Reader& r, Number n) { r.documentCodePage_ = n.value_or(1252); }},
        {u"mac", [](Reader& r, Number) { r.documentCodePage_ = 10000; }},
        {u"deff", [](Reader& r, Number n) { r.defaultFont_ = n.value_or(0); }},
        {u"fonttbl", [](Reader& r, Number) { r.state_.destination = fonts; }},
        {u"colortbl", [](Reader& r, Number) { r.state_.destination = colors; }},
        {u"stylesheet", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"info", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"header", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"headerl", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"headerr", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"headerf", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"footer", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"footerl", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"footerr", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"footerf", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"footnote", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"nonshppict", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"xe", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"tc", [](Reader& r, Number) { r.state_.destination = nothing; }},
        {u"shppict", [](Reader&, Number) {}},

        // Fonts and colours
        {u"fcharset",
         [](Reader& r, Number n) {
             constexpr std::pair<int, int> codePages[] = {
                 {128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253}, {162, 1254}, {163, 1258},
                 {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {255, 437}};
             for (const auto& [charset, codePage] : codePages)
                 if (charset == n && r.state_.destination == fonts) r.fonts_[r.font_].codePage = codePage;
         }},
        {u"red", [](Reader& r, Number n) { r.red_ = unsigned(n.value_or(0)) & 0xFF; }},
        {u"green", [](Reader& r, Number n) { r.green_ = unsigned(n.value_or(0)) & 0xFF; }},
        {u"blue", [](Reader& r, Number n) { r.blue_ = unsigned(n.value_or(0)) & 0xFF; }},

        // Letters
        {u"plain",
         [](Reader& r, Number) {
             r.state_.letters = {.points = 12};
             r.state_.isHidden = false;
             r.useFont(r.defaultFont_);
         }},
        {u"f",
         [](Reader& r, Number n) {
             if (r.state_.destination == fonts) r.font_ = n.value_or(0);
             else r.useFont(n.value_or(0));
         }},
        {u"fs", [](Reader& r, Number n) { r.state_.letters.points = std::clamp(n.value_or(24), 2, 3276) / 2.0; }},
        {u"cf",
         [](Reader& r, Number n) {
             const auto number = static_cast<std::size_t>(n.value_or(0));
             r.state_.letters.color = number < r.colors_.size() ? r.colors_[number] : black;
         }},
        {u"b", [](Reader& r, Number n) { r.state_.letters.bold = isOn(n); }},
        {u"i", [](Reader& r, Number n) { r.state_.letters.italic = isOn(n); }},
        {u"ul", [](Reader& r, Number n) { r.state_.letters.underline = isOn(n); }},
        {u"ulnone", [](Reader& r, Number) { r.state_.letters.underline = false; }},
        {u"strike", [](Reader& r, Number n) { r.state_.letters.strikeOut = isOn(n); }},
        {u"v", [](Reader& r, Number n) { r.state_.isHidden = isOn(n); }},

        // Paragraphs
        {u"pard",
         [](Reader& r, Number) {
             r.state_.paragraph = {};
             r.state_.nextTab = TabStop::Kind::left;
         }},
        {u"ql", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::left; }},
        {u"qr", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::right; }},
        {u"qc", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::center; }},
        {u"qj", [](Reader& r, Number) { r.state_.paragraph.alignment = Alignment::justified; }},
        {u"li", [](Reader& r, Number n) { r.state_.paragraph.left = length(n); }},
        {u"ri", [](Reader& r, Number n) { r.state_.paragraph.right = length(n); }},
        {u"fi", [](Reader& r, Number n) { r.state_.paragraph.firstLine = length(n); }},
        {u"sb", [](Reader& r, Number n) { r.state_.paragraph.before = std::max(0, length(n)); }},
        {u"sa", [](Reader& r, Number n) { r.state_.paragraph.after = std::max(0, length(n)); }},
        {u"sl",
         [](Reader& r, Number n) {
             r.state_.paragraph.lineHeight = length(n);
             r.state_.paragraph.lineSpacing = 1;
         }},
        {u"slmult",
         [](Reader& r, Number n) {
             const int height = std::abs(r.state_.paragraph.lineHeight);
             if (n.value_or(0) != 1 || height == 0) return;
             r.state_.paragraph.lineSpacing = height / 240.0;
             r.state_.paragraph.lineHeight = 0;
         }},
        {u"pagebb", [](Reader& r, Number n) { r.state_.paragraph.startsPage = isOn(n); }},
        {u"tqr", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::right; }},
        {u"tqc", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::center; }},
        {u"tqdec", [](Reader& r, Number) { r.state_.nextTab = TabStop::Kind::decimal; }},
        {u"tx",
         [](Reader& r, Number n) { r.addTab(length(n), std::exchange(r.state_.nextTab, TabStop::Kind::left)); }},
        {u"par", [](Reader& r, Number) { if (r.isText()) r.endParagraph(); }},
        {u"sect", [](Reader& r, Number) { if (r.isText()) r.startPage(); }},
        {u"page", [](Reader& r, Number) { if (r.isText()) r.startPage(); }},

        // Tables
        {u"trowd", [](Reader& r, Number) { r.cells_.clear(); }},
        {u"cellx", [](Reader& r, Number n) { if (r.cells_.size() <= mostTabs) r.cells_.push_back(length(n)); }},
        {u"cell",
         [](Reader& r, Number) {
             if (r.isText()) r.endCell();
         }},
        {u"row", [](Reader& r, Number) { if (r.isText()) r.endRow(); }},

        // Characters
        {u"uc", [](Reader& r, Number n) { r.state_.unicodeReplaced = std::clamp(n.value_or(1), 0, 64); }},
        {u"u",
         [](Reader& r, Number n) {
             const char16_t unit[] = {static_cast<char16_t>(n.value_or(cannotBeRead))};
             r.addText({unit, 1});
             r.toReplace_ = r.state_.unicodeReplaced;
         }},
        {u"tab", [](Reader& r, Number) { r.addText(u"\t"); }},
        {u"line", [](Reader& r, Number) { r.addText(u"\n"); }},
        {u"emdash", [](Reader& r, Number) { r.addText(u"\u2014"); }},
        {u"endash", [](Reader& r, Number) { r.addText(u"\u2013"); }},
        {u"emspace", [](Reader& r, Number) { r.addText(u"\u2003"); }},
        {u"enspace", [](Reader& r, Number) { r.addText(u"\u2002"); }},
        {u"bullet", [](Reader& r, Number) { r.addText(u"\u2022"); }},
        {u"lquote", [](Reader& r, Number) { r.addText(u"\u2018"); }},
        {u"rquote", [](Reader& r, Number) { r.addText(u"\u2019"); }},
        {u"ldblquote", [](Reader& r, Number) { r.addText(u"\u201C"); }},
        {u"rdblquote", [](Reader& r, Number) { r.addText(u"\u201D"); }},

        // Pictures
        {u"pict",
         [](Reader& r, Number) {
             r.state_.destination = picture;
             r.picture_ = {};
         }},
        {u"picwgoal", [](Reader& r, Number n) { r.picture_.width = length(n); }},
        {u"pichgoal", [](Reader& r, Number n) { r.picture_.height = length(n); }},
        {u"picw", [](Reader& r, Number n) { r.picture_.pixelsAcross = n.value_or(0); }},
        {u"pich", [](Reader& r, Number n) { r.picture_.pixelsDown = n.value_or(0); }},
        {u"picscalex", [](Reader& r, Number n) { r.picture_.scaleAcross = n.value_or(100); }},
        {u"picscaley", [](Reader& r, Number n) { r.picture_.scaleDown = n.value_or(100); }},
        {u"dibitmap", [](Reader& r, Number) { r.picture_.lacksHead = true; }},

        // Fields
        {u"field", [](Reader& r, Number) { r.fields_.push_back({r.depth_}); }},
        {u"fldinst", [](Reader& r, Number) { r.state_.destination = instruction; }},
        {u"fldrslt",
         [](Reader& r, Number) {
             if (!r.fields_.empty() && mergedName(r.fields_.back().instruction)) r.state_.destination = result;
         }},
    };
    return known;
}

}  // namespace

std::string withBitmapHead(std::string_view bitmap) {
    const auto number = [&](std::size_t place, std::size_t bytes) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < bytes && place + i < bitmap.size(); ++i)
            value |= std::uint32_t(std::uint8_t(bitmap[place + i])) << 8 * i;
        return value;
    };
    const std::uint32_t bits = number(14, 2), used = number(32, 4);
    const std::uint32_t colors = used ? std::min(used, 256u) : bits <= 8 ? 1u << bits : 0;
    const std::uint32_t fields[] = {static_cast<std::uint32_t>(bitmap.size() + bitmapHeadSize), 0,
                                    static_cast<std::uint32_t>(bitmapHeadSize) + number(0, 4) + colors * 4};
    std::string file = "BM";
    for (const std::uint32_t field : fields)
        for (int shift = 0; shift < 32; shift += 8) file += static_cast<char>(field >> shift);
    return file.append(bitmap);
}

bool isRtf(std::u16string_view text) {
    return text.substr(std::min(text.find_first_not_of(u" \t\r\n"), text.size())).starts_with(u"{\\rtf");
}

Document readDocument(std::u16string_view text) { return isRtf(text) ? RtfReader(text, false).read() : Document(text); }

std::optional<DocumentTexts> loadDocument(const std::string& path) {
    const auto bytes = readWholeFile(path);
    if (!bytes) return {};
    std::u16string units(bytes->size(), u'\0');
    std::ranges::transform(*bytes, units.begin(), [](std::byte byte) { return static_cast<char16_t>(byte); });
    if (isRtf(units)) return DocumentTexts{.body = RtfReader(units, true).read()};
    std::u16string text;
    for (TextFile plain(path); plain.read(text) == TextFile::Outcome::more;) continue;
    return DocumentTexts{.body = Document(text)};
}
