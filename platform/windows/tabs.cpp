#include "platform/windows/tabs.h"

#include "platform/draw/controls.h"
#include "platform/windows/control_base.h"

#include <algorithm>

namespace {

constexpr int roomAside = 10;

struct Tab {
    Text name;
    bool isEnabled = true;
};

struct Tabs {
    static constexpr std::u16string_view propertyName = u"tabs";

    WindowHandle window = 0;
    std::vector<Tab> tabs;
    int chosen = 0;
    FontHandle font = prepareFont({});

    int count() const { return static_cast<int>(tabs.size()); }
    std::vector<Rect> places() const {
        std::vector<Rect> places;
        int left = 0;
        for (const Tab& tab : tabs) {
            const int width = static_cast<int>(font->widthOf(tab.name)) + 1 + 2 * roomAside;
            places.push_back({left, 0, left + width, clientRect(window).bottom});
            left += width;
        }
        return places;
    }
};
using TabsRef = std::shared_ptr<Tabs>;

void paint(const Tabs& tabs) {
    WindowPaint paint(tabs.window);
    DeviceContext& device = paint.device;
    const Rect room = clientRect(tabs.window);
    prepareControl(tabs.window, device, messageStaticColors, colorButtonFace);
    device.setFont(tabs.font);
    device.setOpaque(false);
    const Color line = systemColor(colorButtonShadow);
    device.fill(Rect{0, room.bottom - 1, room.right, room.bottom}, line);
    const std::vector<Rect> places = tabs.places();
    for (int i = 0; i < tabs.count(); ++i) {
        const Tab& tab = tabs.tabs[static_cast<std::size_t>(i)];
        const Rect& place = places[static_cast<std::size_t>(i)];
        if (i == tabs.chosen) {  // open towards its page
            device.fill(place, line);
            device.fill(Rect{place.left + 1, place.top + 1, place.right - 1, place.bottom},
                        systemColor(colorButtonFace));
            device.fill(Rect{place.left, place.top, place.right, place.top + 2}, systemColor(colorHighlight));
        }
        device.setTextColor(systemColor(tab.isEnabled ? colorWindowText : colorGrayText));
        drawText(device, tab.name, place, textSingleLine | textMiddle | textCenter | textNoMnemonics);
        if (i == tabs.chosen && focusWindow() == tabs.window) device.focusRectangle(place.grownBy(-4));
    }
}

void take(const TabsRef& tabs, int number) {
    if (number < 0 || number == tabs->chosen || !tabs->tabs[static_cast<std::size_t>(number)].isEnabled) return;
    tabs->chosen = number;
    invalidate(tabs->window);
    notifyParent(tabs->window, noticeChosen);
}

}  // namespace

std::intptr_t tabsProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto made = std::make_shared<Tabs>();
        made->window = window;
        keepState(window, std::move(made));
        return 0;
    }
    const TabsRef tabs = controlState<Tabs>(window);
    if (!tabs) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            dropState<Tabs>(window);
            return 0;
        case messageSetFont:
            tabs->font = *reinterpret_cast<const FontHandle*>(value);
            return 0;
        case messagePaint:
            paint(*tabs);
            return 0;
        case messageSetFocus:
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageDialogKeys:
            return wantsArrows;
        case messageKeyDown:
            if (word == keyLeft || word == keyRight) turnTab(window, word == keyLeft ? -1 : 1);
            return 0;
        case messageLeftDown: {
            const std::vector<Rect> places = tabs->places();
            const Point at = {lowHalf(value), highHalf(value)};
            const auto hit = std::ranges::find_if(places, [&](const Rect& place) { return place.contains(at); });
            if (hit == places.end()) return 0;
            setFocus(window);
            take(tabs, static_cast<int>(hit - places.begin()));
            return 0;
        }
        default:
            return defaultProcedure(window, message, word, value);
    }
}

void setTabs(WindowHandle window, std::vector<Text> names) {
    const TabsRef tabs = controlState<Tabs>(window);
    if (!tabs) return;
    tabs->tabs.clear();
    for (Text& name : names) tabs->tabs.push_back({std::move(name)});
    invalidate(window);
}

int chosenTab(WindowHandle window) {
    const TabsRef tabs = controlState<Tabs>(window);
    return tabs ? tabs->chosen : -1;
}

void chooseTab(WindowHandle window, int number) {
    const TabsRef tabs = controlState<Tabs>(window);
    if (!tabs || number < 0 || number >= tabs->count()) return;
    tabs->chosen = number;
    invalidate(window);
}

void enableTab(WindowHandle window, int number, bool enabled) {
    const TabsRef tabs = controlState<Tabs>(window);
    if (!tabs || number < 0 || number >= tabs->count()) return;
    tabs->tabs[static_cast<std::size_t>(number)].isEnabled = enabled;
    invalidate(window);
}

void turnTab(WindowHandle window, int by) {
    const TabsRef tabs = controlState<Tabs>(window);
    if (!tabs) return;
    for (int i = 1, at = tabs->chosen; i < tabs->count(); ++i) {
        at = (at + by + tabs->count()) % tabs->count();
        if (tabs->tabs[static_cast<std::size_t>(at)].isEnabled) return take(tabs, at);
    }
}
