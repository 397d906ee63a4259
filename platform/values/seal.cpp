/*
 * Calculates the HMAC-SHA256 of a text with a key, and makes random keys for it.
 */
#include "platform/values/seal.h"

#include <glib.h>

#include <memory>
#include <random>

std::u16string sealOf(std::u16string_view key, std::u16string_view text) {
    // The sum covers the UTF-16 units as they lie in memory, so it depends on the byte order.
    const auto bytes = [](std::u16string_view units) { return reinterpret_cast<const guchar*>(units.data()); };
    const std::unique_ptr<char, decltype(&g_free)> sum(
        g_compute_hmac_for_data(G_CHECKSUM_SHA256, bytes(key), key.size() * sizeof(char16_t), bytes(text),
                                text.size() * sizeof(char16_t)),
        g_free);
    return {sum.get(), sum.get() + std::char_traits<char>::length(sum.get())};
}

std::u16string newKey() {
    constexpr int units = 32;
    std::random_device random;
    std::u16string key;
    // Keeps 16 random bits per unit, so a key need not be valid UTF-16.
    for (int i = 0; i < units; ++i) key += static_cast<char16_t>(random());
    return key;
}
