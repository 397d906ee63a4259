#include "platform/windows/lists.h"

#include "platform/draw/controls.h"
#include "platform/text/collation.h"
#include "platform/text/unicode.h"
#include "platform/windows/control_base.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr int scrollTimer = 2, scrollDelay = 100, linesByWheel = 3;

struct ListBox {
    static constexpr std::u16string_view propertyName = u"list";

    WindowHandle window = 0;
    std::uint32_t style = 0;
    std::vector<Text> texts;
    FontHandle font = prepareFont({});
    ListPicture picture;
    int top = 0, chosen = -1;
    bool tracks = false;

    bool isPopup() const { return (style & stylePopup) != 0; }
    bool offers() const { return (style & listOffers) != 0; }
    int lineHeight() const { return font->metrics().lineHeight() + 1; }
    int linesShown() const { return std::max(1, clientRect(window).height() / lineHeight()); }
    int count() const { return static_cast<int>(texts.size()); }

    void updateBar() {
        const int page = linesShown(), most = std::max(0, count() - page);
        top = std::clamp(top, 0, most);
        setScrollBar(window, ScrollDirection::vertical, {0, std::max(0, count() - 1), page, top, most > 0});
        invalidate(window);
    }
    bool choose(int number) {
        if (number == chosen || number >= count()) return false;
        chosen = std::max(-1, number);
        show(chosen);
        invalidate(window);
        return true;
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
        // What was taken from an offer has its place elsewhere; here it only says where the keys go on.
        const bool isEnabledNow = isEnabled(window),
                   marksChosen = isEnabledNow && (!offers() || focusWindow() == window);
        for (int i = top; i < std::min(count(), top + linesShown() + 1); ++i) {
            const Rect line = {0, (i - top) * lineHeight(), client.right, (i - top + 1) * lineHeight()};
            const bool isMarked = i == chosen && marksChosen;
            if (isMarked) device.fill(line, systemColor(colorHighlight));
            device.setTextColor(systemColor(isMarked       ? colorHighlightText
                                            : isEnabledNow ? colorWindowText
                                                           : colorGrayText));
            drawItem(device, i, line.grownBy(-3, 0), format);
        }
    }
    void drawItem(DeviceContext& device, int number, Rect place, unsigned format) const {
        constexpr int gap = 4;
        if (picture.draw) {
            const KeepState keep(device);
            picture.draw(device, Rect{place.left, place.top, place.left + picture.width, place.bottom}.grownBy(0, -2),
                         number);
            place.left += picture.width + gap;
        }
        drawText(device, texts[static_cast<std::size_t>(number)], place, format);
    }
    // Beyond the edges the list moves on while the button is held.
    bool follow(int y) {
        const int line = y < 0                              ? top - 1
                         : y >= clientRect(window).height() ? top + linesShown()
                                                            : top + y / lineHeight();
        return count() > 0 && choose(std::clamp(line, 0, count() - 1));
    }
    int lineAfter(std::uintptr_t key) const {
        switch (key) {
            case keyUp:
                return chosen - 1;
            case keyDown:
                return chosen + 1;
            case keyPageUp:
                return chosen - linesShown();
            case keyPageDown:
                return chosen + linesShown();
            case keyHome:
                return 0;
            case keyEnd:
                return count() - 1;
            default:
                return chosen;
        }
    }
};
using ListRef = std::shared_ptr<ListBox>;

void press(const ListRef& box, int y) {
    if (!box->isPopup()) setFocus(box->window);
    box->tracks = true;
    setCapture(box->window);
    setTimer(box->window, scrollTimer, scrollDelay);
    if (box->follow(y) && !box->isPopup() && !box->offers()) notifyParent(box->window, noticeChosen);
}

void letGo(const ListRef& box) {
    killTimer(box->window, scrollTimer);
    if (!std::exchange(box->tracks, false)) return;
    releaseCapture();
    if (box->offers() && box->chosen >= 0) return notifyParent(box->window, noticeTaken);
    if (!box->isPopup()) return;
    if (!(box->style & listStaysShown)) showWindow(box->window, false, false);
    notifyParent(box->window, noticeChosen);
}

