/*
 * Turns RTF, or plain text, into the texts of a document. read() goes through the source once and
 * passes control words, groups and characters to their handlers. `state_` holds the current
 * formats and the destination, which decides what text means; openGroup() saves it, and
 * closeGroup() restores it and then completes what the group described, such as a picture or a
 * field. Finished paragraphs collect in `flow_`, directly or in the cells of an open table row.
 * Headers, footers, notes and frames get a `flow_` of their own until endPart() puts the
 * surrounding one back. Bytes in a code page wait in `bytes_` and must be decoded before the font
 * or the group changes.
 */
#include "platform/richtext/rtf_reader.h"

#include "platform/files/whole_file.h"
#include "platform/pictures/pictures.h"
#include "platform/text/encoding.h"
#include "platform/text/unicode.h"

#include <cmath>
#include <iterator>
#include <utility>

namespace {

constexpr int twipsPerPixel = 15;  // used for pictures that only have a size in pixels
constexpr std::size_t longestNumber = 12;
constexpr int roomBeforeNotes = 240;
// 10 points give 240 twips, which is 1.2 times the font size.
constexpr double usualLine = 24;  // the height of a line in twips, for each point of the font size
constexpr std::u16string_view textBesideShape = u"text beside pictures and frames";

// Returns the name in `MERGEFIELD name \* MERGEFORMAT`. The name may be in quotes.
std::optional<Text> mergedName(std::u16string_view instruction) {
    constexpr std::u16string_view word = u"mergefield";
    instruction = trimmed(instruction);
    if (!sameName(instruction.substr(0, word.size()), word)) return {};
    instruction = withoutLeading(instruction.substr(word.size()));
    // Without quotes, the name ends at a space or a backslash: `MERGEFIELD city \* MERGEFORMAT`
    // gives `city`.
    if (!instruction.starts_with(u'"')) return Text(instruction.substr(0, instruction.find_first_of(u" \\")));
    std::u16string name;
    for (std::size_t i = 1; i < instruction.size() && instruction[i] != u'"'; ++i) {
        // In quotes, a backslash makes the next character a plain one, so `\"` does not end the
        // name.
        if (instruction[i] == u'\\' && i + 1 < instruction.size()) ++i;
        name += instruction[i];
    }
    return Text(name);
}

std::u16string_view firstWord(std::u16string_view instruction) {
    instruction = trimmed(instruction);
    return instruction.substr(0, instruction.find_first_of(u" \\\""));
}

PageCount countedBy(std::u16string_view word) {
    return sameName(word, u"page") ? PageCount::page : sameName(word, u"numpages") ? PageCount::pages : PageCount::none;
}

int hexDigit(char16_t unit) {
    if (isDigit(unit)) return unit - u'0';
    // Setting this bit makes capital letters small: F (0x46) becomes f (0x66), and the result is 5
    // + 10 = 15.
    const int letter = (unit | 0x20) - u'a';
    return letter >= 0 && letter < 6 && unit < 0x80 ? letter + 10 : -1;
}

}  // namespace

// True for the fields that endField() adds to the paragraph itself. The text of other fields comes
// from their result in the file.
bool isMadeAnew(std::u16string_view instruction) {
    return mergedName(instruction) || countedBy(firstWord(instruction)) != PageCount::none;
}

// The document

ReadTexts RtfReader::read() {
    while (at_ < source_.size()) {
        const char16_t unit = source_[at_];
        if (unit == u'\\') {
            ++at_;
            readControl();
        } else if (unit == u'{') {
            ++at_;
            openGroup();
        } else if (unit == u'}') {
            if (depth_ <= 1) break;  // the outermost group stays open, because the last paragraph needs its styles
            ++at_;
            closeGroup();
        } else {
            const std::size_t end = std::min(source_.find_first_of(u"\\{}", at_), source_.size());
            addCharacters(source_.substr(at_, end - at_));
            at_ = end;
        }
    }
    // The order matters if the file is cut off: first the waiting bytes, then open parts, which
    // give back the flow around them, then the last paragraph, and finally the row that may
    // contain it.
    flushBytes();
    while (!parts_.empty()) endPart();
    useFirstPage();
    if (!flow_.paragraph.text.empty() || !flow_.behind.empty()) endParagraph();
    closeRow();
    // The body gets at least one paragraph, with the styles that were valid at the end.
    if (flow_.paragraphs.empty())
        flow_.paragraphs.push_back(
            std::make_shared<Paragraph>(Paragraph{.style = state_.paragraph, .end = state_.letters}));
    if (!notes_.empty()) {
        // The paragraph is copied and replaced, not changed in place, because paragraphs are held
        // by shared pointers.
        Paragraph first = *notes_[0];
        first.style.before = std::max(first.style.before, roomBeforeNotes);
        notes_[0] = std::make_shared<Paragraph>(std::move(first));
    }
    std::ranges::move(notes_, std::back_inserter(flow_.paragraphs));
    read_.body = Document(std::move(flow_.paragraphs));
    return std::move(read_);
}

