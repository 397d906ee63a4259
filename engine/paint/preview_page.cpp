// The page of the preview: its sheet, the box of the margins, and rulers along its edges.
#include "engine/layout/paper.h"
#include "engine/paint/context.h"
#include "platform/settings/regional.h"
#include "platform/values/number_text.h"

namespace {

constexpr Color marginColor = 0xFF0000, markerColor = 0x808080;

// A report measured in centimetres or inches decides for itself. With other units the regional
// settings decide.
bool isMetric(const VX_INSTANCE& instance) {
    if (instance.units == DisplayUnits::thousandthsOfCentimetre) return true;
    return instance.units != DisplayUnits::thousandthsOfInch && regionalSettings().metric;
}

// How far a tick reaches into its ruler.
int vxRulerTickLength(int index, int thickness, bool metric) {
    // `index` counts millimetres or sixteenths of an inch. With a thickness of 16, `inner` is 12:
    // metric ticks are 14 long at each centimetre, 9 at each half and 4 elsewhere. For inches the
    // lengths are 14, 11, 9, 6 and 4.
    const int inner = thickness * 3 / 4;
    if (metric) return index % 10 == 0 ? thickness * 7 / 8 : index % 5 == 0 ? inner * 12 / 16 : inner * 6 / 16;
    return index % 16 == 0  ? thickness * 7 / 8
           : index % 8 == 0 ? inner * 15 / 16
           : index % 4 == 0 ? inner * 12 / 16
           : index % 2 == 0 ? inner * 9 / 16
                            : inner * 6 / 16;
}

// Draws the two rulers of one direction: those above and below the page, or those to the left and right of it. In this
// class, `along` is a position along the rulers, and `across` a position at a right angle to them.
class Rulers {
public:
    Rulers(VX_INSTANCE& instance, DeviceContext& device, Pane pane, bool isHorizontal)
        : instance_(instance),
          device_(device),
          target_(targetOf(instance)),
          corner_{paneOffset(target_, pane), -target_.scroll.pageTop},
          isHorizontal_(isHorizontal) {
        const Size ruler = rulerSize(instance);
        thickness_ = isHorizontal ? ruler.height : ruler.width;
        // The rulers of the other direction take up both ends of the page, so the scale begins
        // behind the first and stops before the second. With a page of 900 pixels and rulers of
        // 20, start_ is 20 and length_ is 860.
        start_ = isHorizontal ? ruler.width : ruler.height;
        length_ = (isHorizontal ? target_.page.width : target_.page.height) - 2 * start_;
        depth_ = isHorizontal ? target_.page.height : target_.page.width;
        // A zoom of 0 counts as 100. At a zoom of 50, 96 pixels per inch become 48.
        const int zoom = instance.previewZoom ? instance.previewZoom : 100;
        pixelsPerInch_ =
            (isHorizontal ? instance.devicePixelsPerInchAcross : instance.devicePixelsPerInchDown) * zoom / 100.0;
        // Below 50 percent, every second tick is left out. The labelled ticks remain, because 10
        // and 16 are even.
        step_ = zoom < 50 ? 2 : 1;
    }

