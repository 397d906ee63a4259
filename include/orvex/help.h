/* Help for the people who use a report. */
#ifndef ORVEX_HELP_H
#define ORVEX_HELP_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Asked when somebody presses "Help" in a dialog: the file that the report names, how its topic is meant (1 a number, 2 a
 * keyword, other: show the contents) and the topic. Not 0: help is shown. */
typedef int (*VX_HELP_FUNC)(VX_HANDLE report, const char16_t *file, int command, const char16_t *topic);

/* The program's own help; with 0 the file is opened in the desktop's viewer, as it is without this call. */
ORVEX_API void vxSetHelpFunc(VX_HELP_FUNC function);

#endif
