// Writes columns as texts, pictures or controls.
#include "engine/data/query/query_mode.h"
#include "engine/expr/attr_value.h"
#include "engine/items/codes.h"
#include "engine/items/drop_down.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/markup/object_text.h"
#include "engine/web/html/renderer.h"

#include <algorithm>

namespace {

constexpr int notGiven = VX_GOB_STYLE::notGiven;

// Both conditions count: a column that is not read-only but has no tab stop is still treated as
// one that takes no input. choiceOf() applies the same rule to radio buttons and check boxes.
bool isEditable(const HtmlStyle& style) { return !style.isReadOnly && style.tabIndex != HtmlStyle::noTabStop; }

// The script gets the letter case as a number: 1 for upper, 2 for lower, and notGiven for anything
// else, so that the field leaves the typed letters alone.
int codeOf(LetterCase letters) {
    return letters == LetterCase::upper ? 1 : letters == LetterCase::lower ? 2 : notGiven;
}

}  // namespace

// Whether a column of an input form is written as a control or a picture, and not as plain text. A column that takes no
// input can still be a check box, radio buttons or a read-only field. A read-only field needs a modern browser, and its
// text must have neither a link nor markup.
bool CvxHTMLRenderer::isField(const VX_GOB_COLUMN& column, const HtmlStyle& style) {
    const AnyEditStyle& edit = editOf(*instance_, column, shownRow_);
    if (isEditable(style) || column.showAsPicture) return true;
    if (as<MarkEdit>(edit)) return true;
    const bool hasLink = column.link && column.link->link;
    return as<TypedEdit>(edit) && args_->isModern() && !hasLink && numberOf(*instance_, column.valueIsHtml) == 0;
}

// Changes `style` for the caller, too: outside an input form it becomes read-only. That has to
// happen before isField() and the controls look at it, because they decide by the style alone
// whether the user may type.
void CvxHTMLRenderer::RenderColumn(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text) {
    if (column.showAsPicture) return RenderImage(column, style, text);
    const AnyEditStyle& edit = editOf(*instance_, column, shownRow_);
    if (!args_->inputForm) style.isReadOnly = true;
    // Radio buttons and check boxes skip this exit even on a page that is only for reading,
    // because their state cannot be told from plain text. All other edit styles need an input form
    // and the consent of isField().
    if (!as<MarkEdit>(edit) && (!args_->inputForm || !isField(column, style)))
        return RenderDisplayText(column, style, text);
    // The most specific handler wins. An edit field has its own because of the password flag,
    // while an edit mask ends up with the handler for TypedEdit; renderField() tells the two apart
    // again.
    byStyle(
        edit, [&](const RadioButtons& buttons) { RenderRadioButtons(column, buttons, style, text); },
        [&](const CheckBox& box) { RenderCheckBox(column, box, style, text); },
        [&](const DropDownList&) { RenderDropDownList(column, style, text); },
        [&](const DropDownOrvex& list) { RenderDropDownOrvex(column, list, style, text); },
        [&](const TypedEdit&) { renderField(column, style, text); },
        [&](const EditField& field) {
            // Never write a password into the page, where anybody could read it.
            renderField(column, style, field.password ? Text() : text, field.password);
        });
}

// Collects what the script needs to write the event handlers of one field in the shown row. Radio
// buttons and both kinds of drop-down add nothing to the section, the object and the row. A check
// box adds its two values, and fields for typing add whether entering them selects the whole text.
ClientElement CvxHTMLRenderer::fieldEvents(const VX_GOB_COLUMN& column, std::string_view section) const {
    ClientElement events{.section = section, .object = &column, .row = rowOf(column)};
    byStyle(
        editOf(*instance_, column, shownRow_), [](const RadioButtons&) {}, [](const DropDownEdit&) {},
        [&](const CheckBox& box) {
            events.on = box.on;
            events.off = box.off;
        },
        [&](const EditMask&) { events.selectsAll = true; },
        [&](const TypedEdit& typed) {
            events.selectsAll = typed.autoSelect;
            events.letterCase = codeOf(typed.letterCase);
        });
    return events;
}

