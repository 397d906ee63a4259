// Finds texts that a column already contains, so that equal ones share their memory. Cities, states and names of
// products repeat all the time.
//
// Only recent texts are remembered. The search is given up if fewer than half of 4096 texts are found.
#pragma once

#include "platform/text/text.h"

#include <cstdint>
#include <cstring>
#include <vector>

class RecentTexts {
public:
    Text textFor(std::u16string_view characters, MemoryPool& pool) {
        if (isGivenUp_) return Text(characters, pool);
        if (++tries_ == trial) {
            isGivenUp_ = found_ < trial / 2;
            tries_ = found_ = 0;
        }
        Text& recent = recent_[placeOf(characters)];
        if (recent.given() && recent == characters) {
            ++found_;
            return recent;
        }
        return recent = Text(characters, pool);
    }

private:
    static constexpr std::size_t bits = 12;
    static constexpr int trial = 1 << bits;

    // A hash of the first and last four characters. This is fast, and tells most texts apart.
    static std::size_t placeOf(std::u16string_view characters) {
        std::uint64_t first = characters.size(), last = 0;
        if (characters.size() >= 4) {
            std::memcpy(&first, characters.data(), sizeof first);
            std::memcpy(&last, characters.data() + characters.size() - 4, sizeof last);
        } else {
            for (const char16_t unit : characters) last = last << 16 | unit;
        }
        return (first * 0x9E3779B97F4A7C15 + last) * 0xD6E8FEB86659FD93 >> (64 - bits);
    }

    std::vector<Text> recent_ = std::vector<Text>(std::size_t{1} << bits);
    int tries_ = 0, found_ = 0;
    bool isGivenUp_ = false;
};
