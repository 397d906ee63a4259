/*
 * Breaks a text into lines, then measures it or draws it in a rectangle with alignment, tabs,
 * justified lines, hyphens, clipping and one underlined character. The drawText() functions lead
 * to drawBlock(), which prepares the text and resolves the '&' marks before a TextBlock breaks it
 * at the width of the area or as an earlier layout did. Long texts get their block from a small
 * store in each thread, and shorter ones build it for a single call. A block can serve calls with
 * other flags, so drawAs() must run before it is measured or drawn. Blocks refer to their font
 * without owning it, so the caller keeps the font alive.
 */
#include "platform/draw/face_font.h"
#include "platform/draw/paragraph.h"

#include <cmath>
#include <list>
#include <numbers>
#include <ranges>

namespace {

// Widths that differ by less count as equal, because sums of fractions are not exact.
constexpr double hairsbreadth = 1e-3;
// With textExpandTabs, tab stops are this many average letter widths apart, so an average of 6
// pixels puts them at 48, 96 and so on. With textShortTabs the distance is a single average width.
constexpr int columnsPerTab = 8;

// One line of a paragraph. `start` counts from the beginning of the whole text, but `first` and
// `end` count from the beginning of the paragraph, so an index in the text must be reduced by
// `start` before it is compared with them.
struct LineOfText {
    TextParagraph paragraph;
    std::size_t start;       // index in the text at which the paragraph begins
    std::size_t first, end;  // the characters of the paragraph that are on the line
    // drawLine() expects this width to include the hyphen, if there is one, but not the extra
    // spacing of a justified line.
    double width;
    bool endsParagraph, endsInHyphen = false;

    std::u16string_view text() const { return paragraph.text().substr(first, end - first); }
};

double blanksIn(std::u16string_view text) { return static_cast<double>(std::ranges::count(text, u' ')); }

// A width of 100.0004 gives 100 and one of 100.2 gives 101. The limit of 1e9 keeps the result
// within the range of int.
int roundedUp(double pixels) { return static_cast<int>(std::ceil(std::min(pixels, 1e9) - hairsbreadth)); }

// A text that has been broken into lines, to measure and draw it.
class TextBlock {
public:
    TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format);
    TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format);

    int width() const { return roundedUp(widest_); }
    // Without the check for an empty block, size() - 1 would wrap around. The top of the last line
    // already contains the space that topOf() leaves at the ends of pages.
    int height() const { return lines_.empty() ? 0 : rounded(topOf(lines_.size() - 1) + lineHeight_); }

    // A turned text never counts as fitting, so it is clipped unless textNoClip is set.
    bool fits(const Rect& area) const {
        return width() <= area.width() && height() <= area.height() && !font_.description().escapement;
    }

    void draw(DeviceContext& device, const Rect& area, std::size_t underlined) const;

    // The flags that affect how a text is broken into lines, and how high the lines are.
    static constexpr unsigned layout =
        textWordBreak | textSingleLine | textExpandTabs | textShortTabs | textExternalLeading | textRightToLeft;
    // LongText::find() can return a block that was built for other alignment flags or page
    // heights, because these do not change where lines break. Set them before calling height(),
    // fits() or draw(), which depend on them through topOf() and firstLineTop().
    void drawAs(unsigned format, const LaidOutText& laidOut) {
        format_ = format;
        onFirstPage_ = laidOut.onFirstPage, page_ = laidOut.page;
    }

private:
    void addParagraph(std::u16string_view text, std::size_t start, int room);
    static int rounded(double pixels) { return static_cast<int>(std::lround(pixels)); }
    double topOf(std::size_t line) const;

    double widthOf(const TextParagraph& paragraph, std::size_t first, std::size_t end) const;
    template <class Use>
    void forEachColumn(const TextParagraph& paragraph, std::size_t first, std::size_t end, Use use) const;

    int firstLineTop(const Rect& area, int height) const;
    double lineLeft(double width, const Rect& area) const;
    double blankSpacing(const LineOfText& line, const Rect& area) const;
    void drawLine(DeviceContext& device, const LineOfText& line, const Rect& area, int top) const;
    void drawTurned(DeviceContext& device, const Rect& area) const;
    void underline(DeviceContext& device, const LineOfText& line, const Rect& area, int top,
                   std::size_t character) const;

    // Only ever raises widest_, so it must start from 0. The constructor for laid out texts can
    // rely on that because it first builds an empty block.
    void findWidest() {
        for (const LineOfText& line : lines_) widest_ = std::max(widest_, line.width);
    }

    // Only a reference, so the font must outlive the block.
    const PreparedFont& font_;
    unsigned format_;
    double lineHeight_, onFirstPage_ = 0, page_ = 0;
    const double tabWidth_;  // the distance between tab stops; 0 without textExpandTabs
    std::vector<LineOfText> lines_;
    double widest_ = 0;
};

TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format)
    : font_(font),
      format_(format),
      lineHeight_(format & textExternalLeading ? font.metrics().lineHeight() : font.metrics().height),
      tabWidth_(
          !(format & textExpandTabs) ? 0 : font.metrics().averageWidth * (format & textShortTabs ? 1 : columnsPerTab)) {
    if (format & textSingleLine) {
        if (!text.empty()) addParagraph(text, 0, room);
        findWidest();
        return;
    }
    // A "\r\n" pair counts as one break, a single '\r' or '\n' as one each. In "a\r\n\r\nb" the
    // paragraphs start at 0, 3 and 5, and the second is empty but still becomes a line. A break at
    // the very end adds no line, because `first` then reaches the size of the text.
    for (std::size_t first = 0; first < text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\r\n", first), text.size());
        addParagraph(text.substr(first, end - first), first, room);
        first = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
    findWidest();
}

// Keeps the line breaks of an earlier layout although the text is now drawn in another font. The
// lines are broken with the font and room of that layout, then each paragraph is converted to the
// new font and its lines are measured again. Breaking with the new font instead could move words
// to other lines.
TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format)
    : TextBlock(font, {}, 0, format) {
    lineHeight_ = laidOut.lineHeight;
    lines_ = TextBlock(*laidOut.font, text, laidOut.room, format).lines_;
    for (LineOfText& line : lines_) {
        line.paragraph = line.paragraph.in(font);
        line.width =
            widthOf(line.paragraph, line.first, line.end) + (line.endsInHyphen ? line.paragraph.hyphen().width : 0);
    }
    findWidest();
}

// Adds the paragraph as a single line if it fits or must not be broken, which includes turned
// texts. An empty paragraph has to produce a line too, since it takes up height.
void TextBlock::addParagraph(std::u16string_view text, std::size_t start, int room) {
    const TextParagraph paragraph(font_, text, (format_ & textRightToLeft) != 0);
    const bool hasTabs = tabWidth_ > 0 && text.find(u'\t') != std::u16string_view::npos;
    const double width = hasTabs ? widthOf(paragraph, 0, text.size()) : paragraph.width();
    // The tolerance keeps a paragraph of 200.0004 pixels on one line in a room of 200.
    const bool fits = width <= room + hairsbreadth || !(format_ & textWordBreak) || format_ & textSingleLine;
    if (fits || font_.description().escapement) {
        lines_.push_back({paragraph, start, 0, text.size(), width, true});
        return;
    }
    const std::vector<TextParagraph::Line> lines = paragraph.linesIn(room, tabWidth_);
    lines_.reserve(lines_.size() + lines.size());
    // The line whose `next` is the length of the paragraph is its last one, which blankSpacing()
    // leaves unstretched.
    for (const TextParagraph::Line& line : lines)
        lines_.push_back(
            {paragraph, start, line.first, line.end, line.width, line.next == text.size(), line.endsInHyphen});
}

// Calls use(first, end, left, width) for each part of the line between tabs. Without tabs, or without textExpandTabs,
// the whole line is one part.
template <class Use>
void TextBlock::forEachColumn(const TextParagraph& paragraph, std::size_t first, std::size_t end, Use use) const {
    double x = 0;
    while (true) {
        // Searching only up to `end` keeps tabs of later lines out. If no tab is left, find()
        // returns npos and `stop` becomes `end`, which finishes the loop after this part.
        const std::size_t tab = tabWidth_ > 0 ? paragraph.text().substr(0, end).find(u'\t', first) : end;
        const std::size_t stop = std::min(tab, end);
        const double width = paragraph.widthOf(first, stop);
        use(first, stop, x, width);
        if (stop == end) return;
        x = TextParagraph::nextTab(x + width, tabWidth_);
        // If the tab was the last character, the next round reports an empty part at the tab stop.
        // That is how a tab at the end still counts in widthOf().
        first = stop + 1;
    }
}

