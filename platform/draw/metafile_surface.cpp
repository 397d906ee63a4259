/*
 * Records drawing calls as the binary commands of a metafile, in one of two formats that is chosen
 * once in the constructor. A drawing method first settles the clip, then selects its pen, brush or
 * font, and then adds the command that draws. All commands pass through `add`, which also keeps
 * the count and the largest size that the headers need. These totals are known only at the end, so
 * `finish` closes the list of records and then writes the header in front of it. It changes the
 * records itself and therefore has to be the last call, made once.
 */
#include "platform/draw/metafile_surface.h"

#include "platform/draw/cairo_paint.h"
#include "platform/draw/face_font.h"
#include "platform/draw/letter_shapes.h"
#include "platform/text/encoding.h"

#include <cmath>
#include <cstring>
#include <string>

struct MetafileCommand {
    std::uint32_t enhanced;
    std::uint16_t old;
};

namespace {

constexpr MetafileCommand endOfFile = {14, 0}, setMapMode = {17, 0x0103}, setBackgroundMode = {18, 0x0102},
                          setTextColor = {24, 0x0209}, setBackgroundColor = {25, 0x0201}, setWindowExtent = {9, 0x020C},
                          setViewportExtent = {11, 0x020E}, setWindowOrigin = {10, 0x020B}, saveState = {33, 0x001E},
                          restoreState = {34, 0x0127}, intersectClip = {30, 0x0416}, selectObject = {37, 0x012D},
                          makePen = {38, 0x02FA}, makeBrush = {39, 0x02FC}, makeFont = {82, 0x02FB},
                          drawRectangle = {43, 0x041B}, drawEllipse = {42, 0x0418}, drawRoundRectangle = {44, 0x061C},
                          drawLines = {87, 0x0325}, drawPolygons = {91, 0x0538}, drawCharacters = {84, 0x0A32},
                          drawBitmap = {81, 0x0F43};

constexpr int anisotropic = 8, transparent = 1, opaque = 2;
constexpr std::uint32_t copyPixels = 0x00CC0020;

void putBox(ByteWriter& to, const Rect& box) {
    for (const int side : {box.left, box.top, box.right, box.bottom}) to.put(side);
}

// An inch has 2540 hundredths of a millimetre, so 96 pixels at 96 dots per inch give 2540.
int hundredthsOfMillimetre(int pixels, int dotsPerInch) {
    return static_cast<int>(std::lround(pixels * 2540.0 / dotsPerInch));
}

// A bitmap with three bytes for each pixel, beginning with the bottom row. Transparent pixels are mixed with white.
ByteWriter deviceIndependent(const Bitmap& bitmap, const Rect& part) {
    ByteWriter to;
    // The header has 40 bytes and begins with its own size. The callers rely on this size to find
    // the pixels behind it.
    to.put(std::uint32_t{40});
    to.put(part.width());
    // A positive height means that the bottom row comes first, which is why the loop below runs
    // upwards.
    to.put(part.height());
    to.put(std::uint16_t{1});
    to.put(std::uint16_t{24});
    to.fillTo(40);
    for (int y = part.bottom - 1; y >= part.top; --y) {
        const std::uint32_t* const row = bitmap.row(y);
        for (int x = part.left; x < part.right; ++x) {
            // The colours are taken as already multiplied by alpha, so adding what alpha lacks to
            // 255 mixes them with white. A red of 128 with an alpha of 128 becomes 128 + 127 =
            // 255, and an empty pixel becomes white. The limit of 255 keeps a sum from running
            // over into a wrong small value.
            const std::uint32_t pixel = row[x], lacking = 255 - (pixel >> 24);
            for (const int shift : {0, 8, 16})
                to.put(static_cast<std::uint8_t>(std::min(255u, (pixel >> shift & 0xFF) + lacking)));
        }
        // Each row takes a multiple of four bytes: three pixels have 9 bytes and are filled up to
        // 12. The header before them is itself a multiple of four, so the total size can be
        // rounded instead of the row.
        to.fillTo((to.bytes.size() + 3) / 4 * 4);
    }
    return to;
}

}  // namespace

