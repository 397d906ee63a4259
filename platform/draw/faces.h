// The faces of fonts, and what is read from their files: glyphs, widths and kerning.
#pragma once

#include "platform/text/text.h"

#include <array>
#include <atomic>
#include <compare>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct FT_FaceRec_;
struct hb_font_t;
struct _cairo_font_face;

struct FaceStyle {
    std::string family;
    bool condensed = false;  // the narrow style of the family is used
    friend auto operator<=>(const FaceStyle&, const FaceStyle&) = default;
};

struct FontFile {
    std::string path;
    int index = 0;  // index of the face in the file, which can have several
    friend auto operator<=>(const FontFile&, const FontFile&) = default;
};

FT_FaceRec_* openFontFile(const FontFile& origin);  // returns null if the file can't be read
void closeFontFile(FT_FaceRec_* file);

// One face of a font file. Threads may share it. After the file has been read, only these things change: caches, which
// are safe to share, and the font size and glyph of file(), which glyph_pictures.cpp protects with a lock.
class Face {
public:
    Face(const FaceStyle& style, bool bold, bool italic);
    // Opens the face of a FallbackGlyph. `style`, `bold` and `italic` are copied from the face that it replaces.
    Face(const Face& replaced, const FontFile& origin);

    // Lengths are in units of the font. `unitsPerEm` of them are the font size.
    struct Glyph {
        // The index of the glyph in the font. In the results of glyphOf(), it is 0 if the face lacks the character, or
        // if the character is not one of `plainCharacters` (faces.cpp).
        std::uint16_t number = 0;
        std::uint16_t advance = 0;
    };
    Glyph glyphOf(char16_t character) const {
        const GlyphPage* page = pages_[character >> 8].get();
        return page ? (*page)[character & 0xFF] : Glyph();
    }
    // The glyph of a Chinese, Japanese or Korean character, usually from another face. glyphOf() has no glyphs for
    // these characters. If `face` is null, there is no such glyph either, and only the shaper can draw the text
    // (shaper.h).
    struct FallbackGlyph {
        const Face* face = nullptr;
        Glyph glyph;

        double width() const { return double(glyph.advance) / face->unitsPerEm; }  // at a font size of 1
    };
    FallbackGlyph fallbackGlyphFor(char16_t character) const;

    // The kerning: the distance to add between two neighbouring characters. It is negative if they are drawn closer
    // together.
    int kerning(char16_t first, char16_t second, Glyph firstGlyph, Glyph secondGlyph) const {
        const std::uint32_t pair = std::uint32_t(firstGlyph.number) << 16 | secondGlyph.number;
        std::atomic<std::uint64_t>& place = pairs_[pair * 2654435769u >> (32 - pairBits)];
        const std::uint64_t known = place.load(std::memory_order_relaxed);
        if (known >> 32 == pair) return static_cast<std::int32_t>(known);
        const int distance = measurePair(first, second, firstGlyph, secondGlyph);
        place.store(std::uint64_t(pair) << 32 | std::uint32_t(distance), std::memory_order_relaxed);
        return distance;
    }

    int unitsPerEm = 1000;
    int ascent = 800, descent = 200, lineGap = 0;
    int averageWidth = 500;
    int underlinePosition = -100, underlineThickness = 50, strikeOutPosition = 250;

    const FaceStyle style;
    const bool bold, italic;

    // The open font file, or null. Only glyph_pictures.cpp may set its size or load a glyph, because it has a lock for
    // that.
    FT_FaceRec_* file() const { return file_; }
    _cairo_font_face* forCairo() const;  // null when there is no file
    const FontFile& origin() const { return origin_; }
    hb_font_t* shaper() const { return shaper_; }  // null when there is no file

private:
    void open();
    void readMetrics();
    void readCharacters();
    int measurePair(char16_t first, char16_t second, Glyph firstGlyph, Glyph secondGlyph) const;

    using GlyphPage = std::array<Glyph, 256>;
    std::array<std::unique_ptr<GlyphPage>, 256> pages_;

    // The kerning of pairs that were measured. Each entry has the numbers of both glyphs in its upper half, and their
    // kerning in its lower half. A new pair replaces an older one at the same index.
    static constexpr int pairBits = 13;
    mutable std::array<std::atomic<std::uint64_t>, 1 << pairBits> pairs_ = {};

    // The fallback glyphs that were needed so far, by character.
    struct StandInPage;
    mutable std::array<std::atomic<StandInPage*>, 256> standIns_ = {};

    FontFile origin_;
    FT_FaceRec_* file_ = nullptr;
    hb_font_t* shaper_ = nullptr;
    mutable std::atomic<_cairo_font_face*> forCairo_ = nullptr;
};

// Finds the face for the name of a font. An unknown name gets a replacement. Faces are kept until the process ends.
const Face& findFace(std::u16string_view name, bool bold, bool italic);

std::vector<Text> faceNames();  // the fonts that the user can choose, sorted by name
bool canDrawLetters();          // false on a machine without any font