// Writes a text area or a one-line input. RenderDropDownList() also comes here when a column has
// no codes, so the edit style is not necessarily one for typing, and both `mask` and `typed` can
// be null.
void CvxHTMLRenderer::renderField(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text, bool isPassword) {
    const AnyEditStyle& edit = editOf(*instance_, column, shownRow_);
    const auto* mask = as<EditMask>(edit);
    const bool hasCalendar = mask && mask->calendar;
    // Once set by one field, this stays set for the rest of the page, whatever the later fields
    // are.
    calendarUsed_ |= hasCalendar;
    // The order matters: a calendar decides first, and a mask without one always gets the general
    // section, even where the key press behaviour is switched on.
    const char* section = hasCalendar                              ? "InputEventsCalendar"
                          : !mask && behaves(u"HTMLGenOnKeyPress") ? "InputEventsEdit"
                                                                   : "InputEvents";
    const std::u16string name = GetObjectName(column);
    const std::u16string handlers = hasScript() ? script_->eventsOf(fieldEvents(column, section)) : std::u16string();
    const Text appended = appendedTo(column);
    const Control control(*this, style);
    PageWriter::Field field{.name = name, .value = text, .events = handlers, .appended = appended};
    const auto* typed = as<EditField>(edit);
    style.holdsFrame = args_->positionedLayout;
    // Masks and passwords stay on one line even if the style asks for several. The text area
    // returns before size and limit are set below, so neither applies to it.
    if (style.isMultiLine && !mask && !isPassword) {
        // In a detail band that adjusts its height, the fixed height of the column is not imposed
        // on the text area.
        const bool growsWithRow = column.band == &instance_->detail && instance_->detail.heightAutosize;
        if (args_->positionedLayout && !growsWithRow) style.height = numberOf(onPage(), column.height);
        const bool wraps = !typed || !typed->autoHScroll;
        return writer().writeTextArea(field, style.lines, wraps, style);
    }
    // The size counts characters: a width of 210 with characters 7 wide gives 30. The test also
    // keeps an unknown character width of 0 out of the division.
    field.size = style.characterWidth > 0 ? style.width / style.characterWidth : 0;
    field.limit = commonOf(edit).limit;
    field.isPassword = isPassword;
    writer().WriteTextInput(field, style);
}

// Lists

// Whether the page contains a long list only once, and its script copies the entries into a field when the user enters
// it. This saves the browser from thousands of entries. Other lists are repeated in each field, because scripts and
// browsers that fill in addresses can only select entries that are already there. A field without a fixed width needs
// its own entries, too, or its width would change when the script adds them.
bool CvxHTMLRenderer::isListShared(const VX_GOB_COLUMN& column, const PageChoices& choices) {
    constexpr std::size_t maxInEachField = 20, maxOnPage = 5000;
    const bool hasWidth = args_->isXhtml || args_->html40;
    // These tests come before the decision is remembered, so a list that fails one is repeated in
    // each field and does not count towards the limit of the page. They also guarantee that there
    // is a script whenever the answer is true.
    if (choices.size() <= maxInEachField || !hasWidth || !hasScript() || args_->isTemplate || args_->isNested ||
        !script_->isDefined(column))
        return false;
    // The decision is made at the first field of a column and kept for its other rows. Deciding
    // anew for each row would count the same entries again and could give the rows of one column
    // different kinds of lists.
    const auto [known, isNew] = standsOnce_.try_emplace(&column);
    if (isNew) {
        const RowRange rows = GetRowRange();
        // Estimates the options for the whole column, with at least one row. If 30 entries in 100
        // rows have taken 3000 of the 5000, a second column with 25 entries would bring the total
        // to 5500, so its list is shared.
        const std::size_t entries = choices.size() * static_cast<std::size_t>(std::max(1, rows.end - rows.first));
        known->second = listedEntries_ + entries > maxOnPage;
        // Only repeated lists use up the limit. A shared one leaves the total as it was, so a
        // shorter list further on can still fit.
        if (!known->second) listedEntries_ += entries;
    }
    return known->second;
}

