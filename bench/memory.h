// The memory of this program, and the peak memory of some work, in megabytes.
#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

inline double megabytes(const char* what) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes = 0; word == what && status >> kilobytes) return kilobytes * 1024 / 1e6;
    return 0;
}
inline double residentMegabytes() {
    malloc_trim(0);
    return megabytes("VmRSS:");
}
// Returns the peak memory of some work, in megabytes, or 0 if the work fails.
template <class Work>
double peakOf(Work work) {
    const double before = residentMegabytes();
    std::ofstream("/proc/self/clear_refs") << 5;  // the peak is measured from here on
    return work() ? megabytes("VmHWM:") - before : 0;
}
