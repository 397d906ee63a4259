// While an object of this class exists, the pixels of its bitmap must not change. They have a number, by which code
// recognises them without reading them again. A PDF, for example, needs the picture of a logo only once, although it is
// drawn on each page.
#pragma once

#include "platform/draw/bitmap.h"

#include <cstdint>

class FrozenPixels {
public:
    explicit FrozenPixels(const Bitmap& bitmap);
    ~FrozenPixels();
    FrozenPixels(const FrozenPixels&) = delete;
    FrozenPixels& operator=(const FrozenPixels&) = delete;

    // A number that no other pixels have or ever had. 0 if the pixels may change.
    static std::uint64_t numberOf(const Bitmap& bitmap);

private:
    const std::uint32_t* const pixels_;
};
