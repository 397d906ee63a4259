// The standard controls: classes "edit", "kredit100" (an edit with a mask), "static", "button" and "scrollbar". Lists
// are in lists.h.
//
// Edits and buttons notify their parent with messageCommand. The message has the id of the control and a notice, such
// as those below. The control may no longer exist afterwards. Before a control is painted, its parent can set its
// colours: those of edits with messageEditColors, and those of static controls, buttons and read-only edits with
// messageStaticColors.
#pragma once

#include "platform/values/edit_mask.h"
#include "platform/windows/queue.h"

enum ControlNotice {
    noticeClicked = 0,
    noticeLeft = 0x200,     // an edit with editTellsLeft has lost the focus
    noticeChanged = 0x300,  // the text of an edit has changed, unless setWindowText() did it
    // With MaskOptions::skipWhenFull: Backspace was pressed, but there is nothing to delete before the caret.
    noticeMaskBack = 2306,
    // With MaskOptions::skipWhenFull: a typed character has filled the mask, or selected a choice. Pasting into a
    // partly filled mask counts as typing.
    noticeMaskFull = 2307,
};

// Styles of edits
enum EditStyleBits : std::uint32_t {
    editCenter = 1,
    editRight = 2,
    editMultiline = 4,
    editUpperCase = 8,
    editLowerCase = 0x10,
    editPassword = 0x20,
    editScrollDown = 0x40,    // no effect: the text can always be higher than the edit
    editScrollAcross = 0x80,  // long lines are scrolled, not broken
    editTellsLeft = 0x200,    // see noticeLeft
    editReadOnly = 0x800,
    editRightToLeft = 0x2000,
    editSpin = 0x4000,      // for edits with a mask: has buttons that step through the values
    editCalendar = 0x8000,  // for edits with a mask: a button, F4, Alt+Up or Alt+Down opens a calendar
};

inline constexpr char16_t passwordMark = u'●';  // shown instead of each character

struct TextRange {
    int start = 0, end = 0;
    friend bool operator==(const TextRange&, const TextRange&) = default;
};

TextRange editSelection(WindowHandle edit);
int editCaret(WindowHandle edit);                       // offset of the caret in the text
void selectInEdit(WindowHandle edit, TextRange range);  // a negative end is the end of the text
void replaceInEdit(WindowHandle edit, std::u16string_view text);
// Limits how many characters can be typed. A pasted text can be longer. 0 for no limit.
void setEditLimit(WindowHandle edit, int characters);
bool canUndoEdit(WindowHandle edit);
void forgetEditUndo(WindowHandle edit);
TextRange editLineAtCaret(WindowHandle edit);
int editLineCount(WindowHandle edit);
int editLineOf(WindowHandle edit, int character);
Text editLine(WindowHandle edit, int line);
int scrollEditLines(WindowHandle edit, int lines);        // returns the first visible line afterwards
void setEditFont(WindowHandle control, FontHandle font);  // works for every control with text

MaskEditor* maskOf(WindowHandle maskedEdit);  // null for other windows
void maskChanged(WindowHandle maskedEdit);    // call this after changing the MaskEditor
// Returns the calendar that is open now, or 0.
WindowHandle calendarOf(WindowHandle edit);
std::optional<VX_DATETIME> dayInCalendar(WindowHandle edit);  // the day that is marked in the calendar
void openCalendar(WindowHandle edit, const VX_DATETIME& day);
void closeCalendar(WindowHandle edit);
// Presses the spin or calendar button at this position. Returns false if there is none.
bool pressEditButton(WindowHandle edit, Point at);

// Buttons. Only check boxes and radio buttons can be checked. If the user clicks a radio button, the other radio
// buttons of its group are unchecked. A group begins with styleGroup.
constexpr std::uint32_t buttonPush = 0, buttonDefault = 1, buttonCheckBox = 2, buttonRadio = 3, buttonGroupBox = 4;
bool isChecked(WindowHandle button);
void setChecked(WindowHandle button, bool checked);

// The style of a static control says what it shows: a text that is aligned left (0), centred (1) or aligned right (2),
// a black rectangle (4), or a warning icon (5). A scroll bar control with style 1 is vertical. Its range is set as for
// any window, with setScrollBar().
constexpr std::uint32_t staticPlain = 0x80;  // "&" is an ordinary character
