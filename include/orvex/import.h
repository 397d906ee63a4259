/* Rows from files, texts and the clipboard. */
#ifndef ORVEX_IMPORT_H
#define ORVEX_IMPORT_H

#include "orvex/export.h"
#include "orvex/types.h"

/* What is read, and a form for it; a file of which only the name is given is read by its ending: .txt, .csv, .dbf, .xml. */
enum {
    VX_IMPORT_FROM_CLIPBOARD = 1,
    VX_IMPORT_FROM_STRING = 2,
    VX_IMPORT_BY_ENDING = 4,
    VX_IMPORT_FROM_FILE = 8,
    VX_IMPORT_TEXT = 0x100, /* TAB between the values; also without a form */
    VX_IMPORT_DBASE = 0x200,
    VX_IMPORT_XML = 0x400, /* in the shape that import.xml of the definition names, else a row for each element of the
                              root, or of groups there */
    VX_IMPORT_CSV = 0x800
};

/* Rows and columns count from 1; 0 in place of a last one takes all that there are. */
typedef struct VX_IMPORT_REQUEST {
    const char16_t *source; /* the name of the file, or the text itself */
    int format;
    int firstRow, lastRow;
    int firstColumn, lastColumn; /* of the source */
    int firstTarget;             /* the column of the report that takes the first one; others follow it */
} VX_IMPORT_REQUEST;

/* Adds the rows behind those of a report. The answer is how many came, 0 when the person who was asked for a file chose
 * none (without a request), or a failure. Rows that came before it stay, and the row with a refused value does, too, up to
 * that value. In a window a person is asked whether to go on; then the answer is the number of rows, though values are
 * missing. Selected cells, the text of orvex.selected.data, come back as they were. Their dates are written as 2031-08-09
 * 10:20:30 in every region, and spreadsheets give them back so.
 *   -1 there is no such row, -2 nothing can be read there, -3 no such form or range, -4 a value was refused,
 *   -5 no such dBASE file, -7 the file is damaged, -8 another ending, -10 no dBASE file,
 *   -11 no XML or no such file of it, -12 a wrong template, -13 a crosstab takes no rows */
ORVEX_API int vxOpImportFile(VX_HANDLE report, const VX_IMPORT_REQUEST *request);

/* Rows that a program holds. A type is that of the C value: 1 const char16_t, 2 double, 3 to 5 VX_DATETIME with the month
 * from 1 on, for a datetime, date and time, 6 int16_t, 7 and 8 int32_t. Numbers fit columns of the type number; all others
 * take them as texts. */
typedef struct VX_DATA_BLOCK {
    uint32_t columnCount;
    int32_t rowCount;
    const void *const *const *rows; /* a pointer to each row: a pointer to each value, null for none */
    const uint16_t *types;          /* of each column */
    int startsAgain;                /* discards the rows of the report first */
    int isLast;                     /* sorts, filters and shows them */
} VX_DATA_BLOCK;

/* 0, or -10 for a type that does not fit its column, -11 for another number of columns, -12 for a value that its column
 * cannot hold, such as a text that is no date. Then nothing has come. A text that is too long for its column is cut. */
ORVEX_API int vxOpSetDataBlock(VX_HANDLE report, const VX_DATA_BLOCK *block);

#endif