// Each part overwrites `right`, so the right edge of the last part remains. Adding up the widths
// would lose the space that tabs skip.
double TextBlock::widthOf(const TextParagraph& paragraph, std::size_t first, std::size_t end) const {
    double right = 0;
    forEachColumn(paragraph, first, end,
                  [&](std::size_t, std::size_t, double left, double width) { right = left + width; });
    return right;
}

double TextBlock::topOf(std::size_t line) const {
    const auto linesIn = [&](double height) { return std::floor(height / lineHeight_ + hairsbreadth); };
    const double before = linesIn(onFirstPage_), index = static_cast<double>(line);
    // A page lower than one line means that there are no pages to respect. This also keeps
    // `onPage` from being 0 in the division below.
    if (page_ < lineHeight_ || index < before) return index * lineHeight_;
    const double onPage = linesIn(page_), page = std::floor((index - before) / onPage);
    return onFirstPage_ + page * page_ + (index - before - page * onPage) * lineHeight_;
}

// Only single-line texts are aligned vertically, and textMiddle wins over textBottom. A text
// higher than the area starts above it when centered: 30 pixels in an area of 20 start 5 above its
// top.
int TextBlock::firstLineTop(const Rect& area, int height) const {
    if (!(format_ & textSingleLine)) return area.top;
    if (format_ & textMiddle) return area.top + (area.height() - height) / 2;
    return format_ & textBottom ? area.bottom - height : area.top;
}

// textCenter wins over textRight. A line wider than the area then begins to the left of it.
double TextBlock::lineLeft(double width, const Rect& area) const {
    if (format_ & textCenter) return area.left + (area.width() - width) / 2;
    return format_ & textRight ? area.right - width : area.left;
}

// Returns the pixels to add to each blank of a justified line. A line of 188 pixels with 4 blanks
// in an area of 200 gets 3 per blank. The last line of a paragraph gets none, and a line that is
// too wide is not squeezed.
double TextBlock::blankSpacing(const LineOfText& line, const Rect& area) const {
    if (!(format_ & textJustified) || line.endsParagraph) return 0;
    const double blanks = blanksIn(line.text());
    return blanks > 0 ? std::max(0.0, area.width() - line.width) / blanks : 0;
}

void TextBlock::drawLine(DeviceContext& device, const LineOfText& line, const Rect& area, int top) const {
    const double left = lineLeft(line.width, area), spacing = blankSpacing(line, area);
    const auto write = [&](TextLine written, double x, double width) {
        if (written.text.empty()) return;
        written.left = left + x;
        written.top = top;
        written.width = width + spacing * blanksIn(written.text);
        written.color = device.state().textColor;
        written.blankSpacing = spacing;
        device.write(written);
    };
    if (tabWidth_ > 0 && line.text().find(u'\t') != std::u16string_view::npos)
        forEachColumn(line.paragraph, line.first, line.end,
                      [&](std::size_t first, std::size_t end, double x, double width) {
                          write(line.paragraph.lineOf(first, end), x, width);
                      });
    else
        write(line.paragraph.lineOf(line.first, line.end), 0, line.width);
    if (!line.endsInHyphen) return;
    const TextLine hyphen = line.paragraph.hyphen();
    // The width of the line already includes the hyphen, so its own width is subtracted to find
    // its left edge. With 188 pixels, 4 blanks widened by 3 and a hyphen of 5, it starts at 195
    // and ends at 200.
    write(hyphen, line.width + spacing * blanksIn(line.text()) - hyphen.width, hyphen.width);
}

// Draws lines that are turned. The box around them is aligned in `area` like a text that is not turned.
void TextBlock::drawTurned(DeviceContext& device, const Rect& area) const {
    const int escapement = font_.description().escapement;
    const TurnedBox box = turnedBox(width(), height(), escapement);
    const int high = static_cast<int>(std::lround(box.bottom - box.top));
    // turnedBox() puts the corner of the text at 0, 0, so the box can reach to negative
    // coordinates. Subtracting its left and top edges turns the aligned corner of the box into the
    // starting point of the first line.
    double x = lineLeft(box.right - box.left, area) - box.left;
    double y = firstLineTop(area, high) - box.top;
    for (const LineOfText& line : lines_) {
        TextLine written = line.paragraph.lineOf(line.first, line.end);
        written.left = x;
        written.top = static_cast<int>(std::lround(y));
        written.width = line.width;
        written.color = device.state().textColor;
        device.write(written);
        // The next line is one line height away at a right angle to the writing direction. At an
        // escapement of 900, a quarter turn, the text runs upwards and the next line is to its
        // right. `y` is only rounded for writing, so rounding errors do not add up.
        x += lineHeight_ * std::sin(radians(escapement));
        y += lineHeight_ * std::cos(radians(escapement));
    }
}

