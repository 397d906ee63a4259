/* Documents and drawings: what lies in the columns that tableblob and inkpic objects show, and in OLE objects.
 *
 * An item holds the document's own bytes, as its program writes the file. They come with the row and go back with it.
 * Rows, columns and buffers are named as in orvex/items.h; so are the answers. */
#ifndef ORVEX_DOCUMENTS_H
#define ORVEX_DOCUMENTS_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The bytes of an item. At most `size` are written; the answer is how many there are. -6 when there is no document. */
ORVEX_API int vxGetItemBytes(VX_HANDLE report, int row, int column, void* bytes, int size, int buffer);
/* Another document in a row that is shown; a null pointer takes it away. */
ORVEX_API int vxSetItemBytes(VX_HANDLE report, int row, int column, const void* bytes, int size);

/* The same for the document in an OLE object. -5 when there is no such object. */
ORVEX_API int vxGetObjectBytes(VX_HANDLE report, const char16_t* object, void* bytes, int size);
ORVEX_API int vxSetObjectBytes(VX_HANDLE report, const char16_t* object, const void* bytes, int size);

/* Opens the document of an item for the person at the window, as a double click does. What another program changes in
 * it comes back when the window gets the focus again, and before the rows are updated, saved or printed. The verb is
 * not used. 0; -1 no such row; -2 no such column, or it holds no documents; -5 nothing shows it. */
ORVEX_API int vxOleActivateItem(VX_HANDLE report, int row, int column, int verb);

/* A document as the functions below get it. All of it lives as long as the call. */
typedef struct VX_DOCUMENT {
    const char16_t* object;   /* that shows it */
    int32_t row;              /* from 1; 0 for an OLE object */
    const char16_t* type;     /* told from the bytes: u"application/pdf"; empty without any */
    const char16_t* name;     /* for people */
    const char16_t* oleClass; /* what the definition wants an empty item to become, else empty */
    const void* bytes;
    int32_t size;
} VX_DOCUMENT;

/* The values of the target expressions of an OLE object: a line for each row or group. */
typedef struct VX_DOCUMENT_DATA {
    const char16_t* tabText; /* fields between tabs, texts in quotes */
    const char* richText;    /* a table in the Rich Text Format */
} VX_DOCUMENT_DATA;

/* What a program does with documents itself. Each function may be null; an answer of 0 leaves the work to the report.
 */
typedef struct VX_DOCUMENT_FUNCTIONS {
    /* Fills the pixels, line by line from the top, each 0xAARRGGBB with colours that are multiplied by alpha. */
    int (*draw)(VX_HANDLE report, const VX_DOCUMENT* document, uint32_t* pixels, int width, int height);
    /* Opens it. Changed bytes go back with vxSetItemBytes or vxSetObjectBytes, now or later. */
    int (*open)(VX_HANDLE report, const VX_DOCUMENT* document);
    /* Puts data into the document of an OLE object and answers its bytes, which are copied at once. */
    const void* (*fill)(VX_HANDLE report, const VX_DOCUMENT* document, const VX_DOCUMENT_DATA* data, int32_t* size);
    int32_t wantsHeadings; /* in the first line of tabText */
} VX_DOCUMENT_FUNCTIONS;

/* Null takes them away. The documents of a report are drawn anew. */
ORVEX_API int vxSetDocumentFunctions(VX_HANDLE report, const VX_DOCUMENT_FUNCTIONS* functions);

/* Documents that run inside the window of the report do not exist here. These tell that none is active: no record, and
 * 0. vxOleReset has the data of OLE objects handed to the program again. */
ORVEX_API void* vxOleGetControlInfo(VX_HANDLE report);
ORVEX_API int vxOleIPactivate(VX_HANDLE report, int activate);
ORVEX_API int vxOleDeactivate(VX_HANDLE report, int retry, int value);
ORVEX_API int vxOleIPResize(VX_HANDLE report);
ORVEX_API int vxOleReset(VX_HANDLE report, int release);

#endif
