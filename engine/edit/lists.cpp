// Lists of drop-down columns: texts of a code table, or the rows of another report.
#include "engine/data/data.h"
#include "engine/data/report_library.h"
#include "engine/data/retrieve.h"
#include "engine/data/retrieve_state.h"
#include "engine/edit/list_window.h"
#include "engine/edit/state.h"
#include "engine/items/drop_down.h"
#include "engine/layout/item_parts.h"
#include "engine/layout/looks.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

constexpr int mostLines = 8;

WindowHandle listOf(VX_INSTANCE& instance) {
    const Editor* editor = editState(instance).editor;
    return editor && isWindow(editor->list) ? editor->list : 0;
}

const DropDownOrvex* reportStyle(const AnyEditStyle& edit) { return std::get_if<DropDownOrvex>(&edit); }
// Of the current item
const DropDownOrvex* reportStyle(VX_INSTANCE& instance) { return reportStyle(currentEdit(instance)); }

// The text of the edit follows what is chosen, as if it had been typed.
void takeChoice(VX_INSTANCE& instance, std::u16string_view text) {
    EditState& state = editState(instance);
    if (!state.editor || !state.editor->window) return;
    state.setsText = true;
    setWindowText(state.editor->window, text);
    state.setsText = false;
    state.isModified = true;
    if (allowsTyping(instance)) selectInEdit(state.editor->window, {0, -1});
}

void showRowInReport(VX_INSTANCE& report, int row) {
    selectRow(report, 0, false);
    if (row < 1) return;
    selectRow(report, row, true);
    scrollDown(report, ScrollTo::position, std::max(0, geometryOf(report).lineOf(row - 1).blockTop()));
}

int selectedRow(const VX_INSTANCE& report) {
    const auto rows = report.rows.set->rows();
    const auto found = std::ranges::find_if(rows, [&](RowId row) { return report.rows.view->isSelected(row); });
    return found == rows.end() ? 0 : static_cast<int>(found - rows.begin()) + 1;
}

int heightFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle list) {
    if (const DropDownOrvex* style = reportStyle(instance)) {
        VX_INSTANCE* report = reportIn(list);
        if (!report || style->lines < 1) return fontOf(instance, column.font)->metrics().height * mostLines + 9;
        const int rows = std::clamp(style->lines, 1, std::max(1, report->rows.set->count()));
        return rows * vxUnitsToPixelsY(*report, report->detail.height) + vxSumBandListHeight(*report) +
               vxUnitsToPixelsY(*report, report->footer.height) + 2;
    }
    const int lines = std::clamp(static_cast<int>(listTexts(list).size()), 1, mostLines);
    return lines * lineHeightOfList(list) + 3;
}

void fillList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle list) {
    const Codes* codes = codesOf(instance, column.column);
    std::vector<Text> texts = isSortRow(instance, currentRow(instance)) ? sortChoices()
                              : codes                                   ? codes->choices()
                                                                        : std::vector<Text>();
    if (texts != listTexts(list)) setListTexts(list, std::move(texts));
}

}  // namespace

bool hasList(VX_INSTANCE& instance) {
    const AnyEditStyle& edit = currentEdit(instance);
    return std::holds_alternative<DropDownList>(edit) || std::holds_alternative<DropDownOrvex>(edit);
}

bool allowsTyping(VX_INSTANCE& instance) {
    const AnyEditStyle& edit = currentEdit(instance);
    if (const auto* list = std::get_if<DropDownList>(&edit)) return list->allowEdit;
    const DropDownOrvex* report = reportStyle(edit);
    return report && report->allowEdit;
}

// The report behind a column. One that names itself, or a report that it is a list of, has none.
VX_INSTANCE* dropDownReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const DropDownOrvex* style = reportStyle(column.edit);
    if (!style || style->name.empty()) return nullptr;
    const auto [place, isNew] = editState(instance).dropDowns.try_emplace(&column, 0);
    if (isNew && !windowState(instance).has(styleDropDown)) {
        VX_INSTANCE* opened = openReport(instance, style->name);
        if (opened) {
            editState(instance).dropDowns[&column] = opened->handle;
            editState(*opened).listOf = instance.handle;
        }
        return opened;
    }
    return findInstance(place->second);
}

WindowHandle makeList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const WindowHandle control = windowOf(instance);
    const AnyEditStyle& edit = currentEdit(instance);
    if (const DropDownOrvex* style = reportStyle(edit)) {
        VX_INSTANCE* report = dropDownReport(instance, column);
        if (!report) return 0;
        if (windowOf(*report)) return windowOf(*report);
        std::uint32_t bits = stylePopup | styleBorder | styleDropDown | styleScrollsAtOnce;
        if (style->showList) bits |= styleStaysShown;
        if (style->vScrollBar) bits |= styleVerticalScroll;
        if (style->hScrollBar) bits |= styleHorizontalScroll;
        if (style->hSplitScroll) bits |= styleSplits;
        return createReportWindow(*report, {.style = bits, .area = {0, 0, 200, 100}, .parent = control});
    }
    const auto& style = std::get<DropDownList>(edit);
    std::uint32_t bits = column.rightToLeft ? std::uint32_t{listRightToLeft} : 0;
    if (style.sorted) bits |= listSorted;
    if (style.showList) bits |= listStaysShown;
    const WindowHandle list = makeListWindow(control, bits);
    fillList(instance, column, list);
    return list;
}

bool isListOpen(VX_INSTANCE& instance) { return isVisible(listOf(instance)); }