// Writes the options in a fixed order: the empty line, the entries, then a value of its own.
// `chosen` points to its entries without owning them, so the callers keep them alive until this
// returns.
void CvxHTMLRenderer::writeSelect(const VX_GOB_COLUMN& column, HtmlStyle& style, const PageChoices& choices,
                                  const Chosen& chosen) {
    const bool isOnce = isListShared(column, choices);
    if (isOnce) script_->addList(column, choices);
    const std::u16string name = GetObjectName(column);
    const char* const section = isOnce ? "InputEventsLongList" : "InputEventsWithAcceptText";
    const std::u16string handlers = hasScript() ? script_->eventsOf(fieldEvents(column, section)) : std::u16string();
    const Text appended = appendedTo(column);
    const Control control(*this, style);
    if (args_->switches.controlDisable) style.isEnabled = false;
    if (style.border == Border::none) {  // place the top of the list as if it had a sunken border
        style.border = Border::lowered;
        OffsetForBorder(style, false, true);
        // The border is lowered only while the offset is computed. Putting it back makes the list
        // keep the new position but still be written without a border.
        style.border = Border::none;
    }
    writer().WriteSelectStart({.name = name, .events = handlers, .appended = appended}, style);
    if (chosen.hasEmptyLine) writer().WriteOption({.isSelected = !chosen.entry && !chosen.own});
    // A shared list is not in the field yet, so the chosen entry is written alone. Without it, the
    // field would show nothing until the script copies the entries.
    if (isOnce && chosen.entry) {
        const auto& [shown, stored, row] = *chosen.entry;
        writer().WriteOption({.value = stored, .shown = shown, .isSelected = true, .isListed = false});
    }
    for (std::size_t i = 0; i < choices.size() && !isOnce; ++i) {
        const PageChoices::Entry& entry = choices.entries()[i];
        // Compares addresses and not texts, so of two entries with the same text only the chosen
        // one is selected. This works only if `chosen.entry` points into `choices` itself and not
        // into a copy.
        writer().WriteOption({.value = entry.stored, .shown = entry.shown, .isSelected = &entry == chosen.entry});
    }
    if (chosen.own) {  // a value that is not in the list stays selected
        const auto& [shown, stored, row] = *chosen.own;
        writer().WriteOption({.value = stored, .shown = shown, .isSelected = true, .isListed = false});
    }
    writer().WriteSelectEnd();
}

// Finds the entry by the value of the item first and by the shown text only if no code fits. If
// both fail, the text becomes an option of its own, so the list never silently shows a different
// value.
void CvxHTMLRenderer::RenderDropDownList(const VX_GOB_COLUMN& column, HtmlStyle& style, const Text& text) {
    const PageChoices::Entry own{text, text};
    if (args_->isTemplate) return writeSelect(column, style, {}, {.own = &own});
    const CodeTable* codes = codeTableOf(*instance_, column.column);
    if (!codes || codes->entries().empty()) return renderField(column, style, text);
    // The choices are built at the first row of the column and reused for the others.
    const auto [known, isNew] = choices_.try_emplace(&column);
    if (isNew) known->second = PageChoices(*codes);
    const PageChoices& choices = known->second;
    const CodeTable::Entry* const code =
        codeFor(*codes, itemValue(*instance_, shownRow_, column.column), instance_->table->column(column.column).type);
    // The distance from the start of the table is the number of the code, counted from 0: the
    // third code gives row 2.
    const PageChoices::Entry* const entry =
        code ? choices.ofRow(static_cast<int>(code - codes->entries().data())) : choices.showing(text);
    writeSelect(column, style, choices, {.entry = entry, .own = entry ? nullptr : &own});
}

// Works like RenderDropDownList(), but the entries come from the rows of another orvex, where a
// row can also be hidden and the value can be empty.
void CvxHTMLRenderer::RenderDropDownOrvex(const VX_GOB_COLUMN& column, const DropDownOrvex& list, HtmlStyle& style,
                                          const Text& text) {
    const PageChoices::Entry asShown{text, text};
    if (args_->isTemplate) return writeSelect(column, style, {}, {.own = &asShown});
    const auto [known, isNew] = choices_.try_emplace(&column);
    if (isNew) known->second = PageChoices(*choicesOf(*instance_, column, shownRow_));
    const PageChoices& choices = known->second;
    // Several entries may show the same text, so look for the stored value.
    const Text stored = textThatReadsBack(itemValue(*instance_, shownRow_, column.column),
                                          instance_->table->column(column.column).type);
    const ListedRow row = listedRow(*instance_, column, DropDownColumn::stored, stored);
    const bool mayBeEmpty = (list.allowEdit && list.nilIsNull) || text.empty();
    // An entry with an empty text already serves as the empty line, so a second one is not added.
    const bool hasEmptyLine = mayBeEmpty && !choices.showing(u"");
    const bool isEmpty = hasEmptyLine && text.empty();
    // Without a row for the stored value, the shown text decides. A hidden row gives no entry,
    // because the user could not pick it either; its value then goes into `own`.
    const PageChoices::Entry* const entry = isEmpty         ? nullptr
                                            : !row.exists() ? choices.showing(text)
                                            : !row.isHidden ? choices.ofRow(row.row)
                                                            : nullptr;
    // For a hidden row the option keeps the stored value behind the shown text. With the text Pear
    // and the stored value 3, the page shows Pear and sends back 3.
    const PageChoices::Entry own{text, row.isHidden && stored.given() ? stored : text};
    const bool isOwn = !entry && !isEmpty;
    writeSelect(column, style, choices, {.entry = entry, .own = isOwn ? &own : nullptr, .hasEmptyLine = hasEmptyLine});
}

