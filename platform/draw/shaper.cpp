/*
 * Shapes texts with Pango, keeps the results and draws lines from them. ShapedText splits its text
 * by direction and length, lets Pango find fonts and glyphs for each piece, and then shares the
 * widths of the glyphs among the characters. This happens at one fixed size without hinting, and
 * drawShaped() scales the glyphs to the font of the line. forEachRun() cuts the glyphs of one line
 * out of the items and passes them on in the order in which they stand. Pango counts bytes of
 * UTF-8, so `places_` connects these to the positions in the UTF-16 text.
 */
#include "platform/draw/shaper.h"

#include "platform/draw/cairo_paint.h"
#include "platform/draw/paragraph.h"
#include "platform/text/boundaries.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <fontconfig/fontconfig.h>
#include <hb-ot.h>
#include <pango/pangocairo.h>
#include <pango/pangofc-font.h>

#include <unordered_map>

namespace {

// Longer texts are shaped in pieces, because Pango's time and memory grow fast with the length of a text.
constexpr std::size_t longestPiece = 4096;

template <class Object>
struct Unref {
    void operator()(Object* object) const { g_object_unref(object); }
};

// Replaces control characters by zero-width spaces, so that all other characters keep their positions.
std::u16string withoutControls(std::u16string_view text) {
    std::u16string visible(text);
    std::ranges::replace_if(visible, isControl, u'\u200B');
    return visible;
}

// Returns the byte at which each UTF-16 unit begins in the UTF-8 text, and finally the length of
// that text. Both halves of a surrogate pair get the same place. For "a", "é" and an emoji the
// result is 0, 1, 3, 3, 7.
std::vector<int> placesInUtf8(std::u16string_view text) {
    std::vector<int> places;
    places.reserve(text.size() + 1);
    int place = 0;
    for (std::size_t i = 0; i <= text.size(); ++i) {
        places.push_back(place);
        if (i == text.size()) break;
        const bool isLong = isSurrogatePair(text, i);
        if (isLong) {
            places.push_back(place);
            ++i;
        }
        // Control characters count as three bytes, because withoutControls() has replaced them by
        // U+200B, which has three in UTF-8. The two functions have to agree, or all later places
        // are wrong.
        place += isLong ? 4 : isControl(text[i]) || text[i] >= 0x800 ? 3 : text[i] >= 0x80 ? 2 : 1;
    }
    return places;
}

// Each thread has its own context. Hinting and rounding are off because they would fit the widths
// to the pixels of the fixed size, and the errors would show once the glyphs are scaled.
PangoContext* sharedContext() {
    static thread_local const std::unique_ptr<PangoContext, Unref<PangoContext>> shared = [] {
        PangoContext* const context = pango_font_map_create_context(pango_cairo_font_map_get_default());
        cairo_font_options_t* options = cairo_font_options_create();
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        pango_cairo_context_set_font_options(context, options);
        cairo_font_options_destroy(options);
        pango_context_set_round_glyph_positions(context, FALSE);
        return std::unique_ptr<PangoContext, Unref<PangoContext>>(context);
    }();
    return shared.get();
}

void describeFace(PangoContext* context, const Face& face) {
    PangoFontDescription* description = pango_font_description_new();
    // The description only borrows the name. That is enough, because it is freed before this
    // function returns, while the face still exists.
    pango_font_description_set_family_static(description, face.style.family.c_str());
    if (face.style.condensed) pango_font_description_set_stretch(description, PANGO_STRETCH_CONDENSED);
    if (face.bold) pango_font_description_set_weight(description, PANGO_WEIGHT_BOLD);
    if (face.italic) pango_font_description_set_style(description, PANGO_STYLE_ITALIC);
    pango_font_description_set_absolute_size(description, ShapedText::size * PANGO_SCALE);
    pango_context_set_font_description(context, description);
    pango_font_description_free(description);
}

// Returns attributes that turn optional ligatures off, because plain texts, which are not shaped, have none either.
PangoAttrList* attributes() {
    static thread_local PangoAttrList* const list = [] {
        PangoAttrList* const made = pango_attr_list_new();
        pango_attr_list_insert(made, pango_attr_font_features_new("liga 0, clig 0"));
        return made;
    }();
    return list;
}

}  // namespace

// Adjacent characters that have the same font and direction
struct ShapedText::Item {
    // Positions in the UTF-16 text; `end` is behind the last character.
    std::size_t first, end;
    std::uint8_t level;
    // Null if Pango found no font. The item holds its own reference.
    std::unique_ptr<PangoFont, Unref<PangoFont>> font;
    struct Free {
        void operator()(PangoGlyphString* glyphs) const { pango_glyph_string_free(glyphs); }
    };
    std::unique_ptr<PangoGlyphString, Free> glyphs;
};

