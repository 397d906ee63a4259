// Glyphs of one face on a line of text, as operators of a page.
#pragma once

#include "platform/draw/pdf/content.h"
#include "platform/draw/pdf/faces.h"
#include "platform/draw/primitives.h"

// Where the letters of a line stand, and how far it is turned.
struct Baseline {
    Baseline(const PdfContent& page, const TextLine& line);
    double x, y, across = 1, up = 0;
};

class GlyphRow {
public:
    // Begins at `start` on the line. The letters are stretched along it, and lean by `slant` of their height.
    GlyphRow(PdfContent& page, PdfFace& face, const Baseline& baseline, double size, double stretch, double start = 0,
             double slant = 0);
    ~GlyphRow() { page_ << ")]TJ" << (raised_ == 0 ? "" : " 0 Ts") << (isStraight_ ? "\n" : " ET\n"); }
    GlyphRow(const GlyphRow&) = delete;
    GlyphRow& operator=(const GlyphRow&) = delete;

    // Each glyph stands where the width of the one before puts it. Only another place has to be told.
    void add(unsigned glyph, double x) {
        constexpr int hairsbreadth = 2;  // nobody sees less
        const double place = x * thousandthsPerPixel_;
        const int width = face_.use(glyph), wanted = static_cast<int>(place < 0 ? place - 0.5 : place + 0.5);
        if (std::abs(wanted - end_) > hairsbreadth) {
            page_ << ")" << (end_ - wanted) << "(";
            end_ = wanted;
        }
        page_.appendCode(face_.codeOf(glyph));
        end_ += width;
    }

    void raise(double pixels);  // those that follow

    // What is copied from the page instead of the glyphs between both calls
    void beginSpan(std::u16string_view text) { page_ << ")]TJ/Span<</ActualText" << pdfText(text) << ">>BDC[("; }
    void endSpan() { page_ << ")]TJ EMC[("; }

private:
    PdfContent& page_;
    PdfFace& face_;
    const double thousandthsPerPixel_;  // of the height of the letters, in which widths are given
    int end_ = 0;                       // of the glyphs so far
    double raised_ = 0;
    bool isStraight_;
};
