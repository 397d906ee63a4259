/* Reports as web pages. */
#ifndef ORVEX_WEB_H
#define ORVEX_WEB_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Makes an HTML form of a report: a field for every column that people can change, and its buttons. It is sent to
 * actionUrl; without one there are only the fields, for a form of the program.
 *
 * Rows and columns count from 1, and 0 is no limit: rows from firstRow to lastRow, in reports that are shown as a table
 * the columns from firstColumn to lastColumn. A first row of 0 gives all rows. The last parameter is not used.
 *
 * 0, and the page in markup; -5 and null when there is no report, or none that places objects in bands. The other text
 * holds two blanks. Both go back with vxStgFree. */
ORVEX_API int vxGenerateHTMLForm(VX_HANDLE report, const char16_t **markup, const char16_t **extra,
                                 const char16_t *actionUrl, int firstRow, int lastRow, int firstColumn, int lastColumn,
                                 int unused);

/* Carries out what a person asked for on the page of a web report: "Retrieve", "Update", "PageFirst", "PagePrior",
 * "PageNext", "PageLast", "AppendRow", "InsertRow", "DeleteRow" or "Sort", in any case. The context is the text that the
 * page sent with it: what was changed there is brought into the rows first. The next page shows the result. Event
 * VX_EVENT_HTML_ACTION lets the program refuse the action.
 *
 * 0 or more, as the action answers; -2 when rows cannot be changed; -4 refused; -5 no such action, no report, or a text
 * that is no context: then nothing was done. */
ORVEX_API int vxSetHTMLAction(VX_HANDLE report, const char16_t *action, const char16_t *context);

#endif
