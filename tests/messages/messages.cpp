#include "engine/messages/messages.h"

#include <gtest/gtest.h>

namespace {

TEST(Messages, insertNumbersAndTextsIntoTheirTemplates) {
    EXPECT_EQ(vxFormatMessage(MessageName::badSyntax, {3, 14}), u"Line 3  Column 14: incorrect syntax.");
    EXPECT_EQ(vxFormatMessage(MessageName::badSyntax, {70000, MessageValue::whole(70000)}),
              u"Line 4464  Column 70000: incorrect syntax.");
    EXPECT_EQ(vxFormatMessage(MessageName::badSyntax, {u"%d%s", 2}), u"Line %d%s  Column 2: incorrect syntax.");
    EXPECT_EQ(vxFormatMessage(MessageName::badSyntax, {7}), u"Line 7  Column %d: incorrect syntax.");
    EXPECT_FALSE(vxFormatMessage(MessageName{1}).given());
    EXPECT_EQ(vxFormatMessage(MessageName{9999}), u"Message 9999 not in resource file.");
    EXPECT_EQ(messageTemplate(MessageName::badSyntax), u"Line %d  Column %d: incorrect syntax.");
    EXPECT_TRUE(messageTemplate(MessageName{9999}).empty());
}

}  // namespace