// Goes through stretches of equal direction level, cuts long ones into pieces and adds the items
// of each piece. The items are therefore in the order of the text, which the searches in
// forEachRun() need. Without levels, the whole text has level 0, from left to right.
ShapedText::ShapedText(const Face& face, std::u16string_view text, const TextDirection& direction)
    : face_(face),
      text_(text),
      direction_(direction),
      utf8_(toUtf8(withoutControls(text))),
      places_(placesInUtf8(text)),
      advances_(text.size()) {
    // The context is shared by all texts of the thread, so the face has to be set again before the
    // items are made.
    describeFace(sharedContext(), face_);
    const auto levelAt = [&](std::size_t i) {
        return direction.levels.empty() ? std::uint8_t{0} : direction.levels[i];
    };
    for (std::size_t first = 0, end = 0; first < text.size(); first = end) {
        const std::uint8_t level = levelAt(first);
        while (end < text.size() && levelAt(end) == level) ++end;
        for (std::size_t start = first; start < end;) {  // pieces end at a space if possible
            std::size_t stop = end;
            if (end - start > longestPiece) {
                // If a stretch starts at 0 and its last space up to 4096 is at 4090, the piece
                // ends there and the next begins with that space. A space at `start` itself
                // doesn't count, as the piece would be empty and the loop would not advance.
                const std::size_t blank = text.rfind(u' ', start + longestPiece);
                stop = blank != text.npos && blank > start ? blank : start + longestPiece;
                // Keeps the two halves of a surrogate pair in one piece.
                if (isLowSurrogate(text[stop])) --stop;
            }
            addItems(start, stop, level);
            start = stop;
        }
    }
    for (const Item& item : items_) measure(item);
}

ShapedText::~ShapedText() = default;

void ShapedText::addItems(std::size_t first, std::size_t end, std::uint8_t level) {
    const auto characterAt = [&](int byte) {
        // Finds the first unit at this byte, which is the first half of a surrogate pair.
        return static_cast<std::size_t>(std::ranges::lower_bound(places_, byte) - places_.begin());
    };
    GList* const found =
        pango_itemize_with_base_dir(sharedContext(), level % 2 == 1 ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR,
                                    utf8_.data(), places_[first], places_[end] - places_[first], attributes(), nullptr);
    for (GList* node = found; node; node = node->next) {
        auto* const item = static_cast<PangoItem*>(node->data);
        // The level from the caller replaces the one that Pango has found, so that glyphs run in
        // the direction that forEachRun() later expects. Odd levels run from right to left.
        item->analysis.level = level;
        PangoGlyphString* const glyphs = pango_glyph_string_new();
        // Pango also gets the whole text, because the form of a letter can depend on its
        // neighbours outside the item.
        pango_shape_full(utf8_.data() + item->offset, item->length, utf8_.data(), static_cast<int>(utf8_.size()),
                         &item->analysis, glyphs);
        items_.push_back({characterAt(item->offset), characterAt(item->offset + item->length), level,
                          std::unique_ptr<PangoFont, Unref<PangoFont>>(
                              item->analysis.font ? PANGO_FONT(g_object_ref(item->analysis.font)) : nullptr),
                          std::unique_ptr<PangoGlyphString, Item::Free>(glyphs)});
        pango_item_free(item);
    }
    g_list_free(found);
}

// Adds the widths of the glyphs to `advances_`. Glyphs are stored from left to right, so an item
// that runs from right to left is read backwards; either way the characters come in the order of
// the text. Each cluster, which is a group of glyphs for the same characters, shares its width
// equally: if one glyph of width 12 stands for two letters, each gets 6.
void ShapedText::measure(const Item& item) {
    const PangoGlyphString& glyphs = *item.glyphs;
    const int start = places_[item.first], step = item.level % 2 == 1 ? -1 : 1;
    std::size_t character = item.first, last = item.first;
    // The characters that share the current glyphs. A letter with its marks counts as one.
    std::vector<std::size_t> sharing;
    for (int i = step > 0 ? 0 : glyphs.num_glyphs - 1; i >= 0 && i < glyphs.num_glyphs;) {
        const int cluster = glyphs.log_clusters[i];
        double width = 0;
        for (; i >= 0 && i < glyphs.num_glyphs && glyphs.log_clusters[i] == cluster; i += step)
            width += static_cast<double>(glyphs.glyphs[i].geometry.width) / PANGO_SCALE;
        const bool isLast = i < 0 || i == glyphs.num_glyphs;
        // The bytes before the next cluster belong to this one. Clusters count from the start of
        // the item, and the last one extends to its end.
        const int next = isLast ? places_[item.end] : start + glyphs.log_clusters[i];
        sharing.clear();
        while (character < item.end && places_[character] < next) {
            sharing.push_back(last = character);
            // Steps over a letter together with its marks, so the marks get no width of their own.
            character = static_cast<std::size_t>(endOfCharacter(text_, static_cast<int>(character)));
        }
        // This happens if a mark has a cluster of its own: the step over its letter has already
        // passed it.
        if (sharing.empty()) sharing.push_back(last);  // these glyphs belong to the last character, too
        for (const std::size_t each : sharing) advances_[each] += width / static_cast<double>(sharing.size());
    }
}

