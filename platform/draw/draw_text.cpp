#include "platform/draw/face_font.h"
#include "platform/draw/paragraph.h"

#include <cmath>
#include <numbers>

namespace {

// Places that differ by less are the same: sums of fractions are never exact.
constexpr double hairsbreadth = 1e-3;
constexpr int columnsPerTab = 8;

struct LineOfText {
    TextParagraph paragraph;
    std::size_t start;       // of it in the text
    std::size_t first, end;  // in the paragraph
    double width;
    bool endsParagraph, endsInHyphen = false;

    std::u16string_view text() const { return paragraph.text().substr(first, end - first); }
};

double blanksIn(std::u16string_view text) { return static_cast<double>(std::ranges::count(text, u' ')); }

int roundedUp(double pixels) { return static_cast<int>(std::ceil(std::min(pixels, 1e9) - hairsbreadth)); }

// How a text lies in a rectangle: where its lines begin and end, and how high it is.
class TextBlock {
public:
    TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format);
    TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format);

    int width() const;
    int height() const { return lines_.empty() ? 0 : rounded(topOf(lines_.size() - 1) + lineHeight_); }

    bool fits(const Rect& area) const {
        return width() <= area.width() && height() <= area.height() && !font_.description().escapement;
    }

    void goOverPages(double onFirst, double page) { onFirstPage_ = onFirst, page_ = page; }
    void draw(DeviceContext& device, const Rect& area, std::size_t underlined) const;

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

    const PreparedFont& font_;
    const unsigned format_;
    double lineHeight_, onFirstPage_ = 0, page_ = 0;
    const double tabWidth_;  // 0: tabs make no columns
    std::vector<LineOfText> lines_;
};

TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format)
    : font_(font),
      format_(format),
      lineHeight_(format & textExternalLeading ? font.metrics().lineHeight() : font.metrics().height),
      tabWidth_(
          !(format & textExpandTabs) ? 0 : font.metrics().averageWidth * (format & textShortTabs ? 1 : columnsPerTab)) {
    if (format & textSingleLine) {
        if (!text.empty()) addParagraph(text, 0, room);
        return;
    }
    for (std::size_t first = 0; first < text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\r\n", first), text.size());
        addParagraph(text.substr(first, end - first), first, room);
        first = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
}

TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format)
    : TextBlock(font, {}, 0, format) {
    lineHeight_ = laidOut.lineHeight;
    lines_ = TextBlock(*laidOut.font, text, laidOut.room, format).lines_;
    for (LineOfText& line : lines_) {
        line.paragraph = line.paragraph.in(font);
        line.width =
            widthOf(line.paragraph, line.first, line.end) + (line.endsInHyphen ? line.paragraph.hyphen().width : 0);
    }
}

void TextBlock::addParagraph(std::u16string_view text, std::size_t start, int room) {
    const TextParagraph paragraph(font_, text, (format_ & textRightToLeft) != 0);
    const bool hasTabs = tabWidth_ > 0 && text.find(u'\t') != std::u16string_view::npos;
    const double width = hasTabs ? widthOf(paragraph, 0, text.size()) : paragraph.width();
    const bool fits = width <= room + hairsbreadth || !(format_ & textWordBreak) || format_ & textSingleLine;
    if (fits || font_.description().escapement) {
        lines_.push_back({paragraph, start, 0, text.size(), width, true});
        return;
    }
    const std::vector<TextParagraph::Line> lines = paragraph.linesIn(room, tabWidth_);
    lines_.reserve(lines_.size() + lines.size());
    for (const TextParagraph::Line& line : lines)
        lines_.push_back(
            {paragraph, start, line.first, line.end, line.width, line.next == text.size(), line.endsInHyphen});
}

// Calls use(first, end, left, width) for the parts between tabs; without tabs for the whole line.
template <class Use>
void TextBlock::forEachColumn(const TextParagraph& paragraph, std::size_t first, std::size_t end, Use use) const {
    double x = 0;
    while (true) {
        const std::size_t tab = tabWidth_ > 0 ? paragraph.text().substr(0, end).find(u'\t', first) : end;
        const std::size_t stop = std::min(tab, end);
        const double width = paragraph.widthOf(first, stop);
        use(first, stop, x, width);
        if (stop == end) return;
        x = TextParagraph::nextTab(x + width, tabWidth_);
        first = stop + 1;
    }
}

double TextBlock::widthOf(const TextParagraph& paragraph, std::size_t first, std::size_t end) const {
    double right = 0;
    forEachColumn(paragraph, first, end,
                  [&](std::size_t, std::size_t, double left, double width) { right = left + width; });
    return right;
}