MetafileSurface::MetafileSurface(Size size, int dotsPerInch, MetafileKind kind)
    : Surface({.size = size, .dotsPerInchAcross = dotsPerInch, .dotsPerInchDown = dotsPerInch}), kind_(kind) {
    // Only the old format needs these commands to measure in pixels. The header of the enhanced one says how large a
    // pixel is.
    if (kind == MetafileKind::old) {
        add(setMapMode, {anisotropic});
        add(setWindowOrigin, {0, 0});
        add(setWindowExtent, {size.width, size.height});
    }
    add(setBackgroundMode, {transparent});
}

// Records

void MetafileSurface::add(const MetafileCommand& command, const ByteWriter& content) {
    // An enhanced record starts with 8 bytes, its code and then its size in bytes, and is a
    // multiple of 4 long. An old one starts with 6 bytes, its size in words of two bytes and then
    // its code, and is a multiple of 2 long. So 10 bytes of content make an enhanced record of 18,
    // rounded up to 20, while 5 bytes make an old one of 11, rounded up to 12 and stored as 6
    // words.
    const std::size_t unit = kind_ == MetafileKind::enhanced ? 4 : 2, start = records_.bytes.size();
    const std::size_t size =
        ((kind_ == MetafileKind::enhanced ? 8 : 6) + content.bytes.size() + unit - 1) / unit * unit;
    if (kind_ == MetafileKind::enhanced) {
        records_.put(command.enhanced);
        records_.put(static_cast<std::uint32_t>(size));
    } else {
        records_.put(static_cast<std::uint32_t>(size / 2));
        records_.put(command.old);
    }
    records_.put(content.bytes);
    records_.fillTo(start + size);
    // This is in bytes for both formats; `finish` converts it to words.
    largestRecord_ = std::max(largestRecord_, size);
    ++count_;
}

// Adds a command with numbers. In the old format they have 16 bits and are in reverse order.
void MetafileSurface::add(const MetafileCommand& command, std::initializer_list<int> numbers) {
    ByteWriter content;
    if (kind_ == MetafileKind::enhanced)
        for (const int number : numbers) content.put(number);
    else
        for (auto number = std::rbegin(numbers); number != std::rend(numbers); ++number)
            content.put(static_cast<std::int16_t>(*number));
    add(command, content);
}

// Takes a box whose right and bottom edges lie just outside of it, as elsewhere in the program,
// and adapts them to the format. A right edge of 10 is written as 9 in the enhanced format and as
// 10 in the old one. `corner` must be empty or have two numbers, because only lists of four or six
// numbers are written.
void MetafileSurface::addBox(const MetafileCommand& command, const Rect& box, std::initializer_list<int> corner) {
    const int beyond = kind_ == MetafileKind::enhanced ? 1 : 0;  // the enhanced format includes the last column and row
    std::vector<int> numbers = {box.left, box.top, box.right - beyond, box.bottom - beyond};
    numbers.insert(numbers.end(), corner);
    if (numbers.size() == 4)
        add(command, {numbers[0], numbers[1], numbers[2], numbers[3]});
    else
        add(command, {numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]});
}

// Writes polygons or one connected line. Polygons have the number of outlines, then the size of
// each, then all points; the enhanced format adds the bounds in front and the total number of
// points after the number of outlines. A line has just its number of points, so `outlines` must
// hold a single one for it.
void MetafileSurface::addPoints(const MetafileCommand& command, std::span<const std::vector<Point>> outlines,
                                const Rect& bounds) {
    // Polygons are recognised by the address of the constant, so callers have to pass
    // `drawPolygons` itself and not a copy.
    const bool isEnhanced = kind_ == MetafileKind::enhanced, hasCounts = &command == &drawPolygons;
    std::size_t all = 0;
    for (const auto& outline : outlines) all += outline.size();
    ByteWriter content;
    if (isEnhanced) putBox(content, {bounds.left, bounds.top, bounds.right - 1, bounds.bottom - 1});
    const auto putCount = [&](std::size_t count) {
        isEnhanced ? content.put(static_cast<std::uint32_t>(count)) : content.put(static_cast<std::uint16_t>(count));
    };
    if (hasCounts) putCount(outlines.size());
    if (!hasCounts || isEnhanced) putCount(all);
    for (const auto& outline : outlines)
        if (hasCounts) putCount(outline.size());
    for (const auto& outline : outlines)
        for (const Point& point : outline) {
            // Points have 16 bits in both formats. `drawLetters` chooses its grid with this limit
            // in mind.
            content.put(static_cast<std::int16_t>(point.x));
            content.put(static_cast<std::int16_t>(point.y));
        }
    add(command, content);
}

