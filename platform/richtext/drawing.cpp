/*
 * Paints one laid-out line of a paragraph onto a device. ParagraphLayout::draw() goes through the
 * stretches of the line and converts their positions from twips to pixels. A stretch with a box
 * goes to drawBox(), which calls draw() again for the lines inside, pictures go to drawPicture(),
 * and text is written here with a font for the resolution of the device. Marks for tabs and spaces
 * follow the text of their stretch, and the mark for the end of the line comes last.
 */
#include "platform/draw/controls.h"
#include "platform/draw/primitives.h"
#include "platform/pictures/pictures.h"
#include "platform/richtext/layout.h"
#include "platform/text/boundaries.h"

#include <cmath>

namespace {

constexpr Color markColor = rgb(120, 140, 170);

// Returns the bitmap of a picture. The first call reads the picture. All copies of the document use the same bitmap.
const Bitmap& bitmapOf(const DocumentPicture& picture) {
    // A picture that cannot be read gets an empty bitmap, which is kept as well, so later drawing
    // does not try to read the file again.
    if (!picture.bitmap) {
        const auto loaded = loadPicture(std::as_bytes(std::span(picture.file)));
        picture.bitmap = std::make_shared<Bitmap>(loaded ? loaded->bitmap() : Bitmap());
    }
    return *picture.bitmap;
}

// A picture with an empty bitmap gets a frame even without `hasFrame`; otherwise nothing would
// show that it takes up space.
void drawPicture(DeviceContext& device, const DocumentPicture& picture, const Rect& place, bool hasFrame) {
    const Bitmap& bitmap = bitmapOf(picture);
    if (!bitmap.area().empty()) device.draw(bitmap, place);
    if (!hasFrame && !bitmap.area().empty()) return;
    const KeepState keep(device);
    device.setPen({PenStyle::solid, 1, markColor});
    device.setBrush(noBrush);
    device.rectangle(place);
}

}  // namespace

// `left`, `top` and the positions in the layout are in twips. `line` must be the element of
// `lines_` itself, not a copy, because its address tells whether it is the last line.
void ParagraphLayout::draw(DeviceContext& device, const LineLayout& line, double left, double top, double pixelsPerTwip,
                           const DocumentMarks& marks) const {
    // Rounds positions, not widths, so that neighbouring stretches meet without gaps. With 1/15
    // pixel per twip, stretches from 0 to 110 and from 110 to 220 get the edges 7 and 15; two
    // rounded widths would end at 14.
    const auto pixel = [&](double twips) { return rounded(twips * pixelsPerTwip); };
    const double foot = top + line.top + line.ascent;
    const Rect seen = device.reach();
    for (const Stretch& stretch : line.stretches) {
        const ShownPiece& piece = *stretch.piece;
        const double x = left + stretch.left;
        const Rect place = {pixel(x), pixel(top + line.top), pixel(x + stretch.width),
                            pixel(top + line.top + line.height)};
        if (piece.isField() && marks.fieldBackground) {  // as high as the text of the field, even if the line is higher
            const double above = piece.box ? piece.box->lines_[0].ascent : piece.font->metrics().ascent;
            const double height = piece.box ? piece.size.height : piece.font->metrics().height;
            device.fill({place.left, pixel(foot - above), place.right, pixel(foot - above + height)},
                        *marks.fieldBackground);
        }
        if (piece.box) {
            drawBox(device, *piece.box, place, x, foot, pixelsPerTwip, marks);
        } else if (piece.run->picture) {
            // The picture stands on the baseline. Its height is rounded by itself, so it does not
            // vary with the position on the page.
            const int bottom = pixel(foot);
            drawPicture(device, *piece.run->picture,
                        {place.left, bottom - pixel(piece.size.height), place.right, bottom}, marks.pictureFrames);
        } else {
            // `letterColor` replaces the colour of the text and also turns off its marked
            // background.
            if (piece.run->style.marked && !marks.letterColor) device.fill(place, *piece.run->style.marked);
            const FontHandle font = fontFor(piece.run->style, pixelsPerTwip * twipsPerInch);
            // The baseline is rounded first and the ascent in pixels subtracted afterwards, so
            // different fonts on a line stand on the same row of pixels.
            const int textTop = pixel(foot - baselineShiftOf(piece.run->style)) - font->metrics().ascent;
            // Skip text outside of the visible area, such as lines of a field that are on the next page. Otherwise this
            // page would contain that text, too, although it is invisible.
            if (textTop >= seen.bottom || textTop + font->metrics().lineHeight() <= seen.top) continue;
            const TextParagraph letters = piece.letters->in(*font);
            // `from` is in twips but `width` is in pixels: writePart() converts its width, while
            // the hyphen is already measured with the font of the device.
            const auto write = [&](TextLine written, double from, double width) {
                written.left = from * pixelsPerTwip;
                written.top = textTop;
                written.width = width;
                written.color = marks.letterColor.value_or(piece.run->style.color);
                written.blankSpacing = stretch.blankSpacing * pixelsPerTwip;
                device.write(written);
            };
            const auto writePart = [&](int start, int end, double from, double width) {
                if (start < end)
                    write(letters.lineOf(at(start - piece.start), at(end - piece.start)), from, width * pixelsPerTwip);
            };
            // If the stretch runs in another direction than the paragraph, write the spaces at its end separately.
            // Otherwise they would be drawn at the other end of the stretch, where the paragraph continues.
            int blanks = stretch.end;
            if (stretch.isRightToLeft != direction_.isRightToLeft && !stretch.isTab)
                while (blanks > stretch.start && text_[at(blanks - 1)] == u' ') --blanks;
            // Two spaces of 50 twips at the end, with a `blankSpacing` of 10, take 2 * 10 + 100 =
            // 120 twips. In a stretch of 1000, this leaves 880 for the letters, which start at x +
            // 120 if the stretch runs from right to left.
            double blankWidth = stretch.blankSpacing * (stretch.end - blanks);
            for (int i = blanks; i < stretch.end; ++i) blankWidth += advances_[at(i)];
            const double letterWidth = stretch.width - blankWidth;
            if (stretch.isRightToLeft) writePart(blanks, stretch.end, x, blankWidth);
            writePart(stretch.start, blanks, x + (stretch.isRightToLeft ? blankWidth : 0), letterWidth);
            if (!stretch.isRightToLeft) writePart(blanks, stretch.end, x + letterWidth, blankWidth);
            // A soft hyphen shows only where the line is broken right after it. It is drawn beyond
            // the width of the stretch.
            if (line.isBroken && stretch.end == line.end && text_[at(line.end - 1)] == softHyphen)
                write(letters.hyphen(), x + stretch.width, letters.hyphen().width);
            drawMarks(device, line, stretch, place, pixelsPerTwip, marks);
        }
    }
    // A line that is neither the last one nor broken to fit the width ends with a "\n" in the
    // text.
    const bool isLast = &line == &lines_.back(), endsByHand = !isLast && !line.isBroken;
    if (!marks.returns || !(isLast || endsByHand)) return;
    const FontHandle font = fontFor(source_->end, pixelsPerTwip * twipsPerInch);
    const std::u16string_view sign = isLast ? u"\u00B6" : u"\u21B5";
    device.write({.font = font.get(),
                  .text = sign,
                  .left = (left + line.right()) * pixelsPerTwip,
                  .top = pixel(foot) - font->metrics().ascent,
                  .width = font->widthOf(sign),
                  .color = markColor});
}

