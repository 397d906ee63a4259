/* Changes that travel from one report to another one with the same columns, in this program or elsewhere.
 *
 * A report far from the database is edited, the one beside it takes the changes and updates, and the answer tells the
 * first one what is stored now:
 *
 *     there: vxGetChanges            here: vxSetChanges, vxOpUpdate, vxGetChanges            there: vxSetChanges
 *
 * The one here may be kept, or be made anew for each request. A new one must not retrieve before it takes the changes:
 * without rows it takes the place of the one before, with rows it would be a third one, and changes know only two.
 *
 * People may go on while their changes are on the way. The answer is refused with -2 then: call vxGetChanges, throw that
 * away, take the answer, and send what is left. What is being typed is not among the changes before vxOpAcceptText.
 *
 * When no answer comes, send the changes again. A report that was kept stores nothing twice. One that is made anew can't
 * know what is stored, so its program has to: the same changes are the same bytes, for which it repeats its answer. What
 * the other one may not have heard is told once more, so there can be more rows than were changed last.
 *
 * Ask a kept report for its changes after each update, also when that was refused, or it refuses the next ones with -2.
 *
 * A kept report belongs to one report at the other end. When that is made anew, but for one that goes on from its full
 * state, or when another one sends, make a new one here, too. With a kept report here, one that goes on from its full state
 * leaves a late answer out and sends its changes again: then nothing is lost either that was typed between sending and
 * closing. Where a new one is made for each request, take the answer: a new row would be stored twice. */
#ifndef ORVEX_CHANGES_H
#define ORVEX_CHANGES_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The rows that were changed, inserted, deleted, or stored by an update, as bytes. The answer is their length, or -1 when
 * there is nothing to send; `rows` takes how many rows there are. The bytes go back with vxStgFree. */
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