// `character` is an index in the paragraph and must be on the line, which draw() checks. The
// blanks before it are counted because placesOn() is not given the extra spacing of justified
// lines.
void TextBlock::underline(DeviceContext& device, const LineOfText& line, const Rect& area, int top,
                          std::size_t character) const {
    const double left =
        lineLeft(line.width, area) + blankSpacing(line, area) * blanksIn(line.text().substr(0, character - line.first));
    const int baseline = top + font_.metrics().ascent + 1;
    for (const auto& [begin, end] : line.paragraph.placesOn(line.first, line.end).areasOf(character, character + 1))
        device.fill({static_cast<int>(std::lround(left + begin)), baseline, static_cast<int>(std::lround(left + end)),
                     baseline + 1},
                    device.state().textColor);
}

void TextBlock::draw(DeviceContext& device, const Rect& area, std::size_t underlined) const {
    if (font_.description().escapement) return drawTurned(device, area);
    const Rect seen = device.reach();
    const int firstTop = firstLineTop(area, height());
    // The tops never decrease from line to line, so partition_point() can find the first visible
    // line by binary search. This matters for texts over many pages, which are drawn again for
    // each page.
    const auto isAbove = [&](std::size_t line) { return firstTop + rounded(topOf(line)) + lineHeight_ <= seen.top; };
    const auto all = std::views::iota(std::size_t{0}, lines_.size());
    for (std::size_t i = std::ranges::partition_point(all, isAbove) - all.begin(); i < lines_.size(); ++i) {
        const LineOfText& line = lines_[i];
        const int top = firstTop + rounded(topOf(i));
        if (top >= seen.bottom) break;
        if (top + lineHeight_ > seen.top) {
            drawLine(device, line, area, top);
            // If the underlined character is before this paragraph, the unsigned subtraction wraps
            // around to a huge number, and the test against line.end fails as it should.
            const std::size_t place = underlined - line.start;
            if (place >= line.first && place < line.end) underline(device, line, area, top, place);
        }
    }
}

}  // namespace

// Removes the marks and remembers which character they underline. "Save && &Exit" becomes "Save &
// Exit" with `underlined` at 7, the index of the E in the new text. If several characters are
// marked, the last one wins, and a single '&' at the end is dropped.
MnemonicText readMnemonics(std::u16string_view marked) {
    MnemonicText read;
    read.text.reserve(marked.size());
    for (std::size_t i = 0; i < marked.size(); ++i) {
        if (marked[i] == u'&') {
            if (++i == marked.size()) break;
            if (marked[i] != u'&') read.underlined = read.text.size();
        }
        read.text += marked[i];
    }
    return read;
}

void drawLine(DeviceContext& device, Point corner, std::u16string_view line) {
    // The area is empty, so the text is only positioned by its corner, and without textNoClip
    // nothing of it would be visible.
    drawText(device, line, Rect{corner.x, corner.y, corner.x, corner.y}, textSingleLine | textNoClip | textNoMnemonics);
}

namespace {

// Two handles can differ and still stand for the same font, so the fonts are compared, with faces
// by address. If just one handle is null, they are not the same. The casts require that each
// handle points to a FaceFont.
bool areSame(const FontHandle& one, const FontHandle& other) {
    if (one == other || !one || !other) return one == other;
    const auto& first = static_cast<const FaceFont&>(*one);
    const auto& second = static_cast<const FaceFont&>(*other);
    return &first.face == &second.face && first.size == second.size && first.description() == second.description();
}

// A long text that has been broken into lines. If it continues over many pages, it is measured and drawn for each of
// them, so the last few long texts are kept.
class LongText {
public:
    LongText(const FontHandle& font, std::u16string_view text, int room, unsigned format, const LaidOutText& laidOut)
        : text_(text),
          font_(font),
          laidOut_(laidOut),
          room_(room),
          format_(format & TextBlock::layout),
          block_(laidOut.font ? TextBlock(*font_, text_, laidOut_, format) : TextBlock(*font_, text_, room, format)) {}
    // The list in find() creates its entries in place and never moves them, so no copy is needed.
    LongText(const LongText&) = delete;
    LongText& operator=(const LongText&) = delete;

