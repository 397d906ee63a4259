/*
 * Measures a paragraph, breaks it into lines, and converts between characters and horizontal
 * positions. Text is measured with the plain widths of the font where that is possible, and is
 * shaped otherwise; later methods look at `shaped_` to see which applies. Shaped advances are
 * stored without the scale of the font, so they are multiplied by it when they are read. For a
 * line, `placesOn` lays out its parts from left to right and hands them to `PlacesOnLine`, which
 * finds carets, characters and marked areas. `drawMarkedLine` uses both to draw a line with a
 * highlighted range.
 */
#include "platform/draw/paragraph.h"

#include "platform/draw/face_font.h"
#include "platform/draw/shaper.h"
#include "platform/draw/surface.h"
#include "platform/text/boundaries.h"

#include <cmath>
#include <numeric>

namespace {

// Widths that differ by less count as equal, because sums of fractions are not exact.
constexpr double hairsbreadth = 1e-3;

constexpr bool isBlank(char16_t character) { return character == u' ' || character == u'\t'; }

}  // namespace

// Positions on a line

PlacesOnLine::PlacesOnLine(std::u16string_view paragraph, std::size_t first, std::vector<double> advances,
                           std::vector<PlacedPart> parts, bool isRightToLeft)
    : paragraph_(paragraph),
      first_(first),
      advances_(std::move(advances)),
      parts_(std::move(parts)),
      isRightToLeft_(isRightToLeft) {}

// A part with a single character takes the width of the part, which may differ from the advance of
// the character. In longer parts each space also gets the extra spacing of the part.
double PlacesOnLine::advanceOf(const PlacedPart& part, std::size_t character) const {
    if (part.end - part.first == 1) return part.width;
    return advances_[character - first_] + (paragraph_[character] == u' ' ? part.blankSpacing : 0);
}

// Returns where `character` starts within the part, or where the part ends if `character` is its
// end. Right-to-left text is measured from the right edge: with a left of 10 and a width of 30, a
// character after 10 units starts at 30.
double PlacesOnLine::edgeIn(const PlacedPart& part, std::size_t character) const {
    double passed = part.width;
    if (character < part.end) {
        passed = 0;
        for (std::size_t i = part.first; i < character; ++i) passed += advanceOf(part, i);
    }
    return part.isRightToLeft ? part.left + part.width - passed : part.left + passed;
}

double PlacesOnLine::caretAt(std::size_t character) const {
    // The caret belongs to the character before it, so where the direction changes it stays at the
    // end of the text before. Only at the start of the line does it belong to the character that
    // follows.
    const std::size_t before = character > first_ ? character - 1 : first_;
    for (const PlacedPart& part : parts_)
        if (before >= part.first && before < part.end) return edgeIn(part, std::max(character, part.first));
    return isRightToLeft_ ? left() : right();
}

// Returns the character boundary nearest to x. With two characters of width 10 and x at 14, the
// first takes 10 away, and the remaining 4 is less than half of the second, so the result is the
// start of the second. Going by `endOfCharacter` avoids a result in the middle of a character that
// has several units.
std::size_t PlacesOnLine::nearestIn(const PlacedPart& part, double x) const {
    // The distance from the start of character `i` to x.
    double left = part.isRightToLeft ? part.left + part.width - x : x - part.left;
    for (std::size_t i = part.first; i < part.end;) {
        const auto next = std::min(part.end, static_cast<std::size_t>(endOfCharacter(paragraph_, static_cast<int>(i))));
        double width = 0;
        for (std::size_t each = i; each < next; ++each) width += advanceOf(part, each);
        if (left < width / 2) return i;
        left -= width;
        i = next;
    }
    return part.end;
}

// The first part that ends to the right of x is taken, so the parts must be in order from left to
// right. Beyond the sides the result is the start or the end of the line, swapped if the paragraph
// runs from right to left.
std::size_t PlacesOnLine::characterAt(double x) const {
    const std::size_t end = first_ + advances_.size();
    if (parts_.empty() || x < left()) return isRightToLeft_ ? end : first_;
    for (const PlacedPart& part : parts_)
        if (x < part.left + part.width) return nearestIn(part, x);
    return isRightToLeft_ ? first_ : end;
}

