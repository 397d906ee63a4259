// Exported functions that paint reports.
#include "orvex/paint.h"

#include "engine/api/functions.h"
#include "engine/api/output/devices.h"
#include "engine/data/target.h"
#include "engine/paint/paint.h"
#include "engine/window/window.h"

namespace {

// Brings a report with a window up to date before painting it. The answer is Status::failed if
// drawOn does not accept the handle.
Status paintOn(VX_INSTANCE& instance, VX_HANDLE handle, int left, int top, int right, int bottom) {
    const WindowHandle window = windowOf(instance);
    if (window) updateWindow(window);
    checkPinned();
    return onRows(instance, Target::Rows::own, Status::failed, [&](VX_INSTANCE& painted) {
        const bool isDrawn = drawOn(handle, [&](DeviceContext& device) {
            const Rect area = device.reach();
            // The layout follows the whole device, not the rectangle to paint, so a host that
            // paints piece by piece gets the same layout for each piece. On a device of 800 by
            // 600, a rectangle of 100 by 100 limits the clip only.
            if (!window) vxLayoutBandsForClient(painted, area.right, area.bottom);
            device.setClip(Region(Rect{left, top, right, bottom}));
            vxPaint(painted, device);
        });
        return isDrawn ? Status::ok : Status::failed;
    });
}

int fetchBy(VX_INSTANCE& instance, VX_WEB_LOAD_FUNC function) {
    const auto fetch = [function](VX_INSTANCE& report, const Text& address) {
        constexpr int longestName = 4096;
        std::u16string name(longestName, u'\0');
        // The host is told 4095 characters, so the last of the 4096 stays zero and the name ends
        // even if the host fills all it may. An answer of 0 gives an empty Text.
        const bool isThere = function(report.handle, address.c_str(), name.data(), longestName - 1) != 0;
        return isThere ? Text(name.c_str()) : Text();
    };
    fetchPicturesBy(instance, function ? FetchFromWeb(fetch) : nullptr);
    return 0;
}

}  // namespace

ORVEX_FUNCTION(int, vxPaintDC, 0, paintOn, (VX_HANDLE device, int left, int top, int right, int bottom),
               (device, left, top, right, bottom))

int vxSetWebLoadCallback(VX_HANDLE report, VX_WEB_LOAD_FUNC function) {
    return answerHost<int>("vxSetWebLoadCallback", report, Status::badArgument,
                           [&](VX_INSTANCE& instance) { return fetchBy(instance, function); });
}
