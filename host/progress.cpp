#include "progress.h"

#include "orvex/events.h"
#include "orvex/windows.h"
#include "text.h"

#include <utility>

void Progress::hear(int event, const std::intptr_t* arguments) {
    switch (event) {
        case VX_EVENT_RETRIEVE_START:
            return tell("reading rows");
        case VX_EVENT_RETRIEVE_ROW:
            if (arguments[0] % 1000 == 0 && isTime()) tell("reading row " + std::to_string(arguments[0]));
            return;
        case VX_EVENT_PRINT_START:
            pages_ = arguments[0];
            return;
        case VX_EVENT_PRINT_PAGE:
            if (isTime())
                tell("printing page " + std::to_string(arguments[0]) + " of " + std::to_string(pages_) +
                     ", close the window to stop");
            return;
        case VX_EVENT_PRINT_END:
            pages_ = 0;
            return;
        default:
            return;
    }
}

// Whether enough time has passed to show another number in the title. People can't read a number that changes more
// often.
bool Progress::isTime() {
    constexpr std::chrono::milliseconds readable{100};
    if (Clock::now() < next_) return false;
    next_ = Clock::now() + readable;
    return true;
}

void Progress::tell(const std::string& what) {
    if (std::exchange(told_, what) == what) return;  // this is called at each step of scrolling
    vxSetTitle(window_, utf16Of(what.empty() ? title_ : title_ + ": " + what).c_str());
}
