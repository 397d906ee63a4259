#include "platform/draw/pdf/texts.h"

#include "platform/draw/cairo_paint.h"
#include "platform/draw/face_font.h"
#include "platform/draw/pdf/glyph_row.h"
#include "platform/draw/pdf/paths.h"
#include "platform/draw/shaper.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <pango/pangocairo.h>

#include <algorithm>
#include <optional>

namespace {

// A group of glyphs that shows one character, or several characters that are joined.
struct Cluster {
    std::span<PangoGlyphInfo> glyphs;
    double left;  // from the start of the run, at a font size of `ShapedText::size`
    std::u16string text;

    bool isUnknown() const {
        return std::ranges::any_of(glyphs, [](const auto& info) { return info.glyph & PANGO_GLYPH_UNKNOWN_FLAG; });
    }
    bool isEmpty() const {
        return std::ranges::all_of(glyphs, [](const auto& info) { return info.glyph == PANGO_GLYPH_EMPTY; });
    }
};

std::vector<Cluster> clustersOf(const ShapedText::Run& run) {
    const std::span glyphs(run.glyphs->glyphs, static_cast<std::size_t>(run.glyphs->num_glyphs));
    const std::span starts(run.glyphs->log_clusters, glyphs.size());
    std::vector<int> ends(starts.begin(), starts.end());
    ends.push_back(static_cast<int>(run.text.size()));
    std::ranges::sort(ends);
    std::vector<Cluster> clusters;
    double left = 0;
    for (std::size_t first = 0, end = 0; first < glyphs.size(); first = end) {
        while (end < glyphs.size() && starts[end] == starts[first]) ++end;
        const auto start = static_cast<std::size_t>(starts[first]);
        const auto next = static_cast<std::size_t>(*std::ranges::upper_bound(ends, starts[first]));
        clusters.push_back(
            {glyphs.subspan(first, end - first), left, std::u16string(fromUtf8(run.text.substr(start, next - start)))});
        for (const PangoGlyphInfo& info : clusters.back().glyphs) left += double(info.geometry.width) / PANGO_SCALE;
    }
    // Some characters only join letters or keep them apart, and have no glyph. Their text is added to the cluster
    // before them, so that it is there when the user copies the text from the PDF. This is not possible at the
    // beginning of a run.
    for (std::size_t i = 0; i < clusters.size(); ++i) {
        const std::size_t before = run.isRightToLeft ? i + 1 : i - 1;
        if (clusters[i].isEmpty() && before < clusters.size()) clusters[before].text += clusters[i].text;
    }
    return clusters;
}

class ShapedWriter {
public:
    ShapedWriter(PdfContent& page, PdfDocument& document, const Region& clip, const TextLine& line)
        : page_(page),
          document_(document),
          clip_(clip),
          line_(line),
          baseline_(page, line),
          font_(faceFont(line)),
          scale_(font_) {}

    void write(const ShapedText::Run& run) {
        // On a machine without any font, no letters can be drawn.
        if (!run.font || !pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(run.font))) return;
        const std::optional<FontFile> origin = fileOf(run.font);
        // Null if the font can't be part of a PDF file. Its letters are then drawn as shapes or pictures.
        PdfFace* const face =
            origin ? document_.faces.of(*origin, hb_font_get_face(pango_font_get_hb_font(run.font))) : nullptr;
        const std::vector<Cluster> clusters = clustersOf(run);
        for (auto first = clusters.begin(); first != clusters.end();) {
            const auto isOther = [&](const Cluster& each) { return each.isUnknown() != first->isUnknown(); };
            const auto end = std::find_if(first, clusters.end(), isOther);
            if (face && !first->isUnknown())
                writeGlyphs(*face, run, {first, end});
            else
                drawGlyphs(run, {first, end});
            first = end;
        }
    }

private:
    void writeGlyphs(PdfFace& face, const ShapedText::Run& run, std::span<const Cluster> clusters) {
        std::optional<GlyphRow> row;
        for (const Cluster& cluster : clusters) {
            if (cluster.isEmpty()) continue;
            if (!row)
                row.emplace(page_, face, baseline_, font_.size, font_.stretch, run.x * scale_.across,
                            slantOf(run.font));
            const bool hasSeveral = run.isRightToLeft && cluster.text.size() > 1;
            const bool isSpan =
                hasSeveral || cluster.glyphs.size() > 1 || !face.standsFor(cluster.glyphs[0].glyph, cluster.text);
            if (isSpan) row->beginSpan(hasSeveral ? std::u16string_view() : cluster.text);
            double x = cluster.left;
            for (const auto& [glyph, place, attributes] : cluster.glyphs) {
                row->raise(-double(place.y_offset) / PANGO_SCALE * scale_.down);
                if (glyph != PANGO_GLYPH_EMPTY)
                    row->add(glyph, (x + double(place.x_offset) / PANGO_SCALE) * scale_.across);
                x += double(place.width) / PANGO_SCALE;
            }
            if (isSpan) row->endSpan();
            if (!hasSeveral) continue;
            row.reset();
            writeUnseenLetters(cluster.text, run.x + cluster.left, x - cluster.left);
        }
    }

