// The character styles that the user can turn on and off. Keys, the tool bar and the dialog use this table.
#pragma once

#include "platform/richtext/document.h"

struct CharacterToggle {
    bool CharacterStyle::*style;
    std::u16string_view name;  // the label in the dialog for the character format
    char16_t key;              // the control character that Ctrl and a letter key type; 0 for none
    std::u16string_view sign;  // the label of its button in the tool bar; empty if there is no button
};

inline constexpr CharacterToggle characterToggles[] = {
    {&CharacterStyle::bold, u"&Bold", 'B' - '@', u"B"},
    {&CharacterStyle::italic, u"&Italic", 'I' - '@', u"I"},
    {&CharacterStyle::underline, u"&Underline", 'U' - '@', u"U"},
    {&CharacterStyle::strikeOut, u"Stri&keout", 0, u""},
};