// Sets another clip, or none if `area` is empty. Within a saved state a clip can only become smaller, so the old state
// is restored first.
void MetafileSurface::clipTo(const Rect& area) {
    if (area == clip_) return;
    // At most one state is saved for the clip, and -1 restores the latest one. Going from clip A
    // to clip B thus writes restore, save, intersect. Restoring also brings back the older pen,
    // brush, font and colours, so whoever draws must select these after the clip is set, not
    // before.
    if (!clip_.empty()) add(restoreState, {-1});
    clip_ = area;
    if (area.empty()) return;
    add(saveState);
    add(intersectClip, {area.left, area.top, area.right, area.bottom});
}

// Runs `draw` once without a clip if the region covers all of `bounds` that is on the surface.
// Otherwise it runs `draw` again for each rectangle of the region that meets `bounds`, clipped to
// that rectangle. So `draw` must write the same complete drawing each time, including the objects
// it selects.
template <class Draw>
void MetafileSurface::within(const Region& clip, const Rect& bounds, Draw draw) {
    if (clip.contains(intersection(bounds, area()))) {
        clipTo({});
        return draw();
    }
    for (const Rect& part : clip.rects()) {
        if (!meet(part, bounds)) continue;
        clipTo(part);
        draw();
    }
}

// Objects

void MetafileSurface::select(const MetafileCommand& maker, const ByteWriter& object) {
    std::vector<std::byte> key = object.bytes;
    // Without the code of its maker in the key, a pen and a brush that happen to have the same
    // bytes would share one number.
    key.push_back(static_cast<std::byte>(maker.enhanced));
    const int first = kind_ == MetafileKind::enhanced ? 1 : 0;
    // Numbers are given in the order of creation, and objects are never deleted, so a number stays
    // valid to the end of the file. The enhanced format reserves 0 for the file itself: the third
    // different object has number 3 there, and 2 in the old format.
    const auto [known, isNew] = objects_.try_emplace(std::move(key), static_cast<int>(objects_.size()) + first);
    if (isNew) {
        ByteWriter content;
        // The old format doesn't store the number. A program that opens the file counts the
        // objects as they are made, so the order of these records matters.
        if (kind_ == MetafileKind::enhanced) content.put(known->second);
        content.put(object.bytes);
        add(maker, content);
    }
    add(selectObject, {known->second});
}

void MetafileSurface::selectPen(const Pen& pen) {
    ByteWriter object;
    // The numbers of PenStyle are those of the format.
    const int width = pen.style == PenStyle::none ? 0 : pen.width;
    // The width is stored as a point, of which only the first coordinate counts; hence the 0 after
    // it. The numbers shrink to 16 bits in the old format, but the colour has 32 bits in both.
    if (kind_ == MetafileKind::enhanced) {
        for (const int number : {static_cast<int>(pen.style), width, 0}) object.put(number);
    } else {
        for (const int number : {static_cast<int>(pen.style), width, 0}) object.put(static_cast<std::int16_t>(number));
    }
    object.put(pen.color);
    select(makePen, object);
}

