// What some work needs at its peak.
#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

inline double megabytes(const char* what) {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes = 0; word == what && status >> kilobytes) return kilobytes / 1000;
    return 0;
}
// Megabytes; 0 when the work fails.
template <class Work>
double peakOf(Work work) {
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;  // it begins anew
    const double before = megabytes("VmRSS:");
    return work() ? megabytes("VmHWM:") - before : 0;
}
