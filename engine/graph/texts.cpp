// Texts of a chart: measured and drawn line by line, at any angle.
#include "engine/graph/codes.h"
#include "engine/graph/picture.h"
#include "platform/draw/paragraph.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string>

namespace {

struct Lines {
    // These are views into the text passed to linesOf(), which must outlive them.
    std::vector<std::u16string_view> lines;
    std::vector<double> widths;
    double width = 0, height = 0;
    int lineHeight = 0, ascent = 0;
};

Lines linesOf(const PreparedFont& font, std::u16string_view text) {
    Lines block;
    block.lineHeight = font.metrics().lineHeight();
    block.ascent = font.metrics().ascent;
    // With `<=`, a line break at the end is followed by one more, empty line: "a" and a break give
    // two lines. An empty text gives one line, so callers check for it beforehand.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(u'\n', start), text.size());
        std::u16string_view line = text.substr(start, end - start);
        if (line.ends_with(u'\r')) line.remove_suffix(1);
        block.lines.push_back(line);
        block.widths.push_back(font.widthOf(line));
        block.width = std::max(block.width, block.widths.back());
        start = end + 1;
    }
    block.height = static_cast<double>(block.lines.size()) * block.lineHeight;
    return block;
}

// Rotates offsets from the anchor. The angle is in tenths of a degree, counterclockwise, while y
// grows downwards. With 900, `across` is 0 and `up` is 1, so a point 10 to the right lands 10
// above the anchor.
struct Turn {
    explicit Turn(int escapement)
        : across(std::cos(escapement * std::numbers::pi / 1800)), up(std::sin(escapement * std::numbers::pi / 1800)) {}
    double x(double right, double down) const { return right * across + down * up; }
    double y(double right, double down) const { return down * across - right * up; }
    // The upper left corner of the upright box around a rotated line of text, for drawLine()
    Point cornerOfBox(double left, double top, double width, double height) const {
        // Each minimum tells how far the rotated box reaches to the left of its starting corner or
        // above it. With 900, a width of 40 and a height of 12, `toSide` is 0 and `toTop` is -40.
        const double toSide = std::min(0.0, width * across) + std::min(0.0, height * up);
        const double toTop = std::min(0.0, -width * up) + std::min(0.0, height * across);
        return {static_cast<int>(std::lround(x(left, top) + toSide)),
                static_cast<int>(std::lround(y(left, top) + toTop))};
    }
    double across, up;
};

int digitOf(char16_t unit) {
    if (unit >= u'0' && unit <= u'9') return unit - u'0';
    if (unit >= u'A' && unit <= u'F') return unit - u'A' + 10;
    // 16 is not below any base in use, so it ends the loop in takeCode().
    return 16;
}

// Adds the character whose code begins at `at`, and moves `at` to the end of the code. Codes count modulo 256, and 0
// adds nothing.
void takeCode(std::u16string& out, std::u16string_view text, std::size_t& at, int base, int longest) {
    unsigned code = 0;
    // The limit on digits lets ordinary digits follow a code: "~0650" gives "A" from 065, and then
    // "0". A code of 321 is 65 modulo 256, which is "A" too.
    for (int count = 0; count < longest && at < text.size() && digitOf(text[at]) < base; ++count)
        code = code * static_cast<unsigned>(base) + static_cast<unsigned>(digitOf(text[at++]));
    if (code % 256 != 0) out += static_cast<char16_t>(code % 256);
}

// The upper left corner of the text, relative to its anchor, before it is rotated
std::pair<double, double> cornerOf(const CgrShownText& text, const Lines& block) {
    const double left = text.horizontal == GraphAlignment::center  ? -block.width / 2
                        : text.horizontal == GraphAlignment::right ? -block.width
                                                                   : 0;
    switch (text.vertical) {
        case GraphVertical::bottom:
            return {left, -block.height};
        case GraphVertical::baseline:
            // This puts the baseline of the first line on the anchor; further lines are below it.
            return {left, -block.ascent};
        case GraphVertical::middle:
            return {left, -block.height / 2};
        default:
            return {left, 0};
    }
}

Size turnedSize(const Lines& block, int escapement) {
    const Turn turn(escapement);
    const double width = std::abs(turn.across) * block.width + std::abs(turn.up) * block.height;
    const double height = std::abs(turn.up) * block.width + std::abs(turn.across) * block.height;
    // The cosine of 90 degrees is calculated as a tiny number instead of 0. Without this
    // allowance, a block with a height of 12 could become 13 wide when it is turned upright.
    constexpr double nearlyNothing = 1e-6;
    return {static_cast<int>(std::ceil(width - nearlyNothing)), static_cast<int>(std::ceil(height - nearlyNothing))};
}

}  // namespace

Text grExpandEscapes(std::u16string_view text) {
    if (text.find(u'~') == text.npos) return text;
    std::u16string out;
    for (std::size_t at = 0; at < text.size();) {
        const char16_t unit = text[at++];
        // A tilde at the very end has nothing to escape and is kept as a character.
        if (unit != u'~' || at == text.size()) {
            out += unit;
            continue;
        }
        const char16_t escape = text[at];
        // `at` still points to the digit here, because takeCode() has to read it as part of the
        // number. For letters, it is moved on first.
        if (escape >= u'0' && escape <= u'9') {
            takeCode(out, text, at, 10, 3);
            continue;
        }
        ++at;
        // Setting this bit makes capital letters small, so "~N" and "~n" are the same. The default
        // case adds the original character, and so "~~" gives one tilde.
        switch (escape | 0x20) {
            case u'b':
                out += u'\b';
                break;
            case u'f':
            case u'v':
                out += u'\v';
                break;
            case u'h':
                takeCode(out, text, at, 16, 2);
                break;
            case u'n':
                out += u'\n';
                break;
            case u'o':
                takeCode(out, text, at, 8, 3);
                break;
            case u'r':
                out += u'\r';
                break;
            case u't':
                out += u'\t';
                break;
            default:
                out += escape;
        }
    }
    return Text(out);
}

