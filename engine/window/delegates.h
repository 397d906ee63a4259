// Interfaces by which the window of a report calls higher subsystems. WindowDelegates has the objects that implement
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

// What the window needs from data entry. Data entry gets nearly all messages first, and knows the current item. Until
// data entry is connected to the window, the window calls the default functions below.
struct WindowEditDelegate {
    virtual ~WindowEditDelegate() = default;
    virtual void begin(VX_INSTANCE&) {}  // called when the report has got its window
    // Returns std::nullopt if the window itself has to handle the message.
    virtual std::optional<std::intptr_t> handle(VX_INSTANCE&, const Message&) { return {}; }
    virtual void beforePaint(VX_INSTANCE&) {}  // moves the edit to the current item; can scroll and send events
    virtual void scrolled(VX_INSTANCE&) {}
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual void settingsChanged(VX_INSTANCE&) {}
};

// Sets attributes of the report, for example when the user drags a margin.
struct WindowPropsDelegate {
    virtual ~WindowPropsDelegate() = default;
    virtual void assign(VX_INSTANCE&, std::u16string_view /*attribute*/, int /*value*/) {}
    virtual void zoom(VX_INSTANCE&, int /*percent*/) {}  // zooms the preview if it is shown, otherwise the report
    virtual void preview(VX_INSTANCE&, bool /*isOn*/) {}
};

// The objects that the window of an instance calls. Never null.
struct WindowDelegates {
    WindowEditDelegate* edit;
    WindowPropsDelegate* properties;
};
WindowDelegates& windowDelegates(VX_INSTANCE& instance);

// Sets the function for messages 1302 to 1366. With these messages, programs call functions of a report.
using EngineMessage = std::optional<std::intptr_t> (*)(VX_INSTANCE& instance, const Message& message);
void answerEngineMessages(EngineMessage answer);