void RtfReader::openGroup() {
    flushBytes();
    toReplace_ = 0;
    isIgnorable_ = false;
    ++depth_;
    // Deeper groups are counted in `depth_` but not saved. closeGroup() compares the two numbers,
    // so that it restores a state only for a group that has one.
    if (groups_.size() < deepest) groups_.push_back(state_);
}

void RtfReader::closeGroup() {
    flushBytes();
    toReplace_ = 0;
    isIgnorable_ = false;
    // This must come before the old state returns, because the last paragraph of the part still
    // needs the styles from within the group.
    if (!parts_.empty() && parts_.back().depth == depth_) endPart();
    // A destination is complete only when the state around the group has another one. So a group
    // nested within a picture does not end the picture.
    const Destination closed = state_.destination;
    if (depth_ <= groups_.size()) {
        state_ = std::move(groups_.back());
        groups_.pop_back();
    }
    // Fields are compared with the depth of the group that closes now, not with the depth around
    // it. They end after the state is restored, so they are added to the text around them.
    const std::size_t depth = depth_--;
    if (closed == Destination::picture && state_.destination != closed) addPicture();
    // Text formats were set before the font table was known, so the default font can only be
    // applied now.
    if (closed == Destination::fonts && state_.destination != closed) useFont(defaultFont_);
    // Here the destination stays the same: each style is a group within the group of all styles,
    // as in `{\stylesheet{\s1 ...;}{\s2 ...;}}`.
    if (closed == Destination::styles && state_.destination == closed) {
        const int style = style_.number;
        styles_[style] = std::exchange(style_, {});
    }
    if (closed == Destination::value && state_.destination != closed) useProperty();
    // Text or a picture in the shape has set `isShown`. Without either, nothing of the shape gets
    // into the document.
    if (closed == Destination::shape && state_.destination != closed && !shape_.isShown) leaveOut(u"drawings");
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
    // One space after a control word belongs to the word: `\b bold` gives `bold`. A second space
    // would be text.
    if (at_ < source_.size() && source_[at_] == u' ') ++at_;
    // The word may change the font and with it the code page, so the bytes before it are decoded
    // first.
    flushBytes();
    toReplace_ = 0;
    useWord(word, number);
}

// The result is empty if there are no digits, so that `\b` can differ from `\b0`. A minus counts
// only in front of a digit; otherwise it stays in the source as text.
RtfReader::Number RtfReader::readNumber() {
    const bool isNegative = at_ + 1 < source_.size() && source_[at_] == u'-' && isDigit(source_[at_ + 1]);
    if (isNegative) ++at_;
    if (at_ == source_.size() || !isDigit(source_[at_])) return {};
    // Larger numbers are limited to this, but all their digits are consumed. The next step is at
    // most 1,000,000,009, which still fits into an int.
    constexpr int largest = 100'000'000;
    int number = 0;
    for (; at_ < source_.size() && isDigit(source_[at_]); ++at_)
        number = std::min(largest, number * 10 + (source_[at_] - u'0'));
    return isNegative ? -number : number;
}

