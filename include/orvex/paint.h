/**
 * @file
 * Pictures of reports, for programs that show reports themselves.
 *
 *     VX_HANDLE device = vxCreateDC(800, 600);
 *     vxPaintDC(report, device, 0, 0, 800, 600);
 *     const uint32_t *pixels = vxGetDCPixels(device);
 *     ...
 *     vxDeleteDC(device);
 *
 * To write a picture to a file instead, see vxOpenDevice() (orvex/devices.h).
 */
#ifndef ORVEX_PAINT_H
#define ORVEX_PAINT_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Makes a picture in memory, which is white at first.
 *
 * @param width  the width in pixels, up to 32767
 *
 * @return the picture, to be freed with vxDeleteDC(); 0 if the size is not possible
 */
ORVEX_API VX_HANDLE vxCreateDC(int width, int height);

/**
 * Returns the pixels of a picture, line by line from the top. Each pixel is 0xAARRGGBB.
 *
 * @return a pointer that is valid until vxDeleteDC(), also after the picture has changed; NULL if there is no such
 * picture
 */
ORVEX_API const uint32_t *vxGetDCPixels(VX_HANDLE device);

/**
 * Frees a picture. It also drops a device of orvex/devices.h, so that no file is written and nothing is printed.
 *
 * @return 1, or 0 if there is no such picture or device
 */
ORVEX_API int vxDeleteDC(VX_HANDLE device);

/**
 * Paints a report as its window shows it. A report without a window is painted as if its window had the size of the
 * device.
 *
 * @param device  a picture from vxCreateDC(), a file from vxOpenDevice() (orvex/devices.h), or a window
 * @param left    the part of the report to paint, in pixels: from `left` and `top` up to `right` and `bottom`
 *
 * @retval  0  success; also if there is no such report
 * @retval -1  there is no such device, or the report cannot be painted
 */
ORVEX_API int vxPaintDC(VX_HANDLE report, VX_HANDLE device, int left, int top, int right, int bottom);

/**
 * Fetches a picture from the web.
 *
 * @param address   the address, which begins with http:// or https://
 * @param fileName  receives the name of a file that contains the picture, terminated by a zero
 * @param size      the size of this buffer in characters
 *
 * @return 1, or 0 if there is no such picture
 */
typedef int (*VX_WEB_LOAD_FUNC)(VX_HANDLE report, const char16_t *address, char16_t *fileName, int size);

/**
 * Sets the function that fetches pictures from the web for a report. It is called once for each address.
 *
 * Without such a function, objects with an address instead of a file name stay empty.
 *
 * @retval  0  success
 * @retval -5  there is no such report
 */
ORVEX_API int vxSetWebLoadCallback(VX_HANDLE report, VX_WEB_LOAD_FUNC function);

#endif