// Passes on the glyphs of the item between `first` and `end`, and returns the x at which the next
// item begins. Both positions have to lie within the item.
double ShapedText::useItem(const Item& item, std::size_t first, std::size_t end, double x, double blankSpacing,
                           const std::function<void(const Run&)>& use) const {
    const int start = places_[item.first], from = places_[first] - start, to = places_[end] - start;
    std::vector<PangoGlyphInfo> glyphs;
    std::vector<int> clusters;
    int width = 0;
    for (int i = 0; i < item.glyphs->num_glyphs; ++i) {
        const int cluster = item.glyphs->log_clusters[i];
        // The first character of a cluster decides. If a line ends inside a cluster, the glyphs
        // stay whole and go to the part where the cluster begins.
        if (cluster < from || cluster >= to) continue;
        // Work on copies, because the spacing below belongs to one line while the item can serve
        // many.
        glyphs.push_back(item.glyphs->glyphs[i]);
        // Counts from the start of the part, to match `text` below: in a part from byte 5, cluster
        // 7 becomes 2.
        clusters.push_back(cluster - from);
        PangoGlyphInfo& glyph = glyphs.back();
        if (utf8_[static_cast<std::size_t>(start + cluster)] == ' ')
            glyph.geometry.width += static_cast<int>(blankSpacing * PANGO_SCALE);
        width += glyph.geometry.width;
    }
    PangoGlyphString part = {
        .num_glyphs = static_cast<int>(glyphs.size()), .glyphs = glyphs.data(), .log_clusters = clusters.data()};
    const std::string_view text =
        std::string_view(utf8_).substr(static_cast<std::size_t>(start + from), static_cast<std::size_t>(to - from));
    // The run refers to local arrays, so `use` must not keep its glyphs after it returns.
    if (!glyphs.empty()) use({item.font.get(), &part, text, item.level % 2 == 1, x});
    return x + static_cast<double>(width) / PANGO_SCALE;
}

void ShapedText::forEachRun(std::size_t first, std::size_t end, double blankSpacing,
                            const std::function<void(const Run&)>& use) const {
    double x = 0;
    for (const DirectedPart& part : partsOfLine(text_, direction_, first, end)) {
        // Find the items that meet the part. With items 0-5, 5-9 and 9-12, a part 6-10 needs the
        // last two, and useAt() cuts them to 6-9 and 9-10.
        const auto begin = std::ranges::upper_bound(items_, part.first, {}, &Item::end);
        const auto behind = std::ranges::lower_bound(items_, part.end, {}, &Item::first);
        const auto useAt = [&](const Item& item) {
            x = useItem(item, std::max(item.first, part.first), std::min(item.end, part.end), x, blankSpacing, use);
        };
        // From right to left, the item that comes last in the text stands leftmost, so begin with
        // it.
        if (part.isRightToLeft)
            std::for_each(std::reverse_iterator(behind), std::reverse_iterator(begin), useAt);
        else
            std::for_each(begin, behind, useAt);
    }
}

// The cache of shaped texts

namespace {

struct ShapedTexts {
    // The kept texts, by the hash of the text and its face
    std::unordered_multimap<std::size_t, std::shared_ptr<const ShapedText>> texts;
    // Length of all kept texts together, in UTF-16 units
    std::size_t characters = 0;
};

}  // namespace

std::shared_ptr<const ShapedText> shapeText(const Face& face, std::u16string_view text,
                                            const TextDirection& direction) {
    constexpr std::size_t keptCharacters = 200'000;  // their glyphs need some ten megabytes of memory
    static thread_local ShapedTexts kept;
    // The direction is not in the hash, and different texts can have equal hashes, so holds()
    // compares everything below.
    const std::size_t hash = std::hash<std::u16string_view>()(text) ^ std::hash<const Face*>()(&face);
    const auto [first, end] = kept.texts.equal_range(hash);
    const auto known =
        std::find_if(first, end, [&](const auto& each) { return each.second->holds(face, text, direction); });
    if (known != end) return known->second;
    // The limit is checked before the new text is added, so one text can exceed it, however long
    // it is. Clearing the cache doesn't harm callers, since their shared pointers keep their texts
    // alive.
    if (kept.characters > keptCharacters) {
        kept.texts.clear();
        kept.characters = 0;
    }
    kept.characters += text.size();
    return kept.texts.emplace(hash, std::make_shared<ShapedText>(face, text, direction))->second;
}

