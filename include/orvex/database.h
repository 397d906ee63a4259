/* Connections to databases. A transaction is what vxSetTrans gives to a report; several reports may share one. It is for one
 * thread at a time, and so are all reports that share it. */
#ifndef ORVEX_DATABASE_H
#define ORVEX_DATABASE_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The transaction, or 0; vxTransError then tells why.

   Vendor "SQLite": the database is the file, which is made when there is none. Vendor "ODBC": the server is the name of
   a data source or a connection string. Parameters that the vendor has no use for may be empty or null. Driver parameters
   are name=value, separated by ";". With Literals=yes among them statements hold their values; else values are bound, but
   for the arguments of selects on PostgreSQL, which wants to see their types.

   In SQLite, dates and times are texts: 2003-01-31, 10:20:30, 2003-01-31 10:20:30.5. Decimals are numbers; those of more
   than 15 digits are the bytes of their digits, unless they are whole. */
ORVEX_API VX_HANDLE vxTransConnect(const char16_t *vendor, const char16_t *loginId, const char16_t *loginPassword,
                                   const char16_t *server, const char16_t *database, const char16_t *userId,
                                   const char16_t *databasePassword, const char16_t *driverParameters);

/* End the work done since the last end: 0, -1 when the database refused, -5 when there is no such transaction.
   Work begins with the first statement that changes something; rows that were only read lock nobody out. In SQLite one
   connection at a time has such work; others wait for its end, 5 seconds at most. It checks then whether all rows are there
   that others refer to. An update that keeps its marks may leave that to the end; any other one is refused before.
   A database may take back more than the statement that failed, as on a full disk. From then on, and after a commit that
   could not be finished, nothing can be changed or committed until the work is rolled back. A connection that is lost, or
   whose file was replaced, commits nothing: give the reports a new transaction, their rows keep their changes. But where it
   broke while it answered a commit, all may be stored: look before you save again, or new rows are there twice. */
ORVEX_API int vxTransCommit(VX_HANDLE transaction);
ORVEX_API int vxTransRollback(VX_HANDLE transaction);

/* Closes the connection. What was not committed is rolled back. Reports that use it find it closed. */
ORVEX_API int vxTransDisconnect(VX_HANDLE transaction);

/* The code of the last failure of the transaction, also that of a report's statement, or, for 0, of the last
   vxTransConnect; 0 when none came since the work was ended. Its text is copied into the buffer, at most size units with the
   zero unit at the end. */
ORVEX_API int vxTransError(VX_HANDLE transaction, char16_t *buffer, int size);

#endif
