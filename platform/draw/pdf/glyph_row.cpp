#include "platform/draw/pdf/glyph_row.h"

#include "platform/draw/face_font.h"

#include <cmath>

Foot::Foot(const PdfContent& page, const TextLine& line) {
    const int ascent = line.font->metrics().ascent;
    if (const int escapement = line.font->description().escapement) {
        across = std::cos(radians(escapement));
        up = std::sin(radians(escapement));
    }
    x = line.left + ascent * up;
    y = page.turned(line.top + ascent * across);
}

GlyphRow::GlyphRow(PdfContent& page, PdfFace& face, const Foot& foot, double size, double stretch, double start,
                   double slant)
    : page_(page),
      face_(face),
      thousandthsPerPixel_(1000 / (size * stretch)),
      isStraight_(foot.up == 0 && foot.across == 1 && stretch == 1 && slant == 0) {
    const double x = foot.x + start * foot.across, y = foot.y + start * foot.up;
    page_.setFont(face.number, size);
    if (isStraight_) {
        page_.moveText(x, y);
    } else {
        page_.endText();
        page_ << "BT ";
        page_.appendMatrix({foot.across * stretch, foot.up * stretch, foot.across * slant * stretch - foot.up,
                            foot.across + foot.up * slant * stretch, x, y});
        page_ << "Tm";
    }
    page_ << "[(";
}

void GlyphRow::raise(double pixels) {
    if (pixels == raised_) return;
    page_ << ")]TJ " << pixels << "Ts[(";
    raised_ = pixels;
}
