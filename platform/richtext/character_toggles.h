// What a person switches on and off for letters. Keys, tool bar and dialog read this table, so a row is in all of them.
#pragma once

#include "platform/richtext/document.h"

struct CharacterToggle {
    bool CharacterStyle::*style;
    std::u16string_view name;  // in the dialog
    char16_t key;              // what it types together with Ctrl; 0 for none
    std::u16string_view sign;  // a letter of the tool bar that looks like it; empty when it is not there
};

inline constexpr CharacterToggle characterToggles[] = {
    {&CharacterStyle::bold, u"&Bold", 'B' - '@', u"B"},
    {&CharacterStyle::italic, u"&Italic", 'I' - '@', u"I"},
    {&CharacterStyle::underline, u"&Underline", 'U' - '@', u"U"},
    {&CharacterStyle::strikeOut, u"Stri&keout", 0, u""},
};
