// What vxDescribe and vxModify need from the window and the current item of a report. The window also uses this file to
// set attributes, for example when the user drags a margin.
#include "engine/data/report_library.h"
#include "engine/edit/state.h"
#include "engine/items/drop_down.h"
#include "engine/paint/paint.h"
#include "engine/props/delegates.h"
#include "engine/props/modify.h"
#include "engine/window/delegates.h"
#include "engine/window/window.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

// What vxDescribe and vxModify need if a report has no window. The program can also edit the items of such a report, so
// it has a current item and a typed text, too. PropsWindowDelegateImpl adds what a window needs.
struct PropsDelegateWithoutWindow : PropsWindowDelegate {
    bool reportExists(VX_INSTANCE& instance, const Text& name) override {
        return canOpenReport(instance, name, ReportUse::nested);
    }

    // The report may be nested. Then viewChanged() repaints the window of the outermost report.
    void objectChanged(VX_INSTANCE& instance, VX_GOB& object) override {
        PropsWindowDelegate::objectChanged(instance, object);
        viewChanged(instance);
    }
    void relayoutRows(VX_INSTANCE& instance) override {
        PropsWindowDelegate::relayoutRows(instance);
        viewChanged(instance);
    }
    void invalidate(VX_INSTANCE& instance) override { viewChanged(instance); }

    void objectWillBeRemoved(VX_INSTANCE& instance, VX_GOB& object) override {
        EditState& edit = editState(instance);
        if (currentColumn(instance) == &object) {
            const int row = currentItem(instance).row;
            onItemLost(instance);
            clearCurrentItem(instance);
            edit.itemToChoose = EditState::ItemToChoose::withEvents;
            edit.rowToChoose = row;
        }
        if (edit.pressedButton == &object) edit.pressedButton = nullptr;
        if (edit.lastPress && edit.lastPress->object == &object) edit.lastPress.reset();
        if (edit.hot.object == &object) edit.hot = {};
        if (edit.heldObject.object == &object) edit.heldObject = {};
        if (edit.heldInk.picture == &object) edit.heldInk = {};
        if (const auto* column = as<VX_GOB_COLUMN>(&object)) forgetEditors(instance, *column);
        PropsWindowDelegate::objectWillBeRemoved(instance, object);
    }
    void resetView(VX_INSTANCE& instance) override {
        PropsWindowDelegate::resetView(instance);
        viewChanged(instance);
        // onReportChanged() usually makes the first item current. Leave that out for rich text reports, which go on
        // showing the same row. Leave it out in a preview, too, because the user comes back to the current item
        // afterwards.
        const bool isAside = instance.print.preview && hasWindow(instance);
        if (!instance.richTextView && !isAside) onReportChanged(instance, ReportChange::everything);
    }
    void columnWillChange(VX_INSTANCE& instance, VX_GOB_COLUMN& column) override {
        const VX_GOB_COLUMN* current = currentColumn(instance);
        // Compare the columns of the table, because other objects may show the same one.
        if (current && current->column == column.column) readBeforeNewChoices(instance);
    }
    void finishEditing(VX_INSTANCE& instance) override { vxAcceptText(instance, Accept::changes); }
    void accessChanged(VX_INSTANCE& instance, VX_GOB_COLUMN& column) override {
        onReportChanged(instance, ReportChange::access, &column);
    }
    void tabOrderChanged(VX_INSTANCE& instance, VX_GOB_COLUMN& column) override {
        onReportChanged(instance, ReportChange::tabOrder, &column);
    }

protected:
    static void forgetList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
        forgetListedRows(instance, column);
        const auto list = editState(instance).dropDowns.extract(&column);
        if (VX_INSTANCE* report = list ? findInstance(list.mapped().report) : nullptr) destroyInstance(*report);
    }

private:
    // Editors and lists are found by the address of their column. Another column may get the same address later, so
    // remove them together with their column.
    static void forgetEditors(VX_INSTANCE& instance, const VX_GOB_COLUMN& gone) {
        EditState& edit = editState(instance);
        const auto isOfColumn = [&](const auto& editor) { return editor->column == &gone; };
        if (std::ranges::any_of(edit.editors, isOfColumn)) remakeEditors(instance, &gone);
        forgetList(instance, gone);
    }
};

