// Functions of the desktop that SDL does not offer. They use the X server directly.
#pragma once

#include "platform/windows/accessibility.h"

#include <cstdint>
#include <optional>
#include <string>

union SDL_Event;
struct SDL_Window;

// The factor by which our windows are enlarged on this desktop, from 1 to 4. If it is 1, each pixel of a window is one
// pixel of the screen.
double scaleOfDesktop();

// The widths of the frame that the desktop draws around a window
struct Frame {
    int left = 0, right = 0, top = 0, bottom = 0;
};
Frame frameOf(SDL_Window* window);

bool hasWindowManager(SDL_Window* ofOurs);
bool isOtherProgramActive(SDL_Window* ofOurs);
// Marks a window that the user did not ask for, so that it does not take the keyboard focus when it appears. Call this
// before you show it.
void showsUnasked(SDL_Window* window);
// Marks a window that must never have the keyboard focus. Call this before you show it.
void leavesKeys(SDL_Window* window);
// Whether the window has the keyboard focus now. This asks the server, because SDL may not know it yet.
bool takesKeys(SDL_Window* window);
// Sets a title with any characters. Call this after SDL_SetWindowTitle(), which can only show those of the program's
// locale.
void setTitleOfAnyLetters(SDL_Window* window, const std::string& title);

// Makes SDL also pass on events of the X server: those of keys, and presses of mouse buttons. The server's event comes
// right before that of SDL. The server has no event for a key that an input method makes up, or for a touch.
void listenToServer();
// Returns the key in an event of the server, with the codes and names that the whole desktop uses. Returns std::nullopt
// for other events.
std::optional<RawKeyEvent> keyOfServer(const SDL_Event& event);
// Returns when a mouse button was pressed, by the clock of the X server, or 0 for other events.
std::uint32_t pressTimeOfServer(const SDL_Event& event);
