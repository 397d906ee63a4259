// Painting: what a window or page shows of a report, on the screen, in the preview, on paper and in files alike.
//
// One walk goes over bands and rows and hands each object to the drawer of its kind. Where everything lies is known
// from engine/layout; the target in force decides what is in view. Painting changes nothing that can be seen elsewhere,
// but attributes are expressions: they may call functions of the host, which may destroy the report (InstanceGone).
#pragma once

#include "engine/layout/bands.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/surface.h"

#include <functional>
#include <optional>

// Everything in view. The clip of the device is what has to be painted.
void vxPaint(VX_INSTANCE& instance, DeviceContext& device);

// The bands alone, without background, page frame and split bar: one page of a print job, or one pane.
void vxPaintBands(VX_INSTANCE& instance, DeviceContext& device, Pane pane = Pane::left);

// The colour behind everything. Nothing when the report lets its window's parent shine through.
std::optional<Color> backgroundColor(const VX_INSTANCE& instance);

// What marks the current row at its left edge, as soon as the report is painted again.
struct RowIndicator {
    enum class Kind : std::uint8_t { none, focusRectangle, picture };
    Kind kind = Kind::none;
    Bitmap picture;
    Point offset;
};
void markCurrentRow(VX_INSTANCE& instance, RowIndicator indicator);

// Pictures from the web: the program fetches each once and names the file that holds it. Null: there are none.
using FetchFromWeb = std::function<Text(VX_INSTANCE& instance, const Text& address)>;
void fetchPicturesBy(VX_INSTANCE& instance, FetchFromWeb fetch);

// What is kept for drawing is old: the settings, the device or the definition changed.
void forgetDrawings(VX_INSTANCE& instance);
void forgetAnimationOf(VX_INSTANCE& instance, const VX_GOB& object);  // It starts again when the object is drawn.

// Frames of animated pictures. The window waits so long and calls showNextFrame with the number.
struct NextFrame {
    int number = 0, delay = 0;  // milliseconds
};
std::vector<NextFrame> framesToAwait(VX_INSTANCE& instance);  // those that came up since the last call
struct AnimatedObject {
    VX_GOB* object = nullptr;
    int row = -1;  // -1: all rows
};
std::optional<AnimatedObject> showNextFrame(VX_INSTANCE& instance, int number);
