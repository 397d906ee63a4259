// Types a text, with the names of keys in brackets: "Zoe<Tab>"
#pragma once

#include "orvex/testing.h"

#include <string>

inline void press(const std::string& keys) {
    for (std::size_t at = 0; at < keys.size(); ++at) {
        const std::size_t end = keys[at] == '<' ? keys.find('>', at) : keys.npos;
        if (end == keys.npos)
            orvexType(std::u16string(1, static_cast<char16_t>(keys[at])).c_str());
        else
            orvexPressKey(keys.substr(at + 1, end - at - 1).c_str());
        if (end != keys.npos) at = end;
    }
}
