// The windows in which items are edited: made when first needed, and moved over the current item before each paint.
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/default_formats.h"
#include "engine/layout/item_parts.h"
#include "engine/layout/looks.h"
#include "engine/model/evaluation_row.h"

#include <algorithm>
#include <tuple>

namespace {

constexpr std::u16string_view plainClass = u"edit", maskClass = u"kredit100";

struct Wanted {
    std::u16string_view className;
    std::uint32_t style = 0;
    bool isShared = false;
};

std::uint32_t caseStyle(LetterCase letters) {
    return letters == LetterCase::upper   ? std::uint32_t{editUpperCase}
           : letters == LetterCase::lower ? std::uint32_t{editLowerCase}
                                          : 0;
}

std::uint32_t directionStyle(const VX_GOB_COLUMN& column) {
    return (column.rightToLeft ? std::uint32_t{editRightToLeft} : 0U) |
           (beginsAtTheRight(column) ? std::uint32_t{editRight} : 0U);
}

std::uint32_t alignmentStyle(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const std::uint32_t direction = directionStyle(column);
    if (beginsAtTheRight(column)) return direction;
    const TextAlignment alignment = alignmentOf(instance, column.alignment);
    return direction | (alignment == TextAlignment::right    ? std::uint32_t{editRight}
                        : alignment == TextAlignment::center ? std::uint32_t{editCenter}
                                                             : 0U);
}

// The window that each edit style needs. Check boxes and radio buttons need none.
struct WantedBy {
    VX_INSTANCE& instance;
    const VX_GOB_COLUMN& column;

    Wanted operator()(const MarkEdit&) const { return {}; }
    Wanted operator()(const EditField& style) const {
        return plain(style, style.password ? std::uint32_t{editPassword} : std::uint32_t{editMultiline});
    }
    Wanted operator()(const InkEdit& style) const { return plain(style, editMultiline); }
    Wanted operator()(const EditMask& style) const {
        return {maskClass, alignmentStyle(instance, column) | editScrollAcross |
                               (style.displayOnly ? std::uint32_t{editReadOnly} : 0U) |
                               (style.spin ? std::uint32_t{editSpin} : 0U) |
                               (style.calendar && hasDays() ? std::uint32_t{editCalendar} : 0U)};
    }
    Wanted operator()(const DropDownEdit& style) const {
        const std::uint32_t direction = directionStyle(column);
        if (!style.allowEdit) return {displayClass, direction};
        return {plainClass,
                direction | caseStyle(style.letterCase) | (style.autoHScroll ? std::uint32_t{editScrollAcross} : 0U)};
    }

private:
    bool hasDays() const {
        const ColumnType type = instance.table->column(column.column).type;
        return type == ColumnType::date || type == ColumnType::datetime;
    }
    Wanted plain(const TypedEdit& style, std::uint32_t bits) const {
        bits |= caseStyle(style.letterCase) | alignmentStyle(instance, column);
        if (style.autoHScroll) bits |= editScrollAcross;
        if (style.autoVScroll) bits |= editScrollDown;
        if (style.displayOnly) bits |= editReadOnly;
        if (style.hScrollBar) bits |= styleHorizontalScroll;
        if (style.vScrollBar) bits |= styleVerticalScroll;
        return {plainClass, bits, true};
    }
};

void setUpMask(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, WindowHandle window) {
    MaskEditor* mask = maskOf(window);
    const auto* style = as<EditMask>(currentEdit(instance));
    if (!mask || !style) return;
    const FormatKind kind = formatKindOf(instance.table->column(column.column).type);
    const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
    mask->setMask(vxEvalStringAttr(instance, style->mask), kind);
    MaskOptions options = {.skipWhenFull = style->autoSkip,
                           .readOnly = style->displayOnly,
                           .spinIncrement = style->spinIncrement == 0 ? 1.0 : style->spinIncrement,
                           .spinRange = std::u16string(style->spinRange.view())};
    if (style->codeTable)
        if (const CodeTable* codes = codeTableOf(instance, column.column))
            for (const CodeTable::Entry& entry : codes->entries())
                options.choices.push_back({entry.shown, entry.stored});
    mask->setOptions(std::move(options));
}

void setUp(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, Editor& editor) {
    setUpMask(instance, column, editor.window);
    setEditLimit(editor.window, commonOf(currentEdit(instance)).limit);
    if (hasList(instance)) editor.list = makeList(instance, column);
}

void makeWindow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, Editor& editor, int number) {
    registerDisplay();
    editor.window = createWindow({.className = editor.className,
                                  .style = styleChild | editor.style,
                                  .parent = windowOf(instance),
                                  .id = firstEditorId + number});
    checkPinned();
    if (!editor.window) return;
    replaceProcedure(editor.window, vxWinProcEdit);
    setUp(instance, column, editor);
    raiseSplitBars(instance);
}

