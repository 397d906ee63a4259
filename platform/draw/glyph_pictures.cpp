#include "platform/draw/glyph_pictures.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <cmath>
#include <map>
#include <mutex>
#include <vector>

namespace {

constexpr double largestKeptSize = 160;
constexpr std::size_t keptBytes = 24 << 20;
constexpr int placesPerPixel = 4;

struct GlyphPicture {
    int left = 0, top = 0;  // from the start of the baseline to the top left corner of the picture; up is positive
    int width = 0, height = 0;
    std::vector<std::uint8_t> coverage;
};

// The pictures of one face in one size. Each glyph has several, one for each fraction of a pixel at which it can begin.
using GlyphSheet = std::vector<std::unique_ptr<const GlyphPicture>>;

struct GlyphPictures {
    std::mutex mutex;  // also protects the font size that is set in each open font file
    std::map<std::tuple<const Face*, long, long>, GlyphSheet> sheets;
    std::size_t bytes = 0;
};

GlyphPictures& glyphPictures() {
    static GlyphPictures pictures;
    return pictures;
}

long sixtyFourths(double pixels) { return std::lround(pixels * 64); }

GlyphPicture drawGlyph(const FaceFont& font, const PlacedGlyph& glyph, int place) {
    const FT_Face file = glyph.face.file();
    GlyphPicture picture;
    // FT_LOAD_TARGET_LIGHT selects a kind of hinting that only moves parts of letters up or down. So letters keep the
    // widths that were measured.
    if (FT_Set_Char_Size(file, sixtyFourths(font.size * font.stretch), sixtyFourths(font.size), 72, 72) != 0 ||
        FT_Load_Glyph(file, glyph.number, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0 ||
        file->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return picture;
    // Hinting can move the accents of capitals above the top of the line, where they would be cut off. So load such
    // glyphs without it.
    FT_BBox box;
    FT_Outline_Get_CBox(&file->glyph->outline, &box);
    if (box.yMax > font.metrics().ascent * 64 && FT_Load_Glyph(file, glyph.number, FT_LOAD_NO_HINTING) != 0)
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

// Mixes a colour into a pixel. `cover` is its opacity, from 0 to 255. Two of the four bytes are computed at once.
std::uint32_t mixed(std::uint32_t under, std::uint32_t color, std::uint32_t cover) {
    constexpr std::uint32_t evenBytes = 0x00FF00FF;
    const std::uint32_t parts = cover + (cover >> 7);  // from 0 to 256, so that a shift can replace a division
    const auto mix = [=](std::uint32_t from, std::uint32_t to) {
        return ((((to & evenBytes) - (from & evenBytes)) * parts >> 8) + from) & evenBytes;
    };
    return mix(under, color) | mix(under >> 8, color >> 8) << 8;
}

void copyPicture(Bitmap& onto, const Rect& clip, const GlyphPicture& picture, int x, int y, std::uint32_t color) {
    const Rect seen = intersection({x, y, x + picture.width, y + picture.height}, clip);
    for (int row = seen.top; row < seen.bottom; ++row) {
        const std::uint8_t* cover = picture.coverage.data() + (row - y) * picture.width + (seen.left - x);
        std::uint32_t* pixels = onto.row(row) + seen.left;
        for (int column = 0; column < seen.width(); ++column)
            if (cover[column]) pixels[column] = mixed(pixels[column], color, cover[column]);
    }
}

}  // namespace

bool drawGlyphPictures(Bitmap& onto, const Region& clip, const TextLine& line) {
    const FaceFont& font = faceFont(line);
    if (font.size * std::max(1.0, font.stretch) > largestKeptSize || !font.face.file()) return false;
    const std::uint32_t color = 0xFF000000 | redOf(line.color) << 16 | greenOf(line.color) << 8 | blueOf(line.color);
    const int baseline = line.top + font.metrics().ascent;
    const Rect bounds = intersection(clip.bounds(), onto.area());

    GlyphPictures& kept = glyphPictures();
    const std::lock_guard lock(kept.mutex);
    if (kept.bytes > keptBytes) {
        kept.sheets.clear();
        kept.bytes = 0;
    }
    const auto sheetOf = [&](const Face& face) {
        GlyphSheet& sheet = kept.sheets[{&face, sixtyFourths(font.size), sixtyFourths(font.size * font.stretch)}];
        if (sheet.empty()) {
            sheet.resize(static_cast<std::size_t>(face.file()->num_glyphs) * placesPerPixel);
            kept.bytes += sheet.size() * sizeof(sheet[0]);
        }
        return &sheet;
    };
    const Face* face = nullptr;
    GlyphSheet* sheet = nullptr;
    font.placeGlyphs(line, [&](const PlacedGlyph& glyph) {
        const double x = line.left + glyph.x;
        if (x > bounds.right + font.size || x < bounds.left - 3 * font.size) return;
        // Always round halves up, even below 0, and even if rounding errors have made them slightly smaller. Otherwise
        // a letter could look different after scrolling.
        constexpr double hairsbreadth = 1e-6;
        const long place = static_cast<long>(std::floor(x * placesPerPixel + 0.5 + hairsbreadth));
        const int column = static_cast<int>(std::floor(double(place) / placesPerPixel));
        const int within = static_cast<int>(place - long(column) * placesPerPixel);
        if (&glyph.face != face) sheet = sheetOf(*(face = &glyph.face));
        std::unique_ptr<const GlyphPicture>& picture = (*sheet)[glyph.number * placesPerPixel + within];
        if (!picture) {
            picture = std::make_unique<GlyphPicture>(drawGlyph(font, glyph, within));
            kept.bytes += picture->coverage.size() + sizeof(GlyphPicture);
        }
        for (const Rect& area : clip.rects())
            copyPicture(onto, intersection(area, bounds), *picture, column + picture->left, baseline - picture->top,
                        color);
    });
    return true;
}