void RtfReader::readSymbol(char16_t symbol) {
    // `\'e4` gives 14 * 16 + 4 = 228. The bytes are collected and not decoded one by one, because
    // in some code pages a character has two.
    if (symbol == u'\'') {
        int byte = 0;
        for (int i = 0; i < 2; ++i, ++at_) {
            const int digit = at_ < source_.size() ? hexDigit(source_[at_]) : -1;
            // The unexpected character is not consumed. If it is a brace, read() still sees it,
            // and the groups stay balanced.
            if (digit < 0) return;
            byte = byte * 16 + digit;
        }
        // `toReplace_` counts the characters that are still to be skipped. A byte counts as one of
        // them.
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
    // A backslash at the end of a source line ends the paragraph, whereas plain line breaks are
    // skipped in addCharacters().
    if ((symbol == u'\r' || symbol == u'\n') && isText()) endParagraph();
    for (const auto& [sign, text] : characters)
        if (sign == symbol) toReplace_ > 0 ? void(--toReplace_) : addText(text);
}

void RtfReader::useWord(std::u16string_view word, Number number) {
    // The sign `\*` applies only to the next word, so it is used up even if that word is known.
    const bool mayBeSkipped = std::exchange(isIgnorable_, false);
    // This comes before the check for skipped groups. Raw bytes can contain braces, which would
    // otherwise be taken for groups.
    if (word == u"bin") return readBytes(number.value_or(0));
    if (state_.destination == Destination::nothing) return;
    const auto known = words().find(word);
    if (known != words().end())
        known->second(*this, number);
    else if (mayBeSkipped)
        state_.destination = Destination::nothing;
}

// Reads raw bytes, in which no character has a special meaning.
void RtfReader::readBytes(int count) {
    // The count may be larger than the rest of the source; then the rest is taken. A negative
    // count reads nothing.
    const std::u16string_view bytes = source_.substr(at_, std::max(0, count));
    at_ += bytes.size();
    if (state_.destination == Destination::picture)
        for (const char16_t byte : bytes) picture_.file += static_cast<char>(byte);
}

// Text

void RtfReader::addCharacters(std::u16string_view characters) {
    std::u16string text;
    for (const char16_t unit : characters) {
        // Line breaks in the source are not text, and do not count as skipped characters either.
        if (unit == u'\r' || unit == u'\n' || unit == u'\0') continue;
        if (toReplace_ > 0) {
            --toReplace_;
        } else if (isBytes_ && unit >= 0x80) {
            // The text before the byte is added first, to keep the order. After this `text` is
            // empty, so text and bytes never wait at the same time.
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
    // The code page of the font comes first. If it has none, the one of the document is used.
    addText(decodeCodePage(bytes, state_.codePage ? state_.codePage : documentCodePage_));
}

void RtfReader::addText(std::u16string_view text) {
    if (text.empty()) return;
    switch (state_.destination) {
        case Destination::text: {
            if (!isSeen()) return;
            // Remove spaces and the tab at the beginning. The number of a list item may begin with a space, and a
            // heading without a number has only the tab.
            if (state_.isNumber && flow_.paragraph.text.empty()) text = withoutLeading(withoutLeading(text), u'\t');
            std::u16string shown(text);
            // Of the control characters, only tabs and line ends may get into a paragraph.
            std::erase_if(shown, [](char16_t unit) { return unit < u' ' && unit != u'\t' && unit != u'\n'; });
            // This character must not get into a paragraph as plain text, so it is replaced.
            std::ranges::replace(shown, objectCharacter, char16_t{cannotBeRead});
            return appendRun(flow_.paragraph, shown, state_.letters);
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
            // Instructions can be split over several groups and formats, so the pieces are joined
            // for the innermost open field.
            if (!fields_.empty()) fields_.back().instruction += text;
            return;
        case Destination::result:
            // The result itself is dropped here. Only the format of its first text is kept, for
            // the field that endField() adds.
            if (!fields_.empty() && !fields_.back().letters) fields_.back().letters = state_.letters;
            return;
        case Destination::property:
            property_ += text;
            return;
        case Destination::value:
            // The length is checked before the text is added, so the value can have up to 11 + 12
            // = 23 characters.
            if (value_.size() < longestNumber) value_ += text.substr(0, longestNumber);
            return;
        case Destination::shape:
        case Destination::styles:
        case Destination::nothing:
            return;
    }
}

void RtfReader::useFont(int number) {
    const auto found = fonts_.find(number);
    if (found == fonts_.end()) return;
    FontEntry& font = found->second;
    // The name is complete when the font is first used. It is trimmed once, and later uses take
    // the same face.
    if (!font.face.given()) font.face = Text(trimmed(font.name));
    if (!font.face.empty()) state_.letters.face = font.face;
    // The code page changes even if the font has no name, because the bytes that follow need it.
    state_.codePage = font.codePage;
}

// Uses the font and the size of a paragraph style. All other formats of the style can be ignored, because word
// processors also write them into each paragraph.
void RtfReader::useStyle(int number) {
    // The nearest style with a value wins, and the styles it is based on fill the gaps. The limit
    // ends the search if styles are based on each other in a circle.
    constexpr int maxAbove = 32;
    std::optional<int> font, halfPoints;
    for (int i = 0; i < maxAbove && number >= 0; ++i) {
        const auto style = styles_.find(number);
        if (style == styles_.end()) break;
        if (!font) font = style->second.font;
        if (!halfPoints) halfPoints = style->second.halfPoints;
        number = style->second.basedOn;
    }
    if (font) useFont(*font);
    // 23 half points are 11.5 points.
    if (halfPoints) state_.letters.points = *halfPoints / 2.0;
}

// A null `side` stands for all four sides. setBorder() then writes into these borders, or does
// nothing if `of` is null.
void RtfReader::startBorder(Borders* of, int Rect::*side) {
    borders_ = of;
    borderSide_ = side;
}
void RtfReader::setBorder(int width) {
    if (!borders_) return;
    for (int Rect::*side : {&Rect::left, &Rect::top, &Rect::right, &Rect::bottom})
        if (!borderSide_ || borderSide_ == side) borders_->width.*side = width;
}

// Entry 0, a missing number and a number outside the table give no colour. A negative number
// becomes a very large one here, so it is outside too.
std::optional<Color> RtfReader::colorOf(Number number) const {
    const auto place = static_cast<std::size_t>(number.value_or(0));
    return place > 0 && place < colors_.size() ? std::optional(colors_[place]) : std::nullopt;
}

void RtfReader::endColors(std::u16string_view text) {
    for (const char16_t unit : text) {
        if (unit != u';') continue;
        // Each semicolon ends an entry, even an empty one, so the numbering stays right:
        // `;\red255;` gives black as entry 0 and red as entry 1.
        colors_.push_back(rgb(red_, green_, blue_));
        red_ = green_ = blue_ = 0;
    }
}

// Paragraphs

void RtfReader::addTab(int place, TabStop::Kind kind) {
    std::vector<TabStop>& tabs = state_.paragraph.tabs;
    // The tabs stay sorted by position, as the search needs. Of two tabs at the same position, the
    // first is kept.
    const auto behind = std::ranges::lower_bound(tabs, place, {}, &TabStop::at);
    const bool isThere = behind != tabs.end() && behind->at == place;
    if (place > 0 && !isThere && tabs.size() < maxTabs) tabs.insert(behind, {place, kind});
}

void RtfReader::endParagraph() {
    // This needs the text of the paragraph, which is moved away below.
    passShape();
    Paragraph& paragraph = flow_.paragraph;
    paragraph.style = state_.paragraph;
    // A page break before this paragraph was only noted, and is used up here. The style may also
    // ask for a new page itself.
    paragraph.style.startsPage |= std::exchange(flow_.startsPage, false);
    paragraph.end = state_.letters;
    paragraphs().push_back(std::make_shared<Paragraph>(std::exchange(paragraph, {})));
    // Frames and pictures that are lower than the start of this paragraph have waited for its end.
    std::ranges::move(std::exchange(flow_.behind, {}), std::back_inserter(paragraphs()));
    // From now on, goOnInSection() can no longer take back the page break of the section.
    flow_.startedPage.reset();
}

void RtfReader::startPage() {
    // An empty paragraph is not ended, so the page break adds no empty line.
    if (!flow_.paragraph.text.empty()) endParagraph();
    flow_.startsPage = true;
}

void RtfReader::startSection() {
    if (!flow_.paragraph.text.empty()) endParagraph();
    // A section begins on a new page unless goOnInSection() follows. The earlier value is kept for
    // that, so a page break from before the section survives.
    flow_.startedPage = std::exchange(flow_.startsPage, true);
    ++sectionCount_;
}
void RtfReader::goOnInSection() {
    if (flow_.startedPage) flow_.startsPage = *flow_.startedPage;
}

// Tables

std::vector<ParagraphRef>& RtfReader::paragraphs() {
    std::vector<std::vector<ParagraphRef>>& cells = flow_.row.cells;
    // A row that has cells receives all paragraphs until it is closed, even if the paragraph is
    // not marked as part of a table.
    if (cells.empty() && !state_.isInTable) return flow_.paragraphs;
    if (cells.empty()) cells.emplace_back();
    return cells.back();
}

void RtfReader::pad(int Rect::*side, int width) {
    // The value applies to the row, and also to the next cell, which has already taken its padding
    // from the row.
    flow_.row.padding.*side = flow_.row.nextPadding.*side = std::max(0, width);
}

void RtfReader::addCell(int right) {
    OpenRow& row = flow_.row;
    std::vector<TableRow::Cell>& cells = row.look.cells;
    if (cells.size() >= maxCells) return;
    // Cells are given by their right edges. An edge left of the previous one gives a cell without
    // width: 3000 and then 2500 become 3000 to 3000.
    const int left = cells.empty() ? row.left : cells.back().right;
    cells.push_back(
        {left, std::max(left, right), std::exchange(row.nextPadding, row.padding), std::exchange(row.nextBorders, {})});
    // This list must stay as long as the list of cells, because closeRow() uses the same index for
    // both.
    row.isMerged.push_back(std::exchange(row.isNextMerged, false));
}

void RtfReader::endCell() {
    std::vector<std::vector<ParagraphRef>>& cells = flow_.row.cells;
    if (cells.empty()) cells.emplace_back();
    endParagraph();
    // The next cell is opened at once, and closeRow() removes it if it stays empty. One cell more
    // than the maximum is allowed; it collects whatever follows, and is dropped with the row.
    if (cells.size() <= maxCells) cells.emplace_back();
}

void RtfReader::endRow() {
    // Text after the last cell end still becomes a cell.
    if (!flow_.paragraph.text.empty()) endCell();
    closeRow();
    state_.isInTable = false;
}

// Ends a table row, even if the file ends before the row does.
void RtfReader::closeRow() {
    std::vector<std::vector<ParagraphRef>> cells = std::exchange(flow_.row.cells, {});
    if (!cells.empty() && cells.back().empty()) cells.pop_back();
    if (cells.empty()) return;
    const OpenRow& read = flow_.row;
    // Each missing cell gets an inch: if the only known edge is 2000, the next ones are 3440 and
    // 4880.
    while (read.look.cells.size() < std::min(cells.size(), maxCells)) {  // the file has no width for these cells
        const int left = read.look.cells.empty() ? read.left : read.look.cells.back().right;
        addCell(std::min(left + twipsPerInch, longest));
    }
    cells.resize(read.look.cells.size());
    const auto row = std::make_shared<TableRow>();
    row->height = read.look.height;
    for (std::size_t i = 0; i < cells.size(); ++i) {
        // A merged cell widens the cell before it and adds its text there. The first cell has none
        // before it, so it stays a cell.
        const bool isMerged = read.isMerged[i] && !row->cells.empty();
        if (isMerged)
            row->cells.back().right = read.look.cells[i].right;
        else
            row->cells.push_back(read.look.cells[i]);
        // A cell exists in the document only through its paragraphs, so an empty cell needs one
        // too.
        if (cells[i].empty() && !isMerged) cells[i].push_back(std::make_shared<Paragraph>());
        for (const ParagraphRef& each : cells[i]) {
            if (isMerged && each->text.empty()) continue;
            Paragraph paragraph = *each;
            // The index counts the cells after merging, so it can be smaller than `i`. If the
            // second of three cells is merged, the indexes are 0, 0 and 1.
            paragraph.cell = {row, static_cast<int>(row->cells.size()) - 1};
            flow_.paragraphs.push_back(std::make_shared<Paragraph>(std::move(paragraph)));
        }
    }
}

// Pictures and fields

void RtfReader::addDigits(std::u16string_view digits) {
    for (const char16_t unit : digits) {
        const int digit = hexDigit(unit);
        if (digit < 0) continue;
        // `half` is the first digit of a byte, or -1 if none is waiting. It survives between
        // calls, so a line break may separate the two digits: 4 and d give 0x4D.
        const int half = std::exchange(picture_.half, picture_.half < 0 ? digit : -1);
        if (half >= 0) picture_.file += static_cast<char>(half * 16 + digit);
    }
}

void RtfReader::addPicture() {
    // The picture is taken out first, so the next one starts empty even if this one is not used.
    PictureData data = std::exchange(picture_, {});
    const bool isInShape = state_.destination == Destination::value && property_ == u"pib" && isSeen();
    if (!(isText() || isInShape) || data.file.empty()) return;
    if (data.lacksHead) data.file = withBitmapHead(data.file);
    if (!data.format.empty() && !loadPicture(std::as_bytes(std::span(data.file))))
        leaveOut(std::u16string(data.format) + u" pictures");
    // The size in twips comes first, then the one in pixels: 100 pixels are 1500 twips. If both
    // are missing, the size is read from the picture below.
    Size size = {data.width > 0 ? data.width : std::min(data.pixelsAcross, longest) * twipsPerPixel,
                 data.height > 0 ? data.height : std::min(data.pixelsDown, longest) * twipsPerPixel};
    if (size.width <= 0 || size.height <= 0) {
        const auto loaded = loadPicture(std::as_bytes(std::span(data.file)));
        const Size pixels = loaded ? loaded->size() : Size{32, 32};
        size = {pixels.width * twipsPerPixel, pixels.height * twipsPerPixel};
    }
    const auto scaled = [](int twips, int percent) {
        // The product can be too large for an int. 1500 twips at 50 percent give 750, and no
        // picture becomes smaller than 1 twip.
        return static_cast<int>(std::clamp<long long>(twips * (long long){std::max(1, percent)} / 100, 1, longest));
    };
    size = {scaled(size.width, data.scaleAcross), scaled(size.height, data.scaleDown)};
    if (!isInShape) return appendPicture(flow_.paragraph, {std::move(data.file), size}, state_.letters);
    const Size box = {shape_.right - shape_.left, shape_.bottom - shape_.top};
    Paragraph paragraph;
    // In a shape, the box of the shape decides the size, if it has one.
    appendPicture(paragraph, {std::move(data.file), box.width > 0 && box.height > 0 ? box : size}, state_.letters);
    shape_.isShown = true;
    placeBeside({std::make_shared<Paragraph>(std::move(paragraph))}, shape_);
}

// Ends a field. If we do not know its kind, its result was read as text already.
void RtfReader::endField() {
    const OpenField field = std::move(fields_.back());
    fields_.pop_back();
    const std::optional<Text> name = mergedName(field.instruction);
    if (!isText()) return;
    // The field looks like its result in the file. If there was none, it looks like the text
    // around it.
    const CharacterStyle letters = field.letters.value_or(state_.letters);
    if (name) return appendField(flow_.paragraph, *name, letters);
    const std::u16string_view word = firstWord(field.instruction);
    if (const PageCount counts = countedBy(word); counts != PageCount::none)
        return appendCount(flow_.paragraph, counts, letters);
    // What these fields show can change with the record, the date or an answer. The document keeps
    // only the text from the file, so this is reported.
    constexpr std::u16string_view differing[] = {u"if",  u"compare", u"next", u"nextif", u"skipif", u"mergerec",
                                                 u"ask", u"fillin",  u"date", u"time",   u"=",      u"mergeseq"};
    if (std::ranges::any_of(differing, [&](std::u16string_view each) { return sameName(word, each); }))
        leaveOut(u"the field " + std::u16string(word));
}

// Headers, footers, notes and frames

void RtfReader::startPart(OpenPart::Kind kind) {
    constexpr std::size_t most = 64;  // the maximum nesting of parts
    const bool isTaken = isSeen() && parts_.size() < most;
    state_.destination = isTaken ? Destination::text : Destination::nothing;
    if (!isTaken) return;
    shape_.isShown = true;
    // The paragraph and the table row around the part stay open in the saved flow, and continue
    // after it. The depth tells closeGroup() which group ends the part.
    parts_.push_back({kind, depth_, std::exchange(flow_, {}), shape_});
    state_.paragraph = {};
    state_.isInTable = false;
    if (kind == OpenPart::note) ++noteCount_;
}

void RtfReader::endPart() {
    if (!flow_.paragraph.text.empty() || !flow_.behind.empty()) endParagraph();
    closeRow();
    OpenPart part = std::move(parts_.back());
    parts_.pop_back();
    // Takes the paragraphs of the part and puts back the surrounding flow in one step. From here
    // on, placeBeside() works on the surrounding text.
    std::vector<ParagraphRef> paragraphs = std::exchange(flow_, std::move(part.around)).paragraphs;
    if (paragraphs.empty()) return;
    if (part.kind == OpenPart::frame && part.place.isColored) leaveOut(u"coloured frames");
    if (part.kind == OpenPart::frame) return placeBeside(std::move(paragraphs), part.place);
    if (part.kind == OpenPart::note) {  // all notes are put after the text
        std::ranges::move(paragraphs, std::back_inserter(notes_));
        return;
    }
    DocumentTexts& texts = part.kind == OpenPart::header || part.kind == OpenPart::footer ? read_ : first_;
    const bool isHeader = part.kind == OpenPart::header || part.kind == OpenPart::firstHeader;
    Document& text = isHeader ? texts.header : texts.footer;
    // The first text that is not empty is kept. A different one is reported only after a new
    // section has started.
    if (text.empty())
        text = Document(std::move(paragraphs));
    else if (sectionCount_ > 0 && !(text == Document(std::move(paragraphs))))
        leaveOut(isHeader ? u"another header in a later section" : u"another footer in a later section");
}

// If the first page has its own header and footer, uses these for all pages, because our documents have the same ones
// on each page. They replace the others even if they are empty: most documents have only one page, and then the first
// page is all that a word processor shows. If hasFirstPage_ is false, the file may still contain a header and footer
// for the first page, but that page does not show them.
void RtfReader::useFirstPage() {
    if (!hasFirstPage_) return;
    for (const DocumentPart part : {DocumentPart::header, DocumentPart::footer}) {
        const bool isHeader = part == DocumentPart::header;
        if (first_[part] != read_[part])
            leaveOut(isHeader ? u"another header on the first page" : u"another footer on the first page");
        read_[part] = std::move(first_[part]);
    }
}

void RtfReader::addNoteNumber() {
    // In the text, the number comes before startPart() counts the note; within the note, it comes
    // after. With two notes so far, both show 3.
    const bool isInNote = std::ranges::any_of(parts_, [](const OpenPart& part) { return part.kind == OpenPart::note; });
    std::u16string number;
    appendNumber(number, isInNote ? noteCount_ : noteCount_ + 1);
    addText(number);
}

void RtfReader::startShape() {
    state_.destination = Destination::shape;
    shape_ = {};
}

void RtfReader::useProperty() {
    // A horizontal position can count from the edge of the paper; placeBeside() then subtracts the
    // margin.
    const bool isFromPaper = value_ == u"1", isFromParagraph = value_ != u"0" && value_ != u"1";
    if (property_ == u"fillColor") shape_.isColored = value_ != u"16777215";
    if (property_ == u"fFilled" && value_ == u"0") shape_.isColored = false;
    if (property_ == u"posrelh") shape_.isFromPaper = isFromPaper;
    if (property_ == u"posrelv") shape_.isFromParagraph = isFromParagraph;
}

// Called at the end of a paragraph. The position of a frame or picture can depend on a paragraph. This function
// estimates whether a word processor would show the ended paragraph beside such a frame or picture. If so, it reports
// this in ReadTexts::leftOut, because our documents can't show text beside them.
void RtfReader::passShape() {
    if (!flow_.shape || !flow_.shape->isFromParagraph) return;
    ShapePlace& shape = *flow_.shape;
    // The paragraph is taken as a single line: 12 points give 288 twips, plus the space above and
    // below.
    const int height =
        static_cast<int>(state_.letters.points * usualLine) + state_.paragraph.before + state_.paragraph.after;
    // Text fits beside the shape only if more than an inch remains.
    const bool hasRoom = shape.right - shape.left + twipsPerInch < textWidth();
    const bool isBeside = hasRoom && !shape.isAlone && shape.top < height && !flow_.paragraph.text.empty();
    if (isBeside) leaveOut(textBesideShape);
    // The position now counts from the next paragraph. A shape from 500 to 900 is at 212 to 612
    // after a paragraph of 288, and so beside the next one if that is as high.
    shape.top -= height;
    shape.bottom -= height;
    if (isBeside || shape.bottom <= 0) flow_.shape.reset();
}

// Adds a frame or picture that is beside the text. It gets lines of its own at the paragraph to which it belongs.
void RtfReader::placeBeside(std::vector<ParagraphRef> paragraphs, const ShapePlace& place) {
    const std::optional<ShapePlace> last = std::exchange(flow_.shape, place);
    // Two shapes are side by side if their heights overlap: 0 to 500 and 400 to 900 do, but 0 to
    // 500 and 500 to 900 do not.
    const bool isAtSameHeight =
        last && last->isFromParagraph == place.isFromParagraph && last->top < place.bottom && place.top < last->bottom;
    if (isAtSameHeight) leaveOut(textBesideShape);
    const int left = std::max(0, place.left - (place.isFromPaper ? leftMargin_ : 0));
    // With a text width of 9000, a left distance of 1000 and a width of 3000, 5000 remain on the
    // right.
    const int width = place.right - place.left, right = width > 0 ? std::max(0, textWidth() - left - width) : 0;
    const bool isBelow = place.isFromParagraph && place.top > 0;
    // The current paragraph is still open, so paragraphs() puts the frame before it, and `behind`
    // puts it after it.
    std::vector<ParagraphRef>& to = isBelow ? flow_.behind : this->paragraphs();
    for (const ParagraphRef& each : paragraphs) {
        Paragraph paragraph = *each;
        paragraph.style.left += left;
        // Lines aligned to the left look the same without this, and have more room.
        if (paragraph.style.alignment != Alignment::left) paragraph.style.right += right;
        to.push_back(std::make_shared<Paragraph>(std::move(paragraph)));
    }
}

void RtfReader::leaveOut(std::u16string_view what) {
    const auto isSame = [&](const Text& other) { return other == what; };
    // What a style contains is not reported, because perhaps no paragraph uses the style.
    const bool isTold = isSeen() && state_.destination != Destination::styles;
    if (isTold && std::ranges::none_of(read_.leftOut, isSame)) read_.leftOut.emplace_back(what);
}
void RtfReader::skip(std::u16string_view what) {
    // The report comes first, because it depends on the destination.
    leaveOut(what);
    state_.destination = Destination::nothing;
}

std::string withBitmapHead(std::string_view bitmap) {
    const auto number = [&](std::size_t place, std::size_t bytes) {
        std::uint32_t value = 0;
        // The lowest byte comes first. Bytes beyond the end of the data count as 0.
        for (std::size_t i = 0; i < bytes && place + i < bitmap.size(); ++i)
            value |= std::uint32_t(std::uint8_t(bitmap[place + i])) << 8 * i;
        return value;
    };
    const std::uint32_t bits = number(14, 2), used = number(32, 4);
    // Without a number of colours, the bits per pixel decide: 8 bits give 256 colours, and 24 bits
    // need no table.
    const std::uint32_t colors = used ? std::min(used, 256u) : bits <= 8 ? 1u << bits : 0;
    // The last field is where the pixels begin. With an info header of 40 bytes and 256 colours,
    // this is 14 + 40 + 1024 = 1078.
    const std::uint32_t fields[] = {static_cast<std::uint32_t>(bitmap.size() + bitmapHeadSize), 0,
                                    static_cast<std::uint32_t>(bitmapHeadSize) + number(0, 4) + colors * 4};
    std::string file = "BM";
    for (const std::uint32_t field : fields)
        for (int shift = 0; shift < 32; shift += 8) file += static_cast<char>(field >> shift);
    return file.append(bitmap);
}

bool isRtf(std::u16string_view text) {
    // If there is nothing but white space, the search finds no position, and the limit gives an
    // empty text instead of an exception.
    return text.substr(std::min(text.find_first_not_of(u" \t\r\n"), text.size())).starts_with(u"{\\rtf");
}

bool isRtf(std::string_view file) {
    return file.substr(std::min(file.find_first_not_of(" \t\r\n"), file.size())).starts_with("{\\rtf");
}

ReadTexts readTexts(std::u16string_view text) {
    return isRtf(text) ? RtfReader(text, false).read() : ReadTexts{{.body = Document(text)}, {}};
}
Document readDocument(std::u16string_view text) { return readTexts(text).body; }

ReadTexts readRtf(std::string_view file) {
    std::u16string units(file.size(), u'\0');
    // Without the unsigned type, a byte such as 0xE4 could become 0xFFE4 and would no longer be a
    // byte for addCharacters().
    std::ranges::transform(file, units.begin(), [](char byte) { return static_cast<unsigned char>(byte); });
    return RtfReader(units, true).read();
}

std::optional<ReadTexts> loadDocument(const std::string& path) {
    const auto bytes = readWholeFile(path);
    if (!bytes) return {};
    const std::string_view file(reinterpret_cast<const char*>(bytes->data()), bytes->size());
    if (isRtf(file)) return readRtf(file);
    std::u16string text;
    for (TextFile plain(path); plain.read(text) == TextFile::Outcome::more;) continue;
    constexpr char16_t oldEndOfFile = 0x1A;
    // Other control characters show that the file is not text. Then the result is empty, not a
    // document full of strange characters.
    const auto isNoText = [](char16_t unit) { return unit < u' ' && !isWhiteSpace(unit) && unit != oldEndOfFile; };
    if (std::ranges::any_of(text, isNoText)) return {};
    return ReadTexts{{.body = Document(text)}, {}};
}
