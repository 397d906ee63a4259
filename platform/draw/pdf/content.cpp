/*
 * Builds the operators of a PDF page as one growing byte string. Numbers pass through integer
 * helpers that write short decimals, and the setters compare new values with the remembered state,
 * so that repeated settings cost no bytes. Text positions and clips are kept open across calls: a
 * clip can't begin or end inside a text block, so both changes close the text first. Pictures and
 * opacities are recorded when their names are requested, so resources() has to be called after the
 * last of these requests.
 */
#include "platform/draw/pdf/content.h"

#include "platform/draw/pdf/file.h"

#include <array>
#include <charconv>
#include <cmath>
#include <span>

namespace {

void appendWhole(std::string& text, std::int64_t number) {
    // A 64-bit number has at most 20 characters with its sign, so the conversion always fits.
    std::array<char, 24> digits;
    text.append(digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr);
}

// Appends `parts` divided by `unit` as a decimal number.
void appendParts(std::string& text, std::int64_t parts, std::int64_t unit) {
    // The sign is written separately, because the whole part of -0.5 is 0 and would lose it.
    const std::int64_t size = std::abs(parts);
    if (parts < 0) text += '-';
    appendWhole(text, size / unit);
    std::int64_t rest = size % unit;
    if (rest) text += '.';
    // `unit` must be a power of ten. With 1050 parts and unit 1000, the rest 50 gives the digit 0
    // at unit 100 and 5 at unit 10, so the result is 1.05.
    while (rest) {
        unit /= 10;
        text += static_cast<char>('0' + rest / unit);
        rest %= unit;
    }
}

constexpr int thousandths = 1000;

}  // namespace

void appendNumber(std::string& text, double number, int decimals) {
    std::int64_t unit = 1;
    for (int i = 0; i < decimals; ++i) unit *= 10;
    constexpr double largest = 1e9;
    // The limit keeps the product within 64 bits: with six decimals, it is at most 1e15.
    appendParts(text, std::llround(std::clamp(number, -largest, largest) * static_cast<double>(unit)), unit);
}

PdfContent& PdfContent::operator<<(int number) {
    appendWhole(bytes_, number);
    bytes_ += ' ';
    return *this;
}

PdfContent& PdfContent::operator<<(double number) {
    appendNumber(bytes_, number, 3);
    bytes_ += ' ';
    return *this;
}

PdfContent& PdfContent::operator<<(const Rect& area) {
    // PDF rectangles start at their lower left corner. On a surface 100 high, an area from 10 to
    // 30 gets y 70 and height 20.
    return *this << area.left << turned(area.bottom) << area.width() << area.height();
}

void PdfContent::appendCode(unsigned code) {
    // Codes have two bytes, the high one first. Unescaped brackets or backslashes among them could
    // end or change the string.
    for (const char byte : {static_cast<char>(code >> 8), static_cast<char>(code)}) {
        const bool endsText = byte == '(' || byte == ')' || byte == '\\';
        if (endsText || byte == '\r') bytes_ += '\\';
        bytes_ += byte == '\r' ? 'r' : byte;  // viewers would read a plain \r as \n
    }
}

void PdfContent::concatenate(const std::array<double, 6>& matrix) {
    constexpr std::array<double, 6> nothing = {1, 0, 0, 1, 0, 0};
    if (matrix == nothing) return;
    appendMatrix(matrix);
    bytes_ += "cm\n";
}

void PdfContent::appendMatrix(const std::array<double, 6>& matrix) {
    constexpr int decimals = 6;  // factors can be small, and are multiplied with large coordinates
    for (const double number : matrix) {
        appendNumber(bytes_, number, decimals);
        bytes_ += ' ';
    }
}

void PdfContent::moveText(double x, double y) {
    // Positions are rounded before they are subtracted. Steps of 0.3334 lead to 333, 667 and 1000
    // thousandths, so the distances are 0.333, 0.334 and 0.333, and the error stays below one
    // thousandth.
    const Place place = {std::llround(x * thousandths), std::llround(y * thousandths)};
    // A new text block starts at the origin, so its first distance is the position itself.
    const Place before = textBefore_.value_or(Place());
    if (!textBefore_) bytes_ += "BT ";
    for (const std::int64_t distance : {place.x - before.x, place.y - before.y}) {
        appendParts(bytes_, distance, thousandths);
        bytes_ += ' ';
    }
    bytes_ += "Td";
    textBefore_ = place;
}

void PdfContent::endText() {
    if (!textBefore_) return;
    *this << "ET\n";
    textBefore_.reset();
}

void PdfContent::clipTo(const Region& clip, const Rect& bounds) {
    // If no clip is needed, end the current one. Even if nothing is outside of it, some viewers would cut off thin
    // lines along its edge.
    if (clip.contains(bounds)) return endClip();
    if (clip_ == clip) return;
    endClip();
    // endClip() returns early if there was no clip, so text can still be open here.
    endText();
    *this << "q ";
    for (const Rect& area : clip.rects()) *this << area << "re ";
    *this << "W n\n";
    clip_ = clip;
    // Q will bring back the fill and font that q saved, so the remembered state has to go back
    // with them.
    stateOutsideClip_ = state_;
}

void PdfContent::endClip() {
    if (!clip_) return;
    endText();
    *this << "Q\n";
    clip_.reset();
    state_ = stateOutsideClip_;
}

void PdfContent::setFill(Color color) {
    if (state_.fill == color) return;
    state_.fill = color;
    const unsigned parts[] = {redOf(color), greenOf(color), blueOf(color)};
    const bool isGray = color == grayOf(color);
    for (const unsigned part : std::span(parts).first(isGray ? 1 : 3)) {
        // Some viewers round colours down. With only three or four decimals, some numbers would be too far below the
        // right ones, and such viewers would show darker colours.
        appendNumber(bytes_, part / 255.0, 6);
        bytes_ += ' ';
    }
    bytes_ += isGray ? "g " : "rg ";
}

void PdfContent::setFont(int face, double size) {
    // PdfFaces numbers fonts from 1, so the initial face 0 never hides the first font.
    if (state_.face == face && state_.size == size) return;
    state_.face = face;
    state_.size = size;
    *this << "/F" << face << size << "Tf ";
}

std::string PdfContent::nameOf(int picture) {
    pictures_.insert(picture);
    return "/X" + std::to_string(picture) + ' ';
}

std::string PdfContent::nameOfOpacity(double opacity) {
    // Opacities are rounded to share entries: 0.256 becomes /A26, which resources() defines as
    // 0.26.
    const int hundredths = static_cast<int>(std::lround(opacity * 100));
    opacities_.insert(hundredths);
    return "/A" + std::to_string(hundredths) + ' ';
}

std::string PdfContent::resources(int fonts) const {
    std::string entries = "<</Font " + pdfReference(fonts);
    if (!pictures_.empty()) {
        entries += "/XObject<<";
        for (const int picture : pictures_) entries += "/X" + std::to_string(picture) + ' ' + pdfReference(picture);
        entries += ">>";
    }
    if (!opacities_.empty()) {
        entries += "/ExtGState<<";
        for (const int hundredths : opacities_) {
            entries += "/A" + std::to_string(hundredths) + "<</ca ";
            appendNumber(entries, hundredths / 100.0, 2);
            entries += ">>";
        }
        entries += ">>";
    }
    return entries + ">>";
}
