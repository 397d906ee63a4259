// What keys mean and type, and texts as the display library has them.
#pragma once

#include <SDL.h>

#include <string>
#include <string_view>

std::string utf8(std::u16string_view text);
std::u16string utf16(const char* text);

int keyOf(const SDL_Keysym& pressed);  // a VirtualKey, 0 for none
SDL_Keysym withoutNumLock(SDL_Keysym key);
std::u16string controlCharacter(const SDL_Keysym& key);  // what is typed with a key that sends no text of its own
void dropLetterBehind();  // that the key would type whose event was taken from the queue last