void chooseByKey(const ListRef& box, int line) {
    if (box->count() > 0 && box->choose(std::clamp(line, 0, box->count() - 1)) && !box->offers())
        notifyParent(box->window, noticeChosen);
}

void typeInList(const ListRef& box, char16_t character) {
    if (box->offers() && (character == u' ' || character == u'\r')) {
        if (box->chosen >= 0) notifyParent(box->window, noticeTaken);
    } else if (character > u' ') {
        const int found = findPrefixInList(box->window, {&character, 1}, box->chosen);
        if (found >= 0) chooseByKey(box, found);
    }
}

}  // namespace

std::intptr_t listProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto box = std::make_shared<ListBox>();
        box->window = window;
        box->style = styleOf(window);
        keepState(window, std::move(box));
        return 0;
    }
    const ListRef box = controlState<ListBox>(window);
    if (!box) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            dropState<ListBox>(window);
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
            return box->isPopup() ? 3 : defaultProcedure(window, message, word, value);  // 3: not by the mouse
        case messagePaint:
            box->paint();
            return 0;
        case messageVerticalScroll:
            box->scroll(lowWord(word), highWord(word));
            return 0;
        case messageMouseWheel:
            for (int i = 0; i < linesByWheel; ++i)
                box->scroll(highHalf(static_cast<std::intptr_t>(word)) > 0 ? scrollLineUp : scrollLineDown, 0);
            return 0;
        case messageLeftDown:
            press(box, highHalf(value));
            return 0;
        case messageLeftDouble:
            press(box, highHalf(value));
            if (!box->isPopup() && !box->offers()) notifyParent(window, noticeTaken);
            return 0;
        case messageMouseMove:
            if (box->tracks) box->follow(highHalf(value));
            return 0;
        case messageTimer:
            if (box->tracks) box->follow(toClient(window, cursorPosition()).y);
            return 0;
        case messageLeftUp:
            letGo(box);
            return 0;
        case messageSetFocus:
            if (box->chosen < 0 && box->offers()) box->choose(0);
            invalidate(window);
            return 0;
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageDialogKeys:
            return wantsArrows | (box->offers() ? int{wantsEnter} : 0);
        case messageKeyDown:
            if (const int line = box->lineAfter(word); line != box->chosen) chooseByKey(box, line);
            return 0;
        case messageCharacter:
            typeInList(box, static_cast<char16_t>(word));
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}

void setListTexts(WindowHandle list, std::vector<Text> texts) {
    const ListRef box = controlState<ListBox>(list);
    if (!box) return;
    if (box->style & listSorted)
        std::ranges::sort(texts, [](const Text& a, const Text& b) { return compareTexts(a, b) < 0; });
    box->texts = std::move(texts);
    box->chosen = -1;
    box->updateBar();
}

int addToList(WindowHandle list, std::u16string_view text) {
    const ListRef box = controlState<ListBox>(list);
    if (!box) return -1;
    box->texts.emplace_back(text);
    box->updateBar();
    return box->count() - 1;
}

const std::vector<Text>& listTexts(WindowHandle list) {
    static const std::vector<Text> none;
    const ListRef box = controlState<ListBox>(list);
    return box ? box->texts : none;
}
int chosenInList(WindowHandle list) {
    const ListRef box = controlState<ListBox>(list);
    return box ? box->chosen : -1;
}
void chooseInList(WindowHandle list, int number) {
    if (const ListRef box = controlState<ListBox>(list)) box->choose(number);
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

void setListPicture(WindowHandle list, ListPicture picture) {
    if (const ListRef box = controlState<ListBox>(list)) box->picture = std::move(picture);
}
void drawListItem(WindowHandle list, DeviceContext& device, int number, const Rect& place, unsigned format) {
    if (const ListRef box = controlState<ListBox>(list)) box->drawItem(device, number, place, format);
}

int lineHeightOfList(WindowHandle list) {
    const ListRef box = controlState<ListBox>(list);
    return box ? box->lineHeight() : 0;
}
void makeVisibleInList(WindowHandle list, int number) {
    if (const ListRef box = controlState<ListBox>(list)) box->show(number);
}
