/**
 * @file
 * The text that the user is typing into the current item: what menus such as "Edit" do with it.
 *
 * Characters and lines are counted from 1. The text is stored in its row when the user leaves the item, or when you
 * call vxOpAcceptText() (orvex/current_item.h).
 *
 * "No text is edited" means that there is no such report, no item is current, or the current one is not a text field,
 * such as a check box. In a read-only report, functions that change the text do nothing, and return the same as if no
 * text is edited.
 */
#ifndef ORVEX_EDIT_TEXT_H
#define ORVEX_EDIT_TEXT_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Moves the selected text to the clipboard.
 *
 * @return the number of characters; 0 if nothing is selected
 * @retval -1  no text is edited
 */
ORVEX_API int VX_Cut(VX_HANDLE report);

/** Copies the selected text to the clipboard. Returns the same as VX_Cut(). */
ORVEX_API int VX_Copy(VX_HANDLE report);

/** Deletes the selected text. Returns the same as VX_Cut(). */
ORVEX_API int VX_Clear(VX_HANDLE report);

/**
 * Replaces the selected text by the text of the clipboard.
 *
 * @return the number of characters that were inserted
 * @retval -1  no text is edited
 */
ORVEX_API int VX_Paste(VX_HANDLE report);

/**
 * Replaces the selected text by another one. The user cannot undo this, nor what was typed before.
 *
 * @return the length of the new text
 * @retval -1  no text is edited, or `text` is NULL
 */
ORVEX_API int VX_ReplaceText(VX_HANDLE report, const char16_t *text);

/**
 * Undoes the last change of the user. If you call it again, the change is made again.
 *
 * @retval  1  success
 * @retval -1  there is nothing to undo, or no text is edited
 */
ORVEX_API int VX_Undo(VX_HANDLE report);

/** Returns 1 if VX_Undo() has something to undo, and 0 otherwise. */
ORVEX_API int VX_CanUndo(VX_HANDLE report);

/**
 * Selects a part of the text.
 *
 * @param start   the first character, counted from 1
 * @param length  the number of characters; 0 only moves the caret there
 *
 * @return the number of characters that are selected. It is less than `length` if the text is too short.
 * @retval -1  no text is edited
 *
 * Where the user has pressed Enter, the text has two characters, u"\r\n".
 */
ORVEX_API int VX_SelectText(VX_HANDLE report, int start, int length);

/** Returns the position of the caret, or where the selected text begins, counted from 1; -1 if no text is edited. */
ORVEX_API int VX_Position(VX_HANDLE report);

/** Does the same as VX_Position(). */
ORVEX_API int VX_SelectedStart(VX_HANDLE report);

/** Returns the number of selected characters, or -1 if no text is edited. */
ORVEX_API int VX_SelectedLength(VX_HANDLE report);

/** Returns the line in which the selected text begins, counted from 1; -1 if no text is edited. */
ORVEX_API int VX_SelectedLine(VX_HANDLE report);

/**
 * Copies the selected text into a buffer.
 *
 * @param text  receives the text. It is terminated by a zero only if it is shorter than the buffer.
 * @param size  the size of the buffer in characters
 *
 * @return the length of the selected text, even if it is too long for the buffer; 0 if no text is edited
 */
ORVEX_API int VX_SelectedText(VX_HANDLE report, char16_t *text, int size);

/** Copies the line in which the selected text begins, as VX_SelectedText() does. Nothing is selected afterwards. */
ORVEX_API int VX_TextLine(VX_HANDLE report, char16_t *text, int size);

/** Returns the number of lines, which is 0 for an empty text; -1 if no text is edited. */
ORVEX_API int VX_LineCount(VX_HANDLE report);

/**
 * Scrolls a text of several lines.
 *
 * @param lines  the number of lines; a negative number scrolls up
 *
 * @return the first line in view, counted from 1
 * @retval -1  no text is edited, or the field only takes one line
 */
ORVEX_API int VX_Scroll(VX_HANDLE report, int lines);

#endif