// One range can give several areas, because neighbours in the text can be apart on the line where
// directions mix. Areas that touch are joined.
std::vector<PlacesOnLine::Area> PlacesOnLine::areasOf(std::size_t first, std::size_t end) const {
    std::vector<Area> areas;
    for (const PlacedPart& part : parts_) {
        const std::size_t from = std::max(first, part.first), to = std::min(end, part.end);
        if (from >= to) continue;
        // The start of a right-to-left part is its right edge, so the two have to be sorted. The
        // braces matter: with a list `minmax` returns values, while with two arguments it would
        // return references to temporaries.
        const auto [left, right] = std::minmax({edgeIn(part, from), edgeIn(part, to)});
        if (!areas.empty() && left - areas.back().right < hairsbreadth)
            areas.back().right = right;
        else
            areas.push_back({left, right});
    }
    return areas;
}

// Paragraphs

TextParagraph::TextParagraph(const PreparedFont& font, std::u16string_view text, bool rightToLeft)
    : font_(&static_cast<const FaceFont&>(font)), text_(text) {
    const std::optional<double> width = font_->plainWidth(text);
    width_ = width.value_or(0);
    // No plain width means that the font can't simply set the characters side by side, so the text
    // has to be shaped.
    if (!width || rightToLeft) shape(directionOf(text, rightToLeft), width.has_value());
}

TextParagraph::TextParagraph(const PreparedFont& font, std::u16string_view text, const TextDirection& direction)
    : font_(&static_cast<const FaceFont&>(font)), text_(text) {
    const std::optional<double> width = font_->plainWidth(text);
    width_ = width.value_or(0);
    shape(direction, width.has_value());
}

void TextParagraph::shape(const TextDirection& direction, bool isPlain) {
    isRightToLeft_ = direction.isRightToLeft;
    // Plain text stays unshaped if none of it runs from right to left. The direction of the
    // paragraph is already stored and still decides where positions beyond the text lie.
    if (isPlain && !direction.hasRightToLeft()) return;
    shaped_ = shapeText(font_->face, text_, direction);
    width_ = widthOf(0, text_.size());
}

double TextParagraph::widthOf(std::size_t first, std::size_t end) const {
    // The width can be read without a check, because `shaped_` is empty only if the whole text has
    // a plain width.
    if (!shaped_) return *font_->plainWidth(text_.substr(first, end - first));
    const auto advances = shaped_->advances().subspan(first, end - first);
    return std::accumulate(advances.begin(), advances.end(), 0.0) * ShapedScale(*font_).across;
}

TextParagraph TextParagraph::in(const PreparedFont& font) const {
    const auto& wanted = static_cast<const FaceFont&>(font);
    // Another face has other glyphs, so the text is measured anew. With the same face only the
    // scale differs: from 1 to 1.5, a width of 100 becomes 150.
    if (&wanted.face != &font_->face) return {font, text_, isRightToLeft_};
    TextParagraph other = *this;
    other.font_ = &wanted;
    other.width_ *= ShapedScale(wanted).across / ShapedScale(*font_).across;
    return other;
}

TextLine TextParagraph::hyphen() const {
    return {.font = font_, .text = hyphenSign, .width = font_->widthOf(hyphenSign)};
}

std::vector<double> TextParagraph::advancesFrom(std::size_t first, std::size_t end) const {
    if (!shaped_) return font_->advancesOf(text_.substr(first, end - first));
    const auto part = shaped_->advances().subspan(first, end - first);
    std::vector<double> advances(part.begin(), part.end());
    for (double& advance : advances) advance *= ShapedScale(*font_).across;
    return advances;
}

// Returns the first tab stop after x. A position just short of a stop counts as being on it: with
// stops every 40, both 40 and 39.9999 lead to 80. `tabWidth` must be greater than zero.
double TextParagraph::nextTab(double x, double tabWidth) {
    return (std::floor(x / tabWidth + hairsbreadth) + 1) * tabWidth;
}

