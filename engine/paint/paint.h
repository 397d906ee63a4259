// Paints what a window or page shows of a report. The same code paints on the screen, in the preview, on paper and in
// files.
//
// The painter goes through the bands and rows, and calls the drawing function of each object. All positions come from
// engine/layout, which also knows what is in view. Painting does not change the definition or the rows of the report.
// But it can retrieve the rows of nested reports, and run code of the program, for example in expressions. This code
// may destroy the report (InstanceGone).
#pragma once

#include "engine/layout/bands.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/surface.h"

#include <functional>
#include <optional>

// Paints everything in view, within the clip of the device.
void vxPaint(VX_INSTANCE& instance, DeviceContext& device);

// Paints only the bands: for one page of a print job, or one pane. Leaves out the colour below all bands, the page of
// the preview and the split bar.
void vxPaintBands(VX_INSTANCE& instance, DeviceContext& device, Pane pane = Pane::left);

// The colour below all bands, or in the preview the colour around the page. std::nullopt if a report that is not in
// preview is transparent. vxPaint() then keeps what was already drawn on the device.
std::optional<Color> backgroundColor(const VX_INSTANCE& instance);

// The marker of the current row: a frame around the row, or a picture at its left edge. It appears when the report is
// painted again.
struct RowIndicator {
    enum class Kind : std::uint8_t { none, focusRectangle, picture };
    Kind kind = Kind::none;
    Bitmap picture;
    Point offset;
};
void markCurrentRow(VX_INSTANCE& instance, RowIndicator indicator);

// The function with which the program fetches pictures from the web. It is called once for each address, and returns
// the name of a file with the picture. Without such a function these pictures are not shown.
using FetchFromWeb = std::function<Text(VX_INSTANCE& instance, const Text& address)>;
void fetchPicturesBy(VX_INSTANCE& instance, FetchFromWeb fetch);

// Discards the pictures that are kept for drawing. Call this after the zoom, the preview or settings of the system have
// changed.
void forgetDrawings(VX_INSTANCE& instance);
// Restarts the animation of an object the next time the object is drawn.
void forgetAnimationOf(VX_INSTANCE& instance, const VX_GOB& object);

// The next frame of an animated picture. When the delay is over, the window has to call showNextFrame() with this
// number.
struct NextFrame {
    int number = 0, delay = 0;  // the delay is in milliseconds
};
std::vector<NextFrame> framesToAwait(VX_INSTANCE& instance);  // only those that were not returned before
struct AnimatedObject {
    VX_GOB* object = nullptr;
    int row = -1;  // -1 for all rows
};
std::optional<AnimatedObject> showNextFrame(VX_INSTANCE& instance, int number);