    // Page heights and alignment flags are left out on purpose, since drawAs() sets them for each
    // use. The text is compared last, when the cheaper tests have passed.
    bool holds(const FontHandle& font, std::u16string_view text, int room, unsigned format,
               const LaidOutText& laidOut) const {
        return (laidOut.font ? laidOut_.room == laidOut.room : room_ == room) &&
               laidOut_.lineHeight == laidOut.lineHeight && format_ == (format & TextBlock::layout) &&
               areSame(laidOut_.font, laidOut.font) && areSame(font_, font) &&
               std::equal(text_.begin(), text_.end(), text.begin(), text.end());
    }

    static constexpr std::size_t least = 4000;  // in characters, about one page; shorter texts are not kept
    static TextBlock& find(const FontHandle& font, std::u16string_view text, int room, unsigned format,
                           const LaidOutText& laidOut) {
        constexpr std::size_t most = 4;
        // Each thread has its own list, so no lock is needed even though drawAs() changes the
        // blocks. The reference that find() returns is valid until a later call in the same thread
        // drops the entry.
        static thread_local std::list<LongText> kept;
        const auto known = std::ranges::find_if(
            kept, [&](const LongText& each) { return each.holds(font, text, room, format, laidOut); });
        if (known != kept.end()) return known->block_;
        // Drops the entry that was added first, even if it was used recently, because a hit does
        // not change the order.
        if (kept.size() == most) kept.pop_front();
        return kept.emplace_back(font, text, room, format, laidOut).block_;
    }

private:
    // Members are initialized in the order of their declaration, so the text, font and layout must
    // stay above `block_`, which is built from them and refers to the font.
    const std::u16string text_;
    const FontHandle font_;
    const LaidOutText laidOut_;
    const int room_;
    const unsigned format_;
    TextBlock block_;
};

int drawBlock(DeviceContext& device, Rect& area, unsigned format, const TextBlock& block, std::size_t underlined) {
    // Measuring draws nothing and leaves the left and top edges of the area as they are.
    if (format & textMeasureOnly) {
        area.right = area.left + block.width();
        area.bottom = area.top + block.height();
    } else if (format & textNoClip || block.fits(area)) {
        block.draw(device, area, underlined);
    } else {
        const KeepState keep(device);
        device.setClip(device.clip() & area.movedBy(device.state().origin));
        block.draw(device, area, underlined);
    }
    return block.height();
}

int drawBlock(DeviceContext& device, std::u16string_view text, Rect& area, unsigned format,
              const LaidOutText& laidOut) {
    // `text` can point into `memory` and later into `plain`, so both must live until the block has
    // been drawn.
    std::u16string memory;
    if (format & textSingleLine) text = inOneLine(text, memory);
    MnemonicText plain;
    if (!(format & textNoMnemonics) && text.find(u'&') != std::u16string_view::npos)
        text = (plain = readMnemonics(text)).text;
    const FontHandle font = device.state().font;
    const auto draw = [&](TextBlock& block) {
        block.drawAs(format, laidOut);
        return drawBlock(device, area, format, block, plain.underlined);
    };
    // The length counts after the marks have been removed, and the text in the store has none. The
    // underlined character is therefore passed on separately and need not match.
    if (text.size() >= LongText::least) return draw(LongText::find(font, text, area.width(), format, laidOut));
    TextBlock block =
        laidOut.font ? TextBlock(*font, text, laidOut, format) : TextBlock(*font, text, area.width(), format);
    return draw(block);
}

}  // namespace

// With textMeasureOnly, `area` receives the size of the text. The versions with a constant area
// only return the height.
int drawText(DeviceContext& device, std::u16string_view text, Rect& area, unsigned format) {
    return drawBlock(device, text, area, format, {});
}

int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format) {
    return drawText(device, text, area, format, {});
}

int drawText(DeviceContext& device, std::u16string_view text, const Rect& area, unsigned format,
             const LaidOutText& laidOut) {
    Rect changed = area;
    return drawBlock(device, text, changed, format, laidOut);
}
