// Draws pictures that the user has drawn by hand.
#include "engine/documents/ink_picture.h"
#include "engine/paint/context.h"
#include "platform/draw/curve.h"

#include <algorithm>

namespace {

void drawStroke(DeviceContext& device, const InkStroke& stroke, const InkScale& scale) {
    const InkPen& pen = stroke.pen;
    std::vector<CurvePoint> curve;
    for (const InkPoint& point : stroke.points) {
        // Even the lightest touch leaves 40 percent of the width: a pressure of 0 gives 0.4, 0.5
        // gives 0.7 and 1 gives the full width. Below, no point gets narrower than half a pixel.
        const double pressure = pen.ignoresPressure ? 1 : 0.4 + 0.6 * point.pressure;
        curve.push_back({scale.box.left + point.x * scale.across, scale.box.top + point.y * scale.down,
                         std::max(0.5, pen.width * scale.across * pressure)});
    }
    // Transparency counts from 0 to 255 and is turned into opacity: 0 gives 1, 255 gives 0.
    drawCurve(device, curve,
              {pen.color, 1 - pen.transparency / 255.0, pen.height / pen.width, pen.isRectangular, pen.hasSmoothEdges});
}

Rect placeOf(const Rect& box, Size picture, int sizeMode, double scale) {
    // The order has to match the values of pictureSizeMode. Any value without a branch of its own
    // below is treated like whole.
    enum { whole, centered, corner, stretched };
    const Size natural = {static_cast<int>(picture.width * scale), static_cast<int>(picture.height * scale)};
    // The offset is negative if the picture is larger than the box. A picture 150 pixels wide in a
    // box of 100 begins 25 pixels left of it, and the clip set by drawInkPicture() cuts off both
    // sides.
    const Point middle = {box.left + (box.width() - natural.width) / 2, box.top + (box.height() - natural.height) / 2};
    if (sizeMode == stretched) return box;
    if (sizeMode == corner) return rectAt({box.left, box.top}, natural);
    return sizeMode == centered ? rectAt(middle, natural) : fittedIn(box, picture);
}

// Draws what is below the strokes: a form to fill in, or the content of the item if that is not a drawing.
void drawBelow(VX_PAINT_CONTEXT& context, const VX_GOB_INKPIC& picture, const InkScale& scale,
               const LargeBytes& bytes) {
    if (bytes.size() == 0) return;
    const auto loaded = paintState(context.instance).pictures.load(bytes);
    if (!loaded) return;
    context.device.draw(loaded->bitmap(),
                        placeOf(scale.box, loaded->size(), picture.pictureSizeMode, scale.pixelOfScreen));
}

}  // namespace

void drawInkPicture(VX_PAINT_CONTEXT& context, const VX_GOB& object, const Rect& box) {
    const auto& picture = static_cast<const VX_GOB_INKPIC&>(object);
    VX_INSTANCE& instance = context.instance;
    const RowSet& rows = *instance.rows.set;
    const int position = instance.evaluationRow();
    // A colour of 0 means that nothing is filled. The fill does not depend on a row, so it also
    // appears in an empty report.
    if (picture.backColor != 0) context.device.fill(box, static_cast<Color>(picture.backColor));
    // The evaluation row can be outside the rows, for example when there are none, and must not be
    // used as an index then.
    if (position >= 0 && position < rows.count()) {
        const RowId row = rows.rows()[position];
        const InkScale scale(instance, picture, box);
        const KeepState keep(context.device);
        // Strokes and pictures in their natural size can reach beyond the box.
        context.device.setClip(context.device.clip() & Region(box));
        const LargeObject* held = rows.largeObject(row, picture.source.column);
        if (held) drawBelow(context, picture, scale, held->background);
        const std::optional<Ink> ink = inkOf(instance, picture, row);
        if (!ink) drawBelow(context, picture, scale, held->content);
        for (const InkStroke& stroke : ink.value_or(Ink())) drawStroke(context.device, stroke, scale);
        // The selection is a list of indexes into the strokes of one item. Frames are drawn only
        // for that item, and indexes beyond its last stroke are skipped.
        const InkInWork& work = inkInWork(instance);
        if (ink && work.isIn(rows, row, picture.source.column) && modeOf(picture) == InkMode::selects &&
            !context.onPaper())
            for (const std::size_t stroke : work.selected)
                if (stroke < ink->size())
                    context.device.focusRectangle(scale.pixelsOf(boxOf((*ink)[stroke])).grownBy(2));
    }
    // The clip to the box has ended with the block above, so a border outside the box is not cut
    // off.
    vxDrawBorder(context, box, borderOf(context, object));
}
