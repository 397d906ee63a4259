/* How a report reaches its database: the transaction or the connection parameters, rows that come in, changes that go
 * back, and the statement that an event is about. */
#ifndef ORVEX_TRANSACTION_H
#define ORVEX_TRANSACTION_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Work on a transaction of vxTransConnect from now on. 0, or -5 when there is none.
 *
 * The program commits it. So do the buttons of a definition, for all reports on it: the actions 1, 2 and 13 commit, 3 and a
 * save that fails roll back. Where reports share a transaction, give such buttons the action 0, and do their work in
 * VX_EVENT_BUTTON_CLICKED. */
ORVEX_API int vxSetTrans(VX_HANDLE report, VX_HANDLE transaction);
/* Let go of it; what runs on it is cancelled. 0. */
ORVEX_API int vxResetTrans(VX_HANDLE report);

/* The value of one retrieval argument, a text, double or VX_DATETIME by `type`: 1 text, 2 number, 3 datetime, 4 date,
   5 time. With `count` -1 `value` points to it, else to `count` pointers, the values of a list. Null pointers are null
   values; type 0 is a null that suits every argument. */
typedef struct VX_ARG_VALUE {
    uint8_t type;
    int16_t count;
    const void *value;
} VX_ARG_VALUE;
typedef struct VX_ARG_VALUES {
    uint16_t count;
    const VX_ARG_VALUE *arguments;
} VX_ARG_VALUES;

/* Retrieve the rows: how many are shown then, -9 when VX_EVENT_RETRIEVE_START refused it, -1 after a failure, also where the
   rows make no crosstab (vxGetMessageText, orvex/save.h). Where VX_EVENT_SQL_PREVIEW stops the statement it is 0, and the
   rows of before are gone. Without `arguments` a person is asked for those that the definition wants; a report without a
   window fails then. `watched` 0: no event for each row.
   Else windows live on meanwhile, and until VX_EVENT_RETRIEVE_END the program has only the rows that have come: vxOpPrint and
   vxOpSaveAs take these for all. vxOpUpdate sends nothing and answers -1 (vxGetMessageText tells why). vxDBCancel ends the
   retrieve, and vxTransRollback only where work has begun. Within that event vxOpUpdate answers -1, too: it works once
   vxRetrieve has answered.
   What a procedure writes while it brings the rows is stored with the last one, and its locks end there, unless other work
   waits for a commit: then it goes with that. So does, always, what a statement like "update … returning …" writes and a
   select with "for update" locks. Of a procedure that fails nothing stays. */
ORVEX_API int vxRetrieve(VX_HANDLE report, const VX_ARG_VALUES *arguments, int watched);
ORVEX_API int vxOpRetrieve(VX_HANDLE report, int watched, const VX_ARG_VALUES *arguments);

/* The select of the report in SQL; null when its rows come from elsewhere. To be given back with vxStgFree. Another one:
   1, or -1 when it names arguments that the report does not have, or gives other columns than the one whose rows are
   written back. */
ORVEX_API const char16_t *vxOpGetSQLSelect(VX_HANDLE report);
ORVEX_API int vxOpSetSQLSelect(VX_HANDLE report, const char16_t *select);

/* Read one row again as it is in the database now. -1 after a failure, and in a report without key=yes or update=. */
ORVEX_API int vxOpReselectRow(VX_HANDLE report, int row);

/* Send all changes: 0, -9 when VX_EVENT_UPDATE_START refused it, -1 after a failure, and where VX_EVENT_SQL_PREVIEW stops a
   statement; then the database has none of them, unless the connection broke while it answered the commit: nobody knows
   then, and the message says so. It also says when some are stored all the same: a procedure committed them, or their
   table can't take them back. The text in the edit is taken into its row first, unless `leaveEdit`. With `keepMarks` the
   changes stay marked as such until vxClearOriginalValues. Who commits by himself gives 1, or changes that are rolled back
   are never sent again. He calls that once the commit has succeeded, also where the rows are read again then, or what
   somebody is typing meanwhile loses its end. What was changed after it was sent stays marked. New rows have the number
   that the database gave them right away, for the rows of other reports, and lose it with a rollback.
   Who saves several reports together calls vxOpAcceptText for all of them first: what is typed in one may change another
   that is sent already, such as a total. So does who saves behind a message that he posted: a text that is no value yet
   stays in its edit there, and the answer is 0 all the same. Each update sends all that is marked, also what an earlier one
   has sent: new rows are stored once more then. So when one report fails, roll back before all are sent again.
   Also a deletion that the database refuses is sent each time: vxRowsMove (orvex/rows.h) puts the row back from buffer 1, and
   the next update stores the rest. When one report is updated for two tables, one behind the other, what people change
   meanwhile in columns of the first is shown, and never stored.
   A procedure that finds no row has to fail by itself: PostgreSQL never tells how many rows it changed, and MariaDB not when
   there are outputs, so the answer is 0. */
ORVEX_API int vxOpUpdate(VX_HANDLE report, int leaveEdit, int keepMarks);
ORVEX_API int vxClearOriginalValues(VX_HANDLE report);

/* Stop what runs: 1, or -3 when nothing does. */
ORVEX_API int vxDBCancel(VX_HANDLE report);

/* The code of the failure that VX_EVENT_DATABASE_ERROR and the message tell of. After a failed retrieve, and where there was
   no connection, it stays until the next work with the database; after a failed update it is 0 again once that is over. Its
   text is copied into the buffer, and ends with a zero when it is shorter. */
ORVEX_API int vxGetDBError(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBErrorLength(VX_HANDLE report);

/* The parameters for a connection of the report's own, which it opens for each operation when it has no transaction; see
   vxTransConnect. All but the driver parameters must be set, be it to an empty text. -5 for a report without a select or
   procedure. */
ORVEX_API int vxSetDBvendor(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBlogid(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBlogpass(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBserver(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBdatabase(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBuserid(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBdatabasepass(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxSetDBparm(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxGetDBvendor(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBlogid(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBlogpass(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBserver(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBdatabase(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBuserid(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBdatabasepass(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBparm(VX_HANDLE report, char16_t *text, int size);
ORVEX_API int vxGetDBvendorLength(VX_HANDLE report);
ORVEX_API int vxGetDBlogidLength(VX_HANDLE report);
ORVEX_API int vxGetDBlogpassLength(VX_HANDLE report);
ORVEX_API int vxGetDBserverLength(VX_HANDLE report);
ORVEX_API int vxGetDBdatabaseLength(VX_HANDLE report);
ORVEX_API int vxGetDBuseridLength(VX_HANDLE report);
ORVEX_API int vxGetDBdatabasepassLength(VX_HANDLE report);
ORVEX_API int vxGetDBparmLength(VX_HANDLE report);

/* In an SQL preview or a database error: the statement, which another one may replace in a preview (0, or -5 when there is
   none), and the buffer and row that an update is at, -5 outside of one. */
ORVEX_API const char16_t *vxSQLGetSyntax(VX_HANDLE report);
ORVEX_API int vxSQLSetSyntax(VX_HANDLE report, const char16_t *text);
ORVEX_API int vxUpdateSQLGetQ(VX_HANDLE report);
ORVEX_API int vxUpdateSQLGetRow(VX_HANDLE report);

#endif
