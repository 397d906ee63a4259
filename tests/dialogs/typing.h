// What a person types, from a line of a test: keys by their names, and texts in quotes.
#pragma once

#include "orvex/testing.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"

#include <gtest/gtest.h>

#include <iomanip>
#include <sstream>
#include <string>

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

// What a person does in the dialog that comes next: keys by their names, and texts in quotes.
inline void answerWith(const std::string& steps, int button = answerOk) {
    prepareBoxAnswer(button, [=](WindowHandle) { type(steps); });
}
inline std::vector<std::string> messages() {
    std::vector<std::string> texts;
    for (const ShownBox& box : takeShownBoxes()) texts.push_back(toUtf8(box.text));
    return texts;
}