    void draw() {
        const bool metric = isMetric(instance_);
        const double unit = metric ? pixelsPerInch_ / 25.4 : pixelsPerInch_ / 16;
        // With a unit of 0, the loop below would not get any further along the ruler.
        if (unit <= 0 || thickness_ <= 0) return;
        const int labelled = metric ? 10 : 16;
        for (int i = 0; i * unit <= length_; i += step_) {
            // Each position is calculated from `i` and not from the tick before, so rounding
            // errors do not add up.
            const int along = start_ + static_cast<int>(i * unit), tick = vxRulerTickLength(i, thickness_, metric);
            // Ticks start at the edge beside the sheet and reach outwards, so the two rulers
            // mirror each other.
            fill(along, thickness_ - tick, along + 1, thickness_, black);
            fill(along, depth_ - thickness_, along + 1, depth_ - thickness_ + tick, black);
            if (i == 0 || i % labelled != 0) continue;
            const Text number(decimalText(i / labelled));
            // The numbers stand at the outer edges of the rulers, just before their ticks: to the
            // left of them in horizontal rulers, above them in vertical ones.
            label(number, along, 0, isHorizontal_ ? textRight : textBottom);
            label(number, along, depth_ - thickness_, textRight | textBottom);
        }
        // Margins count from the edge of the page, with the rulers included. So start_ is not
        // added, as it is for the ticks.
        const auto [left, top, right, bottom] = target_.margins;
        const int size = isHorizontal_ ? target_.page.width : target_.page.height;
        drawMarker(isHorizontal_ ? left : top);
        drawMarker(size - (isHorizontal_ ? right : bottom));
    }

private:
    // Exchanges the two axes for vertical rulers and moves the result to where the page is on the
    // device. The other methods draw through this one, so they need no coordinates of the device.
    Rect place(int along, int across, int alongEnd, int acrossEnd) const {
        const Rect onPage =
            isHorizontal_ ? Rect{along, across, alongEnd, acrossEnd} : Rect{across, along, acrossEnd, alongEnd};
        return onPage.movedBy(corner_);
    }
    void fill(int along, int across, int alongEnd, int acrossEnd, Color color) {
        device_.fill(place(along, across, alongEnd, acrossEnd), color);
    }
    void label(const Text& number, int along, int across, unsigned format) {
        // The box reaches back a third of an inch from the tick. textNoClip lets a longer number
        // extend beyond it.
        const int room = static_cast<int>(pixelsPerInch_ / 3);
        const Rect box = place(along - room, across, along - 1, across + thickness_);
        drawText(device_, number, box, format | textSingleLine | textNoClip | textNoMnemonics);
    }
    // Draws a bar with an arrow head at each end into both rulers.
    void drawMarker(int along) {
        for (const int from : {0, depth_ - thickness_}) {
            fill(along - 1, from + 1, along + 2, from + thickness_ - 1, markerColor);
            // The rows of a head are 1, 3, 5 and 7 pixels wide, counted from its tip at the edge
            // of the ruler towards the middle.
            for (int i = 0; i < 4; ++i) {
                fill(along - i, from + 1 + i, along + i + 1, from + 2 + i, markerColor);
                fill(along - i, from + thickness_ - 2 - i, along + i + 1, from + thickness_ - 1 - i, markerColor);
            }
        }
    }

    VX_INSTANCE& instance_;
    DeviceContext& device_;
    const LayoutTarget& target_;
    // Is calculated from target_, so it has to be declared after it.
    const Point corner_;
    const bool isHorizontal_;
    int thickness_, start_, length_, depth_, step_;
    double pixelsPerInch_;
};

}  // namespace

void vxPaintPreviewPage(VX_INSTANCE& instance, DeviceContext& device, Pane pane) {
    const LayoutTarget& target = targetOf(instance);
    const Size ruler = rulerSize(instance);
    // The point of the page at the origin of the device, which is why it is subtracted below.
    // Rulers adds the same shift with the opposite sign, as corner_.
    const int x = -paneOffset(target, pane), y = target.scroll.pageTop;
    const auto [left, top, right, bottom] = target.margins;
    // Without rulers their size is 0, and the sheet covers the whole page.
    const Rect sheet = {ruler.width - x, ruler.height - y, target.page.width - ruler.width - x,
                        target.page.height - ruler.height - y};
    const Rect printed = {left - x, top - y, target.page.width - right - x, target.page.height - bottom - y};
    const KeepState keep(device);
    device.setPen({PenStyle::solid, 1, systemColor(colorButtonShadow)});
    device.setBrush({BrushStyle::solid, white});
    device.rectangle({sheet.left, sheet.top, sheet.right + 1, sheet.bottom + 1});
    if (target.isPlainPage) return;
    device.setPen({PenStyle::solid, 1, marginColor});
    device.setBrush(noBrush);
    device.rectangle({printed.left, printed.top, printed.right + 1, printed.bottom + 1});
    if (ruler.width == 0) return;
    // Rulers does not choose a font, text colour or background for its numbers, so these have to
    // be set before draw().
    device.setFont(prepareFont({.face = u"Tahoma", .height = heightOfPoints(7, instance.devicePixelsPerInchDown)}));
    device.setTextColor(black);
    device.setOpaque(false);
    Rulers(instance, device, pane, true).draw();
    Rulers(instance, device, pane, false).draw();
}
