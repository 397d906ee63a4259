/* Printing: to the printer that the report names, or else to the default one. Where there is none, or no print service answers,
 * that is the printer "PDF", which is always there; orvex.printer tells which it is. "PDF" writes the file that
 * orvex.print.filename names, or else NAME.pdf in the working folder, after orvex.print.documentname; when there is one, the
 * next is NAME 2.pdf. */
#ifndef ORVEX_PRINT_H
#define ORVEX_PRINT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Prints the report as its settings say (vxModify: orvex.print.filename, orvex.print.page.range and so on). A window shows
 * the progress when it is asked for. 0, or -1 when the job was cancelled or failed. vxGetMessageText (orvex/save.h) tells why:
 * there is no such printer, no font on the machine, the file cannot be written, or the printer refuses the document. A
 * value that is being typed goes into its row first; what isn't one yet stays in the edit, and the pages don't have it.
 *
 * vxPrintObject can add its pages to a document of vxOpenPrinter (orvex/devices.h). They have the paper of this document,
 * or that of the report where orvex.print.overrideprintjob is set. 0 stands for no such document. */
ORVEX_API int vxPrintObject(VX_HANDLE report, int showsProgress, VX_HANDLE document);
ORVEX_API int vxOpPrint(VX_HANDLE report, int showsProgress);

/* The same after a dialog in which a person chooses pages, copies and printer; -1 also when it was cancelled. A report that
 * nobody sees is printed at once. */
ORVEX_API int vxOpPrintEx(VX_HANDLE report, int showsProgress);

/* Ends the job that is running, from within one of its events. 1, or -1 when nothing is printed. */
ORVEX_API int vxCancelPrint(VX_HANDLE report);
ORVEX_API int vxOpPrintCancel(VX_HANDLE report);

/* What to tell people when a row with its bands, or what stands around the rows, needs more than a page of the printer. It
 * goes back with vxStgFree; null when everything fits. */
ORVEX_API const char16_t *vxGetExceedPageMessage(VX_HANDLE report);

#endif