void MetafileSurface::selectBrush(const Brush& brush) {
    // The order matters, because the values 0, 1 and 2 are written to the file.
    enum { solid, none, hatched };
    // Convert the style to the number that the format has for this hatch.
    int hatch = static_cast<int>(brush.style) - static_cast<int>(BrushStyle::horizontal);
    if (brush.style == BrushStyle::risingDiagonal) hatch = 3;
    if (brush.style == BrushStyle::fallingDiagonal) hatch = 2;
    if (brush.style == BrushStyle::dots) hatch = 5;
    const int style = brush.style == BrushStyle::solid ? solid : brush.style == BrushStyle::none ? none : hatched;
    ByteWriter object;
    const auto put = [&](int number) {
        kind_ == MetafileKind::enhanced ? object.put(number) : object.put(static_cast<std::int16_t>(number));
    };
    put(style);
    object.put(brush.color);
    // For a solid brush or none, `hatch` can be a meaningless or negative number. Writing 0 also
    // gives equal brushes equal bytes, so that `select` finds them again.
    put(style == hatched ? hatch : 0);
    select(makeBrush, object);
}

void MetafileSurface::selectFont(const FontDescription& font) {
    const auto put = [&](ByteWriter& to, double number) {
        const auto whole = static_cast<int>(std::lround(number));
        kind_ == MetafileKind::enhanced ? to.put(whole) : to.put(static_cast<std::int16_t>(whole));
    };
    ByteWriter object;
    // A height of 0 would leave the size to the program that opens the file. A negative height
    // measures the letters without the space above them. The escapement is written twice, because
    // the format has separate angles for the line and for its letters.
    for (const double number : {font.height == 0 ? -12 : font.height, font.width, double(font.escapement),
                                double(font.escapement), double(font.weight)})
        put(object, number);
    object.put(static_cast<std::uint8_t>(font.italic));
    object.fillTo(object.bytes.size() + 2);  // no underline and strikeout, which are drawn as separate lines
    object.put(std::uint8_t{1});             // any character set
    object.fillTo(object.bytes.size() + 4);
    const std::size_t name = object.bytes.size();
    if (kind_ == MetafileKind::enhanced) {
        // The name has a field of 32 characters, cut to 31 so that an end mark fits. The record
        // has a fixed size, and the fields after the name are only filled up.
        constexpr std::size_t room = 32, withPanose = 320;
        object.put(font.face.view().substr(0, room - 1));
        object.fillTo(withPanose);
    } else {
        constexpr std::size_t room = 32;
        // The old format has the name in the code page, so the limit of 31 counts bytes here, not
        // characters.
        const std::string face = encodeText(font.face).bytes.substr(0, room - 1);
        object.put(std::as_bytes(std::span(face)));
        object.fillTo(name + room);
    }
    select(makeFont, object);
}

// Drawing

void MetafileSurface::fill(const Region& clip, const Rect& area, Color color) {
    const Region covered = clip & area;
    if (covered.empty()) return;
    // The rectangles are already cut to the region, so they need no clip.
    clipTo({});
    selectPen(noPen);
    selectBrush({BrushStyle::solid, color});
    // A part from 0 to 10 is written as 0 to 11 in the old format and as 0 to 10 in the enhanced
    // one, after `addBox` has taken off one. Both fill the columns 0 to 9.
    for (const Rect& part : covered.rects())  // without a pen a rectangle is one column and one row smaller
        addBox(drawRectangle, {part.left, part.top, part.right + 1, part.bottom + 1});
}

