#include "engine/dialogs/chart/page.h"

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/window/help.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <limits>

namespace {

// A page sends itself this command to report a mistake in a field. The notification code is the id of the field.
constexpr unsigned tellsMistake = 1550;

// Messages that explain which values a field accepts
constexpr struct {
    int control;
    MessageName message;
} explanations[] = {{1527, MessageName::badOverlap},
                    {1528, MessageName::badGap},
                    {1619, MessageName::badDepth},
                    {1715, MessageName::badMaximum},
                    {1716, MessageName::badMinimum}};

constexpr std::u16string_view painterProperty = u"graphpainter";
using Painter = std::function<void(WindowHandle)>;

std::intptr_t paintedProcedure(WindowHandle control, unsigned message, std::uintptr_t word, std::intptr_t value) {
    auto* const painter = reinterpret_cast<Painter*>(windowProperty(control, painterProperty));
    if (painter && message == messagePaint) {
        const Painter paint = *painter;  // a copy, because the control may be destroyed while it is painted
        const Operation operation(Operation::StartedBy::host);
        return recover<std::intptr_t>(0, [&] { return paint(control), 0; });
    }
    if (message == messageDestroy) {
        setWindowProperty(control, painterProperty, 0);
        delete painter;
    }
    return classProcedureOf(control)(control, message, word, value);
}

}  // namespace

void GraphPage::usePainter(int id, std::function<void(WindowHandle)> paint) {
    auto painter = [this, paint = std::move(paint)](WindowHandle control) {
        const std::shared_ptr<GraphPage> alive = shared_from_this();
        paint(control);
    };
    setWindowProperty(item(id), painterProperty, reinterpret_cast<std::intptr_t>(new Painter(std::move(painter))));
    replaceProcedure(item(id), paintedProcedure);
}

std::intptr_t grSampleProcedure(WindowHandle field, unsigned message, std::uintptr_t word, std::intptr_t value) {
    return windowProperty(field, painterProperty) ? paintedProcedure(field, message, word, value) : 0;
}

Text grPageTitle(GraphPageKind page) { return vxFormatMessage(MessageName::graphPages + static_cast<int>(page)); }

namespace {

const DialogTemplate& formOf(GraphPageKind page) {
    return page == GraphPageKind::chart ? chartPageForm : page == GraphPageKind::text ? textPageForm : axisPageForm;
}

std::shared_ptr<GraphPage> makePage(GraphSheet& sheet, GraphPageKind page) {
    switch (page) {
        case GraphPageKind::chart:
            return grMakeChartPage(sheet);
        case GraphPageKind::text:
            return grMakeTextPage(sheet);
        default:
            return grMakeAxisPage(sheet, GraphAxis{int(page) - int(GraphPageKind::seriesAxis)});
    }
}

}  // namespace

Size grPageSize(GraphPageKind page) { return sizeOfDialog(formOf(page)); }

std::shared_ptr<GraphPage> grOpenPage(GraphSheet& sheet, GraphPageKind page, WindowHandle parent, Point at) {
    const std::shared_ptr<GraphPage> made = makePage(sheet, page);
    made->open(formOf(page), parent, at);
    return made;
}

WindowHandle windowOf(const GraphPage& page) { return page.window(); }
void grClosePage(GraphPage& page) { page.close(); }

void GraphPage::open(const DialogTemplate& form, WindowHandle parent, Point at) {
    dialog_.emplace(form, parent, at,
                    [this](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t value) {
                        // Keeps the page alive, because the program may close it during this message.
                        const std::shared_ptr<GraphPage> alive = weak_from_this().lock();
                        window_ = dialog.window();
                        return recover(true, [&] { return answer(message, word, value); });
                    });
}

bool GraphPage::answer(unsigned message, std::uintptr_t word, std::intptr_t value) {
    switch (message) {
        case messageInitDialog:
            setWindowProperty(window_, property_, 1);
            begin();
            return true;
        case VX_PAGE_NOTICE:
            return hear(static_cast<int>(value));
        case messageCommand:
            if (lowWord(word) == tellsMistake)
                tellMistake(highWord(word));
            else
                command(lowWord(word), highWord(word));
            return true;
        case messageVerticalScroll:
        case messageHorizontalScroll:
            scroll(idOf(static_cast<WindowHandle>(value)), lowWord(word), highHalf(static_cast<std::intptr_t>(word)));
            return true;
        default:
            return false;
    }
}