Rect editArea(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, Rect area) {
    const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
    const Rect whole = area;
    if (hasList(instance)) area = vxDropDownButtonMetrics(instance, column, area).edit;
    const int lineHeight = fontOf(instance, column.font)->metrics().height;
    area.bottom = std::max(area.bottom, area.top + lineHeight);
    // The text must not move when the edit covers the painted item.
    const bool isLine = area.height() < lineHeight + lineHeight / 2;
    if (isLine && isInMiddleOfFrame(numberOf(instance, column.border), area.height(), lineHeight))
        area.top += (area.height() - lineHeight) / 2;
    const TextAlignment alignment =
        beginsAtTheRight(column) ? TextAlignment::right : alignmentOf(instance, column.alignment);
    const int margin = cellMargin(instance, column);
    if (alignment == TextAlignment::left)
        area.left += margin - (hasList(instance) && !allowsTyping(instance) ? displayMargin : 0);
    if (alignment == TextAlignment::right) area.right -= margin;
    // If margins and arrow leave no space, the edit takes the whole width.
    if (area.width() <= 0) std::tie(area.left, area.right) = std::pair(whole.left, whole.right);
    return area;
}

void useFont(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, Editor& editor) {
    const EvaluationRow scope(instance, currentRow(instance));
    const FontHandle font = fontOf(instance, column.font);
    // The description of a font without a height of its own does not depend on the zoom, so compare the zoom, too.
    const double zoom = vxZoomFactor(instance);
    if (editor.font && editor.font->description() == font->description() && editor.zoom == zoom) return;
    editor.font = font;
    editor.zoom = zoom;
    setEditFont(editor.window, font);
}

}  // namespace

const AnyEditStyle& currentEdit(VX_INSTANCE& instance) {
    return editOf(instance, *currentColumn(instance), currentRow(instance));
}

bool takesText(const AnyEditStyle& edit) {
    return byStyle(
        edit, [](const MarkEdit&) { return false; }, [](const DropDownEdit& style) { return style.allowEdit; },
        [](const TypedEdit&) { return true; });
}

Editor* editorFor(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    if (instance.processing == Processing::richText) return nullptr;  // the user types into the document
    const int row = currentRow(instance);
    const EvaluationRow scope(instance, std::max(0, row));
    const Wanted wanted = byStyle(editOf(instance, column, row), WantedBy{instance, column});
    if (wanted.className.empty()) return nullptr;
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* owner = wanted.isShared || isSortRow(instance, row) ? nullptr : &column;
    auto found = std::ranges::find_if(state.editors, [&](const auto& editor) {
        return editor->column == owner && editor->className == wanted.className && editor->style == wanted.style;
    });
    if (found == state.editors.end())
        found = state.editors.insert(state.editors.end(), std::make_unique<Editor>(Editor{
                                                              wanted.className, wanted.style, owner, 0, 0, nullptr}));
    Editor& editor = **found;
    const bool hasWindows = windowOf(instance) && !hasStyle(instance, styleWithoutWindow);
    if (!isWindow(editor.window)) editor.window = 0;
    if (hasWindows && !editor.window)
        makeWindow(instance, column, editor, static_cast<int>(found - state.editors.begin()));
    return &editor;
}

void hideEdit(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    closeList(instance);
    const WindowHandle window = state.editor ? state.editor->window : 0;
    if (std::exchange(state.isHidden, true) || !window) return;
    showWindow(window, false, false);
}

