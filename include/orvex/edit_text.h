/* The text that a person is typing into an item: what menus and scripts do with it. Characters and lines count from 1.
 *
 * The numbers are -1 when the current item has no edit. */
#ifndef ORVEX_EDIT_TEXT_H
#define ORVEX_EDIT_TEXT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* What is selected goes to the clipboard, or away; the answer is how many characters it was. Pasting answers how many came. */
ORVEX_API int VX_Cut(VX_HANDLE report);
ORVEX_API int VX_Copy(VX_HANDLE report);
ORVEX_API int VX_Clear(VX_HANDLE report);
ORVEX_API int VX_Paste(VX_HANDLE report);
/* The text takes the place of what is selected; its length. */
ORVEX_API int VX_ReplaceText(VX_HANDLE report, const char16_t *text);

/* One step back: 1, or -1 when there is none. */
ORVEX_API int VX_Undo(VX_HANDLE report);
ORVEX_API int VX_CanUndo(VX_HANDLE report);

/* Selects so many characters from a place on; how many there were. Length 0 only puts the caret there. */
ORVEX_API int VX_SelectText(VX_HANDLE report, int start, int length);
ORVEX_API int VX_Position(VX_HANDLE report);
ORVEX_API int VX_SelectedStart(VX_HANDLE report);
ORVEX_API int VX_SelectedLength(VX_HANDLE report);
ORVEX_API int VX_SelectedLine(VX_HANDLE report);
/* Copies what is selected, or the line where it begins; then nothing is selected. The answer is the length, 0 without an
 * edit. At most `size` characters are copied; the text ends with a zero only when it is shorter. */
ORVEX_API int VX_SelectedText(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int VX_TextLine(VX_HANDLE report, char16_t *text, int size);

/* 0 for an empty text. */
ORVEX_API int VX_LineCount(VX_HANDLE report);
/* Scrolls an edit of several lines, up for a number below 0; the first line shown then. */
ORVEX_API int VX_Scroll(VX_HANDLE report, int lines);

#endif
