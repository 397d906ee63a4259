/*
 * Runs the chart dialog as a frame of tabs and buttons around pages that share one GraphSheet. The
 * frame turns user actions into notices to the pages, and a page can refuse to be left or applied,
 * which keeps the dialog open on the page concerned. In the other direction, pages send messages
 * that enable the Apply button and the tabs. The caller learns through the callback in the sheet
 * whether settings have reached the chart.
 */
#include "engine/dialogs/chart/sheet.h"

#include "engine/dialogs/chart/page.h"
#include "engine/window/help.h"
#include "orvex/graph_dialogs.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/queue.h"
#include "platform/windows/tabs.h"

#include <utility>
#include <vector>

namespace {

std::shared_ptr<CgrGraph> workingCopy(const CgrGraph& graph) {
    const auto copy = std::make_shared<CgrGraph>(graph);
    copy->window = 0;  // the window of the chart does not show the copy
    return copy;
}

enum Control { tabs = 100, room, take, help };
constexpr unsigned startsTyping = messageUser;
constexpr std::uint32_t stop = styleTabStop;

// The window around the pages. A page is created when it is shown for the first time.
class SheetWindow {
public:
    SheetWindow(GraphSheet& sheet, GraphPageKind firstPage) : sheet_(sheet), current_(firstPage) {}

    void run(WindowHandle owner) {
        constexpr int width = 382, height = 268;
        // clang-format off
        const DialogItem items[] = {
            {u"tabs", u"", tabs, 4, 4, 374, 15, stop},
            {u"static", u"", room, 4, 20, graphPageWidth, graphPageHeight},
            {u"button", u"OK", answerOk, 224, 248, 48, 14, stop | buttonDefault},
            {u"button", u"Cancel", answerCancel, 276, 248, 48, 14, stop},
            {u"button", u"&Apply", take, 328, 248, 48, 14, stop},
            {u"button", u"Help", help, 6, 248, 48, 14, stop}};
        // clang-format on
        const Text title = grPageTitle(current_);
        Dialog::run({title, width, height, items}, owner,
                    [this](Dialog& dialog, unsigned message, std::uintptr_t word, std::intptr_t) {
                        // Set on every message, because item() already needs it for the first one,
                        // while Dialog::run() has not yet returned.
                        dialog_ = &dialog;
                        return handle(message, word);
                    });
    }

private:
    WindowHandle item(int id) const { return dialog_->item(id); }

    bool handle(unsigned message, std::uintptr_t word) {
        // Used only for the two messages that switch a tab on or off. For example, the number 5
        // means tab 1 if the types may change, and tab 2 otherwise.
        const int place = static_cast<int>(word) - (sheet_.working->typesMayChange ? 4 : 3);
        switch (message) {
            case messageInitDialog:
                begin();
                return true;
            case startsTyping:
                startTyping();
                return true;
            case VX_SHEET_CHANGED:
            case VX_SHEET_UNCHANGED:
                enableWindow(item(take), message == VX_SHEET_CHANGED);
                return true;
            case VX_SHEET_PAGE_ON:
            case VX_SHEET_PAGE_OFF:
                enableTab(item(tabs), place, message == VX_SHEET_PAGE_ON);
                return true;
            case messageCommand:
                return command(lowWord(word), highWord(word));
            default:
                return false;
        }
    }

    void begin() {
        std::vector<Text> titles;
        // A tab is converted to a page and back by a plain cast, so the tabs must stand in the
        // order of GraphPageKind.
        for (const GraphPageKind page : allKinds<GraphPageKind>) titles.push_back(grPageTitle(page));
        setTabs(item(tabs), std::move(titles));
        chooseTab(item(tabs), static_cast<int>(current_));
        enableWindow(item(take), false);
        showWindow(item(help), hasOwnHelp());
        // This control only marks the area for the pages: showPage() reads its rectangle, and the
        // user does not see it.
        showWindow(item(room), false);
        showPage(current_);
        // Posted rather than called, because the system can set the focus itself once
        // messageInitDialog has been handled, which would undo an earlier choice.
        postMessage(dialog_->window(), startsTyping);
    }

