// The field of a drop-down column in which nobody can type: it shows what is chosen, and finds entries by their first
// letters.
#include "engine/edit/state.h"
#include "engine/layout/looks.h"
#include "platform/windows/lists.h"

#include <memory>

namespace {

constexpr std::u16string_view propertyName = u"display";

struct Display {
    Text text;
    FontHandle font = prepareFont({});
    QuickWord word;
    std::pair<RowId, const VX_GOB_COLUMN*> typedInto;  // letters make one word only in the same item
};

std::shared_ptr<Display> displayOf(WindowHandle window) {
    const auto* kept = reinterpret_cast<std::shared_ptr<Display>*>(windowProperty(window, propertyName));
    return kept ? *kept : nullptr;
}

void paint(WindowHandle window, const Display& display) {
    WindowPaint painting(window);
    DeviceContext& device = painting.device;
    sendMessage(parentOf(window), messageStaticColors, reinterpret_cast<std::uintptr_t>(&device),
                static_cast<std::intptr_t>(window));
    VX_INSTANCE* const instance = reportIn(parentOf(window));
    if (!instance) return;
    // An open list shows by itself what is chosen.
    const bool isHighlighted = focusWindow() == window && !isListOpen(*instance);
    const Rect client = clientRect(window);
    device.fill(client, isHighlighted ? systemColor(colorHighlight) : device.state().backgroundColor);
    device.setFont(display.font);
    if (isHighlighted) device.setTextColor(systemColor(colorHighlightText));
    device.setOpaque(false);
    const bool runsLeft = (styleOf(window) & editRightToLeft) != 0;
    drawText(device, display.text,
             {client.left + displayMargin, client.top, client.right - displayMargin, client.bottom},
             textSingleLine | textNoMnemonics | (runsLeft ? textRight | textRightToLeft : 0U));
    if (!isHighlighted) return;
    for (const int y : {client.top, client.bottom - 1})
        vxDrawGridLine(*instance, device, {client.left, y}, {client.right, y});
    for (const int x : {client.left, client.right - 1})
        vxDrawGridLine(*instance, device, {x, client.top}, {x, client.bottom});
}

}  // namespace

std::intptr_t displayProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        setWindowProperty(window, propertyName,
                          reinterpret_cast<std::intptr_t>(new std::shared_ptr<Display>(std::make_shared<Display>())));
        return 0;
    }
    const auto display = displayOf(window);
    if (!display) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            delete reinterpret_cast<std::shared_ptr<Display>*>(windowProperty(window, propertyName));
            setWindowProperty(window, propertyName, 0);
            return 0;
        case messageSetText:
            display->text = *reinterpret_cast<const Text*>(value);
            invalidate(window);
            return 0;
        case messageGetText:
            *reinterpret_cast<Text*>(value) = display->text;
            return 0;
        case messageGetTextLength:
            return static_cast<std::intptr_t>(display->text.size());
        case messageSetFont:
            if (const auto* font = reinterpret_cast<const FontHandle*>(value)) display->font = *font;
            invalidate(window);
            return 0;
        case messagePaint:
            paint(window, *display);
            return 0;
        case messageKillFocus:
            display->word = {};
            [[fallthrough]];
        case messageSetFocus:
            invalidate(window);
            return 0;
        case messageCharacter:
            if (VX_INSTANCE* instance = reportIn(parentOf(window)); instance && word >= u' ') {
                const decltype(display->typedInto) item(editState(*instance).row, currentColumn(*instance));
                if (std::exchange(display->typedInto, item) != item) display->word = {};
                display->word.type(static_cast<char16_t>(word),
                                   [instance](std::u16string_view typed) { return chooseByPrefix(*instance, typed); });
            }
            return 0;
        case messageLeftDown:
            if (VX_INSTANCE* instance = reportIn(parentOf(window))) toggleList(*instance);
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}
