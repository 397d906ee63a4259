// The field of a drop-down column that takes no typed text. It shows the chosen entry. Letters choose an entry that
// begins with them.
#include "engine/edit/state.h"
#include "engine/layout/looks.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"

namespace {

struct ChosenEntry final : WindowControl {
    using WindowControl::WindowControl;

    AccessibleRole role() const override { return AccessibleRole::pane; }

    VX_INSTANCE* report() const { return reportIn(parentOf(window)); }

    void paint() override {
        WindowPaint painting(window);
        DeviceContext& device = painting.device;
        sendMessage(parentOf(window), messageStaticColors, reinterpret_cast<std::uintptr_t>(&device),
                    static_cast<std::intptr_t>(window));
        VX_INSTANCE* const instance = report();
        if (!instance) return;
        // While the list is open, the chosen entry is highlighted there and not here.
        const bool isHighlighted = hasFocus() && !isListOpen(*instance);
        const Rect client = clientRect(window);
        device.fill(client, isHighlighted ? systemColor(colorHighlight) : device.state().backgroundColor);
        device.setFont(font);
        if (isHighlighted) device.setTextColor(systemColor(colorHighlightText));
        device.setOpaque(false);
        drawText(device, windowText(window),
                 {client.left + displayMargin, client.top, client.right - displayMargin, client.bottom},
                 textSingleLine | textNoMnemonics | (has(editRightToLeft) ? textRight | textRightToLeft : 0U));
        if (!isHighlighted) return;
        for (const int y : {client.top, client.bottom - 1})
            vxDrawGridLine(*instance, device, {client.left, y}, {client.right, y});
        for (const int x : {client.left, client.right - 1})
            vxDrawGridLine(*instance, device, {x, client.top}, {x, client.bottom});
    }
    void fontChanged() override { invalidate(window); }
    // The focus is also lost for a moment when the row moves, or when the user switches to another application. The
    // next letter can then still continue the word that the user has begun to type.
    void focusLost() override {
        const WindowHandle next = focusWindow();
        // If the user goes on elsewhere in this window, the next letter begins a new word.
        if (next != parentOf(window) && topLevelOf(next) == topLevelOf(window)) word_ = {};
        invalidate(window);
    }
    void typed(char16_t character) override {
        VX_INSTANCE* const instance = report();
        if (!instance || (character < u' ' && character != keyBackspace)) return;
        const RowId row = editedItem(*instance).row;
        if (std::pair(row, windowText(window)) != seen_) word_ = {};
        word_.type(character,
                   [&](std::u16string_view typed, bool isAgain) { return chooseByPrefix(*instance, typed, isAgain); });
        seen_ = {row, windowText(window)};
    }
    void leftDown(Point) override {
        if (VX_INSTANCE* const instance = report()) toggleList(*instance);
    }

private:
    TypeAhead word_;
    // The row and the shown text when the last letter was typed. If one of them has changed since, the next letter
    // begins a new word.
    std::pair<RowId, Text> seen_;
};

}  // namespace

void registerDisplay() {
    if (!isWindowClass(displayClass))
        registerWindowClass({.name = displayClass, .procedure = procedureOf<ChosenEntry>, .doubleClicks = true});
}
