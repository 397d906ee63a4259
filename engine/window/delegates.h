// The interfaces by which the window of a report calls higher folders. Each report points to the objects that implement
// them.
#pragma once

#include "engine/model/instance.h"
#include "platform/windows/window.h"

#include <optional>
#include <string_view>

struct Message {
    unsigned number;
    std::uintptr_t word;
    std::intptr_t value;
    Point point() const { return {lowHalf(value), highHalf(value)}; }
};

// Data entry. The defaults are for a report without it: no item is current, and no message is handled.
struct WindowEditDelegate {
    virtual ~WindowEditDelegate() = default;
    virtual void begin(VX_INSTANCE&) {}  // the window exists, and its rows are laid out
    // Returns std::nullopt if the window has to handle the message itself.
    virtual std::optional<std::intptr_t> handle(VX_INSTANCE&, const Message&) { return {}; }
    virtual void beforePaint(VX_INSTANCE&) {}  // places the edit
    virtual void scrolled(VX_INSTANCE&) {}
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual void settingsChanged(VX_INSTANCE&) {}
};

// Sets attributes that the user changes in the window, such as margins.
struct WindowPropsDelegate {
    virtual ~WindowPropsDelegate() = default;
    virtual void assign(VX_INSTANCE&, std::u16string_view /*attribute*/, int /*value*/) {}
    virtual void zoom(VX_INSTANCE&, int /*percent*/) {}  // of the preview if it is shown, otherwise of the report
    virtual void preview(VX_INSTANCE&, bool /*isOn*/) {}
};

// The objects that a report uses. Never null.
struct WindowDelegates {
    WindowEditDelegate* edit;
    WindowPropsDelegate* properties;
};
WindowDelegates& windowDelegates(VX_INSTANCE& instance);

// Programs can also call functions of a report by messages, which begin with number 1302. engine/api registers the
// function that handles them.
using EngineMessage = std::optional<std::intptr_t> (*)(VX_INSTANCE& instance, const Message& message);
void answerEngineMessages(EngineMessage answer);
