// The fonts that prepareFont makes: a face in a size.
#pragma once

#include "platform/draw/faces.h"
#include "platform/draw/primitives.h"

#include <numbers>

class FaceFont final : public PreparedFont {
public:
    FaceFont(const FontDescription& description, int dotsPerInch);

    const Face& face;
    double size;         // height of the letters in pixels,
    double stretch = 1;  // and how much wider than usual they are

    double widthOf(std::u16string_view line) const override;
    std::vector<double> edgesOf(std::u16string_view line) const override;

    // How far each character moves the next one, in the order of the text.
    std::vector<double> advancesOf(std::u16string_view line) const;

    // Texts of plain characters are placed from the tables of the face. All others go through the shaper.
    bool isPlain(std::u16string_view line) const;

    // Calls place(number of the glyph, x from the start of the line) for a plain text.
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
    double spacing = 0;
    char16_t before = 0;
    Face::Glyph glyphBefore;
    for (const char16_t character : line.text) {
        if (isControl(character)) continue;
        const Face::Glyph glyph = face.glyphOf(character);
        if (glyphBefore.number) units += face.kerning(before, character, glyphBefore, glyph);
        place(glyph.number, units * scale + spacing);
        units += glyph.advance;
        if (character == u' ') spacing += line.blankSpacing;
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