void placeEdit(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    const WindowHandle control = windowOf(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column || !state.editor || !state.editor->window) return;
    const WindowHandle window = state.editor->window;
    const bool hasFocus = focusWindow() == control || focusWindow() == window;
    std::optional<Rect> area;
    if ((hasFocus || state.isModified) && !instance.print.preview && !instance.readOnly && state.drag == Drag::none)
        area = vxItemEditRect(instance, currentItem(instance), state.isInRightPane ? Pane::right : Pane::left, true);
    // Attributes of the column may have called the program, which may have chosen another item.
    checkPinned();
    column = currentColumn(instance);
    if (!column || !state.editor || state.editor->window != window) return;
    const Rect band = bandArea(instance, *column->band), whole = area ? editArea(instance, *column, *area) : Rect(),
               place = intersection(whole, band);
    if (place.empty()) {
        if (hasFocus && focusWindow() == window) setFocus(control);
        return hideEdit(instance);
    }
    state.isCut = place != whole;
    // The edit can be partly outside bandArea(), which for a column in the detail band is the area of all rows. It is
    // clipped there and keeps its size, so that text and arrows stay where they were painted. But in these cases, the
    // edit itself ends at the edge of the area:
    // - at the right edge, always
    // - at the left edge, if only the highlight around the text would be outside
    // - at the lower edge, if the edit is higher than the area; the text then scrolls to where the user types
    const int left = area->left < band.left ? whole.left : place.left;
    const int bottom = whole.height() > band.height() ? place.bottom : whole.bottom;
    moveWindow(window, {left, whole.top, place.right, bottom}, band);
    useFont(instance, *column, *state.editor);
    if (std::exchange(state.isHidden, false)) showWindow(window, true, false);
    checkPinned();
    if (focusWindow() == control) setFocus(window);
    if (hasFocus && std::exchange(state.opensList, false) && staysOpen(instance)) openList(instance);
    const auto day = std::exchange(state.calendarDay, {});
    if (hasFocus && day) openCalendar(window, *day);
    if (!isListOpen(instance)) return;
    placeList(instance);
    reselectEntry(instance);
}

// Gives a hidden edit the size and font of its item, so that lines break where they do in the painted item.
void sizeHiddenEdit(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!state.isHidden || !column || !state.editor || !state.editor->window) return;
    const auto area =
        vxItemEditRect(instance, currentItem(instance), state.isInRightPane ? Pane::right : Pane::left, false);
    checkPinned();
    column = currentColumn(instance);
    if (!area || !column || !state.editor || !state.editor->window) return;
    moveWindow(state.editor->window, editArea(instance, *column, *area));
    useFont(instance, *column, *state.editor);
}

namespace {

void dropList(Editor& editor) {
    const WindowHandle list = std::exchange(editor.list, 0);
    if (reportIn(list))
        // Destroying the window would destroy its report, and with it the rows of the list.
        showWindow(list, false, false);
    else if (isWindow(list))
        destroyWindow(list);
}

// Destroys the editors that only this column uses. If `column` is null, destroys all editors except `staying`.
void destroyEditors(VX_INSTANCE& instance, const VX_GOB_COLUMN* column, const Editor* staying = nullptr) {
    EditState& state = editState(instance);
    const auto stay = std::ranges::stable_partition(
        state.editors, [&](const auto& editor) { return column ? editor->column != column : editor.get() == staying; });
    const std::vector<std::unique_ptr<Editor>> gone(std::make_move_iterator(stay.begin()),
                                                    std::make_move_iterator(stay.end()));
    state.editors.erase(stay.begin(), stay.end());
    for (const auto& editor : gone) {
        // If this is the editor of the current item, another item is about to become current and will set its own
        // editor.
        if (editor.get() == state.editor) state.editor = nullptr;
        dropList(*editor);
        if (editor->window) destroyWindow(editor->window);
    }
    checkPinned();
}

}  // namespace

// Replaces editors after the definition or the settings have changed. The typed text moves to the new edit. If the new
// edit cannot hold it, vxAcceptText() accepts or refuses the text at once. The window of the current item is kept if it
// still suits the column, because it may be handling the key that has caused the change.
void remakeEditors(VX_INSTANCE& instance, const VX_GOB_COLUMN* changed) {
    EditState& state = editState(instance);
    if (changed && changed != currentColumn(instance)) return destroyEditors(instance, changed);
    const EditSnapshot kept = snapshotEdit(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    Editor* const editor = column ? editorFor(instance, *column) : nullptr;
    editor == state.editor ? closeList(instance) : hideEdit(instance);
    state.editor = editor;
    destroyEditors(instance, nullptr, editor);
    if (!column) return;
    if (editor && editor->window) {
        dropList(*editor);
        setUp(instance, *column, *editor);
    }
    const bool hasRoom = restoreEdit(instance, kept);
    invalidateReport(instance);
    if (!hasRoom) vxAcceptText(instance, kept.typed.text);
}
