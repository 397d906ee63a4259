// What the display library doesn't know of the desktop: asked of the X server directly.
#pragma once

#include "platform/windows/accessibility.h"

#include <cstdint>
#include <optional>
#include <string>

union SDL_Event;
struct SDL_Window;

// How much larger than one dot per pixel programs show themselves here
double scaleOfDesktop();

// What the desktop puts around a window that is shown
struct Frame {
    int left = 0, right = 0, top = 0, bottom = 0;
};
Frame frameOf(SDL_Window* window);

bool hasWindowManager(SDL_Window* ofOurs);
// Whether another program is the one that people work with
bool isOtherProgramActive(SDL_Window* ofOurs);
// Before a window is shown: nobody asked for it, so it comes without taking the keys.
void showsUnasked(SDL_Window* window);
// The same for one that never takes them.
void leavesKeys(SDL_Window* window);
bool takesKeys(SDL_Window* window);  // now, whatever was told before
// Behind the library's own call, which knows only the letters of the program's locale.
void setTitleOfAnyLetters(SDL_Window* window, const std::string& title);

// What the server tells of keys and buttons. The library hands it on right before its own event, once it was asked to:
// for keys unless an input method made them up, for buttons unless a finger did.
void listenToServer();
// With the codes and names that the whole desktop has for them
std::optional<RawKeyEvent> keyOfServer(const SDL_Event& event);
std::uint32_t pressTimeOfServer(const SDL_Event& event);  // of a button; 0 for anything else
