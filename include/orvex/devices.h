/* What can be drawn on beside windows: a picture, or a page of paper. And documents that are made of several reports. */
#ifndef ORVEX_DEVICES_H
#define ORVEX_DEVICES_H

#include "orvex/export.h"
#include "orvex/types.h"

/* A file whose name ends with .png or .pdf, of so many pixels, 96 an inch. 0 when there can be none, as on a machine
 * without fonts. */
ORVEX_API VX_HANDLE vxOpenDevice(const char16_t *fileName, int width, int height);

/* A document on a printer, for reports that vxPrintObject prints one after the other. Without a printer's name it is the
 * default one; a file name takes the place of its paper. 0 when there is no such printer. */
ORVEX_API VX_HANDLE vxOpenPrinter(const char16_t *printer, const char16_t *fileName, const char16_t *documentName);

/* Writes the file and ends the device: 1, or 0 when it could not be written. A file of this name is replaced then. A document
 * goes to its printer; vxDeleteDC throws it away instead. */
ORVEX_API int vxCloseDevice(VX_HANDLE device);

#endif