    // For letters that are drawn together, such as a ligature, in a text that runs from right to left. Writes an
    // invisible space for each letter, and marks it with this letter (ActualText). Viewers then copy the letter in
    // place of the space. They need the position of each letter to copy the letters in the right order.
    void writeUnseenLetters(std::u16string_view text, double left, double width) {
        const double share = width / static_cast<double>(text.size());
        for (std::size_t end = text.size(); end > 0; left += share) {
            const std::size_t length = end > 1 && isSurrogatePair(text, end - 2) ? 2 : 1;
            end -= length;
            page_.endText();
            page_ << "/Span<</ActualText" << pdfText(text.substr(end, length)) << ">>BDC\n";
            writeUnseenBlank(left, share);
            page_ << "EMC\n";
        }
    }

    void drawGlyphs(const ShapedText::Run& run, std::span<const Cluster> clusters) {
        std::u16string text;
        for (const Cluster& cluster : clusters) text = run.isRightToLeft ? cluster.text + text : text + cluster.text;
        const double left = run.x + clusters[0].left;
        PangoGlyphInfo* const first = clusters.front().glyphs.data();
        const PangoGlyphInfo* const end = clusters.back().glyphs.data() + clusters.back().glyphs.size();
        PangoGlyphString glyphs = {.num_glyphs = static_cast<int>(end - first), .glyphs = first};

        page_.endText();
        page_ << "/Span<</ActualText" << pdfText(text) << ">>BDC\n";
        writeUnseenBlank(left, double(pango_glyph_string_get_width(&glyphs)) / PANGO_SCALE);
        const auto draw = [&](cairo_t* context, auto paint) {
            setCairoColor(context, line_.color);
            moveToBaseline(context, line_);
            cairo_scale(context, scale_.across, scale_.down);
            cairo_move_to(context, left, 0);
            paint(context, run.font, &glyphs);
        };
        if (isColored(run.font))
            placePicture([&](cairo_t* context) { draw(context, pango_cairo_show_glyph_string); });
        else
            drawPaths(page_, document_.file, [&](PathPainter& painter) {
                draw(painter.context, pango_cairo_glyph_string_path);
                painter.fill();
            });
        page_ << "EMC\n";
    }

    // Writes an invisible space that can be selected. Viewers then copy the text that was written as /ActualText before
    // it.
    void writeUnseenBlank(double left, double width) {
        PdfFace* const face = document_.faces.of(font_.face);
        const Face::Glyph blank = font_.face.glyphOf(u' ');
        if (!face || !blank.advance) return;
        const double usual = font_.size * blank.advance / font_.face.unitsPerEm;
        page_ << "3 Tr ";
        GlyphRow(page_, *face, baseline_, font_.size, width * scale_.across / usual, left * scale_.across)
            .add(blank.number, 0);
        page_.endText();
        page_ << "0 Tr\n";
    }

    template <class Draw>
    void placePicture(Draw draw) {
        // Letters can extend beyond the box of their line.
        const Rect box = intersection(boxOf(line_).grownBy(font_.metrics().descent), clip_.bounds());
        Bitmap picture(box.width(), box.height());
        drawOnPixels(picture, picture.area(), picture.area(), [&](cairo_t* context) {
            cairo_translate(context, -box.left, -box.top);
            draw(context);
        });
        document_.pictures.draw(page_, picture, picture.area(), box);
    }

    PdfContent& page_;
    PdfDocument& document_;
    const Region& clip_;
    const TextLine& line_;
    const Baseline baseline_;
    const FaceFont& font_;
    const ShapedScale scale_;
};

}  // namespace

void writeText(PdfContent& page, PdfDocument& document, const Region& clip, const TextLine& line) {
    const FaceFont& font = faceFont(line);
    page.clipTo(clip, boxOf(line));
    page.setFill(line.color);
    if (line.shaped) {
        ShapedWriter writer(page, document, clip, line);
        return forEachRun(line, [&](const ShapedText::Run& run) { writer.write(run); });
    }
    PdfFace* const usual = document.faces.of(font.face);
    if (!usual) return drawPaths(page, document.file, [&](PathPainter& painter) { paintLine(painter, line); });
    const Baseline baseline(page, line);
    std::optional<GlyphRow> row(std::in_place, page, *usual, baseline, font.size, font.stretch);
    const Face* inRow = &font.face;
    double start = 0;
    const auto changeTo = [&](const PlacedGlyph& glyph) {
        row.reset();  // the old row must end before the new one begins
        inRow = &glyph.face;
        start = glyph.x;
        row.emplace(page, *document.faces.of(*inRow), baseline, font.size, font.stretch, start);
    };
    // Whether to write the character of a glyph beside it, so that viewers can copy and find the text. The font names
    // only one character for each glyph, but some Chinese, Japanese and Korean characters share a glyph. In a plain
    // text, these characters always have another `Face` than the line.
    const auto isSpan = [&](const PlacedGlyph& glyph) {
        return &glyph.face != &font.face &&
               !document.faces.of(glyph.face)->standsFor(glyph.number, {&glyph.character, 1});
    };
    font.placeGlyphs(line, [&](const PlacedGlyph& glyph) {
        if (&glyph.face != inRow) changeTo(glyph);
        const bool hasOwnText = isSpan(glyph);
        if (hasOwnText) row->beginSpan({&glyph.character, 1});
        row->add(glyph.number, glyph.x - start);
        if (hasOwnText) row->endSpan();
    });
}
