#include "platform/draw/glyph_pictures.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <map>
#include <mutex>
#include <unordered_map>

namespace {

constexpr double largestKeptSize = 160;
constexpr std::size_t keptBytes = 24 << 20;
constexpr int placesPerPixel = 4;

struct GlyphPicture {
    int left = 0, top = 0;  // from the foot of the letter to the corner of the picture; up is positive
    int width = 0, height = 0;
    std::vector<std::uint8_t> coverage;
};

// The pictures of one face in one size, by glyph and place.
using GlyphSheet = std::unordered_map<std::uint32_t, GlyphPicture>;

struct GlyphPictures {
    std::mutex mutex;  // also keeps the size of the files
    std::map<std::tuple<const Face*, long, long>, GlyphSheet> sheets;
    std::size_t bytes = 0;
};

GlyphPictures& glyphPictures() {
    static GlyphPictures pictures;
    return pictures;
}

long sixtyFourths(double pixels) { return std::lround(pixels * 64); }

GlyphPicture drawGlyph(const FaceFont& font, std::uint32_t number, int place) {
    const FT_Face file = font.face.file();
    GlyphPicture picture;
    // Letters are fitted to whole pixels downwards only, so their widths stay as they were measured.
    if (FT_Set_Char_Size(file, sixtyFourths(font.size * font.stretch), sixtyFourths(font.size), 72, 72) != 0 ||
        FT_Load_Glyph(file, number, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0 ||
        file->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return picture;
    FT_Outline_Translate(&file->glyph->outline, place * 64 / placesPerPixel, 0);
    if (FT_Render_Glyph(file->glyph, FT_RENDER_MODE_NORMAL) != 0) return picture;
    const FT_Bitmap& drawn = file->glyph->bitmap;
    picture = {file->glyph->bitmap_left,
               file->glyph->bitmap_top,
               static_cast<int>(drawn.width),
               static_cast<int>(drawn.rows),
               {}};
    for (int y = 0; y < picture.height; ++y) {
        const std::uint8_t* row = drawn.buffer + y * drawn.pitch;
        picture.coverage.insert(picture.coverage.end(), row, row + picture.width);
    }
    return picture;
}

// The product of two parts of 255.
std::uint32_t part(std::uint32_t a, std::uint32_t b) {
    const std::uint32_t product = a * b + 128;
    return (product + (product >> 8)) >> 8;
}

std::uint32_t blend(std::uint32_t under, std::uint32_t color, std::uint32_t cover) {
    if (cover == 255) return color;
    std::uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
        mixed |= (part(color >> shift & 0xFF, cover) + part(under >> shift & 0xFF, 255 - cover)) << shift;
    return mixed;
}

void copyPicture(Bitmap& onto, const Rect& clip, const GlyphPicture& picture, int x, int y, std::uint32_t color) {
    const Rect box = {x, y, x + picture.width, y + picture.height};
    const Rect seen = intersection(box, clip);
    for (int row = seen.top; row < seen.bottom; ++row) {
        const std::uint8_t* cover = picture.coverage.data() + (row - y) * picture.width - x;
        std::uint32_t* pixels = onto.row(row);
        for (int column = seen.left; column < seen.right; ++column)
            if (cover[column]) pixels[column] = blend(pixels[column], color, cover[column]);
    }
}

}  // namespace

bool drawGlyphPictures(Bitmap& onto, const Region& clip, const TextLine& line) {
    const FaceFont& font = faceFont(line);
    if (font.size * std::max(1.0, font.stretch) > largestKeptSize || !font.face.file()) return false;
    const std::uint32_t color = 0xFF000000 | redOf(line.color) << 16 | greenOf(line.color) << 8 | blueOf(line.color);
    const int foot = line.top + font.metrics().ascent;
    const Rect bounds = intersection(clip.bounds(), onto.area());

    GlyphPictures& kept = glyphPictures();
    const std::lock_guard lock(kept.mutex);
    if (kept.bytes > keptBytes) {
        kept.sheets.clear();
        kept.bytes = 0;
    }
    GlyphSheet& sheet = kept.sheets[{&font.face, sixtyFourths(font.size), sixtyFourths(font.size * font.stretch)}];
    font.placeGlyphs(line, [&](std::uint32_t number, double offset) {
        const double x = line.left + offset;
        if (x > bounds.right + font.size || x < bounds.left - 3 * font.size) return;
        const long place = std::lround(x * placesPerPixel);
        const int column = static_cast<int>(std::floor(double(place) / placesPerPixel));
        const int within = static_cast<int>(place - long(column) * placesPerPixel);
        const auto [found, isNew] = sheet.try_emplace(number * placesPerPixel + within);
        if (isNew) {
            found->second = drawGlyph(font, number, within);
            kept.bytes += found->second.coverage.size() + sizeof(GlyphPicture);
        }
        const GlyphPicture& picture = found->second;
        for (const Rect& area : clip.rects())
            copyPicture(onto, intersection(area, bounds), picture, column + picture.left, foot - picture.top, color);
    });
    return true;
}
