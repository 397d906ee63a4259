/**
 * @file
 * Definitions that the library writes for you, from a select or from a list of columns.
 *
 *     char16_t error[256];
 *     const char16_t *definition =
 *         vxSyntaxFromSQL(transaction, u"select id, name, price from products", 0, u"style(type=grid)", error);
 *     VX_HANDLE report = definition ? vxCompile(definition, error, 0, 0) : 0; // orvex/report.h
 *     vxSyntaxFree(definition);
 *     if (!report) return 1;  // `error` has the reason
 *     vxInstanceInit(report); // or vxCreateWindow() of orvex/control.h, to show it in a window
 *     vxSetTrans(report, transaction);
 *     vxRetrieve(report, 0, 0); // orvex/transaction.h
 *
 * ## The names of the columns
 *
 * Your program finds a column by its name, for example with vxGetColumnNumber() (orvex/columns.h). It is the name that
 * the select returns, such as total for "sum(price) as total". However:
 * - If the select reads several tables, the name begins with that of the table: products_name, and not name. To choose
 *   a name yourself, write "products.name as product". It must differ from the name in the table: "products.name as
 *   name" still becomes products_name.
 * - A computed column without "as" is called compute_0003, by its number.
 *
 * ## Descriptions
 *
 * A description says what the report should look like. Without one, it is a plain table.
 *
 *     style(type=group report=yes) orvex(units=1) group(2 newpage) title("Orders") column(font.face="Arial")
 *
 * The types are:
 *
 *     tabular    a table
 *     grid       a table with lines, whose columns the user can resize with the mouse
 *     query      a grid for conditions that the user types in query mode (see orvex/criteria.h)
 *     form       the fields of a row below each other, with their labels
 *     label      address labels
 *     group      a table with a group for each value of a column, and totals; it needs group(...)
 *     graph      a chart (see below)
 *     crosstab   a table from which your program makes a crosstab (see orvex/crosstab.h)
 *     nested     a report to which you add other reports (see orvex/library.h)
 *     ole        a report with one document, which you store with vxSetObjectBytes() (orvex/documents.h)
 *     richtext   a document with fields, such as a letter
 *
 * The other statements are optional:
 * - report=yes in style(...) makes a report whose rows can only be read.
 * - orvex(...) sets attributes of the report. The most important one is units, which says how positions and sizes are
 *   measured: units=1 in pixels, units=2 in thousandths of an inch, units=3 in thousandths of a centimetre. Without it,
 *   the report has units=0, where a pixel is 4 units high and about 4.6 units wide. The units cannot be changed later.
 * - group(2 newpage) groups the rows by the second column, and begins each group on a new page. It is only used with
 *   type=group.
 * - title("Orders") is the title of a report with type=group, or of a chart.
 * - column(...) and text(...) set the font and the colours of the columns, and of their headings or labels. Headings
 *   are centered; with text(alignment=-1), each one is aligned like its column.
 *
 * ## Charts
 *
 * With type=graph, the chart has a bar for each value of the first column that contains texts, dates or times. The bar
 * shows the sum of the last column of numbers, not counting the key of a table. All other columns are ignored, and
 * there is one series.
 *
 * If there is no such column, the chart is empty, and only vxDefinitionFaults() (orvex/report.h) says so: for example,
 * "select year, sum(amount) as amount" has only numbers. The chart is called gr_1. Name the columns yourself with
 * vxModify() (orvex/properties.h):
 *
 *     vxModify(report, u"gr_1.category=\"year\" gr_1.series=\"region\" gr_1.values=\"sum(amount for graph)\"");
 *
 * If the category of a row is null, the row is missing from the chart. To show these rows, too, use an expression such
 * as if(isnull(region), '?', region).
 *
 * orvex/graph.h says more about charts.
 *
 * ## What the database can say about its columns
 *
 * vxSyntaxFromSQL() also reads these tables, if the database has them. orvex_fonts needs all of its columns. The others
 * only need table_name, column_name and name.
 *
 *     orvex_columns      table_name, column_name               the column that the row is about
 *                        heading, label, format, initial, tag  as in a definition
 *                        edit_style                            a name in orvex_edit_styles
 *                        validation, message                   expressions, in which @price is what was typed
 *                        alignment, heading_alignment          left, right or center
 *                        label_position                        left or right
 *                        width, height                         in thousandths of an inch
 *                        letter_case                           upper or lower
 *                        picture                               yes if the values are names of picture files
 *     orvex_edit_styles  name
 *                        attributes                            as in a definition: ddlb.allowedit=no ddlb.limit=0
 *                        codes                                 as the attribute `values` of a column
 *     orvex_fonts        table_name
 *                        part                                  data, heading or label
 *                        face, height, weight                  the height in points
 *                        italic, underline, strikethrough      1 for yes
 */
#ifndef ORVEX_SYNTAX_H
#define ORVEX_SYNTAX_H

#include "orvex/export.h"
#include "orvex/types.h"

