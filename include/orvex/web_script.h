/* The scripts of web pages. */
#ifndef ORVEX_WEB_SCRIPT_H
#define ORVEX_WEB_SCRIPT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* What a file of the client library holds. Only 1 takes a part into it. */
typedef struct VX_JS_FILE_OPTIONS {
    int32_t includeCommon; /* the client object of a report */
    int32_t includeDatetime;
    int32_t includeNumber;
    int32_t includeString;
    int32_t clientEvents;     /* the page's own functions are called for events */
    int32_t clientScriptable; /* the page's own scripts may read and change items */
    int32_t javascript40;     /* for browsers that know regular expressions */
} VX_JS_FILE_OPTIONS;

#define VX_JS_FILE_FAILED ((int32_t)0x80004005)    /* no name, or no options */
#define VX_JS_FILE_UNWRITABLE ((int32_t)0x80000000) /* then the file is as it was */

/* Writes the client library, so that pages load it from there (COMMONJSFILE and so on) and need not carry it. Pages of
 * another version of the engine need a file of that version. 0, or one of the failures above. */
ORVEX_API int32_t vxGenJSFile(const char16_t *fileName, const VX_JS_FILE_OPTIONS *options);

#endif
