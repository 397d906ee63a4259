/*
 * Draws a row of tab names, lets the user choose one by mouse or arrow keys, and offers functions
 * that fill and steer the row from outside. A choice by click, key, entry or turnTab ends in take,
 * which alone notifies the parent. chooseTab sets the number without a notice, so a parent can go
 * back to the old tab while it handles one. Painting and clicks both get their rectangles from
 * places, so they agree.
 */
#include "platform/windows/tabs.h"

#include "platform/windows/control_base.h"

#include <algorithm>

namespace {

constexpr int roomAside = 10;

struct Tab {
    Text name;
    bool isEnabled = true;
};

struct Tabs final : WindowControl {
    using WindowControl::WindowControl;

    std::vector<Tab> tabs;
    // Counts from 0. The chosen tab may be a disabled one, as neither chooseTab nor enableTab
    // prevents that.
    int chosen = 0;

    int count() const { return static_cast<int>(tabs.size()); }

    AccessibleRole role() const override { return AccessibleRole::pageTabList; }
    std::vector<Text> entries() const override {
        std::vector<Text> names;
        for (const Tab& tab : tabs) names.push_back(tab.name);
        return names;
    }
    int chosenEntry() const override { return chosen; }
    void takeEntry(int number) override {
        // take refuses negative numbers but does not test the upper end, so callers must.
        if (number < count()) take(number);
    }

    std::vector<Rect> places() const {
        std::vector<Rect> places;
        int left = 0;
        for (const Tab& tab : tabs) {
            // The cast can drop a fraction, and the 1 makes up for it: a name 40.6 wide gives 40 +
            // 1 + 20 = 61.
            const int width = static_cast<int>(font->widthOf(tab.name)) + 1 + 2 * roomAside;
            places.push_back({left, 0, left + width, clientRect(window).bottom});
            left += width;
        }
        return places;
    }

    void paint() override {
        WindowPaint paint(window);
        DeviceContext& device = paint.device;
        const Rect room = clientRect(window);
        prepareControl(window, device, messageStaticColors, colorButtonFace);
        device.setFont(font);
        device.setOpaque(false);
        const Color line = systemColor(colorButtonShadow);
        // Must come before the tabs, as the chosen one paints over its part of the line.
        device.fill(Rect{0, room.bottom - 1, room.right, room.bottom}, line);
        const std::vector<Rect> places = this->places();
        for (int i = 0; i < count(); ++i) {
            const Tab& tab = tabs[i];
            const Rect& place = places[i];
            if (i == chosen) {  // no line between the chosen tab and its page
                device.fill(place, line);
                // Leaves a frame of one pixel at the left, top and right, but reaches down to the
                // bottom edge.
                device.fill(Rect{place.left + 1, place.top + 1, place.right - 1, place.bottom},
                            systemColor(colorButtonFace));
                device.fill(Rect{place.left, place.top, place.right, place.top + 2}, systemColor(colorHighlight));
            }
            device.setTextColor(systemColor(tab.isEnabled ? colorWindowText : colorGrayText));
            drawText(device, tab.name, place, textSingleLine | textMiddle | textCenter | textNoMnemonics);
            if (i == chosen && focusWindow() == window) device.focusRectangle(place.grownBy(-4));
        }
    }
    int dialogKeys() const override { return wantsArrows; }
    void keyPressed(int key) override {
        if (key == keyLeft || key == keyRight) turn(key == keyLeft ? -1 : 1);
    }
    void leftDown(Point at) override {
        const std::vector<Rect> places = this->places();
        const auto hit = std::ranges::find_if(places, [&](const Rect& place) { return place.contains(at); });
        if (hit == places.end()) return;
        // A click on a disabled tab still brings the focus here; take then refuses the change.
        setFocus(window);
        take(static_cast<int>(hit - places.begin()));
    }

    void turn(int by) {
        // Tries each other tab once and gives up if all are disabled. With fewer than two tabs the
        // loop does not run, so nothing is divided by 0.
        for (int i = 1, at = chosen; i < count(); ++i) {
            // Adding count() keeps the number from being negative: from tab 0 of 3, a step of -1
            // gives (0 - 1 + 3) % 3 = 2.
            at = (at + by + count()) % count();
            if (tabs[at].isEnabled) return take(at);
        }
    }
    void take(int number) {
        if (number < 0 || number == chosen || !tabs[number].isEnabled) return;
        // Set before the notice, so that the parent reads the new number from chosenTab and may
        // replace it.
        chosen = number;
        invalidate(window);
        notifyParent(window, noticeChosen);
    }
};

}  // namespace

constinit const WindowProcedure tabsProcedure = procedureOf<Tabs>;

void setTabs(WindowHandle window, std::vector<Text> names) {
    const auto tabs = controlIn<Tabs>(window);
    if (!tabs) return;
    // The new tabs all start enabled, while the number of the chosen one stays as it was.
    tabs->tabs.clear();
    for (Text& name : names) tabs->tabs.push_back({std::move(name)});
    invalidate(window);
}

int chosenTab(WindowHandle window) {
    const auto tabs = controlIn<Tabs>(window);
    return tabs ? tabs->chosen : -1;
}

void chooseTab(WindowHandle window, int number) {
    const auto tabs = controlIn<Tabs>(window);
    if (!tabs || number < 0 || number >= tabs->count()) return;
    tabs->chosen = number;
    invalidate(window);
}

void enableTab(WindowHandle window, int number, bool enabled) {
    const auto tabs = controlIn<Tabs>(window);
    if (!tabs || number < 0 || number >= tabs->count()) return;
    tabs->tabs[number].isEnabled = enabled;
    invalidate(window);
}

void turnTab(WindowHandle window, int by) {
    if (const auto tabs = controlIn<Tabs>(window)) tabs->turn(by);
}
