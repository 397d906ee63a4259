/* Definitions that the engine writes itself, from a select or from a list of columns. */
#ifndef ORVEX_SYNTAX_H
#define ORVEX_SYNTAX_H

#include "orvex/export.h"
#include "orvex/types.h"

/* The retrieval arguments of the new report, by the names that stand behind ":" in its select. `type`: 1 number, 3 text,
   5 datetime, 7 date, 9 time; one more for a list of them. */
typedef struct VX_ARGUMENT {
    const char16_t *name;
    uint8_t type;
} VX_ARGUMENT;
typedef struct VX_ARGUMENT_LIST {
    uint16_t count;
    const VX_ARGUMENT *arguments;
} VX_ARGUMENT_LIST;

/* A column by its name and type: 1 text, 2 number, 3 datetime, 4 date, 5 time, 7 blob, 10 decimal, 11 real, 12 long,
   13 ulong. What is null or 0 is made from the rest. */
typedef struct VX_DESC_COLUMN {
    const char16_t *name;
    uint8_t type;
    uint32_t length;            /* in characters, also that it is wide */
    const char16_t *heading;
    int16_t decimals;           /* of a decimal */
    int32_t width;              /* in the units of the report */
    const char16_t *expression; /* then the report computes it, and no row has it */
} VX_DESC_COLUMN;
typedef struct VX_COLUMN_DESCRIPTION {
    VX_HANDLE source; /* a report whose looks the new one takes, or 0 */
    uint16_t count;
    const VX_DESC_COLUMN *columns;
} VX_COLUMN_DESCRIPTION;

/* What a database may say of its columns besides their types, in tables of its own. A table or column that is not there
   says nothing.

       orvex_columns      table_name, column_name: which column it is about
                          heading, label, format, initial, tag
                          edit_style: a name in the next table
                          validation, message: expressions, in which "@" and a name is what was typed
                          alignment, heading_alignment: left, right or center; label_position: left or right
                          width, height: in thousandths of an inch; letter_case: upper or lower
                          picture: yes when the values are names of pictures
       orvex_edit_styles  name
                          attributes, as a definition has them: ddlb.allowedit=no ddlb.limit=0
                          codes, as "values" of a table column
       orvex_fonts        table_name, part: data, heading or label
                          face, height in points, weight; italic, underline, strikethrough: 1 for yes */

/* Write a definition for vxCompile. The text is to be given back with vxSyntaxFree; it is null after a failure. The
   buffer, for at least 256 characters or null, says what is wrong. Arguments may be null.

   `description` says how the report looks; null is a plain table:

       style(type=group report=yes) orvex(units=1) group(2 newpage) title("Orders") column(font.face="Arial")

   type is tabular, grid, query, form, label, group, crosstab, graph, nested, ole or richtext. In a query people type
   conditions. Headings are centred; with text(alignment=-1) each stands like its column.

   vxSyntaxFromSQL asks the database of a transaction (vxTransConnect) for the columns of a select or procedure, and goes
   on with what it understands of the description. vxSyntaxFromDesc is told the columns; `source` is where their rows come
   from, or null. */
ORVEX_API const char16_t *vxSyntaxFromSQL(VX_HANDLE transaction, const char16_t *select,
                                          const VX_ARGUMENT_LIST *arguments, const char16_t *description,
                                          char16_t *error);
ORVEX_API const char16_t *vxSyntaxFromDesc(const VX_COLUMN_DESCRIPTION *columns, const char16_t *source,
                                           const VX_ARGUMENT_LIST *arguments, const char16_t *description,
                                           char16_t *error);
/* The name that a column gets in such a definition, which reads so many tables. `isTitle`: of the text above it. A column that
   stands beside itself has a name for each occurrence, from 0; else -1. To be given back with vxSyntaxFree. */
ORVEX_API const char16_t *vxGenTableName(int isTitle, int occurrence, int occurrences, const VX_DESC_COLUMN *column,
                                         int tables, int unused, int number);
ORVEX_API int vxSyntaxFree(const char16_t *text); /* 1, or 0 for a text that is none of these */

#endif
