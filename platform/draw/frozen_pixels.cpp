#include "platform/draw/frozen_pixels.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Numbers {
    std::mutex mutex;
    std::unordered_map<const std::uint32_t*, std::uint64_t> all;  // number of each bitmap, by the address of its pixels
    std::uint64_t last = 0;
};
Numbers& numbers() {
    static Numbers& numbers = *new Numbers;  // never deleted, because pictures may be destroyed after static variables
    return numbers;
}

}  // namespace

FrozenPixels::FrozenPixels(const Bitmap& bitmap) : pixels_(bitmap.pixels.data()) {
    Numbers& known = numbers();
    const std::lock_guard guard(known.mutex);
    if (pixels_) known.all[pixels_] = ++known.last;
}

FrozenPixels::~FrozenPixels() {
    Numbers& known = numbers();
    const std::lock_guard guard(known.mutex);
    known.all.erase(pixels_);
}

std::uint64_t FrozenPixels::numberOf(const Bitmap& bitmap) {
    Numbers& known = numbers();
    const std::lock_guard guard(known.mutex);
    const auto found = known.all.find(bitmap.pixels.data());
    return found == known.all.end() ? 0 : found->second;
}
