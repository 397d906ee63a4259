// Measures how many seconds some work takes.
#pragma once

#include <chrono>
#include <ctime>

template <class Work>
double secondsFor(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Returns the processor time, so that other programs on the machine do not count.
template <class Work>
double workFor(Work work) {
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}
