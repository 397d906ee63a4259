/*
 * Turns a font description into a face, a size in pixels and a stretch, and measures lines with
 * them. The constructor of FaceFont settles these values once; metricsOf() then rounds the line's
 * measures to whole pixels, while text widths stay fractional. widthOf() lays the line out as a
 * paragraph, whereas plainWidth() and advancesOf() add up advances and kerning from the face, with
 * glyphs of other faces where it has none.
 */
#include "platform/draw/font.h"

#include "platform/draw/face_font.h"
#include "platform/draw/paragraph.h"

#include <cmath>
#include <functional>

namespace {

constexpr double defaultPoints = 9;
constexpr int boldFrom = 600;
constexpr double smallestSize = 0.25, largestSize = 16384;

// A positive height covers ascent and descent: 24 with 900 + 300 units and 1000 per em gives a
// size of 20.
double sizeOf(const FontDescription& font, const Face& face, int dotsPerInch) {
    double size = -font.height;
    if (font.height > 0) size = font.height * face.unitsPerEm / (face.ascent + face.descent);
    // Written as a negation so that NaN also gets the default, because std::clamp would let NaN
    // through.
    if (!(std::abs(font.height) > 0)) size = -heightOfPoints(defaultPoints, dotsPerInch);
    return std::clamp(size, smallestSize, largestSize);
}

// The small tolerance keeps a rounding error from adding a pixel: 12.0000001 gives 12, not 13.
int roundedUp(double pixels) { return static_cast<int>(std::ceil(pixels - 1e-6)); }

FontMetrics metricsOf(const FaceFont& font) {
    const double perUnit = font.size / font.face.unitsPerEm;
    FontMetrics metrics;
    metrics.height = std::max(1, roundedUp((font.face.ascent + font.face.descent) * perUnit));
    metrics.ascent = static_cast<int>(std::lround(font.face.ascent * perUnit));
    // Subtracted rather than rounded by itself, so that both parts add up to the height. At 13.33
    // pixels with 800 + 200 of 1000 units, the height is 14, the ascent 11 and the descent 3.
    metrics.descent = metrics.height - metrics.ascent;
    metrics.internalLeading = std::max(0, metrics.height - static_cast<int>(std::lround(font.size)));
    metrics.externalLeading = static_cast<int>(std::lround(font.face.lineGap * perUnit));
    metrics.averageWidth = std::max(1, static_cast<int>(std::lround(font.face.averageWidth * font.perUnit())));
    return metrics;
}

void mix(std::size_t& hash, std::size_t value) { hash = hash * 31 + value; }

}  // namespace

std::size_t std::hash<FontDescription>::operator()(const FontDescription& font) const {
    std::size_t hash = std::hash<Text>()(font.face);
    for (const double number : {font.height, font.width}) mix(hash, std::hash<double>()(number));
    for (const int number : {font.weight, font.escapement, font.italic + 2 * font.underline + 4 * font.strikeOut})
        mix(hash, std::hash<int>()(number));
    return hash;
}

FaceFont::FaceFont(const FontDescription& font, int dotsPerInch)
    : face(findFace(font.face, font.weight >= boldFrom, font.italic)), size(sizeOf(font, face, dotsPerInch)) {
    description_ = font;
    // With a usual average of 10 pixels, a width of 5 gives a stretch of 0.5.
    if (font.width > 0) stretch = std::clamp(font.width / (face.averageWidth * size / face.unitsPerEm), 0.01, 100.0);
    metrics_ = metricsOf(*this);
}

FontHandle prepareFont(const FontDescription& description, int dotsPerInch) {
    return std::make_shared<FaceFont>(description, dotsPerInch);
}

// The result may point into `memory`, which must be empty at the start and outlive it. In "\r\n"
// only the "\n" becomes a space, so the pair gives one space.
std::u16string_view inOneLine(std::u16string_view text, std::u16string& memory) {
    constexpr auto endsLine = [](char16_t character) { return character == u'\r' || character == u'\n'; };
    if (std::none_of(text.begin(), text.end(), endsLine)) return text;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text.substr(i, 2) != u"\r\n") memory += endsLine(text[i]) ? u' ' : text[i];
    return memory;
}

double FaceFont::widthOf(std::u16string_view line) const {
    std::u16string memory;
    return TextParagraph(*this, inOneLine(line, memory)).width();
}

// Returns nothing if a character other than a control character has no glyph in any face.
std::optional<double> FaceFont::plainWidth(std::u16string_view line) const {
    long long units = 0;
    double others = 0;  // widths of glyphs from other faces, at a font size of 1
    char16_t before = 0;
    Face::Glyph glyphBefore;
    for (const char16_t character : line) {
        const Face::Glyph glyph = face.glyphOf(character);
        if (glyph.number) {
            if (glyphBefore.number) units += face.kerning(before, character, glyphBefore, glyph);
            units += glyph.advance;
        } else if (isControl(character)) {
            // `before` stays as it is, so the characters on both sides are still kerned.
            continue;
        } else if (const Face::FallbackGlyph other = face.fallbackGlyphFor(character); other.face) {
            others += other.width();
        } else {
            return {};
        }
        before = character;
        glyphBefore = glyph;
    }
    return static_cast<double>(units) * perUnit() + others * size * stretch;
}

// Kerning goes to the earlier character of a pair, so the sum of the advances before a character
// is its position. Characters without any glyph keep 0.
std::vector<double> FaceFont::advancesOf(std::u16string_view line) const {
    std::vector<double> advances(line.size());
    std::size_t before = line.size();
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (isControl(line[i])) continue;
        const Face::Glyph glyph = face.glyphOf(line[i]);
        if (!glyph.number) {
            const Face::FallbackGlyph other = face.fallbackGlyphFor(line[i]);
            if (other.face) advances[i] = other.width() * size * stretch;
            // The length of the line means that there is no neighbour to kern with.
            before = line.size();
            continue;
        }
        if (before < i)
            advances[before] += face.kerning(line[before], line[i], face.glyphOf(line[before]), glyph) * perUnit();
        advances[i] = glyph.advance * perUnit();
        before = i;
    }
    return advances;
}
