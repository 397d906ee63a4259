/**
 * @file
 * Documents: files such as letters and photographs, which a report keeps in its rows or in its definition.
 *
 * An item of a blob column contains the bytes of a file, as the program that made it has written them. They are
 * retrieved and saved with their row, but only if an object of the report shows the column: a tableblob object, or for
 * drawings an inkpic object. An OLE object shows one document, which belongs to the definition and is the same in all
 * rows.
 *
 *     int size = vxGetItemBytes(report, row, column, 0, 0, 0);
 *     if (size > 0) {
 *         void *bytes = malloc(size);
 *         vxGetItemBytes(report, row, column, bytes, size, 0);
 *         ...
 *     }
 *
 * A definition from vxSyntaxFromSQL() (orvex/syntax.h) has no blob columns. Add them before you retrieve the rows. Here
 * the select returns two columns, id and name, so the new column is the third (id=3). Positions are in pixels, for a
 * description with orvex(units=1):
 *
 *     vxModify(report, u"create tablecolumn(type=blob name=picture dbname=\"products.picture\") "
 *                      u"create tableblob(band=detail id=3 x=\"300\" y=\"0\" width=\"40\" height=\"18\" "
 *                      u"table=\"products\" keyclause=\"id = :id\" template=\"\" clientname=\"name\")");
 *
 * The report shows pictures and texts itself, and an icon for other documents. It opens them in the programs of the
 * desktop. With vxSetDocumentFunctions(), your program can do both instead.
 */
#ifndef ORVEX_DOCUMENTS_H
#define ORVEX_DOCUMENTS_H

#include "orvex/automation.h"
#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Copies the document of an item.
 *
 * @param bytes   receives the document, or as much of it as fits
 * @param size    the size of `bytes`; 0 to learn only the length
 * @param buffer  0 for the rows shown, 1 for deleted rows, 2 for filtered rows
 *
 * @return the length of the whole document, or one of these codes:
 * @retval -1  there is no such row
 * @retval -2  there is no such column
 * @retval -4  the column does not hold documents
 * @retval -5  there is no such report or buffer, or `bytes` is NULL and `size` is not 0
 * @retval -6  there is no document
 */
ORVEX_API int vxGetItemBytes(VX_HANDLE report, int row, int column, void* bytes, int size, int buffer);

/**
 * Stores a document in an item of the rows shown. The next vxOpUpdate() (orvex/transaction.h) saves it.
 *
 * @param bytes  the document, which is copied. NULL removes the document.
 *
 * @return 0, or a code of vxGetItemBytes()
 *
 * If no object of the report shows the column, vxOpUpdate() returns 0, but does not save the document.
 */
ORVEX_API int vxSetItemBytes(VX_HANDLE report, int row, int column, const void* bytes, int size);

/**
 * Copies the document of an OLE object; see vxGetItemBytes().
 *
 * @param object  the name of the object. If it has none, vxDescribe(report, u"orvex.visualobjects")
 *                (orvex/properties.h) gives it one.
 *
 * @return the length of the whole document, or one of these codes:
 * @retval -5  there is no such report or OLE object, or `bytes` is NULL and `size` is not 0
 * @retval -6  there is no document
 */
ORVEX_API int vxGetObjectBytes(VX_HANDLE report, const char16_t* object, void* bytes, int size);

/**
 * Stores a document in an OLE object. It is stored with the report, such as by vxOpSaveAs() (orvex/save.h) with
 * VX_SAVE_REPORT.
 *
 * @param bytes  the document, which is copied. NULL removes the document.
 *
 * @retval  0  success
 * @retval -5  there is no such report or OLE object
 */
ORVEX_API int vxSetObjectBytes(VX_HANDLE report, const char16_t* object, const void* bytes, int size);

