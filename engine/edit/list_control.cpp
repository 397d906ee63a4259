/*
 * Adapts the two kinds of drop-down list, a window with texts and a window with a report, to one
 * interface, so that the code that opens, searches and steps through lists need not tell them
 * apart. currentList() picks the adapter from the edit style of the current column. An adapter
 * holds no entries: it asks the window or the report again on each call. It keeps only references
 * and a window handle, so it must not outlive the column, the style or the instances.
 */
#include "engine/edit/list_control.h"

#include "engine/edit/list_window.h"
#include "engine/edit/state.h"
#include "engine/items/drop_down.h"
#include "engine/layout/looks.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr int maxLines = 8;

class TextList final : public ListControl {
public:
    TextList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle window)
        : instance_(instance), column_(column), window_(window) {}

    int count() const override { return static_cast<int>(listTexts(window_).size()); }
    Text shown(int entry) const override { return listTexts(window_)[entry]; }
    Text stored(int entry) const override {
        // The choices are looked up for the current row. Without choices, the shown text is itself
        // the stored value.
        const auto choices = choicesOf(instance_, column_, currentRow(instance_));
        return choices ? choices->storedFor(shown(entry)) : shown(entry);
    }
    int find(std::u16string_view text, const Text&) const override { return findInList(window_, text); }
    int findPrefix(std::u16string_view typed, int behind) const override {
        return findPrefixInList(window_, typed, behind);
    }
    int chosen() const override { return chosenInList(window_); }
    void choose(int entry) override { chooseInList(window_, entry); }
    void show(int entry) override { makeVisibleInList(window_, entry); }
    int linesShown() const override { return linesShownInList(window_); }
    void fill() override {
        std::vector<Text> texts;
        if (const auto choices = choicesOf(instance_, column_, currentRow(instance_)))
            for (int i = 0; i < choices->count(); ++i) texts.push_back(choices->entry(i).shown);
        // Without choices, `texts` is empty here, which empties the window. A list that already
        // has the same texts is left alone.
        if (texts != listTexts(window_)) setListTexts(window_, std::move(texts));
        if (chosen() >= 0) show(chosen());  // the user may have scrolled it out of view
        // Must stay alive until fontOf() below has run. If the current row is negative, row 0 is
        // used.
        const EvaluationRow scope(instance_, std::max(0, currentRow(instance_)));
        setEditFont(window_, fontOf(instance_, column_.font));
    }
    // An empty list is still one line high. With 20 entries and a line height of 16, the height is
    // 8 * 16 + 3 = 131.
    Extent extent() const override { return {std::clamp(count(), 1, maxLines) * lineHeightOfList(window_) + 3, 0}; }

private:
    VX_INSTANCE& instance_;
    const VX_GOB_COLUMN& column_;
    const WindowHandle window_;
};

class ReportList final : public ListControl {
public:
    ReportList(const VX_GOB_COLUMN& column, const DropDownOrvex& style, VX_INSTANCE& instance, VX_INSTANCE& report)
        : column_(column), style_(style), instance_(instance), report_(report) {}

    int count() const override {
        // A report with neither of the two columns counts as empty, even if it has rows.
        const bool hasChoices = hasDropDownColumn(report_, column_, DropDownColumn::shown) ||
                                hasDropDownColumn(report_, column_, DropDownColumn::stored);
        return hasChoices ? report_.rows.set->count() : 0;
    }
    Text shown(int entry) const override { return dropDownText(report_, column_, DropDownColumn::shown, {entry}); }
    Text stored(int entry) const override { return dropDownText(report_, column_, DropDownColumn::stored, {entry}); }
    int find(std::u16string_view text, const Text& stored) const override {
        // The stored value decides only if its row also shows the text. If rows 2 and 5 both show
        // "Smith" and the stored value belongs to row 5, the result is 5. If the text is now
        // "Jones", row 5 no longer matches, and the text alone is searched.
        const int meant = vxFindDropDownRow(instance_, column_, DropDownColumn::stored, stored);
        return meant >= 0 && shown(meant) == text ? meant
                                                  : vxFindDropDownRow(instance_, column_, DropDownColumn::shown, text);
    }
    int findPrefix(std::u16string_view typed, int behind) const override {
        const Text wanted = lowerCase(Text(typed));
        for (int i = 1, rows = count(); i <= rows; ++i) {
            // With 4 rows and `behind` 2, this visits 3, 0, 1 and at last 2 itself. With -1 it
            // starts at 0. Without rows the loop does not run, so there is no division by zero.
            const int entry = (behind + i + rows) % rows;
            if (lowerCase(shown(entry)).view().starts_with(wanted.view())) return entry;
        }
        return -1;
    }
    int chosen() const override {
        const auto rows = report_.rows.set->rows();
        const auto found = std::ranges::find_if(rows, [&](RowId row) { return report_.rows.view->isSelected(row); });
        return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
    }
    void choose(int entry) override {
        // Choose the current item now. Otherwise this would happen later, and select its row in addition to the entry.
        ensureCurrentItem(report_);
        // Deselects all rows first, so that the old choice does not stay selected beside the new
        // one. For entry -1 it ends here, and the list scrolls to the top.
        selectRow(report_, everyRow, false);
        if (entry >= 0) selectRow(report_, entry, true);
        show(std::max(0, entry));
    }
    void show(int entry) override { showRow(report_, entry); }
    int linesShown() const override {
        const RowsShown shown = vxComputeVisibleRows(report_);
        // `last` is included: rows 3 to 7 are 5 lines.
        return shown.last - shown.first + 1;
    }
    bool bringMore(MoreRows wanted) override { return vxRetrieveMore(report_, wanted); }
    Extent extent() const override {
        // Without a number of lines, the height comes from the font of the column and not from the
        // rows of the report.
        if (style_.lines < 1)
            return {fontOf(instance_, column_.font)->metrics().height * maxLines + 9, style_.percentWidth};
        // The inner max keeps the upper limit from falling below 1, which std::clamp requires. 10
        // lines with 4 rows give 4, and an empty report gives 1.
        const int rows = std::clamp(style_.lines, 1, std::max(1, count()));
        return {rows * vxUnitsToPixelsY(report_, report_.detail.height) + vxSumBandListHeight(report_) +
                    vxUnitsToPixelsY(report_, report_.footer.height) + 2,
                style_.percentWidth};
    }

private:
    const VX_GOB_COLUMN& column_;
    const DropDownOrvex& style_;
    VX_INSTANCE& instance_;
    VX_INSTANCE& report_;
};

}  // namespace

std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance) {
    const Editor* editor = editState(instance).editor;
    return editor ? currentList(instance, editor->list) : nullptr;
}

// makeList() needs this overload to fill a window that it has just created and not yet returned.
std::unique_ptr<ListControl> currentList(VX_INSTANCE& instance, WindowHandle window) {
    using List = std::unique_ptr<ListControl>;
    const VX_GOB_COLUMN* column = currentColumn(instance);
    // The functions below dereference `column`, so this check must come first.
    if (!column || !isWindow(window)) return nullptr;
    return byStyle(
        currentEdit(instance), [](const MarkEdit&) { return List(); }, [](const TypedEdit&) { return List(); },
        [&](const DropDownList&) -> List { return std::make_unique<TextList>(instance, *column, window); },
        [&](const DropDownOrvex& style) -> List {
            VX_INSTANCE* report = reportIn(window);
            return report ? std::make_unique<ReportList>(*column, style, instance, *report) : nullptr;
        });
}
