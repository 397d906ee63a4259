// Converts the keys and texts of SDL to those of our windows.
#pragma once

#include <SDL.h>

#include <string>
#include <string_view>

std::string utf8(std::u16string_view text);
std::u16string utf16(const char* text);

int keyOf(const SDL_Keysym& pressed);  // a VirtualKey, 0 for none
SDL_Keysym withoutNumLock(SDL_Keysym key);
// Returns the characters of a key for which SDL sends no text, such as Enter or Ctrl+C, and those of a letter with Alt.
std::u16string controlCharacter(const SDL_Keysym& key);
// Removes the text that the last key types from the queue. SDL sends it as a separate event after the key.
void dropLetterBehind();