void MetafileSurface::paint(const Region& clip, const PaintedShape& shape) {
    const Rect bounds = boundsOf(shape);
    within(clip, bounds, [&] {
        if (shape.kind == PaintedShape::Kind::sign) {
            selectPen(noPen);
            selectBrush({BrushStyle::solid, shape.brush.color});
            const std::vector<std::vector<Point>> outlines = outlinesOf(shape);
            // A filled sign goes into one command, so that an outline inside another one cuts a
            // hole. Strokes are written one by one, because their overlaps would become holes in
            // the same way.
            if (shape.sign.stroke == 0 && !outlines.empty()) return addPoints(drawPolygons, outlines, bounds);
            for (const auto& stroke : outlines) addPoints(drawPolygons, std::span(&stroke, 1), bounds);
            return;
        }
        if (shape.kind == PaintedShape::Kind::curve) {
            // The pen has one width for the whole curve, that of its first point, and at least one
            // pixel. The curve must not be empty.
            const int width = std::max(1, static_cast<int>(std::lround(shape.curve.front().width)));
            selectPen({PenStyle::solid, width, shape.curveLook.color});
            const std::vector<Point> line = pixelsOf(shape);
            return addPoints(drawLines, std::span(&line, 1), bounds);
        }
        // The mode is written for each shape, because text makes it transparent and a change of
        // clip can bring back an older one. It decides whether the gaps of hatches and dashed pens
        // are filled with the background colour.
        add(setBackgroundMode, {shape.opaque ? opaque : transparent});
        ByteWriter color;
        color.put(shape.backgroundColor);
        if (shape.opaque) add(setBackgroundColor, color);
        selectPen(shape.pen);
        selectBrush(shape.kind == PaintedShape::Kind::lines ? noBrush : shape.brush);
        switch (shape.kind) {
            case PaintedShape::Kind::rectangle:
                return addBox(drawRectangle, shape.box);
            case PaintedShape::Kind::ellipse:
                return addBox(drawEllipse, shape.box);
            case PaintedShape::Kind::roundRectangle:
                return addBox(drawRoundRectangle, shape.box, {shape.cornerEllipse.width, shape.cornerEllipse.height});
            default:
                return addPoints(shape.kind == PaintedShape::Kind::polygon ? drawPolygons : drawLines,
                                 std::span(&shape.points, 1), bounds);
        }
    });
}

// Writes a line as text, or draws its letters. Programs that open the file may have other fonts, or none for this
// script. So only characters that are drawn side by side, in the order of the text, are written as text. In the old
// format, the code page must have them, too.
void MetafileSurface::write(const Region& clip, const TextLine& line) {
    if (line.text.empty()) return;
    const bool isText = !line.shaped && (kind_ == MetafileKind::enhanced || encodeText(line.text).complete);
    if (isText)
        within(clip, boxOf(line), [&] { writeCharacters(line); });
    else
        drawLetters(clip, line);
}

void MetafileSurface::writeCharacters(const TextLine& line) {
    std::vector<int> advances;
    double before = 0;
    for (std::size_t i = 0; const double advance : faceFont(line).advancesOf(line.text)) {
        const double next = before + advance + (line.text[i++] == u' ' ? line.blankSpacing : 0);
        // Each advance is the difference of two rounded positions, so that rounding errors don't
        // add up over the line. Three advances of 5.4 end at 5.4, 10.8 and 16.2, which gives 5, 6
        // and 5: together 16, where rounding each by itself would give 15.
        advances.push_back(static_cast<int>(std::lround(next) - std::lround(before)));
        before = next;
    }
    const Rect box = boxOf(line);
    const int left = static_cast<int>(std::lround(line.left));
    selectFont(line.font->description());
    ByteWriter color, content;
    color.put(line.color);
    add(setTextColor, color);
    add(setBackgroundMode, {transparent});
    if (kind_ == MetafileKind::enhanced) {
        // Positions count from the start of the record: 8 bytes that `add` puts in front, and 68
        // bytes of the fields below. A field added or removed here changes this number.
        constexpr std::uint32_t textAt = 76;
        const auto length = static_cast<std::uint32_t>(line.text.size());
        putBox(content, {box.left, box.top, box.right - 1, box.bottom - 1});
        content.put(std::uint32_t{1});  // graphics mode: coordinates are not transformed
        content.put(1.0f);
        content.put(1.0f);
        content.put(left);
        content.put(line.top);
        content.put(length);
        content.put(textAt);
        // No options are set, so the box that follows neither clips nor fills.
        content.put(std::uint32_t{0});
        putBox(content, {0, 0, -1, -1});
        // The advances begin after the text, at a multiple of four. Five characters end at 76 + 10
        // = 86, so the advances are at 88. The filling below has to lead to the same place.
        content.put((textAt + 2 * length + 3) / 4 * 4);
        content.put(line.text);
        content.fillTo((content.bytes.size() + 3) / 4 * 4);
        for (const int advance : advances) content.put(advance);
    } else {
        const std::string text = encodeText(line.text).bytes;
        // These are written directly to the content, so they already have the reverse order that
        // the old format needs.
        for (const int number : {line.top, left, static_cast<int>(text.size()), 0})
            content.put(static_cast<std::int16_t>(number));
        content.put(std::as_bytes(std::span(text)));
        content.fillTo((content.bytes.size() + 1) / 2 * 2);
        // There is one advance for each UTF-16 unit, but the format wants one for each byte. If a
        // code page uses several bytes for a character, the advances are left out and the opening
        // program spaces the letters.
        if (text.size() == line.text.size())
            for (const int advance : advances) content.put(static_cast<std::int16_t>(advance));
    }
    add(drawCharacters, content);
}

