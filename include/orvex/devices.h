/**
 * @file
 * Files to draw on, and printed documents that consist of several reports.
 *
 *     VX_HANDLE document = vxOpenPrinter(0, u"letters.pdf", u"Letters");
 *     vxPrintObject(invoice, 0, document); // orvex/print.h
 *     vxPrintObject(reminder, 0, document);
 *     vxCloseDevice(document);
 */
#ifndef ORVEX_DEVICES_H
#define ORVEX_DEVICES_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Begins a file with a picture, on which reports and charts can be drawn, for example with vxPaintDC() (orvex/paint.h).
 * vxCloseDevice() writes it.
 *
 * @param fileName  The ending decides what it is: .png or .pdf, in small letters.
 * @param width     the width in pixels, up to 10000. In a PDF, 96 pixels are an inch.
 *
 * @return the device; 0 if the name has another ending, the size is not possible, or no fonts are installed
 */
ORVEX_API VX_HANDLE vxOpenDevice(const char16_t *fileName, int width, int height);

/**
 * Begins a document on a printer. vxPrintObject() (orvex/print.h) adds reports to it, and vxCloseDevice() prints it.
 *
 * @param printer       the name of the printer; NULL or empty for the default printer
 * @param fileName      a file to which the document is printed instead of paper, or NULL
 * @param documentName  the name of the document, or NULL
 *
 * @return the document; 0 if there is no such printer, or the file cannot be created
 */
ORVEX_API VX_HANDLE vxOpenPrinter(const char16_t *printer, const char16_t *fileName, const char16_t *documentName);

/**
 * Writes a file of vxOpenDevice(), or prints a document of vxOpenPrinter(). An existing file is replaced.
 *
 * @retval 1  success
 * @retval 0  there is no such device, the file cannot be written, or the document has no pages
 *
 * The handle is not valid any more, even after a failure. To drop a file or document instead, call vxDeleteDC()
 * (orvex/paint.h).
 */
ORVEX_API int vxCloseDevice(VX_HANDLE device);

#endif
