// The fonts that prepareFont makes: a face in a size.
#pragma once

#include "platform/draw/faces.h"
#include "platform/draw/primitives.h"

#include <numbers>
#include <optional>

struct PlacedGlyph {
    const Face& face;
    unsigned number;
    double x;  // from the start of the line
    char16_t character;
};

class FaceFont final : public PreparedFont {
public:
    FaceFont(const FontDescription& description, int dotsPerInch);

    const Face& face;
    double size;         // height of the letters in pixels,
    double stretch = 1;  // and how much wider than usual they are

    double widthOf(std::u16string_view line) const override;

    // How far each character moves the next one, for a plain text.
    std::vector<double> advancesOf(std::u16string_view line) const;

    // Texts of plain characters are placed from the tables of the face. All others go through the shaper, and have no
    // width here.
    std::optional<double> plainWidth(std::u16string_view line) const;

    // Calls place(PlacedGlyph) for a plain text.
    template <class Place>
    void placeGlyphs(const TextLine& line, Place place) const;

    double perUnit() const { return size * stretch / face.unitsPerEm; }  // pixels across
};

inline const FaceFont& faceFont(const TextLine& line) { return static_cast<const FaceFont&>(*line.font); }

inline bool isControl(char16_t character) { return character < 0x20; }  // takes no room

template <class Place>
void FaceFont::placeGlyphs(const TextLine& line, Place place) const {
    const double scale = perUnit();
    int units = 0;
    double others = 0;  // the room of blanks that were widened, and of signs from other faces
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

// Texts run in a direction given in tenths of a degree, counter-clockwise.
constexpr double radians(int escapement) { return escapement * std::numbers::pi / 1800; }

// The box around a text of this size that is turned around its first corner, which lies at 0, 0.
struct TurnedBox {
    double left, top, right, bottom;
};
TurnedBox turnedBox(double width, double height, int escapement);
