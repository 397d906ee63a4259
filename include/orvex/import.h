/**
 * @file
 * Adding rows to a report: from files, texts and the clipboard, or from the memory of your program.
 *
 *     VX_IMPORT_REQUEST request = {.source = u"customers.csv", .format = VX_IMPORT_BY_ENDING, .firstRow = 2};
 *     int count = vxOpImportFile(report, &request); // without the names of the columns, which are in row 1
 */
#ifndef ORVEX_IMPORT_H
#define ORVEX_IMPORT_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * The source and the format of an import.
 *
 * Use VX_IMPORT_BY_ENDING alone for a file whose name ends with .txt, .csv, .dbf or .xml. Otherwise combine a source
 * (VX_IMPORT_FROM_CLIPBOARD, VX_IMPORT_FROM_STRING or VX_IMPORT_FROM_FILE) with a format, as in VX_IMPORT_FROM_STRING |
 * VX_IMPORT_CSV. Without a format, it is VX_IMPORT_TEXT.
 */
enum {
    VX_IMPORT_FROM_CLIPBOARD = 1,
    VX_IMPORT_FROM_STRING = 2,
    VX_IMPORT_BY_ENDING = 4,
    VX_IMPORT_FROM_FILE = 8,
    VX_IMPORT_TEXT = 0x100,  /**< a tab between the values; numbers as usual in the user's region
                                  (see vxGetItemString() in orvex/items.h) */
    VX_IMPORT_DBASE = 0x200, /**< only from a file */
    VX_IMPORT_XML = 0x400,   /**< a row for each element of the root, or of groups there, unless import.xml of the
                                  definition names a template; numbers with a decimal point */
    VX_IMPORT_CSV = 0x800    /**< a comma between the values; numbers with a decimal point, or as in the region */
};

/** What to import. Rows and columns are counted from 1; 0 means the first or the last one. */
typedef struct VX_IMPORT_REQUEST {
    const char16_t *source; /**< the name of the file, or the text itself */
    int format;             /**< VX_IMPORT_BY_ENDING, or a source and a format */
    int firstRow, lastRow;
    int firstColumn, lastColumn; /**< of the source; not used if XML is read with a template */
    int firstTarget;             /**< the column of the report that takes the first value; the next ones follow */
} VX_IMPORT_REQUEST;

/**
 * Adds rows to the end of a report, as if the user had typed them. The next vxOpUpdate() (orvex/transaction.h) inserts
 * them.
 *
 * @param request  what to import. If it is NULL, a report in a window asks the user for a file.
 *
 * @return the number of rows added; 0 if there is no request, and the user was not asked or has cancelled
 * @retval  -1  the source has no such row, or is empty
 * @retval  -2  the file cannot be read, or there is no text
 * @retval  -3  there is no such format or column, or a range ends before it begins
 * @retval  -4  a value was refused
 * @retval  -5  there is no such report, or no such dBASE file
 * @retval  -7  the file is damaged
 * @retval  -8  the file name has another ending, or none
 * @retval -10  the file is not a dBASE file
 * @retval -11  the XML cannot be read; vxGetMessageText() (orvex/save.h) gives the reason
 * @retval -12  the XML template is wrong; vxGetMessageText() gives the reason
 * @retval -13  the report is a crosstab
 *
 * An empty value leaves the initial value of its column. Blobs and computed columns get no value: the next column takes
 * it.
 *
 * A value is refused if it is not valid for its column, for example because of a validation rule. But a text may be
 * longer than `edit.limit`, and `edit.case` is not applied. Rows before the refused value have been added then, and so
 * has its own row, with the values up to that one. There are two ways to go on, both without this value:
 * - If the report is in a window, the user is asked.
 * - Your program answers VX_EVENT_ITEM_REJECTED (orvex/events.h) with 3.
 *
 * Cells that the user has selected can be imported again: vxDescribe(report, u"orvex.selected.data") returns them as a
 * text for VX_IMPORT_TEXT. Dates are written as 2031-08-09 10:20:30 there, which spreadsheets of every region
 * understand, unless their column has an edit.format.
 *
 * In query mode, the values become search conditions.
 */
ORVEX_API int vxOpImportFile(VX_HANDLE report, const VX_IMPORT_REQUEST *request);

/**
 * Rows in the memory of your program.
 *
 * The type of a column says what its values point to:
 * - 1: a text (char16_t), for all columns except blobs and timestamps
 * - 2: double; 6: int16_t; 7 or 8: int32_t. These are only for columns of the type number; other columns of numbers
 *   take texts, such as u"1.5".
 * - 3: a VX_DATETIME (orvex/values.h) for columns of dates, times, or both; 4: only for dates; 5: only for times.
 *   Unlike elsewhere, its months count from 1.
 */
typedef struct VX_DATA_BLOCK {
    uint32_t columnCount;           /**< all columns of the report */
    int32_t rowCount;
    const void *const *const *rows; /**< a pointer to each row, which has a pointer to each value; NULL is null */
    const uint16_t *types;          /**< of each column */
    int startsAgain;                /**< 1 to remove the rows of the report first */
    int isLast;                     /**< 1 to sort, filter and show the rows; 0 if more blocks follow */
} VX_DATA_BLOCK;

/**
 * Adds rows from the memory of your program to a report. They count as retrieved, so vxOpUpdate() does not save them.
 *
 * @retval   0  success
 * @retval  -5  there is no such report, or a pointer is NULL
 * @retval -10  a type does not fit its column
 * @retval -11  the report has another number of columns
 * @retval -12  a column cannot hold one of the values, such as a text that is not a date
 *
 * After a failure the report is as before. Texts that are too long for their column are cut.
 */
ORVEX_API int vxOpSetDataBlock(VX_HANDLE report, const VX_DATA_BLOCK *block);

#endif
