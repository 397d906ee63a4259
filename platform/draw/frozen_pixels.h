// Marks a bitmap whose pixels do not change as long as the FrozenPixels object exists.
//
// The pixels get a number, by which code recognises them without reading them again. If the bitmap is a logo on each
// page of a PDF file, for example, its pixels are only read for the first page.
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
