// The faces that text is drawn with, and what is read from their files: widths, pairs, glyphs.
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
    bool condensed = false;  // the family is a narrow style of another one
    friend auto operator<=>(const FaceStyle&, const FaceStyle&) = default;
};

struct FontFile {
    std::string path;
    int index = 0;  // of the face in it
    friend auto operator<=>(const FontFile&, const FontFile&) = default;
};

FT_FaceRec_* openFontFile(const FontFile& origin);  // null when it cannot be read
void closeFontFile(FT_FaceRec_* file);

// One font file. Everything but the cache of pairs is filled when the file is read, so threads may share a face.
class Face {
public:
    Face(const FaceStyle& style, bool bold, bool italic);
    Face(const Face& replaced, const FontFile& origin);  // that has characters which the other one lacks

    // In units of the font; unitsPerEm of them are the height of the letters.
    struct Glyph {
        std::uint16_t number = 0;  // 0: not in the face, or a character that changes with its neighbours
        std::uint16_t advance = 0;
    };
    Glyph glyphOf(char16_t character) const {
        const GlyphPage* page = pages_[character >> 8].get();
        return page ? (*page)[character & 0xFF] : Glyph();
    }
    // Chinese, Japanese and Korean signs stand side by side too, but few faces have them. Here is the one that takes
    // over, and the glyph in it; null: the character is left to the shaper.
    struct FallbackGlyph {
        const Face* face = nullptr;
        Glyph glyph;

        double width() const { return double(glyph.advance) / face->unitsPerEm; }  // of letters that are 1 high
    };
    FallbackGlyph fallbackGlyphFor(char16_t character) const;

    // How much closer than their widths say two neighbours stand.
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

    FT_FaceRec_* file() const { return file_; }  // for pictures of glyphs; its size is set under their lock
    _cairo_font_face* forCairo() const;          // null when there is no file
    const FontFile& origin() const { return origin_; }
    hb_font_t* shaper() const { return shaper_; }  // null when there is no file

private:
    void open();
    void readMetrics();
    void readCharacters();
    int measurePair(char16_t first, char16_t second, Glyph firstGlyph, Glyph secondGlyph) const;

    using GlyphPage = std::array<Glyph, 256>;
    std::array<std::unique_ptr<GlyphPage>, 256> pages_;

    // Pairs that were met: two glyphs above, the distance below. A newer pair takes the place of an older one.
    static constexpr int pairBits = 13;
    mutable std::array<std::atomic<std::uint64_t>, 1 << pairBits> pairs_ = {};

    // Those that were asked for, by character
    struct StandInPage;
    mutable std::array<std::atomic<StandInPage*>, 256> standIns_ = {};

    FontFile origin_;
    FT_FaceRec_* file_ = nullptr;
    hb_font_t* shaper_ = nullptr;
    mutable std::atomic<_cairo_font_face*> forCairo_ = nullptr;
};

// The face for a name as callers write it; an unknown name has a face too. Faces stay until the program ends.
const Face& findFace(std::u16string_view name, bool bold, bool italic);

std::vector<Text> faceNames();  // that people can choose, in their order
bool canDrawLetters();          // false on a machine without any font
