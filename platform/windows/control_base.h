// What the controls share. Only their own files look here.
#pragma once

#include "platform/windows/controls.h"

#include <memory>

// The state of a control lives as long as its window, and while one of its functions runs.
template <class State>
std::shared_ptr<State> controlState(WindowHandle window) {
    const auto* kept = reinterpret_cast<std::shared_ptr<State>*>(windowProperty(window, State::propertyName));
    return kept ? *kept : nullptr;
}
template <class State>
void keepState(WindowHandle window, std::shared_ptr<State> state) {
    setWindowProperty(window, State::propertyName,
                      reinterpret_cast<std::intptr_t>(new std::shared_ptr<State>(std::move(state))));
}
template <class State>
void dropState(WindowHandle window) {
    delete reinterpret_cast<std::shared_ptr<State>*>(windowProperty(window, State::propertyName));
    setWindowProperty(window, State::propertyName, 0);
}

inline void notifyParent(WindowHandle control, int notice) {
    sendMessage(parentOf(control), messageCommand,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(halves(idOf(control), notice))),
                static_cast<std::intptr_t>(control));
}

// Sets the colours that the parent wants, or the usual ones, and fills the control.
void prepareControl(WindowHandle control, DeviceContext& device, unsigned colorMessage, int background);

// The controls of a dialog from one with styleGroup to the next, in their order
std::vector<WindowHandle> groupOf(WindowHandle control);

// An item as its list shows it, in the colours of the device
void drawListItem(WindowHandle list, DeviceContext& device, int number, const Rect& place, unsigned format);

// Where an edit has its text. One with a frame keeps it off the frame; without, it lies over a text and looks like
// that.
Rect textRoom(WindowHandle edit, const FontHandle& font, bool hasLines);

// Where a caret goes from a place in a text: never into a line end or a character of two units; and by words
int placeBeside(std::u16string_view text, int from, int by);
int wordBeside(std::u16string_view text, int from, int by);

// The caret blinks by itself; it is seen at once after restartCaret. Drawn by the control that has the focus.
void restartCaret();
void drawCaret(WindowHandle window, DeviceContext& device, const Rect& area);

std::intptr_t editProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
std::intptr_t maskProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
std::intptr_t dropDownProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
std::intptr_t scrollBarProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
std::intptr_t tabsProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value);