// Lines

void forEachRun(const TextLine& line, const std::function<void(const ShapedText::Run&)>& use) {
    // The spacing is in pixels, but drawShaped() scales everything. At a scale of 0.5, 3 pixels
    // have to be 6 units here.
    const double spacing = line.blankSpacing / ShapedScale(faceFont(line)).across;
    line.shaped->forEachRun(line.first, line.first + line.text.size(), spacing, use);
}

// Asks about the font as a whole: it counts as coloured even if the glyphs of a run are plain.
bool isColored(PangoFont* font) {
    hb_face_t* const face = hb_font_get_face(pango_font_get_hb_font(font));
    return hb_ot_color_has_png(face) || hb_ot_color_has_layers(face) || hb_ot_color_has_svg(face);
}

// Returns nothing if the file alone doesn't give the same glyphs: for coloured fonts, for bold
// that is made artificially, and for variable fonts with an axis away from its default, which is 0
// in normalized coordinates.
std::optional<FontFile> fileOf(PangoFont* font) {
    FcPattern* const pattern = pango_fc_font_get_pattern(PANGO_FC_FONT(font));
    FcBool isMadeBold = FcFalse;
    FcPatternGetBool(pattern, FC_EMBOLDEN, 0, &isMadeBold);
    unsigned count = 0;
    const int* const axes = hb_font_get_var_coords_normalized(pango_font_get_hb_font(font), &count);
    const bool isVaried = std::any_of(axes, axes + count, [](int place) { return place != 0; });
    FcChar8* path = nullptr;
    if (isColored(font) || isMadeBold || isVaried || FcPatternGetString(pattern, FC_FILE, 0, &path) != FcResultMatch)
        return {};
    FontFile origin = {.path = reinterpret_cast<const char*>(path)};
    FcPatternGetInteger(pattern, FC_INDEX, 0, &origin.index);
    return origin;
}

// Shaping shows which other fonts stand in for characters that the face lacks. The family of the
// face comes first, even if no character uses it, and each name appears once. The font has to be a
// FaceFont, as the cast isn't checked.
std::vector<Text> familiesOf(const PreparedFont& font, std::u16string_view text) {
    const Face& face = static_cast<const FaceFont&>(font).face;
    std::vector<Text> families = {fromUtf8(face.style.family)};
    shapeText(face, text, {})->forEachRun(0, text.size(), 0, [&](const ShapedText::Run& run) {
        const std::span glyphs(run.glyphs->glyphs, static_cast<std::size_t>(run.glyphs->num_glyphs));
        // A run with glyphs that Pango marks as unknown is left out, because its font can't show
        // the text.
        const bool isUnknown =
            std::ranges::any_of(glyphs, [](const auto& each) { return (each.glyph & PANGO_GLYPH_UNKNOWN_FLAG) != 0; });
        FcChar8* name = nullptr;
        if (!run.font || isUnknown ||
            FcPatternGetString(pango_fc_font_get_pattern(PANGO_FC_FONT(run.font)), FC_FAMILY, 0, &name) !=
                FcResultMatch)
            return;
        Text family = fromUtf8(reinterpret_cast<const char*>(name));
        if (std::ranges::find(families, family) == families.end()) families.push_back(std::move(family));
    });
    return families;
}

// Returns how far the glyphs lean to the right per unit of height. In cairo y grows downwards,
// hence the sign: xy = -2 and yy = 10 give 0.2, and an upright font gives 0.
double slantOf(PangoFont* font) {
    cairo_matrix_t matrix;
    cairo_scaled_font_get_font_matrix(pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font)), &matrix);
    return -matrix.xy / matrix.yy;
}

// Draws the runs along y = 0, so the caller has to move the origin to the start of the baseline
// first. The context stays scaled afterwards.
void drawShaped(PathPainter& painter, const TextLine& line) {
    const ShapedScale scale(faceFont(line));
    cairo_scale(painter.context, scale.across, scale.down);
    forEachRun(line, [&](const ShapedText::Run& run) {
        if (!run.font) return;
        cairo_move_to(painter.context, run.x, 0);
        // A path has no colours of its own, so coloured glyphs are shown directly, while others
        // are filled by the painter.
        if (isColored(run.font)) return pango_cairo_show_glyph_string(painter.context, run.font, run.glyphs);
        pango_cairo_glyph_string_path(painter.context, run.font, run.glyphs);
        painter.fill();
    });
}
