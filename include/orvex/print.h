/**
 * @file
 * Printing reports, on a printer or to a PDF file.
 *
 *     vxModify(report, u"orvex.print.filename=\"invoice.pdf\" orvex.print.page.range=\"1-3\""); // orvex/properties.h
 *     if (vxPrintObject(report, 0, 0) != 0) reason = vxGetMessageText(report); // orvex/save.h
 *
 * ## The printer
 *
 * A report is printed on the printer that orvex.print.printername names, or else on the default printer. If there is no
 * printer, or no print service is running, it is printed to a PDF file. orvex.printer returns the name of the printer,
 * which is "PDF" then. You can also choose this one yourself: it always exists.
 *
 * If orvex.print.filename is set, the report is always printed to this PDF file, even if there is a printer. An older
 * file is replaced. Without this attribute, the printer "PDF" writes a file into the working folder, with the name of
 * the document (orvex.print.documentname): Orders.pdf. If that exists, it is Orders 2.pdf, and so on.
 *
 * ## The preview
 *
 * With orvex.print.preview=yes, a window shows the report as it will be printed, page by page; "no" ends the preview.
 * orvex.print.preview.zoom=150 enlarges only the preview. orvex.zoom=150 enlarges the report everywhere, also on paper.
 */
#ifndef ORVEX_PRINT_H
#define ORVEX_PRINT_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Prints a report. If it retrieves its rows only as they are needed, the rest is retrieved first.
 *
 * @param showsProgress  If 1, a small window shows the progress, and the user can cancel the job there.
 * @param document       a document from vxOpenPrinter() (orvex/devices.h), to which the pages are added; 0 to print the
 *                       report by itself
 *
 * @retval  0  success; also if there is no such report
 * @retval -1  The job failed, was cancelled, or another one is running. vxGetMessageText() (orvex/save.h) gives the
 *             reason for a failure, such as an unknown printer or a file that cannot be written.
 *
 * If orvex.print.prompt is yes and the report is in a visible window, the user first sees the dialog of vxOpPrintEx(),
 * unless you have passed a document.
 *
 * What the user is typing is first accepted into its row. If it is not a valid value:
 * - While you handle an event that the user has caused, such as a click, nothing is printed. The user sees a message,
 *   and the function returns -1.
 * - At other times, the pages show the old value.
 *
 * The pages of a document all have its paper, unless orvex.print.overrideprintjob is yes. Then the report has its own.
 */
ORVEX_API int vxPrintObject(VX_HANDLE report, int showsProgress, VX_HANDLE document);

/** Does the same as vxPrintObject() without a document. If there is no such report, it returns -5 instead of 0. */
ORVEX_API int vxOpPrint(VX_HANDLE report, int showsProgress);

/**
 * Prints a report after a dialog, in which the user chooses the printer, the pages and the number of copies.
 *
 * @retval  0  success
 * @retval -1  the user has cancelled the dialog, or one of the reasons of vxPrintObject()
 * @retval -5  there is no such report
 *
 * If the report is not in a visible window, it is printed without a dialog.
 *
 * The dialog clears orvex.print.filename, even if the user cancels it. What the user has chosen stays in the attributes
 * of the report, such as orvex.print.page.range and orvex.print.copies.
 */
ORVEX_API int vxOpPrintEx(VX_HANDLE report, int showsProgress);

/**
 * Cancels the print job of a report. Call it while you handle one of the events of the job, such as
 * VX_EVENT_PRINT_PAGE.
 *
 * @retval  1  success
 * @retval -1  the report is not being printed
 * @retval -5  there is no such report
 */
ORVEX_API int vxCancelPrint(VX_HANDLE report);

/** Does the same as vxCancelPrint(). */
ORVEX_API int vxOpPrintCancel(VX_HANDLE report);

/**
 * Checks whether the paper is high enough for the report.
 *
 * @return NULL if it is, and if there is no such report. Otherwise a message for the user, to be freed with vxStgFree()
 * (orvex/properties.h): a row, or the headers and footers around the rows, need more than a page.
 */
ORVEX_API const char16_t *vxGetExceedPageMessage(VX_HANDLE report);

#endif
