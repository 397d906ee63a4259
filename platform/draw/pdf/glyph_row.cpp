/*
 * Computes the point on the page where the letters of a line stand and begins a row of glyphs
 * there. The constructor leaves an array of glyph codes open, and the destructor closes it. An
 * operator in between, as in raise(), must therefore end the array and open a new one.
 */
#include "platform/draw/pdf/glyph_row.h"

#include "platform/draw/face_font.h"

#include <cmath>

Baseline::Baseline(const PdfContent& page, const TextLine& line) {
    const int ascent = line.font->metrics().ascent;
    if (const int escapement = line.font->description().escapement) {
        across = std::cos(radians(escapement));
        up = std::sin(radians(escapement));
    }
    x = line.left + ascent * up;
    y = page.turned(line.top + ascent * across);
}

GlyphRow::GlyphRow(PdfContent& page, PdfFace& face, const Baseline& baseline, double size, double stretch, double start,
                   double slant)
    : page_(page),
      face_(face),
      thousandthsPerPixel_(1000 / (size * stretch)),
      isStraight_(baseline.up == 0 && baseline.across == 1 && stretch == 1 && slant == 0) {
    const double x = baseline.x + start * baseline.across, y = baseline.y + start * baseline.up;
    page_.setFont(face.number, size);
    if (isStraight_) {
        page_.moveText(x, y);
    } else {
        page_.endText();
        page_ << "BT ";
        // Leans, then stretches, then turns the glyphs. A level line with a slant of 0.25 and a
        // stretch of 2 gives 2 0 0.5 1, so a point 4 above the baseline moves 2 to the right.
        page_.appendMatrix({baseline.across * stretch, baseline.up * stretch,
                            baseline.across * slant * stretch - baseline.up,
                            baseline.across + baseline.up * slant * stretch, x, y});
        page_ << "Tm";
    }
    page_ << "[(";
}

void GlyphRow::raise(double pixels) {
    if (pixels == raised_) return;
    page_ << ")]TJ " << pixels << "Ts[(";
    raised_ = pixels;
}