/**
 * Opens the document of an item for the user, as a double click does: within the report, or in another program. Its row
 * becomes the current one. If the item is empty, the user begins with the file that template= names, writes a text
 * (oleclass="text/plain" or "text/rtf"), or is asked for a file.
 *
 * @param verb  is not used
 *
 * @retval  0  success; also if there is no such report
 * @retval -1  there is no such row
 * @retval -2  there is no such column, or it does not hold documents
 * @retval -5  no object shows the column, the report is a nested one, or the document could not be opened
 *
 * If the user changes the document in another program, the report takes it over when its window gets the focus again,
 * and before it counts changed rows, retrieves, updates, saves or prints. The document returns to its row even if the
 * rows have been sorted, filtered or retrieved in the meantime.
 */
ORVEX_API int vxOleActivateItem(VX_HANDLE report, int row, int column, int verb);

/**
 * Tells the user where to find the documents that are still open in other programs. Call it before you end a report.
 *
 * @return the number of these documents; 0 if there is no such report
 *
 * Their files remain, even if you do not call this function.
 */
ORVEX_API int vxLeaveDocuments(VX_HANDLE report);

/** A document, as your functions get it (see VX_DOCUMENT_FUNCTIONS). Everything in it is only valid during the call. */
typedef struct VX_DOCUMENT {
    const char16_t* object;   /**< the name of the object that shows it */
    int32_t row;              /**< the row, counted from 1; 0 for an OLE object */
    const char16_t* type;     /**< such as u"application/pdf", recognised by the bytes; empty if there are none */
    const char16_t* name;     /**< the name that the user sees, from clientname= */
    const char16_t* oleClass; /**< if an item is empty: what to create there, from oleclass= */
    const void* bytes;
    int32_t size;
} VX_DOCUMENT;

/**
 * The data of a report for an OLE object: the values of its target expressions, with a line for each row, or for each
 * group if it has groupby=.
 */
typedef struct VX_DOCUMENT_DATA {
    const char16_t* tabText; /**< a tab between the values; texts are in quotes */
    const char* richText;    /**< the same as a table in the Rich Text Format (RTF) */
} VX_DOCUMENT_DATA;

/**
 * What your program does with documents; see vxSetDocumentFunctions().
 *
 * Each function may be NULL. If a function returns 0 or NULL, the report does the work itself, unless its comment says
 * otherwise.
 */
typedef struct VX_DOCUMENT_FUNCTIONS {
    /**
     * Draws a document.
     *
     * @param pixels  receives the picture, line by line from the top. Each pixel is 0xAARRGGBB, with colours that are
     *                already multiplied by alpha.
     *
     * @return 1, or 0 if the report is to draw it
     */
    int (*draw)(VX_HANDLE report, const VX_DOCUMENT* document, uint32_t* pixels, int width, int height);

    /**
     * Opens a document for the user. If the user changes it, store it with vxSetItemBytes() or vxSetObjectBytes(), now
     * or later.
     *
     * @return 1, or 0 if the report is to open it
     *
     * If you store it later, its row may have another number. So remember the ID of the row, with GetRowIdFromRow() and
     * GetRowFromRowId() (orvex/methods.h).
     */
    int (*open)(VX_HANDLE report, const VX_DOCUMENT* document);

    /**
     * Puts the data of the report into the document of an OLE object that has target=, such as a chart.
     *
     * @param size  receives the length of the new document
     *
     * @return the new document, which is copied at once; NULL to show the document as it is
     *
     * Without this function, a document in the Rich Text Format is replaced by the table, and others stay as they are.
     * If the object has no document, nothing is put there. So store one first, with vxSetObjectBytes().
     */
    const void* (*fill)(VX_HANDLE report, const VX_DOCUMENT* document, const VX_DOCUMENT_DATA* data, int32_t* size);

    int32_t wantsHeadings; /**< the first line of VX_DOCUMENT_DATA.tabText: 0 data, 1 headings, 2 an empty line */

    /**
     * Calls a method of the document in an OLE object, for a script (see orvex/automation.h).
     *
     * @param method  the name, with the path that leads to it: u"Sheet.Add"
     * @param count   the number of arguments
     * @param result  receives the result. What it points to is copied at once.
     *
     * @return 1, or 0 if there is no such method; the script then gets an error
     */
    int (*call)(VX_HANDLE report, const VX_DOCUMENT* document, const char16_t* method, const VX_PATH_VALUE* arguments,
                int32_t count, VX_PATH_VALUE* result);

    /** Reads a property, such as u"Sheet.Cells[2,3]", of the document in an OLE object. Otherwise like `call`. */
    int (*read)(VX_HANDLE report, const VX_DOCUMENT* document, const char16_t* property, VX_PATH_VALUE* result);

    /**
     * Lets the user edit a document within the report: creates a child window of `parent` in the given area.
     *
     * @return the window, or 0 if the report is to open the document
     *
     * The report moves the window when the rows are scrolled, and destroys it when the user goes to another item.
     */
    VX_HANDLE (*place)
    (VX_HANDLE report, const VX_DOCUMENT* document, VX_HANDLE parent, int32_t x, int32_t y, int32_t width,
     int32_t height);

    /**
     * Returns the document that the user is editing in a window of `place`.
     *
     * @param size  receives its length
     *
     * @return the document, which is copied at once. If it is NULL, it cannot be accepted, and the user has to stay.
     *
     * Without this function, the document stays as it was.
     */
    const void* (*take)(VX_HANDLE report, const VX_DOCUMENT* document, VX_HANDLE window, int32_t* size);
} VX_DOCUMENT_FUNCTIONS;

