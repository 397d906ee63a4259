// A page with the criteria grid, for a window of the program. The program decides when the page is shown, left and
// applied.
#include "engine/data/query/query_mode.h"
#include "engine/dialogs/criteria_grid.h"
#include "engine/notify/notify.h"
#include "engine/window/help.h"
#include "engine/window/window.h"
#include "orvex/criteria.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <map>

namespace {

// Connects one window with the program's record. show() builds the grid, hearGrid() notes changes
// in the record, and hear() stores the criteria when the page is left or applied. The record is
// held by reference, so it must outlive the page.
class CriteriaPage {
public:
    CriteriaPage(WindowHandle window, VX_CRITERIA_PAGE& record) : window_(window), record_(record) {}

    void show() {
        VX_INSTANCE* const asking = reportThatAsks();
        if (!asking) return;
        const Operation operation(*asking);
        std::optional<std::vector<Text>> references;
        // No list of names and an empty list are different: the first leaves `references` without
        // a value, the second gives an empty vector. The list ends with a null pointer.
        if (record_.names) references.emplace();
        for (const char16_t* const* name = record_.names; name && *name; ++name)
            references->push_back(lowerCase(Text(*name)));
        const bool beginsWithOwn = record_.names && record_.criteria;
        // Removes the criteria that the user typed before. Otherwise the grid would contain them, too.
        if (beginsWithOwn) queryState(*asking).asked = {};
        grid_.show(*asking, record_.names ? CriteriaColumns::all : CriteriaColumns::marked, window_,
                   clientRect(window_), references);
        if (VX_INSTANCE* const grid = grid_.report()) {
            const Operation shown(*grid);
            if (beginsWithOwn) showCriteria(*grid, *criteriaFromText(*grid, record_.criteria));
            checkPinned();
            // Reads the criteria back from the grid, so that the asking report holds them just as
            // the grid took them over.
            if (beginsWithOwn) queryState(*asking).asked = criteriaShown(*grid);
            setFocus(windowOf(*grid));
        }
        // The flags are cleared last, so that changes noted while the grid was being filled do not
        // count as the user's. The program can close the window during the calls above; then the
        // record is left alone.
        if (isWindow(window_)) record_.startsAgain = record_.isChanged = 0;
    }

    std::intptr_t hear(std::intptr_t code) {
        VX_INSTANCE* const asking = reportThatAsks();
        // A grid that is already there is kept when the page is shown again, with what the user
        // typed, unless the program sets `startsAgain`.
        if (code == VX_PAGE_SHOWN && (!grid_.report() || record_.startsAgain)) show();
        if (code == VX_PAGE_HELP && asking) vxShowHelp(*asking, asking->help.retrieveCriteria);
        if ((code != VX_PAGE_LEFT && code != VX_PAGE_APPLIED) || !asking || !isVisible(window_)) return 0;
        if (record_.onlyWhenChanged && !record_.isChanged) return 0;
        const Operation operation(*asking);
        // The result 1 is returned only here, when the criteria were not accepted.
        if (!grid_.take(*asking)) return 1;
        if (!isWindow(window_)) return 0;
        // The flag is cleared before the call, so a change made during apply() counts as a new
        // one. Leaving the page stores the criteria but keeps the flag, so a later VX_PAGE_APPLIED
        // still calls apply().
        if (code == VX_PAGE_APPLIED && std::exchange(record_.isChanged, 0) && record_.apply) record_.apply(&record_);
        return 0;
    }

    void hearGrid(int notice) {
        const WindowHandle around = parentOf(window_) ? parentOf(window_) : window_;
        if (notice == VX_EVENT_EDIT_CHANGED || notice == VX_EVENT_ITEM_CHANGED) record_.isChanged = 1;
        if (notice == VX_EVENT_TAB_OUT) setFocus(childOf(around, answerOk));
        if (notice == VX_EVENT_BACK_TAB_OUT) setFocus(childOf(around, answerCancel));
        NotifyState& event = notifyState(*grid_.report());
        const bool isCancelled = notice == VX_EVENT_KEY_DOWN && event.slots[0] == keyEscape;
        if (notice != VX_EVENT_ENTER_KEY && !isCancelled) return;
        event.answer = 1;
        // The command is posted, not sent, so the window handles it only after the grid has
        // finished with the key.
        postMessage(around, messageCommand, isCancelled ? answerCancel : answerOk);
    }

    void fit() const {
        if (const VX_INSTANCE* const grid = grid_.report()) moveWindow(windowOf(*grid), clientRect(window_));
    }

private:
    VX_INSTANCE* reportThatAsks() const {  // `record_.report` is the handle of the report or of its window
        VX_INSTANCE* const report = findInstance(record_.report);
        return report ? report : reportIn(record_.report);
    }
    static WindowHandle childOf(WindowHandle window, int id) {
        const std::vector<WindowHandle> children = childrenOf(window);
        const auto found = std::ranges::find(children, id, idOf);
        // Without such a button, the focus stays where it is.
        return found == children.end() ? focusWindow() : *found;
    }

    const WindowHandle window_;
    VX_CRITERIA_PAGE& record_;
    CriteriaGrid grid_;
};

}  // namespace

std::intptr_t criteriaPage(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    static std::map<WindowHandle, std::shared_ptr<CriteriaPage>> pages;
    if (message == VX_PAGE_BEGINS && value && isWindow(window)) {
        const auto page = std::make_shared<CriteriaPage>(window, *reinterpret_cast<VX_CRITERIA_PAGE*>(value));
        // The page is entered before show(), so that messages which arrive while the grid is
        // created already find it. The local pointer keeps the page alive if the window is
        // destroyed meanwhile.
        pages[window] = page;
        page->show();
        return 1;
    }
    const auto found = pages.find(window);
    if (found == pages.end()) return 0;
    // Keeps the page alive, because the program may close the window while the page handles the message.
    const std::shared_ptr<CriteriaPage> page = found->second;
    if (message == VX_PAGE_NOTICE) return page->hear(value);
    if (message == messageSize) page->fit();
    if (message == messageCommand && lowWord(word) == CriteriaGrid::id) page->hearGrid(highWord(word));
    if (message == messageDestroy) pages.erase(window);
    return 0;
}
