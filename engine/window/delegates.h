// What the window asks of the rooms above it, and what it tells them. An instance points to who answers.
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

// Until data entry joins, no item is current and nothing is handled.
struct WindowEditDelegate {
    virtual ~WindowEditDelegate() = default;
    virtual void begin(VX_INSTANCE&) {}  // the window is there and its rows are laid out
    virtual std::optional<std::intptr_t> handle(VX_INSTANCE&, const Message&) { return {}; }  // nothing: do the usual
    virtual void beforePaint(VX_INSTANCE&) {}  // the edit takes its place
    virtual void scrolled(VX_INSTANCE&) {}
    virtual int currentRow(VX_INSTANCE&) { return -1; }
    virtual void settingsChanged(VX_INSTANCE&) {}
};

// What people change in the window itself are attributes like others.
struct WindowPropsDelegate {
    virtual ~WindowPropsDelegate() = default;
    virtual void assign(VX_INSTANCE&, std::u16string_view /*attribute*/, int /*value*/) {}
    virtual void zoom(VX_INSTANCE&, int /*percent*/) {}  // of the preview while it is shown
    virtual void preview(VX_INSTANCE&, bool /*isOn*/) {}
};

// Who answers for an instance; never null
struct WindowDelegates {
    WindowEditDelegate* edit;
    WindowPropsDelegate* properties;
};
WindowDelegates& windowDelegates(VX_INSTANCE& instance);

// Messages from 1302 on, by which programs call operations of a report. The room of these operations fills it in.
using EngineMessage = std::optional<std::intptr_t> (*)(VX_INSTANCE& instance, const Message& message);
void answerEngineMessages(EngineMessage answer);
