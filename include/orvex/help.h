/**
 * @file
 * Help in the dialogs of reports, such as those for a filter or a sort order. These have a button "Help" if the
 * attribute orvex.help.file names a file.
 */
#ifndef ORVEX_HELP_H
#define ORVEX_HELP_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Shows help, when the user has pressed "Help" in a dialog.
 *
 * @param report   the report; in a dialog for charts, the value of `help` in orvex/graph_dialogs.h
 * @param file     orvex.help.file; in a dialog for charts, an empty text
 * @param command  orvex.help.command, which says what `topic` is: 1 for a number, 2 for a keyword, any other number for
 *                 the contents of the file. In a dialog for charts, it is 1.
 * @param topic    the topic of the dialog: an attribute such as orvex.help.typeid.setfilter, or orvex.help.typeid if it
 *                 is not set; in a dialog for charts, a number
 *
 * @return 1 if help is shown, otherwise 0
 */
typedef int (*VX_HELP_FUNC)(VX_HANDLE report, const char16_t *file, int command, const char16_t *topic);

/**
 * Sets the function that shows help, for all reports.
 *
 * @param function  NULL to open the file with the program that the desktop has for it, as if you had never set a
 *                  function. Dialogs for charts have no button "Help" then.
 */
ORVEX_API void vxSetHelpFunc(VX_HELP_FUNC function);

#endif
