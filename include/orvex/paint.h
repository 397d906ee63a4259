/* The picture of a report for programs that show it themselves, and pictures that a report takes from the web. */
#ifndef ORVEX_PAINT_H
#define ORVEX_PAINT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Something to paint on: so many pixels, white at first. The pixels lie line by line from the top; each is 0xAARRGGBB. They
 * live until vxDeleteDC. 0 or null when there cannot be so many, and for a handle that is none. */
ORVEX_API VX_HANDLE vxCreateDC(int width, int height);
ORVEX_API const uint32_t *vxGetDCPixels(VX_HANDLE device);
ORVEX_API int vxDeleteDC(VX_HANDLE device);

/* Paints what the window of the report shows, only within this rectangle. A report without a window is as large as what it
 * is painted on: such a picture, a device of orvex/devices.h, or another window. 0, also without a report, or -1 when it
 * cannot be painted. */
ORVEX_API int vxPaintDC(VX_HANDLE report, VX_HANDLE device, int left, int top, int right, int bottom);

/* Asked for each picture whose name begins with http:// or https://. The program fetches it and puts the name of a file into
 * the buffer; 0 when there is no such picture. Without this call such pictures stay empty. */
typedef int (*VX_WEB_LOAD_FUNC)(VX_HANDLE report, const char16_t *address, char16_t *fileName, int size);
ORVEX_API int vxSetWebLoadCallback(VX_HANDLE report, VX_WEB_LOAD_FUNC function);

#endif
