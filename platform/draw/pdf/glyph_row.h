// Writes glyphs of one face, on one line of text, to a PDF page.
#pragma once

#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/faces.h"
#include "platform/draw/primitives.h"

// Where the baseline of a line begins, and the cosine and sine of its angle.
struct Baseline {
    Baseline(const PdfContent& page, const TextLine& line);
    double x, y, across = 1, up = 0;
};

class GlyphRow {
public:
    // The row begins at a distance of `start` from the beginning of the line. Its letters lean by `slant`, a fraction
    // of their height, and are then made `stretch` times as wide.
    GlyphRow(PdfContent& page, PdfFace& face, const Baseline& baseline, double size, double stretch, double start = 0,
             double slant = 0);
    ~GlyphRow() { page_ << ")]TJ" << (raised_ == 0 ? "" : " 0 Ts") << (isStraight_ ? "\n" : " ET\n"); }
    GlyphRow(const GlyphRow&) = delete;
    GlyphRow& operator=(const GlyphRow&) = delete;

    // Adds a glyph at a distance of `x` pixels from the start of the row. Viewers put each glyph right after the
    // previous one, so a distance is only written if `x` differs from that position.
    void add(unsigned glyph, double x) {
        constexpr int hairsbreadth = 2;  // smaller differences are not visible
        const double place = x * thousandthsPerPixel_;
        const int width = face_.use(glyph), wanted = static_cast<int>(place < 0 ? place - 0.5 : place + 0.5);
        if (std::abs(wanted - end_) > hairsbreadth) {
            page_ << ")" << (end_ - wanted) << "(";
            end_ = wanted;
        }
        page_.appendCode(face_.codeOf(glyph));
        end_ += width;
    }

    void raise(double pixels);  // draws the following glyphs this far above the baseline

    // If the user selects the glyphs that are added between these two calls, viewers copy `text`.
    void beginSpan(std::u16string_view text) { page_ << ")]TJ/Span<</ActualText" << pdfText(text) << ">>BDC[("; }
    void endSpan() { page_ << ")]TJ EMC[("; }

private:
    PdfContent& page_;
    PdfFace& face_;
    const double thousandthsPerPixel_;  // widths of glyphs are in thousandths of the font size
    int end_ = 0;                       // where the last glyph ends, in thousandths of the font size
    double raised_ = 0;
    bool isStraight_;
};