    bool command(int id, int notice) {
        if (id == tabs && notice == noticeChosen) turnTo(GraphPageKind{chosenTab(item(tabs))});
        if (id == take) apply();
        if (id == help) tell(current_, VX_PAGE_HELP);
        // The dialog stays open if a page refuses its settings.
        if (id == answerOk && apply()) dialog_->end(answerOk);
        return id != answerCancel;
    }

    // Sends a notice to a page. Returns false if the page refuses what the notice announces, for example because a
    // field contains a mistake.
    bool tell(GraphPageKind page, int notice) const {
        // The local pointer keeps the page in memory while it handles the notice. A page that was
        // never shown has nothing to object to, so it counts as agreeing.
        const std::shared_ptr<GraphPage> told = pages_[page];
        return !told || sendMessage(windowOf(*told), VX_PAGE_NOTICE, 0, notice) == 0;
    }

    void showPage(GraphPageKind page) {
        std::shared_ptr<GraphPage>& shown = pages_[page];
        if (!shown) {
            const Rect area = windowRect(item(room));
            const WindowHandle before = item(answerOk);
            shown = grOpenPage(sheet_, page, dialog_->window(), toClient(dialog_->window(), {area.left, area.top}));
            // Puts the buttons after the page, so that Tab leads from the page to the buttons.
            bool isBehind = false;
            for (const WindowHandle control : childrenOf(dialog_->window())) {
                // Becomes true at the OK button and stays true, so OK and the controls listed
                // after it are moved, while the tabs and the new page keep their places.
                isBehind = isBehind || control == before;
                if (isBehind && control != windowOf(*shown)) raiseWindow(control);
            }
        }
        // Sent before the window becomes visible, so that the page can fill its fields first.
        tell(page, VX_PAGE_SHOWN);
        showWindow(windowOf(*shown), true);
    }

    void turnTo(GraphPageKind page) {
        if (page == current_) return;
        // The tab control has already marked the new tab when its notice arrives, so a refusal
        // must move the mark back.
        if (!tell(current_, VX_PAGE_LEFT)) return chooseTab(item(tabs), static_cast<int>(current_));
        const GraphPageKind before = std::exchange(current_, page);
        // Read before the pages change places. A user who walks through the tabs with the arrow
        // keys keeps the focus there instead of being thrown into a field.
        const bool isOnTabs = focusWindow() == item(tabs);
        showPage(page);
        showWindow(windowOf(*pages_[before]), false);
        if (!isOnTabs) startTyping();
    }

    void startTyping() const {
        // The current page must already exist, so showPage() has to come before this call.
        for (const WindowHandle control : childrenOf(windowOf(*pages_[current_])))
            if ((styleOf(control) & stop) && isEnabled(control)) {
                // The range from 0 to -1 selects the whole text, so that typing replaces it.
                setFocus(control);
                return selectInEdit(control, {0, -1});
            }
    }

    bool apply() {
        for (const GraphPageKind page : allKinds<GraphPageKind>) {
            // The pages apply one after another, without a way back: if the third refuses, the
            // first two have already copied their settings, and the last two are not asked.
            if (tell(page, VX_PAGE_APPLIED)) continue;
            // turnTo() does not mark the tab of the new page itself.
            chooseTab(item(tabs), static_cast<int>(page));
            turnTo(page);
            return false;
        }
        return true;
    }

    GraphSheet& sheet_;
    Dialog* dialog_ = nullptr;
    ByKind<GraphPageKind, std::shared_ptr<GraphPage>> pages_;
    GraphPageKind current_;
};

}  // namespace

// `ofGraph` must not be null. The copy is made from the member, since the parameter has been moved
// from by then; this relies on `graph` being declared before `working`.
GraphSheet::GraphSheet(std::shared_ptr<CgrGraph> ofGraph, std::uintptr_t aboutHelp)
    : graph(std::move(ofGraph)), working(workingCopy(*graph)), help(aboutHelp) {}

bool grRunSheet(GraphSheet& sheet, WindowHandle owner, GraphPageKind firstPage) {
    bool isApplied = false;
    // Refers to a local variable, so the callback may be called only until this function returns.
    sheet.applied = [&] {
        isApplied = true;
        // The chart may have no window, or one that is already destroyed.
        if (isWindow(sheet.graph->window)) invalidate(sheet.graph->window);
    };
    SheetWindow(sheet, firstPage).run(owner);
    // Still true if the user presses Apply first and Cancel afterwards.
    return isApplied;
}
