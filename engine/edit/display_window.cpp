// The field of a drop-down column in which nobody can type: it shows what is chosen, and finds entries by their first
// letters.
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
        // An open list shows by itself what is chosen.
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
    void focusLost() override {
        word_ = {};
        const WindowHandle next = focusWindow();
        if (next != parentOf(window) && topLevelOf(next) == topLevelOf(window)) typedInto_ = {};  // she works there
        invalidate(window);
    }
    void typed(char16_t character) override {
        VX_INSTANCE* const instance = report();
        if (!instance || character < u' ') return;
        const decltype(typedInto_) item(editedItem(*instance).row, currentColumn(*instance));
        const bool isThere = std::exchange(typedInto_, item) == item;
        if (!isThere) word_ = {};
        // People look at their paper in the middle of a number. What they type then belongs to it, as long as an entry
        // begins so.
        const bool goesOn = isThere && editedItem(*instance).chosenFrom && seen(*instance) == chosen_;
        if (!goesOn) chosenBy_.clear();
        if (!goesOn || !word_.isBegun()) before_ = chosenBy_;
        word_.type(character, [&](std::u16string_view typed) {
            if (!before_.empty() && choose(*instance, before_ + std::u16string(typed))) return true;
            before_.clear();
            return choose(*instance, std::u16string(typed));
        });
        chosen_ = seen(*instance);
    }
    void leftDown(Point) override {
        if (VX_INSTANCE* const instance = report()) toggleList(*instance);
    }

private:
    using Seen = std::pair<Text, bool>;  // an entry, and whether the list is open: who closes it is done
    Seen seen(VX_INSTANCE& instance) const { return {windowText(window), isListOpen(instance)}; }
    bool choose(VX_INSTANCE& instance, const std::u16string& word) {
        if (!chooseByPrefix(instance, word, word == chosenBy_)) return false;
        chosenBy_ = word;
        return true;
    }

    QuickWord word_;
    std::u16string before_;    // what was typed of the word up to the last pause
    std::u16string chosenBy_;  // all of it that has chosen
    Seen chosen_;
    std::pair<RowId, const VX_GOB_COLUMN*> typedInto_;  // letters make one word only in the same item
};

}  // namespace

void registerDisplay() {
    if (!isWindowClass(displayClass))
        registerWindowClass({.name = displayClass, .procedure = procedureOf<ChosenEntry>, .doubleClicks = true});
}
