// The preview shows what the printer would print, so its rows are measured in pixels of the printer.
#pragma once

#include "engine/model/instance.h"

#include <utility>

class AsPrinted {
public:
    explicit AsPrinted(VX_INSTANCE& instance)
        : instance_(instance),
          printerLayout_(std::exchange(instance.printerLayout, true)),
          preview_(std::exchange(instance.print.preview, false)) {}
    ~AsPrinted() {
        instance_.printerLayout = printerLayout_;
        instance_.print.preview = preview_;
    }
    AsPrinted(const AsPrinted&) = delete;
    AsPrinted& operator=(const AsPrinted&) = delete;

private:
    VX_INSTANCE& instance_;
    const bool printerLayout_, preview_;
};
