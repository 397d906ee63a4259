// Painting for the host.
#include "orvex/paint.h"

#include "engine/api/functions.h"
#include "engine/paint/paint.h"
#include "engine/paint/state.h"
#include "engine/window/state.h"

#include <map>
#include <memory>
#include <mutex>

namespace {

// The counter is raised before use, so the first handle given out is one above this.
constexpr VX_HANDLE firstDevice = VX_HANDLE{1} << 46;  // far above all other handles
constexpr int longestSide = 32767;

// Threads may each paint reports of their own.
struct Devices {
    std::mutex lock;
    VX_HANDLE last = firstDevice;
    // Shared, so that vxDeleteDC during painting removes only the entry while paintOn keeps the
    // surface alive.
    std::map<VX_HANDLE, std::shared_ptr<PixelSurface>> open;
};
Devices& devices() {
    // Never destroyed, so the list can still be used while the program exits.
    static Devices* const all = new Devices;
    return *all;
}

std::shared_ptr<PixelSurface> deviceCalled(VX_HANDLE handle) {
    Devices& all = devices();
    const std::lock_guard guard(all.lock);
    const auto found = all.open.find(handle);
    return found == all.open.end() ? nullptr : found->second;
}

// Looks the surface up first, so an unknown handle fails before the window is updated or the
// layout touched. The local pointer then holds the surface until painting ends.
int paintOn(VX_INSTANCE& instance, VX_HANDLE handle, int left, int top, int right, int bottom) {
    const std::shared_ptr<PixelSurface> surface = deviceCalled(handle);
    if (!surface) return int(Status::failed);
    const WindowHandle window = windowOf(instance);
    if (window) updateWindow(window);
    checkPinned();
    // Only a report without a window is laid out here, for the whole surface; the given rectangle
    // merely clips what is painted.
    if (!window) vxLayoutBandsForClient(instance, surface->area().right, surface->area().bottom);
    DeviceContext device(*surface);
    device.setClip(Region(Rect{left, top, right, bottom}));
    vxPaint(instance, device);
    return 0;
}

int fetchBy(VX_INSTANCE& instance, VX_WEB_LOAD_FUNC function) {
    PaintState& state = paintState(instance);
    // What the earlier function fetched is forgotten, so its results are not mixed with those of
    // the new one. A null function leaves fetching switched off.
    state.fetched.clear();
    state.fetch = nullptr;
    if (function)
        state.fetch = [function](VX_INSTANCE& report, const Text& address) {
            constexpr int longestName = 4096;
            std::u16string name(longestName, u'\0');
            // One character less than the buffer has is offered, so a zero always remains at the
            // end of the name.
            const bool isThere = function(report.handle, address.c_str(), name.data(), longestName - 1) != 0;
            return isThere ? Text(name.c_str()) : Text();
        };
    return 0;
}

}  // namespace

VX_HANDLE vxCreateDC(int width, int height) {
    if (width < 1 || height < 1 || width > longestSide || height > longestSide) return 0;
    try {
        auto surface = std::make_shared<PixelSurface>(Size{width, height});
        // Filled before it enters the list, and without the lock, so that a large picture does not
        // hold up other threads.
        DeviceContext(*surface).fill(surface->area(), white);
        Devices& all = devices();
        const std::lock_guard guard(all.lock);
        all.open.emplace(++all.last, std::move(surface));
        return all.last;
    } catch (const std::exception& reason) {
        // The permitted sizes can still be too much for memory: 32767 by 32767 pixels of 4 bytes
        // take almost 4 GB. Such a failure is logged and becomes the handle 0 instead of an
        // exception in the host.
        logFailure("vxCreateDC", reason);
        return 0;
    }
}

// The pointer stays valid after the local reference ends only because the list holds the surface
// too, so the host must not use it after vxDeleteDC.
const uint32_t* vxGetDCPixels(VX_HANDLE device) {
    const std::shared_ptr<PixelSurface> surface = deviceCalled(device);
    return surface ? surface->bitmap().pixels.data() : nullptr;
}

int vxDeleteDC(VX_HANDLE device) {
    Devices& all = devices();
    const std::lock_guard guard(all.lock);
    // The number of entries removed: 1, or 0 for an unknown or already deleted handle.
    return static_cast<int>(all.open.erase(device));
}

ORVEX_FUNCTION(int, vxPaintDC, 0, paintOn, (VX_HANDLE device, int left, int top, int right, int bottom),
               (device, left, top, right, bottom))

int vxSetWebLoadCallback(VX_HANDLE report, VX_WEB_LOAD_FUNC function) {
    return answerHost<int>("vxSetWebLoadCallback", report, int(Status::badArgument),
                           [&](VX_INSTANCE& instance) { return fetchBy(instance, function); });
}
