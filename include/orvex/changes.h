/* Changes that travel between two reports with the same columns: what was typed far from the database goes to the one beside
 * it, and the answer tells what is stored now.
 *
 *     there   vxOpAcceptText, vxGetChanges
 *     here    vxSetChanges; vxOpUpdate with keepMarks; commit and vxClearOriginalValues, or roll back; always vxGetChanges
 *     there   vxSetChanges
 *
 * The answer doesn't say whether the update succeeded: send its code along. A row that somebody else has changed keeps all
 * others from being stored, also when they are sent again. VX_EVENT_DATABASE_ERROR names it, with the code -3: roll back, bring
 * it back with vxRowsMove if it was deleted (buffer 1), vxOpReselectRow it, vxSetItemStatus(report, row, 0, 0, 1), so that the
 * answer tells what is stored there, and update again. Who wants to keep what was typed sets it again in place of the status.
 * Where vxOpReselectRow answers -1 the row is gone from the database: give it status 3 to store it anew, or status 2 and
 * vxOpDeleteRow it, so that it goes there, too.
 *
 * Keep a report here for each one there, by a number that comes with the changes. It retrieves nothing, or is the one from
 * whose full state the other one was made. When the program here starts again, a new one takes its place. Nothing is lost or
 * stored twice then, unless an answer gets lost and the program here starts again before the next one: a new row is stored
 * twice then, and a changed one refused until it is read again. What the program there does when
 *     no answer comes           vxGetChanges again, and send that, not the old bytes: people may have typed on
 *     the answer gets -2        they have: vxGetChanges, throw that away, take the answer, send what is left
 *     it ends                   store the full state, and go on from that. Leave out an answer that comes only then, and send
 *                               the changes again. A new row that was deleted before its answer came is back then
 *     it makes its report anew  take another number, so that there is a new one here, too
 *
 * Who can't keep reports makes one for each request, which retrieves nothing either, and repeats its answer when the same
 * bytes come again. Take each answer then, however late. But what was typed between sending and closing is lost or refused,
 * and where an answer gets lost and people type on, new rows are stored twice, and changed ones refused: without a connection
 * people need reports that are kept. */
#ifndef ORVEX_CHANGES_H
#define ORVEX_CHANGES_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The rows that were changed, inserted, deleted, or stored by an update, as bytes. The answer is their length, or -1 when
 * there is nothing to send; `rows` takes how many rows there are, with those that are told once more. The bytes go back with
 * vxStgFree. */
ORVEX_API int vxGetChanges(VX_HANDLE report, void **blob, int *rows);

/* Takes them over. 0, or nothing has changed: -1 for bytes that are no changes, -2 when the report has exchanged changes and
 * has others since that it did not send yet, or the sender exchanged changes with another one before, -3 when its columns are
 * others, -5 without bytes. A report that has rows and never exchanged changes knows none of the rows that come: it adds them
 * to its own.
 *
 * The next update stores them, also in rows that the select of this report doesn't bring: take changes only from programs that
 * you trust. */
ORVEX_API int vxSetChanges(VX_HANDLE report, const void *blob, int length);

#endif
