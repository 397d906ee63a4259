#include "platform/display/keys.h"

#include "platform/windows/choices.h"
#include "platform/windows/messages.h"

#include <cstring>

// Converts a text to UTF-8. SDL_iconv_string() adds no zero at the end, so the zero after the text is converted, too.
std::string utf8(std::u16string_view text) {
    const std::u16string ended(text);
    char* const converted = SDL_iconv_string("UTF-8", "UTF-16LE", reinterpret_cast<const char*>(ended.c_str()),
                                             (ended.size() + 1) * sizeof(char16_t));
    const std::string result = converted ? converted : "";
    SDL_free(converted);
    return result;
}

std::u16string utf16(const char* text) {
    const std::size_t length = std::strlen(text);
    char* const converted = SDL_iconv_string("UTF-16LE", "UTF-8", text, length + 1);  // with the zero at the end
    const std::u16string result = converted ? reinterpret_cast<const char16_t*>(converted) : u"";
    SDL_free(converted);
    return result;
}

namespace {

// If a key types a character outside ASCII, returns the letter that a US keyboard has in this position. So Ctrl+C also
// works on a Greek or Russian keyboard. Returns 0 if there is no letter in this position, and for all other keys.
int latinLetterAt(const SDL_Keysym& key) {
    constexpr SDL_Keycode lastLatin = 0x7F;
    const bool isLetter = key.scancode >= SDL_SCANCODE_A && key.scancode <= SDL_SCANCODE_Z;
    const bool isOther = key.sym > lastLatin && !(key.sym & SDLK_SCANCODE_MASK);
    return isLetter && isOther ? 'A' + (key.scancode - SDL_SCANCODE_A) : 0;
}

// Returns the text that the last key types. SDL sends it as a separate event after the event of the key, also with Alt,
// where it is needed for mnemonics. The event of the key is not enough to find the text, because it does not say which
// of several keyboard layouts is in use.
std::u16string letterBehind() {
    SDL_Event next;
    const bool isThere = SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_KEYDOWN, SDL_TEXTINPUT) == 1;
    return isThere && next.type == SDL_TEXTINPUT ? utf16(next.text.text) : u"";
}

}  // namespace

void dropLetterBehind() {
    SDL_Event typed;
    if (!letterBehind().empty()) SDL_PeepEvents(&typed, 1, SDL_GETEVENT, SDL_TEXTINPUT, SDL_TEXTINPUT);
}

int keyOf(const SDL_Keysym& pressed) {
    static constexpr struct {
        SDL_Keycode code;
        int key;
    } keys[] = {{SDLK_BACKSPACE, keyBackspace},
                {SDLK_TAB, keyTab},
                {SDLK_RETURN, keyEnter},
                {SDLK_KP_ENTER, keyEnter},
                {SDLK_ESCAPE, keyEscape},
                {SDLK_SPACE, keySpace},
                {SDLK_PAGEUP, keyPageUp},
                {SDLK_PAGEDOWN, keyPageDown},
                {SDLK_END, keyEnd},
                {SDLK_HOME, keyHome},
                {SDLK_LEFT, keyLeft},
                {SDLK_UP, keyUp},
                {SDLK_RIGHT, keyRight},
                {SDLK_DOWN, keyDown},
                {SDLK_INSERT, keyInsert},
                {SDLK_DELETE, keyDelete},
                {SDLK_APPLICATION, keyMenu},
                {SDLK_MENU, keyMenu},
                {SDLK_KP_PERIOD, keyKeypadDecimal},
                {SDLK_KP_DECIMAL, keyKeypadDecimal},
                {SDLK_LSHIFT, keyShift},
                {SDLK_RSHIFT, keyShift},
                {SDLK_LCTRL, keyControl},
                {SDLK_RCTRL, keyControl},
                {SDLK_LALT, keyAlt}};  // not the right Alt key, which types characters on many keyboards
    const SDL_Keycode code = pressed.sym;
    for (const auto& row : keys)
        if (row.code == code) return row.key;
    if (code >= SDLK_a && code <= SDLK_z) return static_cast<int>(code) - 'a' + 'A';
    if (code >= SDLK_0 && code <= SDLK_9) return static_cast<int>(code);
    if (code >= SDLK_F1 && code <= SDLK_F12) return keyF1 + static_cast<int>(code - SDLK_F1);
    return latinLetterAt(pressed);
}

// If Num Lock is off, returns the key that a key of the keypad stands for, such as Home for 7. Returns all other keys
// unchanged.
SDL_Keysym withoutNumLock(SDL_Keysym key) {
    static constexpr struct {
        SDL_Keycode code, instead;
    } keypad[] = {{SDLK_KP_0, SDLK_INSERT},      {SDLK_KP_1, SDLK_END},         {SDLK_KP_2, SDLK_DOWN},
                  {SDLK_KP_3, SDLK_PAGEDOWN},    {SDLK_KP_4, SDLK_LEFT},        {SDLK_KP_6, SDLK_RIGHT},
                  {SDLK_KP_7, SDLK_HOME},        {SDLK_KP_8, SDLK_UP},          {SDLK_KP_9, SDLK_PAGEUP},
                  {SDLK_KP_PERIOD, SDLK_DELETE}, {SDLK_KP_DECIMAL, SDLK_DELETE}};
    if (!(key.mod & KMOD_NUM))
        for (const auto& row : keypad)
            if (row.code == key.sym) {
                key.sym = row.instead;
                break;
            }
    return key;
}

std::u16string controlCharacter(const SDL_Keysym& key) {
    const int code = keyOf(key);
    if (code == keyBackspace || code == keyTab || code == keyEnter || code == keyEscape)
        return std::u16string(1, static_cast<char16_t>(code));
    const bool isLetter = code >= 'A' && code <= 'Z';
    if (isLetter && (key.mod & KMOD_CTRL)) return std::u16string(1, static_cast<char16_t>(code - 'A' + 1));
    if (!(key.mod & KMOD_LALT) || code == keySpace) return {};
    const std::u16string typed = letterBehind();
    return typed.empty() && isLetter ? std::u16string(1, static_cast<char16_t>(code - 'A' + 'a')) : typed;
}
