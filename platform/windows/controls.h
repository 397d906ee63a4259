// The standard controls: classes "edit", "kredit100" (an edit with a mask), "static", "button" and "scrollbar"; those
// with lists are in lists.h.
//
// A control tells its parent what happens by messageCommand, with its id and one of the notices below, and asks it for
// colours before it paints. After each notice it may be gone.
#pragma once

#include "platform/values/edit_mask.h"
#include "platform/windows/queue.h"

enum ControlNotice {
    noticeClicked = 0,
    noticeLeft = 0x200,     // of an edit with editTellsLeft, when it loses the focus
    noticeChanged = 0x300,  // of an edit, after a person changed its text
    noticeMaskBack = 2306,  // there is nothing left to delete
    noticeMaskFull = 2307,  // the last place of a mask that skips was filled
};

// Styles of edits
enum EditStyleBits : std::uint32_t {
    editCenter = 1,
    editRight = 2,
    editMultiline = 4,
    editUpperCase = 8,
    editLowerCase = 0x10,
    editPassword = 0x20,
    editScrollDown = 0x40,    // grows beyond its height
    editScrollAcross = 0x80,  // lines don't break
    editTellsLeft = 0x200,    // see noticeLeft
    editReadOnly = 0x800,
    editRightToLeft = 0x2000,
    editSpin = 0x4000,      // of an edit with a mask: buttons that step through its values
    editCalendar = 0x8000,  // the same: a button, F4 and Alt with an arrow open the days of a month
};

inline constexpr char16_t passwordMark = u'●';  // in place of each character

struct TextRange {
    int start = 0, end = 0;
    friend bool operator==(const TextRange&, const TextRange&) = default;
};

TextRange editSelection(WindowHandle edit);
int editCaret(WindowHandle edit);                       // at one end of the selection
void selectInEdit(WindowHandle edit, TextRange range);  // an end below 0 is that of the text
void replaceInEdit(WindowHandle edit, std::u16string_view text);
void setEditLimit(WindowHandle edit, int characters);  // binds what is typed, while a pasted text comes whole; 0: none
bool canUndoEdit(WindowHandle edit);                   // also: whether a person changed the text
void forgetEditUndo(WindowHandle edit);
TextRange editLineAtCaret(WindowHandle edit);
int editLineCount(WindowHandle edit);
int editLineOf(WindowHandle edit, int character);
Text editLine(WindowHandle edit, int line);
int scrollEditLines(WindowHandle edit, int lines);        // answers the first line shown then
void setEditFont(WindowHandle control, FontHandle font);  // of every control with text

MaskEditor* maskOf(WindowHandle maskedEdit);                  // null for another window
void maskChanged(WindowHandle maskedEdit);                    // after its editor was changed from outside
WindowHandle calendarOf(WindowHandle edit);                   // 0: it is closed; otherwise all keys are for it
std::optional<VX_DATETIME> dayInCalendar(WindowHandle edit);  // on which a person is there
void openCalendar(WindowHandle edit, const VX_DATETIME& day);
void closeCalendar(WindowHandle edit);
bool pressEditButton(WindowHandle edit, Point at);  // of one that steps, or has a calendar; false: there is none

// Buttons. The check state is that of check boxes and radio buttons.
// A radio button clicked turns off the others of its group, which begins with styleGroup.
constexpr std::uint32_t buttonPush = 0, buttonDefault = 1, buttonCheckBox = 2, buttonRadio = 3, buttonGroupBox = 4;
bool isChecked(WindowHandle button);
void setChecked(WindowHandle button, bool checked);

// Statics: styles 0 left, 1 centre, 2 right, 4 a black rectangle, 5 a warning sign. A scroll bar control is vertical
// with style 1; its range is set and read like that of any window.
constexpr std::uint32_t staticPlain = 0x80;  // "&" is a character like any other