Size grTextExtent(const FontDescription& font, std::u16string_view text) {
    // The check for an empty text is needed because linesOf() would return one line with its full
    // height.
    return text.empty() ? Size() : turnedSize(linesOf(*prepareFont(font), text), font.escapement);
}

Rect grTextBox(const CgrShownText& text) {
    if (text.text.empty()) return {};
    const Lines block = linesOf(*prepareFont(text.font), text.text);
    const Turn turn(text.font.escapement);
    const auto [left, top] = cornerOf(text, block);
    const Size size = turnedSize(block, text.font.escapement);
    // The middle of the block is rotated around the anchor, and the box is laid around it. This
    // works at any angle, since the middle stays the middle. With 900, a 40 by 12 block and its
    // corner on the anchor, (20, 6) becomes (6, -20), and the 12 by 40 box begins at (0, -40).
    const double middleX = left + block.width / 2, middleY = top + block.height / 2;
    const int x = text.anchor.x + static_cast<int>(std::lround(turn.x(middleX, middleY))) - size.width / 2;
    const int y = text.anchor.y + static_cast<int>(std::lround(turn.y(middleX, middleY))) - size.height / 2;
    return rectAt({x, y}, size);
}

void grDrawText(DeviceContext& device, const CgrShownText& text) {
    if (text.text.empty()) return;
    const KeepState keep(device);
    const FontHandle font = prepareFont(text.font, device.traits().dotsPerInchDown);
    const Lines block = linesOf(*font, text.text);
    const Turn turn(text.font.escapement);
    const auto [blockLeft, blockTop] = cornerOf(text, block);
    // The background is filled before any line is drawn, or it would cover the text. The lines are
    // then drawn without a background of their own.
    if (text.background) device.fill(grTextBox(text), *text.background);
    device.setOpaque(false);
    device.setFont(font);
    device.setTextColor(text.color);
    for (std::size_t i = 0; i < block.lines.size(); ++i) {
        // Each line is aligned within the block, whose corner is already aligned to the anchor. In
        // a block 100 wide, a centered line of 60 has 40 to spare and begins at 20.
        const double spare = block.width - block.widths[i];
        const double x = blockLeft + (text.horizontal == GraphAlignment::right    ? spare
                                      : text.horizontal == GraphAlignment::center ? spare / 2
                                                                                  : 0);
        const double y = blockTop + static_cast<double>(i) * block.lineHeight;
        // The offset of each line is rotated on its own, because drawLine() expects the corner of
        // the upright box around the rotated line.
        const auto [left, top] = turn.cornerOfBox(x, y, block.widths[i], font->metrics().height);
        drawLine(device, {text.anchor.x + left, text.anchor.y + top}, block.lines[i]);
    }
}

Text grFitted(const FontDescription& font, const Text& text, int width) {
    constexpr std::u16string_view dots = u"…";
    const FontHandle prepared = prepareFont(font);
    if (prepared->widthOf(text) <= width) return text;
    // The width of the dots is subtracted first, so that the shortened text still fits with them.
    // If no character fits beside them, the result is empty, without dots.
    const std::size_t length = TextParagraph(*prepared, text).lengthIn(width - prepared->widthOf(dots));
    return length == 0 ? Text(u"") : Text(std::u16string(text.view().substr(0, length)).append(dots));
}

Text grWrapped(const FontDescription& font, const Text& text, int width) {
    const FontHandle prepared = prepareFont(font);
    const TextParagraph paragraph(*prepared, text);
    if (paragraph.width() <= width) return text;
    std::u16string wrapped;
    for (const TextParagraph::Line& line : paragraph.linesIn(width)) {
        // The first line begins at 0 and gets no break before it.
        if (line.first > 0) wrapped += u'\n';
        wrapped += text.view().substr(line.first, line.end - line.first);
        // The hyphen is not in the original text, so it has to be added where a word was divided.
        if (line.endsInHyphen) wrapped += TextParagraph::hyphenSign;
    }
    return Text(wrapped);
}

Text grFittedInLines(const FontDescription& font, const Text& text, int width, int maxLines) {
    const Text wrapped = grWrapped(font, text, width);
    std::u16string_view rest = wrapped;
    std::u16string fitted;
    for (int line = 1; !rest.empty(); ++line) {
        // The last line allowed takes all that is left, with its breaks turned into spaces, and
        // grFitted() shortens it. With 2 lines, "a", "b" and "c" become "a" and "b c", the latter
        // cut with dots if it is too wide.
        const std::size_t end = line < maxLines ? std::min(rest.find(u'\n'), rest.size()) : rest.size();
        std::u16string whole(rest.substr(0, end));
        std::ranges::replace(whole, u'\n', u' ');
        if (line > 1) fitted += u'\n';
        fitted += grFitted(font, Text(whole), width).view();
        // Skips the break as well. After the last line there is none, and the limit keeps this
        // from removing more than is left.
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return Text(fitted);
}
