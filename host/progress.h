// Shows in the title of a window how far reading and printing have got, and what else the user needs to know, such as
// how to leave the preview.
#pragma once

#include "orvex/types.h"

#include <chrono>
#include <cstdint>
#include <string>

class Progress {
public:
    Progress(VX_HANDLE window, const std::string& title) : window_(window), title_(title) {}

    void hear(int event, const std::intptr_t* arguments);  // handles an event of the report in the window
    bool isPrinting() const { return pages_ > 0; }
    // Shows this text after the title of the window. If the text is empty, shows only the title.
    void tell(const std::string& what);

private:
    using Clock = std::chrono::steady_clock;
    bool isTime();

    const VX_HANDLE window_;
    const std::string title_;
    std::string told_;
    std::intptr_t pages_ = 0;
    Clock::time_point next_ = Clock::now();
};
