// What takes long is told in the title of the window, and how people leave a preview.
#pragma once

#include "orvex/types.h"

#include <chrono>
#include <cstdint>
#include <string>

class Progress {
public:
    Progress(VX_HANDLE window, const std::string& title) : window_(window), title_(title) {}

    void hear(int event, const std::intptr_t* arguments);  // of the report in the window
    bool isPrinting() const { return pages_ > 0; }
    void tell(const std::string& what);  // nothing: the title alone

private:
    using Clock = std::chrono::steady_clock;
    bool isTime();

    const VX_HANDLE window_;
    const std::string title_;
    std::string told_;
    std::intptr_t pages_ = 0;
    Clock::time_point next_ = Clock::now();
};
