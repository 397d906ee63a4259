#include "engine/edit/list_window.h"

#include "engine/expr/compare.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <memory>

namespace {

constexpr std::u16string_view className = u"krvxlb100", propertyName = u"list";
constexpr int scrollTimer = 2, scrollDelay = 100;

// Messages that programs know
enum ListMessage : unsigned {
    listAdd = messageUser + 1,
    listFind,
    listCount,
    listSelection,
    listReset = messageUser + 6,
    listSelect,
    listSort,
    listSelectPrefix = messageUser + 10,
    listMakeVisible,
    listFindPrefixBehind,
};

struct ListBox {
    WindowHandle window = 0;
    std::uint32_t style = 0;
    std::vector<Text> texts;
    FontHandle font = prepareFont({});
    int top = 0, chosen = -1;
    bool tracks = false;

    int lineHeight() const { return font->metrics().lineHeight() + 1; }
    int linesShown() const { return std::max(1, clientRect(window).height() / lineHeight()); }
    int count() const { return static_cast<int>(texts.size()); }

    void updateBar() {
        const int page = linesShown(), most = std::max(0, count() - page);
        top = std::clamp(top, 0, most);
        setScrollBar(window, ScrollDirection::vertical, {0, std::max(0, count() - 1), page, top, most > 0});
        invalidate(window);
    }
    void choose(int number) {
        if (number == chosen || number >= count()) return;
        chosen = std::max(-1, number);
        show(chosen);
        invalidate(window);
    }
    void show(int number) {
        const int page = linesShown();
        if (number < top) top = std::max(0, number);
        if (number >= top + page) top = number - page + 1;
        updateBar();
    }
    void scroll(int code, int position) {
        const int page = linesShown();
        switch (code) {
            case scrollLineUp:
                --top;
                break;
            case scrollLineDown:
                ++top;
                break;
            case scrollPageUp:
                top -= page;
                break;
            case scrollPageDown:
                top += page;
                break;
            case scrollThumb:
            case scrollTrack:
                top = position;
                break;
            case scrollTop:
                top = 0;
                break;
            case scrollBottom:
                top = count();
                break;
            default:
                return;
        }
        updateBar();
    }
    void paint() {
        WindowPaint painting(window);
        DeviceContext& device = painting.device;
        const Rect client = clientRect(window);
        device.fill(client, systemColor(colorWindow));
        device.setFont(font);
        device.setOpaque(false);
        const unsigned format = textSingleLine | textMiddle | textNoMnemonics |
                                (style & listRightToLeft ? textRight | textRightToLeft : unsigned{textLeft});
        for (int i = top; i < std::min(count(), top + linesShown() + 1); ++i) {
            const Rect line = {0, (i - top) * lineHeight(), client.right, (i - top + 1) * lineHeight()};
            const bool isChosen = i == chosen;
            if (isChosen) device.fill(line, systemColor(colorHighlight));
            device.setTextColor(systemColor(isChosen ? colorHighlightText : colorWindowText));
            drawText(device, texts[static_cast<std::size_t>(i)], line.grownBy(-3, 0), format);
        }
    }
    // Beyond the edges the list moves on while the button is held.
    void follow(int y) {
        const int line = y < 0                              ? top - 1
                         : y >= clientRect(window).height() ? top + linesShown()
                                                            : top + y / lineHeight();
        if (count() > 0) choose(std::clamp(line, 0, count() - 1));
    }
};

std::shared_ptr<ListBox> boxOf(WindowHandle window) {
    const auto* kept = reinterpret_cast<std::shared_ptr<ListBox>*>(windowProperty(window, propertyName));
    return kept ? *kept : nullptr;
}

void releaseMouse(ListBox& box) {
    killTimer(box.window, scrollTimer);
    if (!std::exchange(box.tracks, false)) return;
    releaseCapture();
    const WindowHandle window = box.window, owner = parentOf(window);
    if (!(box.style & listStaysShown)) showWindow(window, false, false);
    constexpr int chosenNotice = 1;
    sendMessage(owner, messageCommand,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(halves(idOf(window), chosenNotice))),
                static_cast<std::intptr_t>(window));
}