void placeList(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const WindowHandle list = listOf(instance);
    if (!column || !list) return;
    const auto area = vxItemEditRect(instance, editState(instance).item,
                                     editState(instance).isInRightPane ? Pane::right : Pane::left, true);
    if (!area) return;
    const Point corner = toScreen(windowOf(instance), {area->left, area->top});
    const DropDownOrvex* style = reportStyle(instance);
    const Rect item = rectAt(corner, area->size());
    moveWindow(list, vxPlaceDropDownList(item, heightFor(instance, *column, list), style ? style->percentWidth : 0,
                                         screenSize()));
}

void openList(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const WindowHandle list = listOf(instance);
    if (!column || !list || instance.readOnly || instance.print.preview) return;
    if (vxNotifyHost(instance, VX_EVENT_DROP_DOWN) != 0) return;
    if (!reportStyle(instance)) {
        fillList(instance, *column, list);
        const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
        const FontHandle font = fontOf(instance, column->font);
        setEditFont(list, font);
    }
    placeList(instance);
    showTextInList(instance, windowText(editState(instance).editor->window));
    showWindow(list, true, false);
    checkPinned();
    repaintItem(instance, editState(instance).item);
}

void closeList(VX_INSTANCE& instance) {
    const WindowHandle list = listOf(instance);
    if (!list || !isVisible(list)) return;
    showWindow(list, false, false);
    repaintItem(instance, editState(instance).item);
}

void showTextInList(VX_INSTANCE& instance, std::u16string_view text) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const WindowHandle list = listOf(instance);
    if (!column || !list) return;
    if (VX_INSTANCE* report = reportStyle(instance) ? reportIn(list) : nullptr)
        showRowInReport(*report, vxFindDropDownRow(instance, *column, DropDownColumn::shown, text));
    else
        chooseInList(list, findInList(list, text));
}

bool moveInList(VX_INSTANCE& instance, int by) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const WindowHandle list = listOf(instance);
    if (!column || !hasList(instance) || !list) return false;
    if (instance.readOnly) return true;
    if (VX_INSTANCE* report = reportStyle(instance) ? reportIn(list) : nullptr) {
        const int selected = selectedRow(*report), count = report->rows.set->count();
        if (selected == count && by > 0) vxRetrieveMore(*report, MoreRows::thatWindowShows);
        const int row = std::clamp(selected + by, 1, std::max(1, report->rows.set->count()));
        if (report->rows.set->count() == 0) return true;
        showRowInReport(*report, row);
        takeChoice(instance, dropDownText(*report, *column, DropDownColumn::shown, row));
        return true;
    }
    const int count = static_cast<int>(listTexts(list).size());
    if (count == 0) return true;
    chooseInList(list, std::clamp(chosenInList(list) + by, 0, count - 1));
    takeChoice(instance, listTexts(list)[static_cast<std::size_t>(chosenInList(list))]);
    return true;
}

bool chooseByPrefix(VX_INSTANCE& instance, std::u16string_view typed) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const WindowHandle list = listOf(instance);
    if (!column || !list || instance.readOnly) return false;
    if (VX_INSTANCE* report = reportStyle(instance) ? reportIn(list) : nullptr) {
        const Text wanted = lowerCase(Text(typed));
        const int count = report->rows.set->count(), from = selectedRow(*report) - (typed.size() > 1 ? 1 : 0);
        for (int i = 0; i < count; ++i) {
            const int row = (from + i + count) % count + 1;
            const Text shown = dropDownText(*report, *column, DropDownColumn::shown, row);
            if (!lowerCase(shown).view().starts_with(wanted.view())) continue;
            showRowInReport(*report, row);
            takeChoice(instance, shown);
            return true;
        }
        return false;
    }
    fillList(instance, *column, list);
    const int found = findPrefixInList(list, typed, chosenInList(list) - (typed.size() > 1 ? 1 : 0));
    if (found < 0) return false;
    chooseInList(list, found);
    takeChoice(instance, listTexts(list)[static_cast<std::size_t>(found)]);
    return true;
}

// A person clicked on an entry.
void listHasChosen(VX_INSTANCE& instance, WindowHandle list) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column || list != listOf(instance)) return;
    if (VX_INSTANCE* report = reportStyle(instance) ? reportIn(list) : nullptr) {
        const int row = selectedRow(*report);
        if (row > 0) takeChoice(instance, dropDownText(*report, *column, DropDownColumn::shown, row));
    } else if (chosenInList(list) >= 0) {
        takeChoice(instance, listTexts(list)[static_cast<std::size_t>(chosenInList(list))]);
    }
    vxAcceptText(instance);
}

// Lists that fill themselves, on the connection of the report that they belong to
void retrieveDropDownReports(VX_INSTANCE& instance) {
    std::vector<const VX_GOB_COLUMN*> columns;
    forEachObject(instance, [&](VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        const DropDownOrvex* style = column ? reportStyle(column->edit) : nullptr;
        if (style && style->autoRetrieve) columns.push_back(column);
    });
    for (const VX_GOB_COLUMN* column : columns) {
        VX_INSTANCE* report = dropDownReport(instance, *column);
        if (!report || report->rows.set->count() > 0 || !report->data->sharedRows.expired()) continue;
        RetrieveState& state = retrieveState(*report);
        const RetrieveState& own = retrieveState(instance);
        state.transaction = own.transaction;
        if (!state.transaction) state.parameters = own.parameters;
        const GivenArguments none;
        vxRetrieveRows(*report, {.arguments = &none, .isWatched = false});
        checkPinned();
        state.transaction.reset();
    }
}