// While this exists, the user counts as typing in the current item, even without having typed anything yet. So the item
// stays current when the report is laid out again, unless its row becomes hidden.
class StayInItem {
public:
    explicit StayInItem(VX_INSTANCE& instance)
        : report_(instance.handle), before_(std::exchange(editState(instance).staysInItem, true)) {}
    ~StayInItem() {
        if (VX_INSTANCE* const instance = findInstance(report_)) editState(*instance).staysInItem = before_;
    }
    StayInItem(const StayInItem&) = delete;
    StayInItem& operator=(const StayInItem&) = delete;

private:
    const InstanceHandle report_;
    const bool before_;
};

struct PropsWindowDelegateImpl final : PropsDelegateWithoutWindow {
    bool hasWindow(VX_INSTANCE& instance) override { return windowOf(instance) != 0; }

    int scrollRange(VX_INSTANCE& instance, Bar bar) override {
        bringViewUpToDate(instance);
        const ScrollLimits& limits = scrollLimits(instance);
        if (bar == Bar::down && limits.isLikely) {
            geometryOf(instance).totalHeight();
            vxUpdateScrollBars(instance);
        }
        return bar == Bar::left ? limits.left : bar == Bar::right ? limits.right : limits.down;
    }
    int scrollPosition(VX_INSTANCE& instance, Bar bar) override {
        bringViewUpToDate(instance);
        const ScrollPosition& scroll = targetOf(instance).scroll;
        if (bar != Bar::down) return bar == Bar::left ? scroll.left : scroll.right;
        if (targetOf(instance).isPaper()) return scroll.pageTop;
        if (scrollLimits(instance).isLikely) geometryOf(instance).settle(vxComputeVisibleRows(instance).first);
        return scrollLimits(instance).withinRow ? scroll.rowOffset : scroll.y;
    }
    void scrollTo(VX_INSTANCE& instance, Bar bar, int position) override {
        if (bar == Bar::down)
            scrollDownTo(instance, position);
        else
            scrollAcross(instance, ScrollTo::position, bar == Bar::right, position);
    }
    int splitPosition(VX_INSTANCE& instance) override { return targetOf(instance).scroll.split; }
    void splitAt(VX_INSTANCE& instance, int position) override { vxSetHSplitPosition(instance, position); }
    void setClientSize(VX_INSTANCE& instance, std::optional<int> width, std::optional<int> height) override {
        const WindowHandle window = windowOf(instance);
        if (!window) return PropsWindowDelegate::setClientSize(instance, width, height);
        const Rect client = clientRect(window), frame = windowRect(window);
        const WindowHandle parent = parentOf(window);
        const Point corner = (styleOf(window) & styleChild) != 0 ? toClient(parent, {frame.left, frame.top})
                                                                 : Point{frame.left, frame.top};
        moveWindow(window, rectAt(corner, {frame.width() + width.value_or(client.width()) - client.width(),
                                           frame.height() + height.value_or(client.height()) - client.height()}));
    }

    void objectChanged(VX_INSTANCE& instance, VX_GOB& object) override {
        PropsWindowDelegate::objectChanged(instance, object);
        if (!object.band && instance.richTextView)
            viewChanged(instance);  // lines may break elsewhere
        else if (object.kind == ObjectKind::compute)
            invalidateReport(instance);  // other expressions may use it
        else if (object.band)
            invalidateBand(instance, *object.band);  // objects beside it may move
    }
    void objectWillBeRemoved(VX_INSTANCE& instance, VX_GOB& object) override {
        forgetAnimationOf(instance, object);
        PropsDelegateWithoutWindow::objectWillBeRemoved(instance, object);
        viewChanged(instance);
    }
    void pictureChanged(VX_INSTANCE& instance, VX_GOB& object) override { forgetAnimationOf(instance, object); }
    void looksChanged(VX_INSTANCE& instance) override {
        forgetDrawings(instance);
        PropsWindowDelegate::looksChanged(instance);
        viewChanged(instance);
    }
    void pageChanged(VX_INSTANCE& instance) override {
        PropsWindowDelegate::pageChanged(instance);
        viewChanged(instance);
    }
    void pointerChanged(VX_INSTANCE& instance) override { refreshPointer(instance); }
    void timerChanged(VX_INSTANCE& instance) override { startRepaintTimer(instance); }
    void invalidate(VX_INSTANCE& instance) override {
        if (instance.richTextView) return viewChanged(instance);  // a rich text report reads its settings again
        invalidateReport(instance);
    }

