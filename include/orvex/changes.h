/**
 * @file
 * Exchanging changes between two reports: the user edits rows where there is no database, and another program saves
 * them.
 *
 * Below, the client is the program of the user, and the server is the program that works with the database. Both have a
 * report with the same columns.
 *
 * ## Steps
 *
 * 1. The server retrieves the rows and sends the full state of its report. The client makes its own report from that
 *    (see vxGetFullState() and vxSetFullState() in orvex/storage.h).
 * 2. To save, the client calls vxOpAcceptText() (orvex/current_item.h) and vxGetChanges(), and sends the bytes.
 * 3. The server takes them with vxSetChanges(), and updates the database (orvex/transaction.h):
 *
 *        int isSaved = vxOpUpdate(report, 0, 1) == 0 && vxTransCommit(transaction) == 0;
 *        if (isSaved)
 *            vxClearOriginalValues(report);
 *        else
 *            vxTransRollback(transaction);
 *        void *answer;
 *        int length = vxGetChanges(report, &answer, 0);
 *
 *    In both cases it sends back the answer, and with it `isSaved`, because the answer does not say so.
 * 4. The client calls vxSetChanges() with the answer. Changes that were saved no longer count as unsaved there.
 *
 * ## The reports on the server
 *
 * Keep one report for each report of a client, and find it by a number that comes with the changes. It can be the one
 * whose full state the client has got, or a new one without rows. It does not need to retrieve anything.
 *
 * When the server program starts again, use new reports without rows. Nothing is lost or saved twice, with one
 * exception: if an answer is lost and the server starts again before the next changes arrive, new rows are saved twice,
 * and changed rows are refused as if another user had changed them.
 *
 * ## If another user has changed a row
 *
 * The update then fails, also when the changes are sent again, and none of them are saved. To resolve this, the server
 * notes the buffer and the row that VX_EVENT_DATABASE_ERROR names, with the code -3. After the update has returned, it
 * rolls back, and then does this:
 *
 * 1. If the buffer is 1, the client has deleted the row. Bring it back; it is row 1 from now on (orvex/rows.h):
 *
 *        vxRowsMove(report, row, row, 1, report, 1, 0, 0);
 *
 * 2. Read the row again with vxOpReselectRow() (orvex/transaction.h).
 * 3. If that returns 0, the row has the values of the other user. To let the client have them, call
 *    vxSetItemStatus(report, row, 0, 0, 1) (orvex/items.h). To save what the client has typed, set these items again
 *    instead.
 * 4. If it returns -1, the row is no longer in the database. To insert it again, give it status 3. To delete it on the
 *    client as well, give it status 2, and call vxOpDeleteRow() (orvex/rows.h).
 * 5. Update again.
 *
 * ## What the client does if something goes wrong
 *
 * - No answer arrives: call vxGetChanges() again, and send the new bytes. Do not send the old ones, because the user
 *   may have changed more.
 * - vxSetChanges() returns -2 for an answer: the user has changed something in the meantime. Call vxGetChanges() and
 *   drop its bytes, take the answer again, and then send the remaining changes as usual.
 * - The program ends before the answer arrives: store the full state, and go on with that later. Ignore the answer if
 *   it still arrives, and send the changes again. If the user had sent a new row, and deleted it before the program
 *   ended, it stays in the database.
 * - The program makes a new report: send another number with its changes, so that the server uses a new report, too.
 *
 * ## A server that cannot keep reports
 *
 * It can make a new report without rows for each request. It then has to keep its last answer, and to send it again if
 * the same bytes arrive again. The client takes each answer, even if it arrives after a restart.
 *
 * This is only good enough for reliable connections:
 * - If the client ends before the answer arrives, what the user has typed since the request is lost or refused.
 * - If an answer is lost and the user goes on typing, new rows are saved twice, and changed rows are refused.
 */
#ifndef ORVEX_CHANGES_H
#define ORVEX_CHANGES_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Returns the changes of a report as bytes for vxSetChanges(): rows that were changed, inserted or deleted, and rows
 * that an update has saved since the last call.
 *
 * Changes in nested reports are not included, nor the bytes of blob columns that no object shows.
 *
 * @param blob  receives the bytes, to be freed with vxStgFree() (orvex/properties.h)
 * @param rows  receives the number of rows in them, some of which may have been sent before; it may be NULL
 *
 * @return the length, or one of these codes:
 * @retval -1  there is nothing to send
 * @retval -5  there is no such report, or `blob` is NULL
 */
ORVEX_API int vxGetChanges(VX_HANDLE report, void **blob, int *rows);

/**
 * Takes the changes of another report over into this one. The next vxOpUpdate() (orvex/transaction.h) saves them.
 *
 * @retval  0  success
 * @retval -1  The bytes do not contain changes, or are damaged. This is also returned if an object shows a blob column
 *             in only one of the two reports, and changed rows arrive.
 * @retval -2  This report has changes that vxGetChanges() has not returned yet. Or a third report would take part in
 *             the exchange. Reports that had no rows when they joined do not count.
 * @retval -3  the reports have different columns
 * @retval -5  there is no such report, or `blob` is NULL
 *
 * After a failure the report is as before.
 *
 * If the report has rows of its own and has never exchanged changes, it cannot know that they are the same rows. It
 * then adds those that arrive.
 *
 * Take changes only from programs that you trust. The update saves them even in rows that the select of this report
 * does not return.
 */
ORVEX_API int vxSetChanges(VX_HANDLE report, const void *blob, int length);

#endif
