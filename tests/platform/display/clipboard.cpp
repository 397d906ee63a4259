// Texts go to other programs with their formats, and come from them.
#include "platform/windows/queue.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <cstdio>

namespace {

std::string saidBy(const std::string& command) {
    std::string said;
    FILE* const program = popen(command.c_str(), "r");
    for (int character = 0; (character = std::fgetc(program)) != EOF;) said += static_cast<char>(character);
    pclose(program);
    return said;
}

TEST(Clipboard, passesFormatsOn) {
    onDisplay("400x300", [](RealDisplay&) {
        const std::string take = "timeout 5 xclip -selection clipboard -o -t ";
        setClipboardText(u"bold €", u"{\\rtf1\\b bold}");
        EXPECT_EQ(saidBy(take + "text/rtf"), "{\\rtf1\\b bold}");
        EXPECT_EQ(saidBy(take + "UTF8_STRING"), "bold €");
        EXPECT_EQ(clipboardText(), u"bold €");
        setClipboardText(u"plain");
        EXPECT_EQ(saidBy(take + "UTF8_STRING"), "plain");
        EXPECT_EQ(saidBy(take + "text/rtf 2>/dev/null"), "");

        // Another program takes the clipboard when it is ready to.
        const auto give = [](const std::string& text, std::size_t size) {
            EXPECT_EQ(std::system((text + " | xclip -selection clipboard").c_str()), 0);
            for (int i = 0; i < 500 && clipboardText().size() != size; ++i) usleep(10'000);
        };
        give("printf '{\\\\rtf1 other}'", 13);
        EXPECT_EQ(clipboardRichText(), u"{\\rtf1 other}");
        give("(printf '{\\\\rtf1 '; head -c 9000000 /dev/zero | tr '\\0' a)", 9'000'007);  // too much for one answer
        EXPECT_EQ(clipboardRichText().size(), 9'000'007u);
        give("printf x", 1);
        EXPECT_EQ(clipboardText(), u"x");
        EXPECT_FALSE(clipboardRichText().given());
    });
}

}  // namespace
