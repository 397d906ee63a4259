// Finds the glyphs of Chinese, Japanese and Korean characters, in other faces if necessary.
#include "platform/draw/shaper.h"

#include <hb.h>
#include <pango/pango.h>

#include <map>
#include <mutex>

namespace {

// Returns true for most Chinese, Japanese and Korean characters that look the same whatever their neighbours are.
constexpr bool standsAlone(char16_t sign) {
    return (sign >= 0x3000 && sign <= 0x3029) || (sign >= 0x3041 && sign <= 0x3096) ||
           (sign >= 0x309B && sign <= 0x30FF) || (sign >= 0x3105 && sign <= 0x312F) ||
           (sign >= 0x3400 && sign <= 0x4DBF) || (sign >= 0x4E00 && sign <= 0x9FFF) ||
           (sign >= 0xAC00 && sign <= 0xD7A3) || (sign >= 0xF900 && sign <= 0xFAFF) ||
           (sign >= 0xFF01 && sign <= 0xFFE6);
}

bool hasOutlines(hb_font_t* font) {
    for (const hb_tag_t tag : {HB_TAG('g', 'l', 'y', 'f'), HB_TAG('C', 'F', 'F', ' ')}) {
        hb_blob_t* const table = hb_face_reference_table(hb_font_get_face(font), tag);
        const bool isThere = hb_blob_get_length(table) > 0;
        hb_blob_destroy(table);
        if (isThere) return true;
    }
    return false;
}

const Face* faceFrom(const Face& replaced, const FontFile& origin) {
    static std::mutex mutex;
    static auto& faces = *new std::map<FontFile, std::unique_ptr<const Face>>;
    const std::lock_guard lock(mutex);
    std::unique_ptr<const Face>& face = faces[origin];
    if (!face) face = std::make_unique<Face>(replaced, origin);
    return face->shaper() && hasOutlines(face->shaper()) ? face.get() : nullptr;
}

Face::FallbackGlyph find(const Face& replaced, char16_t sign) {
    // Chinese and Japanese punctuation should come from a font for ideographs. Punctuation gets the font of the
    // character before it, so put an ideograph there.
    constexpr char16_t one = 0x4E00;
    const char16_t text[] = {one, sign};
    Face::FallbackGlyph found;
    ShapedText(replaced, {text, std::size(text)}, {}).forEachRun(1, 2, 0, [&](const ShapedText::Run& run) {
        const std::optional<FontFile> origin = run.font ? fileOf(run.font) : std::nullopt;
        const PangoGlyph glyph = run.glyphs->glyphs[0].glyph;
        if (!origin || slantOf(run.font) != 0 || run.glyphs->num_glyphs != 1 || glyph > 0xFFFF || glyph == 0) return;
        found.face = faceFrom(replaced, *origin);
        if (found.face)
            found.glyph = {static_cast<std::uint16_t>(glyph),
                           static_cast<std::uint16_t>(hb_font_get_glyph_h_advance(found.face->shaper(), glyph))};
    });
    return found;
}

}  // namespace

struct Face::StandInPage {
    std::array<std::atomic<const FallbackGlyph*>, 256> signs = {};
};

Face::FallbackGlyph Face::fallbackGlyphFor(char16_t character) const {
    if (!standsAlone(character)) return {};
    // If two threads look for the same glyph, both use the result that was stored first. Stored results are never
    // freed.
    const auto kept = [](auto& place, auto make) {
        auto* known = place.load(std::memory_order_acquire);
        if (known) return known;
        auto made = make();
        return place.compare_exchange_strong(known, made.get(), std::memory_order_acq_rel) ? made.release() : known;
    };
    StandInPage* const page = kept(standIns_[character >> 8], [] { return std::make_unique<StandInPage>(); });
    return *kept(page->signs[character & 0xFF],
                 [&] { return std::make_unique<const FallbackGlyph>(find(*this, character)); });
}
