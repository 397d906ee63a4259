// Converts the keys of SDL to those of our windows, and texts between UTF-8 and UTF-16.
#pragma once

#include <SDL.h>

#include <string>
#include <string_view>

std::string utf8(std::u16string_view text);
std::u16string utf16(const char* text);

int keyOf(const SDL_Keysym& pressed);  // the code of the key, such as keyEnter; 0 for none
SDL_Keysym withoutNumLock(SDL_Keysym key);
// Returns the characters of a key for which SDL sends no text, such as Enter or Ctrl+C. Also returns the text that a
// key types together with the left Alt key, except a space. Returns an empty text for all other keys.
std::u16string controlCharacter(const SDL_Keysym& key);
// SDL sends two events for a key that types something: the key, and then its text. This function removes the text of
// the last key from the queue.
void dropLetterBehind();
