/**
 * @file
 * The scripts of web pages as a file, so that browsers load them only once.
 *
 *     VX_JS_FILE_OPTIONS options = {1, 1, 1, 1, 1, 0, 1}; // everything, for pages with the usual settings
 *     vxGenJSFile(u"/srv/shop/files/orvex.js", &options);
 *
 * Then name the address of this file in each report, before you make its page (see orvex/web.h):
 *
 *     vxModify(report, u"orvex.htmlgen.commonjsfile='/files/orvex.js' orvex.htmlgen.datejsfile='/files/orvex.js' "
 *                      u"orvex.htmlgen.numberjsfile='/files/orvex.js' orvex.htmlgen.stringjsfile='/files/orvex.js'");
 */
#ifndef ORVEX_WEB_SCRIPT_H
#define ORVEX_WEB_SCRIPT_H

#include "orvex/export.h"
#include "orvex/types.h"

/** What vxGenJSFile() writes. The first four must be 1 to include a part; there can also be a file for each. */
typedef struct VX_JS_FILE_OPTIONS {
    int32_t includeCommon;    /**< what every page needs (commonjsfile) */
    int32_t includeDatetime;  /**< dates and times (datejsfile) */
    int32_t includeNumber;    /**< numbers (numberjsfile) */
    int32_t includeString;    /**< texts (stringjsfile) */
    int32_t clientEvents;     /**< 1 if the page has functions for events, as with orvex.htmlgen.clientevents=yes */
    int32_t clientScriptable; /**< 1 if scripts of the page read and change items, as with clientscriptable=yes */
    int32_t javascript40;     /**< 1 for browsers that have regular expressions, as all do today */
} VX_JS_FILE_OPTIONS;

/** The file name or the options are missing. */
#define VX_JS_FILE_FAILED ((int32_t)0x80004005)
/** The file cannot be written. An existing one is as it was. */
#define VX_JS_FILE_UNWRITABLE ((int32_t)0x80000000)

/**
 * Writes the scripts that all web pages have in common to a file.
 *
 * @retval 0                      success
 * @retval VX_JS_FILE_FAILED      the file name or the options are missing
 * @retval VX_JS_FILE_UNWRITABLE  the file cannot be written
 *
 * Write the file again whenever you install another version of the library, because its pages need the scripts of the
 * same version.
 */
ORVEX_API int32_t vxGenJSFile(const char16_t *fileName, const VX_JS_FILE_OPTIONS *options);

#endif