// Draws letters as outlines, or as pictures if they have colours of their own. Whole pixels are too coarse for
// outlines, so these use a finer grid if the size of the metafile allows it.
void MetafileSurface::drawLetters(const Region& clip, const TextLine& line) {
    constexpr int finest = 16;
    const auto [width, height] = traits_.size;
    // A metafile 1000 pixels wide would allow 32 parts and gets 16; one of 5000 gets 6. The 1 in
    // the list prevents a division by zero, and the lower limit keeps whole pixels if the metafile
    // is larger than `largestSide`.
    const int parts = std::clamp(largestSide / std::max({1, width, height}), 1, finest);
    const std::vector<LetterShape> letters = letterShapes(line, parts);
    // Pictures are placed before the finer grid is set, because their boxes are in pixels.
    for (const LetterShape& letter : letters)
        if (!letter.picture.area().empty()) place(clip, letter.picture, letter.picture.area(), letter.box);
    // Letters can extend beyond the box of their line.
    within(clip, boxOf(line).grownBy(line.font->metrics().height), [&] {
        add(saveState);
        // The mode comes first, since extents have no effect in the default mode. The same area
        // then measures `parts` times as many units, so an outline at 160 with 16 parts appears at
        // pixel 10.
        add(setMapMode, {anisotropic});
        add(setWindowExtent, {width * parts, height * parts});
        if (kind_ == MetafileKind::enhanced) add(setViewportExtent, {width, height});
        selectPen(noPen);
        selectBrush({BrushStyle::solid, line.color});
        for (const LetterShape& letter : letters)
            if (!letter.outlines.empty()) addPoints(drawPolygons, letter.outlines, boxOf(line));
        // This ends only the state saved above, with its grid. The clip that `within` has set
        // stays in force.
        add(restoreState, {-1});
    });
}

void MetafileSurface::place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) {
    const Rect part = intersection(from, bitmap.area());
    if (part.empty() || to.empty()) return;
    // The pixels are converted once here, because the function below can run for several
    // rectangles of the clip.
    const ByteWriter picture = deviceIndependent(bitmap, part);
    constexpr std::size_t header = 40;
    within(clip, to, [&] {
        ByteWriter content;
        if (kind_ == MetafileKind::enhanced) {
            // 8 bytes from `add` and 72 bytes of fields come before the header of the bitmap, and
            // the pixels follow it at 120.
            constexpr std::uint32_t headerAt = 80;
            putBox(content, {to.left, to.top, to.right - 1, to.bottom - 1});
            for (const int number : {to.left, to.top, 0, 0, part.width(), part.height()}) content.put(number);
            content.put(headerAt);
            content.put(static_cast<std::uint32_t>(header));
            content.put(static_cast<std::uint32_t>(headerAt + header));
            content.put(static_cast<std::uint32_t>(picture.bytes.size() - header));
            content.put(std::uint32_t{0});  // pixels are colours, not indexes into a palette
            content.put(copyPixels);
            content.put(to.width());
            content.put(to.height());
        } else {
            content.put(copyPixels);
            content.put(std::uint16_t{0});
            // This is again the reverse order: the size and position in the bitmap, then those on
            // the surface. The position in the bitmap is 0, because `picture` holds only the part
            // that is shown.
            for (const int number : {part.height(), part.width(), 0, 0, to.height(), to.width(), to.top, to.left})
                content.put(static_cast<std::int16_t>(number));
        }
        content.put(picture.bytes);
        add(drawBitmap, content);
    });
}