double TextBlock::topOf(std::size_t line) const {
    const auto linesIn = [&](double height) { return std::floor(height / lineHeight_ + hairsbreadth); };
    const double before = linesIn(onFirstPage_), index = static_cast<double>(line);
    if (page_ < lineHeight_ || index < before) return index * lineHeight_;
    const double onPage = linesIn(page_), page = std::floor((index - before) / onPage);
    return onFirstPage_ + page * page_ + (index - before - page * onPage) * lineHeight_;
}

int TextBlock::width() const {
    double widest = 0;
    for (const LineOfText& line : lines_) widest = std::max(widest, line.width);
    return roundedUp(widest);
}

int TextBlock::firstLineTop(const Rect& area, int height) const {
    if (!(format_ & textSingleLine)) return area.top;
    if (format_ & textMiddle) return area.top + (area.height() - height) / 2;
    return format_ & textBottom ? area.bottom - height : area.top;
}

double TextBlock::lineLeft(double width, const Rect& area) const {
    if (format_ & textCenter) return area.left + (area.width() - width) / 2;
    return format_ & textRight ? area.right - width : area.left;
}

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
    write(hyphen, line.width + spacing * blanksIn(line.text()) - hyphen.width, hyphen.width);
}

// The box around the turned text takes the place that straight text has.
void TextBlock::drawTurned(DeviceContext& device, const Rect& area) const {
    const int escapement = font_.description().escapement;
    const TurnedBox box = turnedBox(width(), height(), escapement);
    const int high = static_cast<int>(std::lround(box.bottom - box.top));
    double x = lineLeft(box.right - box.left, area) - box.left;
    double y = firstLineTop(area, high) - box.top;
    for (const LineOfText& line : lines_) {
        TextLine written = line.paragraph.lineOf(line.first, line.end);
        written.left = x;
        written.top = static_cast<int>(std::lround(y));
        written.width = line.width;
        written.color = device.state().textColor;
        device.write(written);
        x += lineHeight_ * std::sin(radians(escapement));
        y += lineHeight_ * std::cos(radians(escapement));
    }
}

void TextBlock::underline(DeviceContext& device, const LineOfText& line, const Rect& area, int top,
                          std::size_t character) const {
    const double left =
        lineLeft(line.width, area) + blankSpacing(line, area) * blanksIn(line.text().substr(0, character - line.first));
    const int foot = top + font_.metrics().ascent + 1;
    for (const auto& [begin, end] : line.paragraph.placesOn(line.first, line.end).areasOf(character, character + 1))
        device.fill(
            {static_cast<int>(std::lround(left + begin)), foot, static_cast<int>(std::lround(left + end)), foot + 1},
            device.state().textColor);
}

void TextBlock::draw(DeviceContext& device, const Rect& area, std::size_t underlined) const {
    if (font_.description().escapement) return drawTurned(device, area);
    const Rect seen = device.reach();
    const int firstTop = firstLineTop(area, height());
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        const LineOfText& line = lines_[i];
        const int top = firstTop + rounded(topOf(i));
        if (top >= seen.bottom) break;
        if (top + lineHeight_ > seen.top) {
            drawLine(device, line, area, top);
            const std::size_t place = underlined - line.start;
            if (place >= line.first && place < line.end) underline(device, line, area, top, place);
        }
    }
}

}  // namespace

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
    drawText(device, line, Rect{corner.x, corner.y, corner.x, corner.y}, textSingleLine | textNoClip | textNoMnemonics);
}

namespace {

int drawBlock(DeviceContext& device, std::u16string_view text, Rect& area, unsigned format,
              const LaidOutText& laidOut) {
    MnemonicText plain;
    if (!(format & textNoMnemonics) && text.find(u'&') != std::u16string_view::npos)
        text = (plain = readMnemonics(text)).text;
    const DeviceContext::State& state = device.state();
    TextBlock block = laidOut.font ? TextBlock(*state.font, text, laidOut, format)
                                   : TextBlock(*state.font, text, area.width(), format);
    block.goOverPages(laidOut.onFirstPage, laidOut.page);
    if (format & textMeasureOnly) {
        area.right = area.left + block.width();
        area.bottom = area.top + block.height();
    } else if (format & textNoClip || block.fits(area)) {
        block.draw(device, area, plain.underlined);
    } else {
        const KeepState keep(device);
        device.setClip(device.clip() & area.movedBy(device.state().origin));
        block.draw(device, area, plain.underlined);
    }
    return block.height();
}

}  // namespace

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
