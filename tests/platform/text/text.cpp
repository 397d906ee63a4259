/*
 * Checks that copies of a Text share one content, and that an empty text is given although it
 * equals a missing one.
 */
#include "platform/text/text.h"

#include <gtest/gtest.h>

#include <vector>

TEST(Text, copiesShareTheirContentAndOutliveTheOriginal) {
    Text kept;
    EXPECT_FALSE(kept.given());
    EXPECT_STREQ(reinterpret_cast<const char*>(kept.c_str()), "");
    {
        const Text first(u"Plum");
        std::vector<Text> copies(1000, first);
        kept = copies[500];
        EXPECT_TRUE(kept.sharesWith(first));
    }
    // Now kept is the last owner, so assigning it to itself must not release the content.
    kept = *&kept;
    EXPECT_EQ(kept, u"Plum");
    EXPECT_EQ(kept.c_str()[kept.size()], 0);
    EXPECT_TRUE(Text(u"").given());
    EXPECT_EQ(Text(u""), Text());
}
