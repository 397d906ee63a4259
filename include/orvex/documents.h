/* Documents and drawings: what lies in the columns that tableblob and inkpic objects show, and in OLE objects.
 *
 * An item holds the document's own bytes, as its program writes the file. They come with the row and go back with it.
 * Rows, columns and buffers are named as in orvex/items.h; so are the answers. */
#ifndef ORVEX_DOCUMENTS_H
#define ORVEX_DOCUMENTS_H

#include "orvex/automation.h"
#include "orvex/export.h"
#include "orvex/types.h"

/* The bytes of an item. At most `size` are written; the answer is how many there are. -6 when there is no document. */
ORVEX_API int vxGetItemBytes(VX_HANDLE report, int row, int column, void* bytes, int size, int buffer);
/* Another document in a row that is shown; a null pointer takes it away. */
ORVEX_API int vxSetItemBytes(VX_HANDLE report, int row, int column, const void* bytes, int size);

/* The same for the document in an OLE object. -5 when there is no such object. */
ORVEX_API int vxGetObjectBytes(VX_HANDLE report, const char16_t* object, void* bytes, int size);
ORVEX_API int vxSetObjectBytes(VX_HANDLE report, const char16_t* object, const void* bytes, int size);

/* Opens the document of an item for the person at the window, as a double click does: in its place, or in another
 * program. Its row becomes the current one. What the other program changes comes back when the window gets the focus
 * again, and before the rows are counted, updated, saved or printed. It goes to the row that it came from, also after that
 * was sorted, filtered or read again. An empty item asks for a file. The verb is not used. 0; -1 no such row; -2 no such
 * column, or it holds no documents; -5 nothing shows it, or nothing opened. */
ORVEX_API int vxOleActivateItem(VX_HANDLE report, int row, int column, int verb);

/* Before a report closes: the person learns where those documents stay that other programs still have open. The answer
 * is how many they are. Their files stay in any case. */
ORVEX_API int vxLeaveDocuments(VX_HANDLE report);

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
 * The functions of a report count for those that are nested in it, too, unless these have some of their own. */
typedef struct VX_DOCUMENT_FUNCTIONS {
    /* Fills the pixels, line by line from the top, each 0xAARRGGBB with colours that are multiplied by alpha. */
    int (*draw)(VX_HANDLE report, const VX_DOCUMENT* document, uint32_t* pixels, int width, int height);
    /* Opens it. Changed bytes go back with vxSetItemBytes or vxSetObjectBytes, now or later. The row may stand elsewhere by
     * then: remember its id (GetRowIdFromRow and GetRowFromRowId in orvex/methods.h). */
    int (*open)(VX_HANDLE report, const VX_DOCUMENT* document);
    /* Puts data into the document of an OLE object and answers its bytes, which are copied at once. */
    const void* (*fill)(VX_HANDLE report, const VX_DOCUMENT* document, const VX_DOCUMENT_DATA* data, int32_t* size);
    int32_t wantsHeadings; /* the first line of tabText: 0 data, 1 headings, 2 empty, as charts want it */

    /* What a script does with the document in an OLE object: it calls a method, or reads a property. Whatever the
     * result points to is copied at once. Without an answer the script has an error. */
    int (*call)(VX_HANDLE report, const VX_DOCUMENT* document, const char16_t* method, const VX_PATH_VALUE* arguments,
                int32_t count, VX_PATH_VALUE* result);
    int (*read)(VX_HANDLE report, const VX_DOCUMENT* document, const char16_t* property, VX_PATH_VALUE* result);

    /* Lets the person work on the document where it stands: makes a child window of `parent` in this area and answers
     * it. The report moves it along, and destroys it when the person goes on elsewhere. */
    VX_HANDLE (*place)
    (VX_HANDLE report, const VX_DOCUMENT* document, VX_HANDLE parent, int32_t x, int32_t y, int32_t width,
     int32_t height);
    /* What the document in such a window is by now; the bytes are copied at once. Null refuses: the person stays. */
    const void* (*take)(VX_HANDLE report, const VX_DOCUMENT* document, VX_HANDLE window, int32_t* size);
} VX_DOCUMENT_FUNCTIONS;

/* Null takes them away. The documents of a report are drawn anew. */
ORVEX_API int vxSetDocumentFunctions(VX_HANDLE report, const VX_DOCUMENT_FUNCTIONS* functions);

/* The document that a person works on in its place. VX_EVENT_OLE_ACTIVATED and VX_EVENT_OLE_SITE_ACTIVATED tell when it
 * is there. */
typedef struct VX_OLE_CONTROL_INFO {
    VX_HANDLE report;
    VX_HANDLE window;      /* of the document; 0 when there is none */
    intptr_t asked, given; /* see below */
} VX_OLE_CONTROL_INFO;

/* The record lives as long as the report. Null before there was such a document. */
ORVEX_API VX_OLE_CONTROL_INFO* vxOleGetControlInfo(VX_HANDLE report);
ORVEX_API int vxOleIPactivate(VX_HANDLE report,
                              int activate); /* gives it the keys, or the report; 1 when it is there */
/* Takes it back into the report. 1; 0 when there is none, or it refuses. The other arguments are not used. */
ORVEX_API int vxOleDeactivate(VX_HANDLE report, int retry, int value);
ORVEX_API int vxOleIPResize(VX_HANDLE report); /* it takes its place again; 1 when it is there */

/* By these a document speaks with the program around the report. It asks for a value: in VX_EVENT_OLE_VALUE_WANTED the
 * program puts it into `asked` of the record. And it gives one, which VX_EVENT_OLE_VALUE_GIVEN tells: it is in `given`.
 */
ORVEX_API intptr_t vxOleAskValue(VX_HANDLE report);
ORVEX_API int vxOleGiveValue(VX_HANDLE report, intptr_t value);

/* Has the data of OLE objects handed to the program again. */
ORVEX_API int vxOleReset(VX_HANDLE report, int release);

#endif