// The whole file

std::vector<std::byte> MetafileSurface::finish(std::u16string_view title) {
    // Restores the state that is still saved for a clip, so that each save in the file has its
    // restore.
    clipTo({});
    constexpr std::size_t largestFile = 0xFFFFFFFF, besideRecords = 1000;  // the size of a file has 32 bits
    // The reserve leaves room for the header and the last record, which aren't counted yet. The
    // caller gets an empty result if the limit is passed.
    if (records_.bytes.size() + 2 * title.size() > largestFile - besideRecords) return {};
    const int across = traits_.dotsPerInchAcross, width = traits_.size.width, height = traits_.size.height;
    ByteWriter file;
    if (kind_ == MetafileKind::old) {
        // The last record has to be added before the header is written, because the size in the
        // header includes it.
        add(endOfFile);
        constexpr std::uint16_t headerSize = 9;  // in words of two bytes
        file.put(std::uint16_t{1});
        file.put(headerSize);
        file.put(std::uint16_t{0x0300});
        file.put(static_cast<std::uint32_t>(records_.bytes.size() / 2 + headerSize));
        file.put(static_cast<std::uint16_t>(objects_.size()));
        file.put(static_cast<std::uint32_t>(largestRecord_ / 2));
        file.put(std::uint16_t{0});
        file.put(records_.bytes);
        return std::move(file.bytes);
    }
    ByteWriter end;
    // The number of colours in the palette, the position where they would begin, and the size of this record.
    for (const std::uint32_t number : {0u, 16u, 20u}) end.put(number);
    add(endOfFile, end);
    constexpr std::size_t fixedSize = 108;
    // The title follows the fixed fields and is filled up to a multiple of four: 5 characters give
    // 108 + 10 = 118, rounded up to 120.
    const std::size_t headerSize = (fixedSize + 2 * title.size() + 3) / 4 * 4;
    const int hundredthsWide = hundredthsOfMillimetre(width, across),
              hundredthsHigh = hundredthsOfMillimetre(height, across);
    file.put(std::uint32_t{1});
    file.put(static_cast<std::uint32_t>(headerSize));
    putBox(file, {0, 0, width - 1, height - 1});
    putBox(file, {0, 0, hundredthsWide, hundredthsHigh});
    file.put(std::uint32_t{0x464D4520});
    file.put(std::uint32_t{0x10000});
    file.put(static_cast<std::uint32_t>(headerSize + records_.bytes.size()));
    // The header counts as a record itself, and the reserved number 0 counts as an object.
    file.put(count_ + 1);
    file.put(static_cast<std::uint16_t>(objects_.size() + 1));
    file.put(std::uint16_t{0});
    file.put(static_cast<std::uint32_t>(title.size()));
    file.put(static_cast<std::uint32_t>(fixedSize));
    file.put(std::uint32_t{0});
    // The size of a reference screen in pixels and millimetres, which says how large a pixel is
    constexpr int deviceWide = 1920, deviceHigh = 1080;
    file.put(deviceWide);
    file.put(deviceHigh);
    file.put(hundredthsOfMillimetre(deviceWide, across) / 100);
    file.put(hundredthsOfMillimetre(deviceHigh, across) / 100);
    file.fillTo(100);
    // The same size in micrometres, because whole millimetres are too coarse: at 96 dots per inch
    // 1080 pixels are 285 in the field above, but 285750 here.
    file.put(hundredthsOfMillimetre(deviceWide, across) * 10);
    file.put(hundredthsOfMillimetre(deviceHigh, across) * 10);
    file.put(title);
    file.fillTo(headerSize);
    file.put(records_.bytes);
    return std::move(file.bytes);
}
