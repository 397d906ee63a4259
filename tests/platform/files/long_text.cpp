/*
 * Feeds a long text in small pieces to a buffer that is emptied on the way, then compares what is
 * read back.
 */
#include "platform/files/long_text.h"

#include <gtest/gtest.h>

TEST(LongText, isReadAsItWasWritten) {
    LongText text;
    std::u16string gathered, whole, read;
    for (int i = 0; i < 300'000; ++i) {
        const std::u16string piece = {char16_t(u'a' + i % 26), 0xD83D, char16_t(0xDE00 + i % 64), u'\n'};
        gathered += piece;
        whole += piece;
        text.add(gathered);
        // Altogether 1,200,000 units are added, so add must keep emptying gathered to stay within
        // 524,288.
        ASSERT_LE(gathered.size(), 1u << 19);
    }
    text.addLast(gathered);
    int parts = 0;
    EXPECT_TRUE(text.read([&](std::u16string_view part) {
        ++parts;
        read += part;
        return true;
    }));
    EXPECT_TRUE(read == whole);
    EXPECT_GT(parts, 2);
    EXPECT_FALSE(text.read([](std::u16string_view) { return false; }));
}