/**
 * Makes your program draw, open and fill the documents of a report. This includes nested reports, unless they have
 * functions of their own.
 *
 * @param functions  what your program does; the struct is copied. NULL leaves everything to the report again.
 *
 * @retval  0  success
 * @retval -5  there is no such report
 */
ORVEX_API int vxSetDocumentFunctions(VX_HANDLE report, const VX_DOCUMENT_FUNCTIONS* functions);

/** The document that the user is editing within the report; see vxOleGetControlInfo(). */
typedef struct VX_OLE_CONTROL_INFO {
    VX_HANDLE report;
    VX_HANDLE window;      /**< the window of the document; 0 if there is none */
    intptr_t asked, given; /**< see vxOleAskValue() and vxOleGiveValue() */
} VX_OLE_CONTROL_INFO;

/**
 * Returns information about the document that the user is editing within the report. VX_EVENT_OLE_ACTIVATED
 * (orvex/events.h) is sent when there is one.
 *
 * @return a record that is valid until the report ends; NULL if there has been no such document yet, or if there is no
 * such report
 */
ORVEX_API VX_OLE_CONTROL_INFO* vxOleGetControlInfo(VX_HANDLE report);

/**
 * Moves the keyboard focus to the document that the user is editing within the report, or back to the report.
 *
 * @param activate  1 for the document, 0 for the report
 *
 * @return 1, or 0 if there is no such document
 */
ORVEX_API int vxOleIPactivate(VX_HANDLE report,
                              int activate);

/**
 * Stores the document that the user is editing within the report, and closes its window.
 *
 * @param retry  is not used
 * @param value  is not used
 *
 * @return 1, or 0 if there is no such document, or if it cannot be accepted
 */
ORVEX_API int vxOleDeactivate(VX_HANDLE report, int retry, int value);

/**
 * Moves the window of the document that the user is editing back over its object.
 *
 * @return 1, or 0 if there is no such document
 */
ORVEX_API int vxOleIPResize(VX_HANDLE report);

/**
 * Asks your program for a value. This is for the code of a document that is edited within the report.
 *
 * VX_EVENT_OLE_VALUE_WANTED is sent. To answer it, your program puts the value into `asked` of vxOleGetControlInfo().
 *
 * @return the value; 0 if there is no such report
 */
ORVEX_API intptr_t vxOleAskValue(VX_HANDLE report);

/**
 * Gives your program a value. This is for the code of a document that is edited within the report.
 *
 * VX_EVENT_OLE_VALUE_GIVEN is sent, and the value is in `given` of vxOleGetControlInfo().
 *
 * @return 1, or 0 if there is no such report
 */
ORVEX_API int vxOleGiveValue(VX_HANDLE report, intptr_t value);

/**
 * Puts the data of the report into its OLE objects again, with the function `fill` of vxSetDocumentFunctions().
 *
 * @param release  is not used
 *
 * @return 0
 */
ORVEX_API int vxOleReset(VX_HANDLE report, int release);

#endif
