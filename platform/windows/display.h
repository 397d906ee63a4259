// The interface between the windows of this folder and the module platform/display, which shows top-level windows on
// the desktop. The module is loaded only if the environment variable DISPLAY is set. It calls no function of this
// folder: it only uses this file, and types and constants of other headers.
//
// Windows are measured in pixels of 96 to the inch, and the display enlarges them according to the settings of the
// desktop. Mouse events name the window that they are for, because only the display knows which windows cover others.
#pragma once

#include "platform/draw/surface.h"
#include "platform/pictures/stock.h"

#include <cstdint>
#include <string>
#include <string_view>

enum class CursorShape : std::uint8_t;
struct RawKeyEvent;  // defined in accessibility.h

// The functions that the display calls for each input.
struct DisplayInput {
    // `pressedAt` is the time of a press by the clock of the display, or 0 if unknown.
    void (*mouse)(std::uintptr_t window, Point within, unsigned message, int wheel, std::uint32_t pressedAt);
    // `window` had the keyboard focus when the key was pressed. 0 if unknown.
    void (*key)(std::uintptr_t window, int key, bool down, std::u16string_view characters);
    // The unfinished text of an input method; empty if it is finished.
    void (*compose)(std::uintptr_t window, std::u16string_view text);
    void (*close)(std::uintptr_t window);     // the user wants to close the window
    void (*activate)(std::uintptr_t window);  // the window has got the keyboard focus; 0 if another application has it
    void (*placed)(std::uintptr_t window, const Rect& area);
    // Returns whether a screen reader keeps the key for itself. Called before the function `key` above.
    bool (*taken)(const RawKeyEvent& key);
    // Whether posted messages have to be handled before further input. Called after each press or release of a mouse
    // button.
    bool (*isPosted)();
};

struct ShownWindow {
    std::uintptr_t window = 0;
    Rect area;
    std::uintptr_t owner = 0;  // for dialogs: the window above which this one stays
    bool isPopup = false;      // an open list or calendar, without a frame; it never gets the focus
    bool isDialog = false;     // the window has a fixed size
    bool leavesKeys = false;   // the keyboard focus stays where it is, even if this window is clicked
    bool activate = true;
};

class Display {
public:
    virtual ~Display() = default;
    virtual Rect screenAt(Point place) = 0;            // the usable part of the screen at this position
    virtual void show(const ShownWindow& window) = 0;  // also updates its size and position
    virtual void hide(std::uintptr_t window) = 0;
    // Puts a window in front of the others and gives it the keyboard focus. Restores it if it was minimised.
    virtual void raise(std::uintptr_t window) = 0;
    // Gives the keyboard focus to a window, because the user continues there. Does nothing if another program has the
    // focus, or if there is a window manager, which moves the focus itself.
    virtual void giveKeys(std::uintptr_t window) = 0;
    virtual bool isMinimised(std::uintptr_t window) = 0;
    virtual void present(std::uintptr_t window, const Bitmap& pixels, const Rect& changed) = 0;
    virtual void setTitle(std::uintptr_t window, std::u16string_view title) = 0;
    // Shows the picture; if it is null, the shape.
    virtual void setCursor(CursorShape shape, const CursorPicture* picture) = 0;
    // Pressure of the pen that is drawing, from 0 to 1; 1 for a mouse.
    virtual double penPressure() = 0;
    // Sets the position of the caret in the window. Input methods show their suggestions beside it.
    virtual void setTextPlace(const Rect& place) = 0;
    // Ends the unfinished text of an input method. The caller types this text into the window itself. So if the input
    // method sends the text afterwards, the display must not pass it on.
    virtual void endComposing() = 0;
    // The text on the clipboard, both plain and as RTF. The RTF may be missing.
    virtual std::u16string clipboard() = 0;
    virtual std::string richClipboard() = 0;
    virtual void setClipboard(std::u16string_view text, std::string_view rtf) = 0;
    // Passes on waiting input, usually all of it. If there is none, waits for it, but no longer than `milliseconds`.
    // Returns false if the connection to the display is lost.
    virtual bool wait(int milliseconds) = 0;
    virtual void wake() = 0;  // ends wait(); can be called from any thread
};

// The function that the module exports, which opens the display. Returns null if that is not possible.
using MakeDisplay = Display* (*)(const DisplayInput& input);
inline constexpr const char* makeDisplayName = "orvexMakeDisplay";

Display* display();   // null if there is none
void useNoDisplay();  // from now on there is no display; for tests, and if the connection is lost

void showOnDisplay(std::uintptr_t window, bool activate);
void hideOnDisplay(std::uintptr_t window);
void moveOnDisplay(std::uintptr_t window);

void registerControls();  // the standard classes; does nothing the second time