std::vector<TextParagraph::Line> TextParagraph::linesIn(double room, double tabWidth) const {
    const std::vector<double> advances = advancesFrom(0, text_.size());
    const std::vector<std::size_t> breaks = breaksWithoutBlanks(text_);
    auto nextBreak = breaks.begin();
    std::vector<Line> lines;
    lines.reserve(static_cast<std::size_t>(std::min(width_ / std::max(room, 1.0), 1000.0)) + 2);
    Line line = {0, 0, 0, 0};  // the current line, up to the last break so far
    double x = 0, xOfNext = 0;
    for (std::size_t i = 0; i < text_.size();) {
        const std::size_t stop = nextBreak == breaks.end() ? text_.size() : *nextBreak;
        while (i < stop && !isBlank(text_[i])) x += advances[i++];
        const bool endsInHyphen = i == stop && i < text_.size() && text_[i - 1] == softHyphen;
        // A soft hyphen shows only where a line ends, so its width counts for this test and for
        // the line, but isn't added to x.
        const double hyphenWidth = endsInHyphen ? hyphen().width : 0;
        // The line ends at the last break, and x is measured from the start of the next one. With
        // a room of 100, words of 60 and 50 and a space of 5, x reaches 115; the first line is 60
        // wide, and x becomes 115 - 65 = 50. If the line has no earlier break, the word stays
        // whole and extends beyond the room.
        if (x + hyphenWidth > room + hairsbreadth && line.end > line.first) {
            lines.push_back(line);
            line = {line.next, line.next, line.next, 0};
            x -= std::exchange(xOfNext, 0);
        }
        line = {line.first, i, i, x + hyphenWidth, endsInHyphen};
        // Spaces at the end of a line don't count for its width, except in the last line.
        for (; i < text_.size() && isBlank(text_[i]); ++i)
            x = text_[i] == u'\t' && tabWidth > 0 ? nextTab(x, tabWidth) : x + advances[i];
        line.next = i;
        xOfNext = x;
        while (nextBreak != breaks.end() && *nextBreak <= i) ++nextBreak;
    }
    // The last line keeps its blanks at the end, so its width is taken from the whole rest. Empty
    // text still gives one empty line.
    lines.push_back(
        {line.first, text_.size(), text_.size(), line.first == 0 ? width_ : widthOf(line.first, text_.size())});
    return lines;
}

// Returns how many UTF-16 units from `first` fit, counting only whole characters. The result is 0
// if even the first one is too wide, so a caller that loops has to handle that.
std::size_t TextParagraph::lengthIn(double room, std::size_t first) const {
    double width = 0;
    for (std::size_t i = first; i < text_.size();) {
        const auto next = static_cast<std::size_t>(endOfCharacter(text_, static_cast<int>(i)));
        width += widthOf(i, next);
        if (width > room + hairsbreadth) return i - first;
        i = next;
    }
    return text_.size() - first;
}

PlacesOnLine TextParagraph::placesOn(std::size_t first, std::size_t end) const {
    std::vector<double> advances = advancesFrom(first, end);
    std::vector<PlacedPart> parts;
    double x = 0;
    for (const DirectedPart& part : partsOfLine(text_, shaped_ ? shaped_->direction() : TextDirection(), first, end)) {
        // The advances begin with the line, while the parts count from the start of the paragraph.
        const auto from = advances.begin() + static_cast<std::ptrdiff_t>(part.first - first);
        const double width = std::accumulate(from, from + static_cast<std::ptrdiff_t>(part.end - part.first), 0.0);
        parts.push_back({part.first, part.end, x, width, part.isRightToLeft});
        x += width;
    }
    return {text_, first, std::move(advances), std::move(parts), isRightToLeft_};
}

// Position, width and colour are left to the caller. The line only points to the shaped text, so
// the paragraph must outlive it.
TextLine TextParagraph::lineOf(std::size_t first, std::size_t end) const {
    return {.font = font_, .text = text_.substr(first, end - first), .shaped = shaped_.get(), .first = first};
}

void drawMarkedLine(DeviceContext& device, const TextParagraph& paragraph, std::size_t first, std::size_t end,
                    Point corner, std::size_t markedFirst, std::size_t markedEnd) {
    TextLine line = paragraph.lineOf(first, end);
    if (line.text.empty()) return;
    const PlacesOnLine places = paragraph.placesOn(first, end);
    line.left = corner.x;
    line.top = corner.y;
    line.width = places.right();
    line.color = device.state().textColor;
    // The whole line is drawn normally first. The highlight then covers the marked areas, and the
    // line is drawn again in the other colour, clipped to them. A letter that crosses the edge of
    // an area therefore shows both colours, and joined letters keep their form.
    device.write(line);
    const KeepState keep(device);
    Region marked;
    for (const auto& [left, right] : places.areasOf(markedFirst, markedEnd))
        marked |= Region({corner.x + static_cast<int>(left), corner.y, corner.x + static_cast<int>(right),
                          corner.y + line.font->metrics().lineHeight()});
    if (marked.empty()) return;
    device.setClip(marked & device.clip());
    device.fill(marked, systemColor(colorHighlight));
    line.color = systemColor(colorHighlightText);
    device.write(line);
}
