/* Every attribute of a report can be read and changed while it lives, by texts such as these:

     vxDescribe(report, u"orvex.zoom price.color evaluate(\"price * 2\", 3)")
     vxModify(report, u"price.color=255 orvex.zoom=150 destroy total")

   An object is named by its name, a column of the table by its name or as #2, the report itself as orvex. */
#ifndef ORVEX_PROPERTIES_H
#define ORVEX_PROPERTIES_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The answers to all items of the request, a line for each. "?" stands for what has no value; the first item that cannot
   be answered ends the text with "!". Null without a report. The text is to be given back with vxStgFree. */
ORVEX_API const char16_t *vxDescribe(VX_HANDLE report, const char16_t *request);

/* Carries out the statements of the text. Null when all succeeded, else where the first wrong one is; those before it
   have taken effect. The text is to be given back with vxStgFree. */
ORVEX_API const char16_t *vxModify(VX_HANDLE report, const char16_t *text);

/* Gives back a text that a function answered. 1, or 0 for any other block and without a report. */
ORVEX_API int vxStgFree(VX_HANDLE report, const void *text);

#endif
