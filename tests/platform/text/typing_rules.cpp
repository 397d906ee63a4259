/*
 * Checks that typeable() changes case by the language in LC_ALL.
 */
#include "platform/text/typing_rules.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(TypingRules, changeCaseByTheLanguageOfTheUser) {
    // In Turkish, i and İ are a pair, and so are ı and I. Without a rule, the text stays as it was
    // typed.
    const struct {
        const char* language;
        TypingRules rules;
        const char16_t *typed, *taken;
    } cases[] = {
        {"tr_TR.UTF-8", {.upperCase = true}, u"istanbul Isparta", u"İSTANBUL ISPARTA"},
        {"tr_TR.UTF-8", {.lowerCase = true}, u"İZMİR ISPARTA", u"izmir ısparta"},
        {"en_US.UTF-8", {.upperCase = true}, u"istanbul", u"ISTANBUL"},
        {"tr_TR.UTF-8", {}, u"istanbul", u"istanbul"},
    };
    for (const auto& [language, rules, typed, taken] : cases) {
        setenv("LC_ALL", language, 1);
        EXPECT_EQ(typeable(typed, rules, 0), taken) << language;
    }
    // LC_ALL holds for the whole process, so later tests get a neutral language.
    setenv("LC_ALL", "C.UTF-8", 1);
}