    void previewSwitched(VX_INSTANCE& instance) override {
        hideEdit(instance);
        beginView(instance);
        const StayInItem stay(instance);
        resetView(instance);
    }
    void resetView(VX_INSTANCE& instance) override {
        const bool isPrinted = mediumOf(instance) == Medium::printer;  // printing must not go back to the first page
        if (isUserTyping(instance)) {
            const PaintedRows before(geometryOf(instance));
            holdFirstRow(instance);
        } else if (!isPrinted) {
            targetOf(instance).scroll.toTop();
        }
        viewChanged(instance);
        PropsDelegateWithoutWindow::resetView(instance);
        if (!isUserTyping(instance) || instance.print.preview) return;
        // Rows may have other heights now, so that other rows would be at the old scroll position. Go back to the row
        // that was at the top of the view, so that the user still sees the same rows while typing.
        showHeldRow(instance);
        showCurrentItem(instance);
    }

    void relayoutInPlace(VX_INSTANCE& instance) override {
        std::optional<StayInItem> stay;
        // Whether the user is working in this report, or in another one that shows the same rows. While the focus moves
        // from one to the other, neither report has it, so an item in use counts, too.
        const bool works = std::ranges::any_of(instance.rows.set->shownBy, [](VX_INSTANCE* shows) {
            return editState(*shows).hasFocus || isItemInUse(*shows);
        });
        if (works && !instance.print.preview && !isUserTyping(instance)) stay.emplace(instance);
        resetView(instance);
    }

    void remakeEditor(VX_INSTANCE& instance, VX_GOB_COLUMN& column) override {
        if (column.band) invalidateBand(instance, *column.band);  // the new edit style is drawn in all rows
        remakeEditors(instance, &column);
        if (!as<DropDownOrvex>(column.edit)) forgetList(instance, column);
    }
    void accessChanged(VX_INSTANCE& instance, VX_GOB_COLUMN& column) override {
        viewChanged(instance);
        PropsDelegateWithoutWindow::accessChanged(instance, column);
    }
    void gridChanged(VX_INSTANCE& instance, Grid what) override {
        PropsWindowDelegate::gridChanged(instance, what);
        viewChanged(instance);
    }
    bool select(VX_INSTANCE& instance, std::u16string_view cells) override {
        invalidateReport(instance);
        return PropsWindowDelegate::select(instance, cells);
    }
    void relayoutRows(VX_INSTANCE& instance) override {
        PropsWindowDelegate::relayoutRows(instance);
        viewChanged(instance);
    }
    void updateScrollBars(VX_INSTANCE& instance) override { viewChanged(instance); }
    void updateWindow(VX_INSTANCE& instance) override {
        if (const WindowHandle window = windowOf(instance)) ::updateWindow(window);
    }
};

struct WindowPropsDelegateImpl final : WindowPropsDelegate {
    void assign(VX_INSTANCE& instance, std::u16string_view attribute, int value) override {
        const ScrollPosition shown = targetOf(instance).scroll;
        assignAttribute(instance, attribute, double(value));
        checkPinned();
        targetOf(instance).scroll = shown;  // the page stays in view after its margin was dragged
        viewChanged(instance);
    }
    void zoom(VX_INSTANCE& instance, int percent) override {
        const StayInItem stay(instance);
        assignQuietly(instance, instance.print.preview ? u"orvex.print.preview.zoom" : u"orvex.zoom", double(percent));
    }
    void preview(VX_INSTANCE& instance, bool isOn) override {
        assignQuietly(instance, u"orvex.print.preview", Text(isOn ? u"yes" : u"no"));
    }
};

}  // namespace

void showPropertiesInWindow(VX_INSTANCE& instance) {
    static PropsWindowDelegateImpl view;
    static WindowPropsDelegateImpl settings;
    propertyState(instance).view = &view;
    windowDelegates(instance).properties = &settings;
}

void connectPropsDelegates(VX_INSTANCE& instance) {
    static PropsDelegateWithoutWindow view;
    propertyState(instance).view = &view;
}