std::intptr_t listMessage(ListBox& box, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const auto typed = [&] {
        const auto* text = reinterpret_cast<const char16_t*>(value);
        return text ? std::u16string_view(text) : std::u16string_view();
    };
    switch (message) {
        case listAdd:
            box.texts.emplace_back(typed());
            box.updateBar();
            return box.count() - 1;
        case listFind:
            return findInList(box.window, typed());
        case listCount:
            return box.count();
        case listSelection:
            return box.chosen;
        case listReset:
            setListTexts(box.window, {});
            return 0;
        case listSelect:
            if (static_cast<int>(word) >= box.count()) return -1;
            box.choose(static_cast<int>(word));
            return 0;
        case listSort:
            setListTexts(box.window, box.texts);
            return 0;
        case listSelectPrefix: {
            const int found = findPrefixInList(box.window, typed(), static_cast<int>(word) - 1);
            box.choose(found >= 0 && box.texts[static_cast<std::size_t>(found)] == typed() ? found : -1);
            return found;
        }
        case listMakeVisible:
            if (static_cast<int>(word) >= box.count()) return -1;
            box.show(static_cast<int>(word));
            return 0;
        case listFindPrefixBehind:
            return findPrefixInList(box.window, typed(), box.chosen);
        default:
            return defaultProcedure(box.window, message, word, value);
    }
}

std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto box = std::make_shared<ListBox>();
        box->window = window;
        box->style = styleOf(window);
        setWindowProperty(window, propertyName,
                          reinterpret_cast<std::intptr_t>(new std::shared_ptr<ListBox>(std::move(box))));
        return 0;
    }
    const std::shared_ptr<ListBox> box = boxOf(window);
    if (!box) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            delete reinterpret_cast<std::shared_ptr<ListBox>*>(windowProperty(window, propertyName));
            setWindowProperty(window, propertyName, 0);
            return 0;
        case messageSize:
            box->updateBar();
            return 0;
        case messageSetFont:
            if (const auto* font = reinterpret_cast<const FontHandle*>(value)) box->font = *font;
            box->updateBar();
            return 0;
        case messageActivate:
        case messageMouseActivate:
            return 3;  // not by the mouse
        case messagePaint:
            box->paint();
            return 0;
        case messageVerticalScroll:
            box->scroll(lowWord(word), highWord(word));
            return 0;
        case messageMouseWheel:
            for (int i = 0; i < 3; ++i)
                box->scroll(highHalf(static_cast<std::intptr_t>(word)) > 0 ? scrollLineUp : scrollLineDown, 0);
            return 0;
        case messageLeftDown:
            box->tracks = true;
            setCapture(window);
            setTimer(window, scrollTimer, scrollDelay);
            box->follow(highHalf(value));
            return 0;
        case messageMouseMove:
            if (box->tracks) box->follow(highHalf(value));
            return 0;
        case messageTimer:
            if (box->tracks) box->follow(toClient(window, cursorPosition()).y);
            return 0;
        case messageLeftUp:
            releaseMouse(*box);
            return 0;
        default:
            return listMessage(*box, message, word, value);
    }
}

}  // namespace

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style) {
    if (!isWindowClass(className)) registerWindowClass({.name = className, .procedure = procedure});
    return createWindow({.className = className, .style = stylePopup | styleBorder | style, .parent = owner});
}

void setListTexts(WindowHandle list, std::vector<Text> texts) {
    const auto box = boxOf(list);
    if (!box) return;
    if (box->style & listSorted)
        std::ranges::sort(texts, [](const Text& a, const Text& b) { return compareByLocale(a, b) < 0; });
    box->texts = std::move(texts);
    box->chosen = -1;
    box->updateBar();
}

const std::vector<Text>& listTexts(WindowHandle list) {
    static const std::vector<Text> none;
    const auto box = boxOf(list);
    return box ? box->texts : none;
}
int chosenInList(WindowHandle list) {
    const auto box = boxOf(list);
    return box ? box->chosen : -1;
}
void chooseInList(WindowHandle list, int number) {
    if (const auto box = boxOf(list)) box->choose(number);
}

int findInList(WindowHandle list, std::u16string_view text) {
    const auto& texts = listTexts(list);
    const auto found = std::ranges::find_if(texts, [&](const Text& each) { return each == text; });
    return found == texts.end() || text.empty() ? -1 : static_cast<int>(found - texts.begin());
}

int findPrefixInList(WindowHandle list, std::u16string_view typed, int behind) {
    const auto& texts = listTexts(list);
    const int count = static_cast<int>(texts.size());
    const Text wanted = lowerCase(Text(typed));
    if (wanted.empty()) return -1;
    for (int i = 1; i <= count; ++i) {
        const int number = (behind + i + count) % count;
        if (lowerCase(texts[static_cast<std::size_t>(number)]).view().starts_with(wanted.view())) return number;
    }
    return -1;
}

int lineHeightOfList(WindowHandle list) {
    const auto box = boxOf(list);
    return box ? box->lineHeight() : 0;
}
