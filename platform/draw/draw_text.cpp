#include "platform/draw/face_font.h"

#include <cmath>
#include <numbers>

bool isBlank(char16_t character) { return character == u' ' || character == u'\t'; }

bool breaksBetween(char16_t before, char16_t after) {
    constexpr std::u16string_view neverFirst =
        u"\u3001\u3002\uFF0C\uFF0E\uFF01\uFF1F\uFF09\u300D\u300F\u3011\uFF1A\uFF1B";
    const auto isSign = [](char16_t character) {
        return (character >= 0x2E80 && character <= 0xA4CF) || (character >= 0xAC00 && character <= 0xD7A3) ||
               (character >= 0xF900 && character <= 0xFAFF) || (character >= 0xFF00 && character <= 0xFFEF);
    };
    return (isSign(before) || isSign(after)) && neverFirst.find(after) == std::u16string_view::npos;
}

namespace {

// Places that differ by less are the same: sums of fractions are never exact.
constexpr double hairsbreadth = 1e-3;
constexpr int columnsPerTab = 8;

struct LineOfText {
    std::size_t first, end;
    double width;
    bool endsParagraph;
};

double blanksIn(std::u16string_view text) { return static_cast<double>(std::ranges::count(text, u' ')); }

int roundedUp(double pixels) { return static_cast<int>(std::ceil(std::min(pixels, 1e9) - hairsbreadth)); }

// How a text lies in a rectangle: where its lines begin and end, and how high it is.
class TextBlock {
public:
    TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format);
    TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format);

    int width() const;
    int height() const { return topOf(lines_.size()); }

    bool fits(const Rect& area) const {
        return width() <= area.width() && height() <= area.height() && !font_.description().escapement;
    }

    void draw(DeviceContext& device, const Rect& area, std::size_t underlined) const;

private:
    void addParagraph(std::size_t first, std::size_t end, int room);
    void breakParagraph(std::size_t first, std::size_t end, int room);
    int topOf(std::size_t line) const { return static_cast<int>(std::lround(static_cast<double>(line) * lineHeight_)); }

    double widthOf(std::u16string_view line) const;
    double nextTab(double x) const { return (std::floor(x / tabWidth_ + hairsbreadth) + 1) * tabWidth_; }
    template <class Use>
    void forEachColumn(std::u16string_view line, Use use) const;

    int firstLineTop(const Rect& area, int height) const;
    double lineLeft(const LineOfText& line, const Rect& area) const;
    double blankSpacing(const LineOfText& line, const Rect& area) const;
    std::u16string_view textOf(const LineOfText& line) const { return text_.substr(line.first, line.end - line.first); }
    void drawLine(DeviceContext& device, const LineOfText& line, const Rect& area, int top) const;
    void drawTurned(DeviceContext& device, const Rect& area) const;
    void underline(DeviceContext& device, const LineOfText& line, const Rect& area, int top,
                   std::size_t character) const;

    const FaceFont& font_;
    std::u16string_view text_;
    const unsigned format_;
    double lineHeight_;
    const double tabWidth_;
    std::vector<LineOfText> lines_;
};

TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, int room, unsigned format)
    : font_(static_cast<const FaceFont&>(font)),
      text_(text),
      format_(format),
      lineHeight_(format & textExternalLeading ? font_.metrics().lineHeight() : font_.metrics().height),
      tabWidth_(font_.metrics().averageWidth * (format & textShortTabs ? 1 : columnsPerTab)) {
    if (format & textSingleLine) {
        if (!text.empty()) addParagraph(0, text.size(), room);
        return;
    }
    for (std::size_t first = 0; first < text.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\r\n", first), text.size());
        addParagraph(first, end, room);
        first = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
}

TextBlock::TextBlock(const PreparedFont& font, std::u16string_view text, const LaidOutText& laidOut, unsigned format)
    : TextBlock(font, {}, 0, format) {
    text_ = text;
    lineHeight_ = laidOut.lineHeight;
    lines_ = TextBlock(*laidOut.font, text, laidOut.room, format).lines_;
    for (LineOfText& line : lines_) line.width = widthOf(textOf(line));
}

void TextBlock::addParagraph(std::size_t first, std::size_t end, int room) {
    const double width = widthOf(text_.substr(first, end - first));
    const bool fits = width <= room + hairsbreadth || !(format_ & textWordBreak) || format_ & textSingleLine;
    if (fits || font_.description().escapement)
        lines_.push_back({first, end, width, true});
    else
        breakParagraph(first, end, room);
}

void TextBlock::breakParagraph(std::size_t first, std::size_t end, int room) {
    const std::vector<double> advances = font_.advancesOf(text_.substr(first, end - first));
    std::size_t lineStart = first;
    struct {
        std::size_t end, next;  // where the line may end, and where the next one begins then
        double width, xOfNext;
    } chance = {first, first, 0, 0};
    double x = 0;
    for (std::size_t i = first; i < end; ++i) {
        const char16_t character = text_[i];
        const double before = x;
        x = character == u'\t' && format_ & textExpandTabs ? nextTab(x) : x + advances[i - first];
        if (isBlank(character)) {
            // Blanks at the end of a line take no room.
            if (i == lineStart || !isBlank(text_[i - 1])) chance.end = i, chance.width = before;
            chance.next = i + 1, chance.xOfNext = x;
            continue;
        }
        if (i > lineStart && i != chance.next && breaksBetween(text_[i - 1], character))
            chance = {i, i, before, before};
        if (x <= room + hairsbreadth || chance.end <= lineStart) continue;
        lines_.push_back({lineStart, chance.end, chance.width, false});
        x -= chance.xOfNext;
        lineStart = chance.next;
        chance = {lineStart, lineStart, 0, 0};
    }
    lines_.push_back({lineStart, end, widthOf(text_.substr(lineStart, end - lineStart)), true});
}

// Calls use(text, left, width) for the parts between tabs; without tabs for the whole line. Answers where it ends.
template <class Use>
void TextBlock::forEachColumn(std::u16string_view line, Use use) const {
    double x = 0;
    while (true) {
        const std::size_t tab = format_ & textExpandTabs ? line.find(u'\t') : std::u16string_view::npos;
        const std::u16string_view column = line.substr(0, tab);
        const double width = font_.widthOf(column);
        use(column, x, width);
        if (tab == std::u16string_view::npos) return;
        x = nextTab(x + width);
        line.remove_prefix(tab + 1);
    }
}

double TextBlock::widthOf(std::u16string_view line) const {
    double end = 0;
    forEachColumn(line, [&](std::u16string_view, double left, double width) { end = left + width; });
    return end;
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

double TextBlock::lineLeft(const LineOfText& line, const Rect& area) const {
    if (format_ & textCenter) return area.left + (area.width() - line.width) / 2;
    return format_ & textRight ? area.right - line.width : area.left;
}

double TextBlock::blankSpacing(const LineOfText& line, const Rect& area) const {
    if (!(format_ & textJustified) || line.endsParagraph) return 0;
    const double blanks = blanksIn(textOf(line));
    return blanks > 0 ? std::max(0.0, area.width() - line.width) / blanks : 0;
}

void TextBlock::drawLine(DeviceContext& device, const LineOfText& line, const Rect& area, int top) const {
    const double left = lineLeft(line, area), spacing = blankSpacing(line, area);
    forEachColumn(textOf(line), [&](std::u16string_view column, double x, double width) {
        if (column.empty()) return;
        device.write({.font = &font_,
                      .text = column,
                      .left = left + x,
                      .top = top,
                      .width = width + spacing * blanksIn(column),
                      .color = device.state().textColor,
                      .blankSpacing = spacing,
                      .rightToLeft = (format_ & textRightToLeft) != 0});
    });
}

// The box around the turned text takes the place that straight text has.
void TextBlock::drawTurned(DeviceContext& device, const Rect& area) const {
    const int escapement = font_.description().escapement;
    const TurnedBox box = turnedBox(width(), height(), escapement);
    const int high = static_cast<int>(std::lround(box.bottom - box.top));
    double x = lineLeft({0, 0, box.right - box.left, true}, area) - box.left;
    double y = firstLineTop(area, high) - box.top;
    for (const LineOfText& line : lines_) {
        device.write({.font = &font_,
                      .text = textOf(line),
                      .left = x,
                      .top = static_cast<int>(std::lround(y)),
                      .width = line.width,
                      .color = device.state().textColor});
        x += lineHeight_ * std::sin(radians(escapement));
        y += lineHeight_ * std::cos(radians(escapement));
    }
}

void TextBlock::underline(DeviceContext& device, const LineOfText& line, const Rect& area, int top,
                          std::size_t character) const {
    const std::size_t place = character - line.first;
    const std::vector<double> edges = font_.edgesOf(textOf(line));
    const auto [begin, end] = std::minmax(edges[place], edges[place + 1]);
    const double left = lineLeft(line, area) + blankSpacing(line, area) * blanksIn(textOf(line).substr(0, place));
    const int foot = top + font_.metrics().ascent + 1;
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
        const int top = firstTop + topOf(i);
        if (top >= seen.bottom) break;
        if (top + lineHeight_ > seen.top) {
            drawLine(device, line, area, top);
            if (underlined >= line.first && underlined < line.end) underline(device, line, area, top, underlined);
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
            if (marked[i] != u'&' && read.underlined == std::u16string::npos) read.underlined = read.text.size();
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
    const TextBlock block = laidOut.font ? TextBlock(*state.font, text, laidOut, format)
                                         : TextBlock(*state.font, text, area.width(), format);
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
