/*
 * Draws a fixed page from layout coordinates at 96 dots per inch, which Page turns into device
 * pixels. The entry function paints the background and then calls one function for each group of
 * shapes. They share one DeviceContext, so pens, brushes, fonts and colours that one function
 * leaves behind are still set in the next, unless a KeepState restores them. The order of the
 * calls is therefore part of the picture, and moving one can change how later groups look.
 */
#include "tests/platform/draw/sample_page.h"

#include "platform/draw/curve.h"

#include <cmath>

namespace {

struct Page {
    DeviceContext& device;
    double scale;

    int operator()(double length) const { return static_cast<int>(std::lround(length * scale)); }
    // Each edge is rounded by itself, not the size, so two rectangles that share an edge in the
    // layout also share it on the device. With a scale of 3.125, an edge at 3 becomes 9.375 and
    // then 9.
    Rect operator()(double left, double top, double right, double bottom) const {
        return {(*this)(left), (*this)(top), (*this)(right), (*this)(bottom)};
    }
    Point at(double x, double y) const { return {(*this)(x), (*this)(y)}; }
    // The resolution follows from the scale: 3.125 gives 300 dots per inch. The font is a copy, so
    // scaling its width does not touch the caller's description.
    void setFont(FontDescription font, double points) const {
        const int dotsPerInch = (*this)(96);
        font.height = heightOfPoints(points, dotsPerInch);
        font.width *= scale;
        device.setFont(prepareFont(font, dotsPerInch));
    }
};

void drawFonts(const Page& page) {
    const struct {
        FontDescription font;
        double points;
    } fonts[] = {
        {{.face = u"Arial"}, 8},
        {{.face = u"Arial", .weight = 700}, 10},
        {{.face = u"Arial", .italic = true, .underline = true}, 12},
        {{.face = u"Times New Roman"}, 11},
        {{.face = u"Times New Roman", .weight = 700, .italic = true}, 14},
        {{.face = u"Courier New"}, 10},
        {{.face = u"Courier New", .weight = 700, .strikeOut = true}, 10},
        {{.face = u"Tahoma"}, 8},
        {{.face = u"Tahoma", .width = 8}, 9},
        {{.face = u"A face that nobody has"}, 18},
    };
    double y = 6;
    page.device.setOpaque(false);
    for (const auto& [font, points] : fonts) {
        page.setFont(font, points);
        // The first of these must stay the first text of the page: a test in surfaces.cpp expects
        // it in the first recorded box, at 10, 6. The boxes are 40 high but the rows are only
        // twice the point size apart, so boxes overlap. The points add up to 110, so the rows end
        // at 226, just above the pens.
        drawText(page.device, u"AVATAR The quick brown fox jumps over 1,234.56 Tonnes", page(10, y, 790, y + 40), 0);
        y += points * 2;
    }
}

void drawPens(const Page& page) {
    // The styles are counted up from 0, so insideFrame has to be the last one. Wide pens are drawn
    // in opaque mode, where gaps get the background colour, and thin ones in transparent mode.
    for (int style = 0; style <= static_cast<int>(PenStyle::insideFrame); ++style)
        for (const int width : {1, 3}) {
            const double x = 10 + 100 * style, y = width == 1 ? 230 : 300;
            page.device.setPen({static_cast<PenStyle>(style), page(width), rgb(0, 0, 160)});
            page.device.setOpaque(width == 3);
            page.device.setBackgroundColor(rgb(255, 230, 180));
            page.device.setBrush({BrushStyle::solid, rgb(220, 240, 220)});
            page.device.line(page.at(x, y), page.at(x + 90, y));
            page.device.line(page.at(x, y + 5), page.at(x + 90, y + 25));
            page.device.rectangle(page(x, y + 32, x + 40, y + 60));
            page.device.ellipse(page(x + 46, y + 32, x + 90, y + 60));
        }
}

void drawBrushes(const Page& page) {
    page.device.setPen({PenStyle::solid, page(1), black});
    for (int style = 0; style <= static_cast<int>(BrushStyle::dots); ++style) {
        const double x = 10 + 80 * style, y = 380;
        page.device.setBrush({static_cast<BrushStyle>(style), rgb(160, 0, 0)});
        // Odd styles are opaque and even ones transparent. The background colour is still the one
        // that drawPens has set.
        page.device.setOpaque(style % 2 == 1);
        page.device.rectangle(page(x, y, x + 70, y + 30));
        page.device.ellipse(page(x, y + 35, x + 70, y + 65));
        page.device.roundRectangle(page(x, y + 70, x + 70, y + 100), {page(20), page(20)});
    }
}

// Draws a border of one pixel around a box in the same way as reports do: with rectangles without a pen. The last
// column and the last row of pixels in such a rectangle are not painted, so it has to be one pixel larger.
void drawRing(DeviceContext& device, const Rect& box, Color topLeft, Color bottomRight) {
    // The caller must have selected noPen. The strips do not overlap at these two corners: in a
    // box of 10 by 5 pixels at 0, 0, the bottom strip paints row 4 for x from 0 to 9, while the
    // left one stops at row 3. So the top right and bottom left corners get the colour of the
    // bottom right side.
    device.setBrush({BrushStyle::solid, bottomRight});
    device.rectangle({box.left, box.bottom - 1, box.right + 1, box.bottom + 1});
    device.rectangle({box.right - 1, box.top, box.right + 1, box.bottom + 1});
    device.setBrush({BrushStyle::solid, topLeft});
    device.rectangle({box.left, box.top, box.left + 2, box.bottom});
    device.rectangle({box.left, box.top, box.right, box.top + 2});
}

void drawBorders(const Page& page) {
    const Color light = systemColor(colorButtonHighlight), pale = systemColor(color3DLight);
    const Color shadow = systemColor(colorButtonShadow), dark = systemColor(color3DDarkShadow);
    const struct {
        int width;
        Color topLeft[2], bottomRight[2];  // the colours of the outer and the inner line
        int dropShadow = 0;
    } borders[] = {
        {1, {black, black}, {black, black}, 3}, {1, {black, black}, {black, black}}, {4, {pale, light}, {dark, shadow}},
        {2, {shadow, dark}, {light, pale}},     {2, {pale, light}, {dark, shadow}},  {2, {light, pale}, {dark, shadow}},
        {2, {shadow, pale}, {shadow, pale}},
    };
    const KeepState keep(page.device);
    page.device.setPen(noPen);
    page.device.fill(page(0, 485, samplePage.width, 525), systemColor(colorButtonFace));
    double x = 15;
    for (const auto& border : borders) {
        const Rect box = page(x, 493, x + 80, 515);
        const int width = page(border.width), drop = page(border.dropShadow);
        // The shadow comes first. The rings and the white inside then cover it, except for the
        // strips that stick out at the right and the bottom.
        if (drop) page.device.fill(box.movedBy(drop, drop), shadow);
        // The first half of the rings gets the outer colour and the second half the inner one.
        // With a scale of 3.125, a width of 2 becomes 6, so 2 * i / 6 is 0 for i up to 2 and 1
        // from 3 on. A ring of a single pixel has the outer colour.
        for (int i = 0; i < width; ++i)
            drawRing(page.device, box.grownBy(-i), border.topLeft[2 * i / width], border.bottomRight[2 * i / width]);
        page.device.fill(box.grownBy(-width), white);
        x += 100;
    }
    page.device.setBrush({BrushStyle::solid, black});  // an underline
    // The right and bottom edges need one more pixel because noPen is still selected. After seven
    // borders, x is 715.
    page.device.rectangle({page(x), page(515), page(x + 70) + 1, page(516) + 1});
}

void drawParagraphs(const Page& page) {
    page.device.setOpaque(false);
    page.setFont({.face = u"Arial"}, 10);
    double x = 10;
    for (const unsigned format : {textLeft, textCenter, textRight, textJustified}) {
        const Rect area = page(x, 535, x + 185, 605);
        page.device.focusRectangle(area.grownBy(page(2)));
        drawText(page.device, u"Words that are too long for one &line go on in the next one, and so on until the end.",
                 area, textWordBreak | format);
        x += 195;
    }
}

void drawTurnedTexts(const Page& page) {
    double x = 10;
    // The angle counts tenths of a degree, so 450 is 45 degrees.
    for (const int escapement : {0, 450, 900, 1800, 2700}) {
        page.setFont({.face = u"Arial", .escapement = escapement, .underline = true}, 10);
        drawText(page.device, u"Turned text", page(x, 620, x + 90, 710), textCenter | textSingleLine);
        x += 100;
    }
    const Point corners[] = {page.at(520, 620), page.at(580, 650), page.at(560, 700), page.at(510, 680)};
    page.device.setBrush({BrushStyle::solid, rgb(200, 200, 255)});
    page.device.polygon(corners);
    page.setFont({.face = u"Tahoma"}, 11);
    drawText(page.device, u"\u05E9\u05DC\u05D5\u05DD \u0645\u0631\u062D\u0628\u0627 e\u0301", page(600, 630, 790, 660),
             textRight | textRightToLeft);
}

void drawStrokes(const Page& page) {
    const CurveLook looks[] = {
        {.color = rgb(0, 0, 160)}, {.color = rgb(160, 0, 0), .flattening = 2, .hasSquareTip = true}, {.opacity = 0.4}};
    double x = 605;
    for (const CurveLook& look : looks) {
        std::vector<CurvePoint> curve;
        for (int i = 0; i < 5; ++i) {
            const Point at = page.at(x + 12 * i, i % 2 ? 670 : 705);
            // Multiplying by a double avoids a narrowing conversion inside the braces. The width
            // grows from 2 to 6 along the curve, but stays at 2 for a square tip.
            curve.push_back({double{1} * at.x, double{1} * at.y, double{1} * page(2 + (look.hasSquareTip ? 0 : i))});
        }
        drawCurve(page.device, curve, look);
        x += 62;
    }
}

// Draws a picture four times: stretched, with transparent pixels, only a part of it, and cut off by a clip region.
void drawPictures(const Page& page) {
    Bitmap picture(8, 8);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) picture.row(y)[x] = pixelOf(rgb(unsigned(x) * 36, unsigned(y) * 36, 160));
    Bitmap half = picture;  // transparent at the bottom, and half transparent on the right
    // The right side gets an alpha of 0x80 and halved colours, as premultiplied pixels need. The
    // mask removes the bit that the shift moves in from the next channel, so 252 becomes 126.
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            half.row(y)[x] = y > 5 ? 0 : x < 4 ? picture.row(y)[x] : 0x80000000 | (picture.row(y)[x] >> 1 & 0x7F7F7F);
    // This comes after the copy was made, so `half` does not get the mark.
    picture.opaque = true;

    page.device.fill(page(640, 20, 780, 30), black);
    page.device.draw(picture, page(650, 6, 680, 46));
    page.device.draw(half, page(690, 6, 720, 46));
    page.device.draw(picture, Rect{2, 2, 5, 6}, page(730, 6, 760, 46));
    const KeepState keep(page.device);
    page.device.setClip(Region(page(650, 55, 680, 75)) | Region(page(690, 65, 720, 95)));
    page.device.draw(picture, page(650, 55, 720, 95));
}

}  // namespace

void drawSamplePage(DeviceContext& device, double scale) {
    const Page page = {device, scale};
    device.fill(page(0, 0, samplePage.width, samplePage.height), white);
    drawFonts(page);
    drawPictures(page);
    drawPens(page);
    drawBrushes(page);
    drawBorders(page);
    drawParagraphs(page);
    drawTurnedTexts(page);
    drawStrokes(page);
}
