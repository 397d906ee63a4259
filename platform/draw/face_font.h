// The fonts that prepareFont() makes: a face in a certain size.
#pragma once

#include "platform/draw/faces.h"
#include "platform/draw/primitives.h"

#include <numbers>
#include <optional>

struct PlacedGlyph {
    const Face& face;
    unsigned number;
    double x;  // in pixels, from the start of the line
    char16_t character;
};

class FaceFont final : public PreparedFont {
public:
    FaceFont(const FontDescription& description, int dotsPerInch);

    const Face& face;
    double size;         // font size (em), in pixels
    double stretch = 1;  // width of the letters, as a factor of their usual width

    double widthOf(std::u16string_view line) const override;

    // In a plain text, characters are drawn side by side in the order of the text. Their positions come from the tables
    // of their faces. All other texts need the shaper (shaper.h).
    //
    // The advance of each character of a plain text, in pixels.
    std::vector<double> advancesOf(std::u16string_view line) const;

    // Returns the width of a plain text in pixels, or std::nullopt if one of its characters needs the shaper.
    std::optional<double> plainWidth(std::u16string_view line) const;

    // Calls place(PlacedGlyph) for each glyph of a plain text.
    template <class Place>
    void placeGlyphs(const TextLine& line, Place place) const;

    double perUnit() const { return size * stretch / face.unitsPerEm; }  // width of a font unit, in pixels
};

inline const FaceFont& faceFont(const TextLine& line) { return static_cast<const FaceFont&>(*line.font); }

inline bool isControl(char16_t character) { return character < 0x20; }  // such characters have no width

template <class Place>
void FaceFont::placeGlyphs(const TextLine& line, Place place) const {
    const double scale = perUnit();
    int units = 0;
    double others = 0;  // pixels that widened spaces add, and the widths of glyphs from other faces
    char16_t before = 0;
    Face::Glyph glyphBefore;
    for (const char16_t character : line.text) {
        if (isControl(character)) continue;
        const Face::Glyph glyph = face.glyphOf(character);
        if (glyph.number) {
            if (glyphBefore.number) units += face.kerning(before, character, glyphBefore, glyph);
            place(PlacedGlyph{face, glyph.number, units * scale + others, character});
            units += glyph.advance;
            if (character == u' ') others += line.blankSpacing;
        } else if (const Face::FallbackGlyph other = face.fallbackGlyphFor(character); other.face) {
            place(PlacedGlyph{*other.face, other.glyph.number, units * scale + others, character});
            others += other.width() * size * stretch;
        }
        before = character;
        glyphBefore = glyph;
    }
}

// Converts the direction of a text to radians. An escapement is in tenths of a degree, counter-clockwise.
constexpr double radians(int escapement) { return escapement * std::numbers::pi / 1800; }

// The box around a text of this size that is turned around its top left corner. This corner is at 0, 0.
struct TurnedBox {
    double left, top, right, bottom;
};
TurnedBox turnedBox(double width, double height, int escapement);
