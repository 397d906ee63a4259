// Functions for fuzz tests. These tests can insert cases of other tests into their inputs.
#pragma once

#include "platform/text/unicode.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <random>
#include <string>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

inline void require(bool holds) {
    if (!holds) std::abort();
}

// Sometimes inserts a known text somewhere into the input. `pick` takes a random number and returns the text.
template <class Pick>
std::size_t mutateWithKnownTexts(std::uint8_t* data, std::size_t size, std::size_t maxSize, unsigned seed, Pick pick) {
    std::minstd_rand random(seed);
    const std::string known = random() % 4 == 0 ? toUtf8(pick(random())) : std::string();
    if (known.empty() || size + known.size() > maxSize) return LLVMFuzzerMutate(data, size, maxSize);
    const std::size_t at = random() % (size + 1);
    std::memmove(data + at + known.size(), data + at, size - at);
    std::memcpy(data + at, known.data(), known.size());
    return size + known.size();
}