void ParagraphLayout::drawBox(DeviceContext& device, const ParagraphLayout& box, const Rect& place, double left,
                              double foot, double pixelsPerTwip, const DocumentMarks& marks) const {
    const KeepState keep(device);
    // The clip is narrowed, not replaced, so that the box stays within the area its caller may
    // draw on. `place` is relative to the origin and has to be moved before the two are combined.
    device.setClip(device.clip() & place.movedBy(device.state().origin));
    // Subtracting the first ascent puts the first line of the box on the baseline of the
    // surrounding line. Of the marks, only `letterColor` is passed on.
    for (const LineLayout& line : box.lines_)
        box.draw(device, line, left, foot - box.lines_[0].ascent, pixelsPerTwip, {.letterColor = marks.letterColor});
}

// Draws marks for tabs and spaces over the text. They do not change the layout.
void ParagraphLayout::drawMarks(DeviceContext& device, const LineLayout& line, const Stretch& stretch,
                                const Rect& place, double pixelsPerTwip, const DocumentMarks& marks) const {
    // A dot is one point wide, but at least one pixel: 20 twips at 1/15 pixel per twip give 1.
    const int middle = (place.top + place.bottom) / 2, dot = std::max(1, rounded(20 * pixelsPerTwip));
    if (stretch.isTab && marks.tabs && place.width() > 4 * dot) {
        // The head takes at most half of the tab. For a tab 30 pixels wide and a dot of 1, it is 4
        // pixels long.
        const int head = std::min(place.width() / 2, 4 * dot), end = place.right - dot;
        device.fill({place.left + dot, middle, end, middle + dot}, markColor);
        drawArrow(device, {end - head, middle - head, end, middle + head + dot}, ArrowDirection::right, markColor);
    }
    if (stretch.isTab || !marks.spaces) return;
    const std::u16string_view shown = text(stretch.start, stretch.end);
    if (shown.find(u' ') == shown.npos) return;
    const PlacesOnLine places = placesOn(line);
    for (std::size_t i = 0; i < shown.size(); ++i) {
        if (shown[i] != u' ') continue;
        const std::size_t blank = at(stretch.start) + i;
        for (const auto& [left, right] : places.areasOf(blank, blank + 1)) {
            // The places count from the start of the line, but `place` begins at the stretch, so
            // `stretch.left` is subtracted. A space from 300 to 360 in a stretch at 240 gives 330
            // - 240 = 90 twips, or 6 pixels at 1/15.
            const int x = place.left + rounded(((left + right) / 2 - stretch.left) * pixelsPerTwip);
            device.fill({x, middle, x + dot, middle + dot}, markColor);
        }
    }
}
