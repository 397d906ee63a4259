#include "platform/draw/shaper.h"

#include "platform/draw/cairo_paint.h"
#include "platform/text/unicode.h"

#include <pango/pangocairo.h>

namespace {

// Pango's time and memory grow fast with the length of a line: a longer one is shaped in pieces.
constexpr std::size_t longestPiece = 4096;

template <class Object>
struct Unref {
    void operator()(Object* object) const { g_object_unref(object); }
};

// Control characters take no room: a blank without width stands for them.
std::u16string withoutControls(std::u16string_view line) {
    std::u16string visible(line);
    std::ranges::replace_if(visible, isControl, u'\u200B');
    return visible;
}

std::vector<int> placesInUtf8(std::u16string_view text) {
    std::vector<int> places;
    int place = 0;
    for (std::size_t i = 0; i <= text.size(); ++i) {
        places.push_back(place);
        if (i == text.size()) break;
        const bool isPair = (text[i] & 0xFC00) == 0xD800 && i + 1 < text.size() && (text[i + 1] & 0xFC00) == 0xDC00;
        if (isPair) {
            places.push_back(place);
            ++i;
        }
        place += isPair ? 4 : isControl(text[i]) || text[i] >= 0x800 ? 3 : text[i] >= 0x80 ? 2 : 1;
    }
    return places;
}

using Context = std::unique_ptr<PangoContext, Unref<PangoContext>>;

Context makeContext(PangoDirection direction) {
    Context context(pango_font_map_create_context(pango_cairo_font_map_get_default()));
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    pango_cairo_context_set_font_options(context.get(), options);
    cairo_font_options_destroy(options);
    pango_context_set_round_glyph_positions(context.get(), FALSE);
    pango_context_set_base_dir(context.get(), direction);
    return context;
}

PangoContext* sharedContext(bool rightToLeft) {
    static thread_local const Context contexts[] = {makeContext(PANGO_DIRECTION_LTR), makeContext(PANGO_DIRECTION_RTL)};
    return contexts[rightToLeft].get();
}

void describeFont(PangoLayout* layout, const FaceFont& font) {
    PangoFontDescription* description = pango_font_description_new();
    pango_font_description_set_family_static(description, font.face.style.family);
    if (font.face.style.condensed) pango_font_description_set_stretch(description, PANGO_STRETCH_CONDENSED);
    if (font.face.bold) pango_font_description_set_weight(description, PANGO_WEIGHT_BOLD);
    if (font.face.italic) pango_font_description_set_style(description, PANGO_STYLE_ITALIC);
    pango_font_description_set_absolute_size(description, font.size * PANGO_SCALE);
    pango_layout_set_font_description(layout, description);
    pango_font_description_free(description);
}

class ShapedLine {
public:
    ShapedLine(const FaceFont& font, std::u16string_view text, const TextLine& spacing = {})
        : utf8_(toUtf8(withoutControls(text))),
          places_(placesInUtf8(text)),
          layout_(pango_layout_new(sharedContext(spacing.rightToLeft))) {
        describeFont(layout_.get(), font);
        PangoAttrList* attributes = pango_attr_list_new();
        pango_attr_list_insert(attributes, pango_attr_font_features_new("liga 0, clig 0"));
        for (std::size_t i = 0; spacing.blankSpacing != 0 && i < text.size(); ++i)
            if (text[i] == u' ') widen(attributes, i, i + 1, spacing.blankSpacing / font.stretch);
        pango_layout_set_attributes(layout_.get(), attributes);
        pango_attr_list_unref(attributes);

        pango_layout_set_single_paragraph_mode(layout_.get(), TRUE);
        if (spacing.rightToLeft) pango_layout_set_auto_dir(layout_.get(), FALSE);
        pango_layout_set_text(layout_.get(), utf8_.data(), static_cast<int>(utf8_.size()));
    }

    PangoLayoutLine* line() const { return pango_layout_get_line_readonly(layout_.get(), 0); }
    const std::vector<int>& places() const { return places_; }
    std::string_view text() const { return utf8_; }