/** A retrieval argument, which the select uses by its name: "where price > :least". */
typedef struct VX_ARGUMENT {
    const char16_t *name;
    uint8_t type; /**< 1 number, 3 text, 5 datetime, 7 date, 9 time; one more for a list of them. VX_ARG_VALUE
                       (orvex/transaction.h) has other numbers. */
} VX_ARGUMENT;

/** The retrieval arguments of a new report. */
typedef struct VX_ARGUMENT_LIST {
    uint16_t count;
    const VX_ARGUMENT *arguments;
} VX_ARGUMENT_LIST;

/** A column for vxSyntaxFromDesc(). Everything except the type may be NULL or 0. */
typedef struct VX_DESC_COLUMN {
    const char16_t *name;
    uint8_t type;               /**< 1 text, 2 number, 3 datetime, 4 date, 5 time, 7 blob, 10 decimal, 11 real, 12 long,
                                     13 ulong */
    uint32_t length;            /**< of texts in characters, of numbers in digits. It decides the width of the column,
                                     and limits what the user can type into a text. */
    const char16_t *heading;    /**< NULL: made from the name */
    int16_t decimals;           /**< the decimal places of a decimal */
    int32_t width;              /**< in the units of the report; 0: made from the length */
    const char16_t *expression; /**< If this is not NULL, the report calculates the values. */
} VX_DESC_COLUMN;

/** The columns for vxSyntaxFromDesc(). */
typedef struct VX_COLUMN_DESCRIPTION {
    VX_HANDLE source; /**< a report whose fonts, colours and units the new one takes, or 0 */
    uint16_t count;
    const VX_DESC_COLUMN *columns;
} VX_COLUMN_DESCRIPTION;

/**
 * Writes a definition for a select, or for the call of a stored procedure. The database says which columns there are.
 *
 * @param transaction  from vxTransConnect() (orvex/database.h)
 * @param select       the statement; NULL for a report without columns
 * @param arguments    the retrieval arguments that the select uses, or NULL
 * @param description  what the report should look like (see the top of this file), or NULL for a plain table
 * @param error        receives the reason for a failure. It must have room for 256 characters, or be NULL.
 *
 * @return a text to be freed with vxSyntaxFree(), or NULL on failure
 *
 * If only a part of the description can be understood, you get a definition, and `error` says so.
 *
 * The report can save its rows if the select reads them from one table, with the whole key and without computed
 * columns, unless the description has type=group or report=yes. All parts of a UNION must return the same columns.
 *
 * Leave out pictures and other blobs. If the statement returns one, there is no definition.
 *
 * A procedure is called to find out its columns. What it changes is undone, but only if the transaction has no
 * uncommitted work. Otherwise it becomes part of that work, so commit or roll back first.
 */
ORVEX_API const char16_t *vxSyntaxFromSQL(VX_HANDLE transaction, const char16_t *select,
                                          const VX_ARGUMENT_LIST *arguments, const char16_t *description,
                                          char16_t *error);

/**
 * Writes a definition for columns that your program describes. The other parameters and the result are those of
 * vxSyntaxFromSQL().
 *
 * @param source  the select or procedure from which the rows come, or NULL
 *
 * To let the report save its rows, set these attributes with vxModify() (orvex/properties.h). Changes in columns
 * without update=yes are not saved.
 *
 *     vxModify(report, u"orvex.table.updatetable=\"products\" id.key=yes id.update=yes name.update=yes");
 *
 * Set key=yes for all columns that it takes to identify a row. Otherwise a change in one row can also be saved in
 * others that have the same key.
 *
 * If a part of the description cannot be understood, there is no definition.
 */
ORVEX_API const char16_t *vxSyntaxFromDesc(const VX_COLUMN_DESCRIPTION *columns, const char16_t *source,
                                           const VX_ARGUMENT_LIST *arguments, const char16_t *description,
                                           char16_t *error);

/**
 * Returns the name that a column has in such a definition: emp.salary becomes salary.
 *
 * @param isTitle      1 for the name of the heading or label, such as salary_t
 * @param occurrence   if the report shows several rows side by side, the one in which the column is, from 0; otherwise
 *                     -1
 * @param occurrences  the number of rows side by side; otherwise 1
 * @param column       its name and expression are used
 * @param tables       the number of tables that the select reads. If there are several, the name begins with that of
 *                     the table: emp_salary.
 * @param unused       is not used
 * @param number       the number of the column. It is used if the column is computed (compute_0007) or has no name
 *                     (column_0007).
 *
 * @return a text to be freed with vxSyntaxFree(); NULL if `column` is NULL
 */
ORVEX_API const char16_t *vxGenTableName(int isTitle, int occurrence, int occurrences, const VX_DESC_COLUMN *column,
                                         int tables, int unused, int number);

/** Frees a text of this file. Returns 1, or 0 if it is not such a text. */
ORVEX_API int vxSyntaxFree(const char16_t *text);

#endif