// Handles a notice from the window around the pages. Returns true to refuse what the notice announces.
bool GraphPage::hear(int notice) {
    switch (notice) {
        case VX_PAGE_SHOWN:
            isInFront_ = true;
            show();
            return false;
        case VX_PAGE_LEFT:
            return !leave();
        case VX_PAGE_APPLIED: {
            if (!leave()) return true;
            isInFront_ = isVisible(window_);
            apply();
            const std::function<void()> tell = sheet_->applied;
            const WindowHandle page = window_, sheet = parentOf(page);
            if (tell) tell();  // can close the page
            if (isWindow(page)) sendMessage(sheet, VX_SHEET_UNCHANGED, page);
            return false;
        }
        case VX_PAGE_HELP:
            showOwnHelp(sheet_->help, helpTopic_);
            return false;
        default:
            return false;
    }
}

// Stores the fields in the working copy of the chart. Returns false if one of them contains a mistake, or if the page
// was closed. The fields of a hidden page are not stored again: that was done when the user left it, and since then
// other pages may have changed what is valid.
bool GraphPage::leave() {
    if (!isInFront_) return true;
    // Enter presses OK while the focus stays in the field, so the field has not reported its new text yet.
    const WindowHandle field = focusWindow();
    if (parentOf(field) == window_ && classOf(field) == u"edit") command(idOf(field), noticeLeft);
    if (isTelling_ || !isOpen()) return false;
    const int mistake = store();
    if (mistake) refuse(mistake);
    isInFront_ = mistake != 0;
    // The program can close the page during store().
    return !mistake && isOpen();
}

void GraphPage::refuse(int id) {
    if (std::exchange(isTelling_, true)) return;
    postMessage(window_, messageCommand,
                static_cast<std::uintptr_t>(static_cast<std::uint32_t>(packWords(tellsMistake, id))));
}

void GraphPage::tellMistake(int id) {
    std::u16string message(vxFormatMessage(MessageName::badEntry, {text(id)}).view());
    const auto found = std::ranges::find(explanations, id, [](const auto& each) { return each.control; });
    if (found != std::end(explanations)) message.append(u"\n\n").append(messageTemplate(found->message));
    say(Text(message));
    if (!isOpen()) return;
    dialog_->goTo(id);
    isTelling_ = false;
}

void GraphPage::say(const Text& message) const {
    showMessageBox({.caption = vxFormatMessage(MessageName::graph), .text = message, .owner = window_});
}

void GraphPage::tellChanged() const { sendMessage(parentOf(window_), VX_SHEET_CHANGED, window_); }

// Controls

WindowHandle GraphPage::item(int id) const {
    const auto controls = childrenOf(window_);
    const auto found = std::ranges::find(controls, id, idOf);
    return found == controls.end() ? 0 : *found;
}

void GraphPage::setNumber(int id, int number) const { setText(id, decimalText(number)); }

std::optional<int> GraphPage::number(int id) const {
    const Text typed = text(id);
    if (!std::ranges::all_of(trimmed(typed), isDigit)) return {};  // otherwise 12.5 would become 12
    const std::optional<int> number = parseLong(typed, NumberForm::typed);
    return number && *number <= std::numeric_limits<std::int16_t>::max() ? number : std::nullopt;
}

void GraphPage::offer(int id, const std::vector<Choice>& choices) {
    std::vector<Text> names;
    codes_[id].clear();
    for (const Choice& choice : choices) {
        names.push_back(choice.name);
        codes_[id].push_back(choice.code);
    }
    const WindowHandle list = listOfDropDown(item(id));
    setListTexts(list ? list : item(id), std::move(names));
    invalidate(item(id));
}

void GraphPage::chooseCode(int id, int code) {
    const std::vector<int>& codes = codes_[id];
    const auto found = std::ranges::find(codes, code);
    const WindowHandle list = listOfDropDown(item(id));
    chooseInList(list ? list : item(id), found == codes.end() ? -1 : static_cast<int>(found - codes.begin()));
    invalidate(item(id));
}

int GraphPage::chosenCode(int id) const {
    const auto codes = codes_.find(id);
    const WindowHandle list = listOfDropDown(item(id));
    const int number = chosenInList(list ? list : item(id));
    return number < 0 || codes == codes_.end() ? grNoCode : codes->second[number];
}