    double width() const {
        PangoRectangle extents;
        pango_layout_line_get_extents(line(), nullptr, &extents);
        return static_cast<double>(extents.width) / PANGO_SCALE;
    }

private:
    void widen(PangoAttrList* attributes, std::size_t first, std::size_t end, double pixels) const {
        PangoAttribute* attribute = pango_attr_letter_spacing_new(static_cast<int>(pixels * PANGO_SCALE));
        attribute->start_index = static_cast<guint>(places_[first]);
        attribute->end_index = static_cast<guint>(places_[end]);
        pango_attr_list_change(attributes, attribute);
    }

    std::string utf8_;
    std::vector<int> places_;  // of each character in it, and of its end
    std::unique_ptr<PangoLayout, Unref<PangoLayout>> layout_;
};

// Calls use(piece) for pieces that can be shaped alone, cut at blanks where there are any.
template <class Use>
void forEachPiece(std::u16string_view line, Use use) {
    while (line.size() > longestPiece) {
        const std::size_t blank = line.rfind(u' ', longestPiece);
        const std::size_t length = blank == std::u16string_view::npos || blank == 0 ? longestPiece : blank;
        use(line.substr(0, length));
        line.remove_prefix(length);
    }
    use(line);
}

// The width of each cluster, kept at the byte where it begins.
std::vector<double> clusterWidths(const ShapedLine& shaped) {
    std::vector<double> widths(static_cast<std::size_t>(shaped.places().back()) + 1);
    for (GSList* node = shaped.line()->runs; node; node = node->next) {
        auto* run = static_cast<PangoGlyphItem*>(node->data);
        const PangoGlyphString* glyphs = run->glyphs;
        for (int i = 0; i < glyphs->num_glyphs; ++i)
            widths[run->item->offset + glyphs->log_clusters[i]] +=
                static_cast<double>(glyphs->glyphs[i].geometry.width) / PANGO_SCALE;
    }
    return widths;
}

}  // namespace

double shapedWidth(const FaceFont& font, std::u16string_view line) {
    double width = 0;
    forEachPiece(line, [&](std::u16string_view piece) { width += ShapedLine(font, piece).width(); });
    return width * font.stretch;
}

std::vector<double> shapedAdvances(const FaceFont& font, std::u16string_view line) {
    std::vector<double> advances;
    forEachPiece(line, [&](std::u16string_view piece) {
        const ShapedLine shaped(font, piece);
        const std::vector<double> widths = clusterWidths(shaped);
        int last = -1;
        for (std::size_t i = 0; i < piece.size(); ++i) {
            const int place = shaped.places()[i];
            advances.push_back(place == last ? 0 : widths[place] * font.stretch);
            last = place;
        }
    });
    return advances;
}

std::vector<double> shapedEdges(const FaceFont& font, std::u16string_view line) {
    std::vector<double> edges;
    double start = 0;
    forEachPiece(line, [&](std::u16string_view piece) {
        const ShapedLine shaped(font, piece);
        if (!edges.empty()) edges.pop_back();
        for (const int place : shaped.places()) {
            int x = 0;
            pango_layout_line_index_to_x(shaped.line(), place, FALSE, &x);
            edges.push_back(start + static_cast<double>(x) / PANGO_SCALE * font.stretch);
        }
        start += shaped.width() * font.stretch;
    });
    return edges;
}

void drawShaped(PathPainter& painter, const TextLine& line) {
    cairo_scale(painter.context, faceFont(line).stretch, 1);
    double x = 0;
    forEachPiece(line.text, [&](std::u16string_view piece) {
        const ShapedLine shaped(faceFont(line), piece, line);
        cairo_move_to(painter.context, x, 0);
        pango_cairo_layout_line_path(painter.context, shaped.line());
        painter.fill();
        x += shaped.width();
    });
}

void forEachRun(const TextLine& line, const std::function<void(const ShapedRun&)>& use) {
    double x = 0;
    forEachPiece(line.text, [&](std::u16string_view piece) {
        const ShapedLine shaped(faceFont(line), piece, line);
        for (GSList* node = shaped.line()->runs; node; node = node->next) {
            const auto* run = static_cast<PangoGlyphItem*>(node->data);
            const auto first = static_cast<std::size_t>(run->item->offset);
            use({run->item->analysis.font, run->glyphs, shaped.text().substr(first, run->item->length),
                 run->item->analysis.level % 2 == 1, x});
            x += static_cast<double>(pango_glyph_string_get_width(run->glyphs)) / PANGO_SCALE;
        }
    });
}
