// Pixels that stay as they are for as long as this lives. Whoever made something from them once, such as the picture of
// a logo that comes again with each page, knows them by their number and need not read them again.
#pragma once

#include "platform/draw/bitmap.h"

#include <cstdint>

class FrozenPixels {
public:
    explicit FrozenPixels(const Bitmap& bitmap);
    ~FrozenPixels();
    FrozenPixels(const FrozenPixels&) = delete;
    FrozenPixels& operator=(const FrozenPixels&) = delete;

    static std::uint64_t numberOf(const Bitmap& bitmap);  // that no others have, nor had; 0: they may change

private:
    const std::uint32_t* const pixels_;
};