// Radio buttons and check boxes

PageWriter::Choice CvxHTMLRenderer::choiceOf(const HtmlStyle& style) {
    // Translates the style into the common part of a radio button or check box. The callers add
    // the name, the value and the handlers.
    PageWriter::Choice choice{.tabIndex = style.tabIndex, .isReadOnly = style.isReadOnly};
    if (style.tabIndex == HtmlStyle::noTabStop) {
        choice.tabIndex = notGiven;
        choice.isReadOnly = true;
    }
    if (choice.isReadOnly && !hasScript()) {  // the usual event handler needs the script of the page
        // Cleared because the inline handler now cancels the click itself.
        choice.isReadOnly = false;
        choice.events = u" onClick=\"return false;\"";
    }
    return choice;
}

// Writes one button for each code, or nothing at all if the column has no code table. All buttons
// share one group name, which is what makes the browser allow only one choice.
void CvxHTMLRenderer::RenderRadioButtons(const VX_GOB_COLUMN& column, const RadioButtons& buttons, HtmlStyle& style,
                                         const Text& text) {
    const std::u16string group = getGroupName(column);
    const std::u16string handlers =
        hasScript() ? script_->eventsOf(fieldEvents(column, "InputEventsRadio")) : std::u16string();
    const Text appended = appendedTo(column);
    PageWriter::Choice choice = choiceOf(style);
    choice.name = group;
    choice.appended = appended;
    // The two never compete: choiceOf() sets events only on a page without a script, and there
    // `handlers` is empty.
    if (choice.events.empty()) choice.events = handlers;
    const CodeTable* codes = codeTableOf(*instance_, column.column);
    // At least 1, because the remainder below divides by it.
    const int across = std::max(1, buttons.limit);
    const Control control(*this, style, true);
    int number = 0;
    for (const CodeTable::Entry& entry : codes ? codes->entries() : std::vector<CodeTable::Entry>()) {
        // Breaks come before a button and never after the last: 7 codes with 3 across break before
        // the fourth and the seventh.
        if (number > 0 && number % across == 0) writer().WriteBreak();
        ++number;
        choice.value = entry.stored;
        // Compared with the key marks still in the text; only the label loses them.
        choice.isChecked = entry.shown == text;
        const Text label = withoutKeyMarks(entry.shown);
        if (buttons.leftText) writer().WriteText(label);
        writer().WriteRadio(choice);
        if (!buttons.leftText) writer().WriteText(label);
    }
}

// The box sends its `on` value when checked. Browsers send nothing for an unchecked box, so the
// `off` value reaches the script through fieldEvents().
void CvxHTMLRenderer::RenderCheckBox(const VX_GOB_COLUMN& column, const CheckBox& box, HtmlStyle& style,
                                     const Text& text) {
    const std::u16string name = GetObjectName(column);
    const std::u16string handlers =
        hasScript() ? script_->eventsOf(fieldEvents(column, "InputEventsCheckbox")) : std::u16string();
    const Text appended = appendedTo(column), label = withoutKeyMarks(box.text);
    PageWriter::Choice choice = choiceOf(style);
    choice.name = name;
    choice.value = box.on;
    choice.appended = appended;
    choice.isChecked = text == box.on;
    if (choice.events.empty()) choice.events = handlers;
    const Control control(*this, style, true);
    if (box.leftText) writer().WriteText(label);
    writer().WriteCheckBox(choice);
    if (!box.leftText) writer().WriteText(label);
}
