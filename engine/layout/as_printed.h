// Measures a report as it is printed: lengths become pixels of the printer. The preview is laid out so too, because it
// shows what the printer would print.
#pragma once

#include "engine/model/instance.h"

#include <algorithm>

class AsPrinted {
public:
    explicit AsPrinted(VX_INSTANCE& instance)  // for the printer of the preview
        : AsPrinted(instance, instance.pixelsPerInchAcross, instance.pixelsPerInchDown) {}
    AsPrinted(VX_INSTANCE& instance, int dotsPerInchAcross, int dotsPerInchDown)
        : instance_(instance),
          printerLayout_(instance.printerLayout),
          preview_(instance.print.preview),
          across_(instance.pixelsPerInchAcross),
          down_(instance.pixelsPerInchDown) {
        instance.printerLayout = true;
        instance.print.preview = false;
        instance.pixelsPerInchAcross = std::max(1, dotsPerInchAcross);
        instance.pixelsPerInchDown = std::max(1, dotsPerInchDown);
    }
    ~AsPrinted() {
        instance_.printerLayout = printerLayout_;
        instance_.print.preview = preview_;
        instance_.pixelsPerInchAcross = across_;
        instance_.pixelsPerInchDown = down_;
    }
    AsPrinted(const AsPrinted&) = delete;
    AsPrinted& operator=(const AsPrinted&) = delete;

private:
    VX_INSTANCE& instance_;
    const bool printerLayout_, preview_;
    const int across_, down_;
};

// From pixels of the printer to those of the preview. The page frame is drawn with this very factor: one that is more
// exact moves rows by a pixel against it.
inline float previewScale(const VX_INSTANCE& instance) {
    const int zoom = instance.previewZoom == 0 ? 100 : instance.previewZoom;
    return static_cast<float>(double{1} * instance.devicePixelsPerInchDown / std::max(1, instance.pixelsPerInchDown) *
                              zoom / 100);
}
