#include "platform/values/encryption.h"

#include <glib.h>
#include <sodium.h>

#include <array>
#include <memory>
#include <random>
#include <vector>

namespace {

constexpr int letters = sodium_base64_VARIANT_URLSAFE_NO_PADDING;
constexpr std::size_t nonceSize = crypto_secretbox_NONCEBYTES, added = nonceSize + crypto_secretbox_MACBYTES;

const unsigned char* bytesOf(std::u16string_view units) { return reinterpret_cast<const unsigned char*>(units.data()); }

std::array<unsigned char, crypto_secretbox_KEYBYTES> secretOf(std::u16string_view key) {
    std::array<unsigned char, crypto_secretbox_KEYBYTES> secret{};
    crypto_generichash(secret.data(), secret.size(), bytesOf(key), key.size() * sizeof(char16_t), nullptr, 0);
    return secret;
}

}  // namespace

std::u16string signatureOf(std::u16string_view key, std::u16string_view text) {
    const std::unique_ptr<char, decltype(&g_free)> sum(
        g_compute_hmac_for_data(G_CHECKSUM_SHA256, bytesOf(key), key.size() * sizeof(char16_t), bytesOf(text),
                                text.size() * sizeof(char16_t)),
        g_free);
    return {sum.get(), sum.get() + std::char_traits<char>::length(sum.get())};
}

std::u16string encrypted(std::u16string_view key, std::u16string_view text) {
    const std::size_t size = text.size() * sizeof(char16_t);
    std::vector<unsigned char> box(added + size);
    randombytes_buf(box.data(), nonceSize);
    crypto_secretbox_easy(box.data() + nonceSize, bytesOf(text), size, box.data(), secretOf(key).data());
    std::string written(sodium_base64_encoded_len(box.size(), letters), '\0');
    sodium_bin2base64(written.data(), written.size(), box.data(), box.size(), letters);
    return {written.begin(), written.end() - 1};  // drops the terminating zero
}

std::optional<std::u16string> decrypted(std::u16string_view key, std::u16string_view encrypted) {
    if (encrypted.empty()) return {};
    const std::string written(encrypted.begin(), encrypted.end());
    std::vector<unsigned char> box(written.size());
    std::size_t size = 0;
    if (sodium_base642bin(box.data(), box.size(), written.data(), written.size(), nullptr, &size, nullptr, letters) !=
            0 ||
        size < added)
        return {};
    std::u16string text((size - added) / sizeof(char16_t), u'\0');
    const bool isWhole = (size - added) % sizeof(char16_t) == 0;
    const bool isOpen =
        isWhole && crypto_secretbox_open_easy(reinterpret_cast<unsigned char*>(text.data()), box.data() + nonceSize,
                                              size - nonceSize, box.data(), secretOf(key).data()) == 0;
    return isOpen ? std::optional(text) : std::nullopt;
}

std::u16string newKey() {
    constexpr int units = 32;
    std::random_device random;
    std::u16string key;
    for (int i = 0; i < units; ++i) key += static_cast<char16_t>(random());
    return key;
}
