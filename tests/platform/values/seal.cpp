#include "platform/values/encryption.h"

#include <gtest/gtest.h>

// An encrypted text can only be read with its key, and only as a whole.
TEST(LockedTexts, canOnlyBeReadWithTheirKey) {
    for (const std::u16string_view text : {u"", u"a", u"half a pair \xD83D and more"}) {
        std::u16string box = encrypted(u"key", text);
        EXPECT_EQ(decrypted(u"key", box), text);
        EXPECT_NE(box, encrypted(u"key", text)) << "equal texts could be told";
        EXPECT_FALSE(decrypted(u"another", box));
        for (std::size_t size = 0; size < box.size(); ++size) EXPECT_FALSE(decrypted(u"key", box.substr(0, size)));
        box[5] = box[5] == u'A' ? u'B' : u'A';
        EXPECT_FALSE(decrypted(u"key", box));
    }
    EXPECT_FALSE(decrypted(u"key", u"\x1234!"));
}
