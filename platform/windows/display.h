// A display that shows top-level windows. It is a module of its own, loaded only where there is one; so it knows of the
// window system only what stands here and in header files.
#pragma once

#include "platform/draw/surface.h"
#include "platform/pictures/stock.h"

#include <cstdint>
#include <string>
#include <string_view>

enum class CursorShape : std::uint8_t;
struct RawKeyEvent;  // accessibility.h

// Where the display hands input to.
struct DisplayInput {
    // With the time of a press by the clock of the display; 0 where that doesn't know
    void (*mouse)(std::uintptr_t window, Point within, unsigned message, int wheel, std::uint32_t pressedAt);
    // With the window that had the keys when it was pressed; 0 where nobody knows
    void (*key)(std::uintptr_t window, int key, bool down, std::u16string_view characters);
    // What an input method has not finished yet; empty: it has
    void (*compose)(std::uintptr_t window, std::u16string_view text);
    void (*close)(std::uintptr_t window);     // somebody wants the window to close
    void (*activate)(std::uintptr_t window);  // it gets the keys now; 0: another program does
    void (*placed)(std::uintptr_t window, const Rect& area);
    bool (*taken)(const RawKeyEvent& key);  // by a screen reader: asked before the key is handed on
    bool (*isPosted)();                     // a message by the program to itself: asked behind each click
};

struct ShownWindow {
    std::uintptr_t window = 0;
    Rect area;
    std::uintptr_t owner = 0;  // it stays above this one
    bool isPopup = false;      // a list: without a frame, and it never takes the focus
    bool isDialog = false;     // keeps its size
    bool leavesKeys = false;   // to the window that has them, also when it is clicked
    bool activate = true;
};

class Display {
public:
    virtual ~Display() = default;
    virtual Rect screenAt(Point place) = 0;            // what can be used of the screen on which it lies
    virtual void show(const ShownWindow& window) = 0;  // also after its size or place changed
    virtual void hide(std::uintptr_t window) = 0;
    virtual void raise(std::uintptr_t window) = 0;  // above the others and with the keys, also when it was minimised
    // Somebody goes on there. Where a window manager runs, it has seen to that.
    virtual void giveKeys(std::uintptr_t window) = 0;
    virtual bool isMinimised(std::uintptr_t window) = 0;
    virtual void present(std::uintptr_t window, const Bitmap& pixels, const Rect& changed) = 0;
    virtual void setTitle(std::uintptr_t window, std::u16string_view title) = 0;
    virtual void setCursor(CursorShape shape, const CursorPicture* picture) = 0;  // the picture, unless it is null
    virtual double penPressure() = 0;                  // of the pen that draws just now, 0 to 1; 1 for a mouse
    virtual void setTextPlace(const Rect& place) = 0;  // in the window: what an input method offers opens beside it
    virtual void endComposing() = 0;                   // what was composed is typed already and does not come again
    // The same text twice: as it is, and as RTF, which may be missing.
    virtual std::u16string clipboard() = 0;
    virtual std::string richClipboard() = 0;
    virtual void setClipboard(std::u16string_view text, std::string_view rtf) = 0;
    // Hands on input until there is none, or waits for it so long. False: the display went away.
    virtual bool wait(int milliseconds) = 0;
    virtual void wake() = 0;  // from it; any thread may do so
};

// The symbol that the module offers; null when it cannot open a display.
using MakeDisplay = Display* (*)(const DisplayInput& input);
inline constexpr const char* makeDisplayName = "orvexMakeDisplay";

Display* display();   // null without one
void useNoDisplay();  // from now on; for tests, and when the display went away

void showOnDisplay(std::uintptr_t window, bool activate);
void hideOnDisplay(std::uintptr_t window);
void moveOnDisplay(std::uintptr_t window);

void registerControls();  // the standard classes; does nothing the second time
