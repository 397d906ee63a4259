// Functions for tests in which the user types into dialogs
#pragma once

#include "orvex/testing.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"

#include <gtest/gtest.h>

#include <iomanip>
#include <sstream>
#include <string>

// Types a line of steps: names of keys, and texts in quotes.
inline void type(const std::string& steps) {
    std::istringstream words(steps);
    for (std::string word; words >> std::ws && !words.eof(); orvexWait(0)) {
        const bool isText = words.peek() == '\'';
        isText ? words >> std::quoted(word, '\'') : words >> word;
        if (isText)
            orvexType(fromUtf8(word).c_str());
        else
            ASSERT_EQ(orvexPressKey(word.c_str()), 1) << word;
    }
}

// Types these steps into the next dialog, and then presses the button.
inline void answerWith(const std::string& steps, int button = answerOk) {
    prepareBoxAnswer(button, [=](WindowHandle) { type(steps); });
}
// Returns the texts of all dialogs and messages since the last call.
inline std::vector<std::string> messages() {
    std::vector<std::string> texts;
    for (const ShownBox& box : takeShownBoxes()) texts.push_back(toUtf8(box.text));
    return texts;
}
