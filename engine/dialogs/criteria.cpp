// The dialog that asks the user which rows to retrieve, in a grid with the columns of the report.
#include "engine/data/query/query_mode.h"
#include "engine/dialogs/criteria_grid.h"
#include "engine/dialogs/dialog.h"
#include "engine/notify/notify.h"
#include "engine/window/dialogs.h"

namespace {

// The number 111 between these two is the id of the grid's own window, CriteriaGrid::id, so it
// must stay free.
enum Control { place = 110, help = 112 };

// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"", place, 7, 7, 300, 132, styleBorder},
    {u"button", u"OK", answerOk, 315, 7, 46, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 315, 25, 46, 14, styleTabStop},
    {u"button", u"&Help", help, 315, 43, 46, 14, styleTabStop}};
// clang-format on

class QueryDialog final : public ReportDialog {
public:
    QueryDialog(VX_INSTANCE& instance, CriteriaColumns columns)
        : ReportDialog(instance, u"PQRYDLG"), columns_(columns) {}

private:
    void begin() override {
        offerHelp(help, instance_.help.retrieveCriteria);
        // The static control only reserves the space. Its rectangle on the screen is converted to
        // client coordinates of the dialog for the grid, and the control is hidden.
        const Rect area = windowRect(item(place));
        showWindow(item(place), false);
        grid_.show(instance_, columns_, window(), rectAt(toClient(window(), {area.left, area.top}), area.size()));
        const WindowHandle grid = item(CriteriaGrid::id);
        for (const WindowHandle control : childrenOf(window()))  // makes the grid the first control that Tab reaches
            if (control != grid) raiseWindow(control);
    }

    void command(int id, int notice) override {
        if (id != CriteriaGrid::id) return;
        // Tab leaves the grid forwards to OK and backwards to Cancel.
        if (notice == VX_EVENT_TAB_OUT) setFocus(item(answerOk));
        if (notice == VX_EVENT_BACK_TAB_OUT) setFocus(item(answerCancel));
        const bool isCancelled = notice == VX_EVENT_KEY_DOWN && notifyState(*grid_.report()).slots[0] == keyEscape;
        if (notice != VX_EVENT_ENTER_KEY && !isCancelled) return;
        press(isCancelled ? answerCancel : answerOk);
        // The grid is looked up again because press() can close the dialog, and the grid is
        // destroyed with its window.
        if (VX_INSTANCE* const grid = grid_.report()) notifyState(*grid).answer = 1;
    }

    // The only place where this dialog stores criteria. If take() returns false, the user has
    // already seen a message and QueryState::asked is unchanged.
    bool accept() override { return grid_.take(instance_); }

    const CriteriaColumns columns_;
    CriteriaGrid grid_;
};

}  // namespace

// `refused` means that the dialog was not run at all, and `cancelled` that it ran but was not
// accepted.
CriteriaAnswer runQueryDialog(VX_INSTANCE& instance, CriteriaColumns columns) {
    if (!canAsk(instance)) return CriteriaAnswer::refused;
    if (!takesCriteria(instance)) {
        showMessageBox({.caption = captionOf(instance), .text = vxFormatMessage(MessageName::takesNoCriteria)});
        return CriteriaAnswer::refused;
    }
    const bool isAnswered = QueryDialog(instance, columns).run({u"Specify Retrieval Criteria", 368, 146, items});
    return isAnswered ? CriteriaAnswer::given : CriteriaAnswer::cancelled;
}
