// Texts that come again and again in a column, such as cities or states, are kept once. That saves memory, and the time
// to fill it. A column shows within its first rows whether it is worth looking.
#pragma once

#include "platform/text/text.h"

#include <algorithm>
#include <cstring>
#include <vector>

class RepeatedTexts {
public:
    Text textFor(std::u16string_view text, MemoryPool& pool) {
        if (isUseless_) return Text(text, pool);
        if (recent_.empty()) recent_.resize(places);
        Text& recent = recent_[placeOf(text)];
        if (recent.given() && isSame(recent, text)) {
            ++found_;
            return recent;
        }
        const Text made(text, pool);
        recent = made;
        if (++missed_ >= enoughToKnow && missed_ > found_) giveUp();
        return made;
    }

private:
    static constexpr std::size_t places = 4096;
    static constexpr int enoughToKnow = 2048;

    static std::size_t placeOf(std::u16string_view text) {
        std::uint64_t begin = 0, end = 0;
        const std::size_t units = std::min<std::size_t>(text.size(), 4);
        std::memcpy(&begin, text.data(), units * sizeof(char16_t));
        std::memcpy(&end, text.data() + text.size() - units, units * sizeof(char16_t));
        const std::uint64_t mixed = (begin + end * 0x9E3779B97F4A7C15 + text.size()) * 0xD6E8FEB86659FD93;
        return mixed >> 52;
    }
    static bool isSame(std::u16string_view a, std::u16string_view b) {  // quicker than comparing for an order
        return a.size() == b.size() && std::memcmp(a.data(), b.data(), a.size() * sizeof(char16_t)) == 0;
    }
    void giveUp() {
        recent_ = {};
        isUseless_ = true;
    }

    std::vector<Text> recent_;
    int found_ = 0, missed_ = 0;
    bool isUseless_ = false;
};
