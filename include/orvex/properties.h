/**
 * @file
 * Attributes: everything that a definition says about a report and its objects. Your program can read and change them
 * at any time.
 *
 *     const char16_t *values = vxDescribe(report, u"orvex.zoom price.color evaluate(\"price * 2\", 3)");
 *     ... // u"100\n0\n13"
 *     vxStgFree(report, values);
 *     vxModify(report, u"orvex.zoom=150 price.color=255 price.format=\"0.000\"");
 *
 * ## Names
 *
 * An attribute has the name of its object, a dot, and a name of its own, such as price.color. The report is the object
 * orvex, and #2 is the second column of the table. These requests list what there is:
 * - orvex.visualobjects: the names of all objects. Those without a name get one, such as obj_1.
 * - price.attributes: the attributes of an object
 * - orvex.attributes: the attributes of the report
 *
 * ## Values
 *
 * A value is a number or a word, or a text in quotes. Within the quotes, ~ begins a special character:
 *
 *     ~"  a quote
 *     ~~  the character ~ itself
 *     ~n  a new line
 *     ~t  a tab
 *
 * Many attributes can have an expression (see orvex/expressions.h), which is calculated for each row. It comes after a
 * tab, which follows the usual value. Here prices above 5 are red:
 *
 *     vxModify(report, u"price.color=\"0~tif(price > 5, 255, 0)\"");
 *
 * ## Colours
 *
 * A colour is a decimal number: red + 256 * green + 65536 * blue, each from 0 to 255. So 255 is red, 32768 is green,
 * 16711680 is blue, and 16777215 is white. Numbers such as 0xFF are not understood here. An expression can also mix the
 * colour:
 *
 *     vxModify(report, u"price.color=\"0~trgb(255, 165, 0)\""); // orange
 *
 * ## Rows as a text
 *
 * vxDescribe() also returns rows:
 * - orvex.data: a line for each row, with tabs between the values. Numbers and dates are written as usual in the user's
 *   region.
 * - orvex.syntax.data: a data(...) statement, as in definitions. It is the same in each region.
 * - orvex.selected.data: the cells that the user has selected with the mouse in a grid, for example to copy them to the
 *   clipboard
 */
#ifndef ORVEX_PROPERTIES_H
#define ORVEX_PROPERTIES_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Returns the values of attributes, and of expressions.
 *
 * @param request  attributes, separated by spaces. evaluate("price * 2", 3) calculates an expression for row 3. Row 0
 *                 means the first row, and a number that is too large means the last one.
 *
 * @return a text to be freed with vxStgFree(), or NULL if there is no such report
 *
 * The text has a line for each attribute, with "?" for one that has no value. If an attribute does not exist, or an
 * expression is not valid, the text ends there with "!", such as u"100\n0!" if the third one is wrong.
 *
 * An attribute that contains a tab, a line break, "?" or "!" is in quotes, such as one with an expression.
 */
ORVEX_API const char16_t *vxDescribe(VX_HANDLE report, const char16_t *request);

/**
 * Changes attributes, and creates or removes objects.
 *
 * @param text  statements, separated by spaces:
 *              - price.color=255 sets an attribute.
 *              - create text(band=header name=note text="New" x="0" y="0" width="80" height="18") adds an object, which
 *                is written as in a definition. These sizes are for a report in pixels (see below).
 *              - destroy note removes an object. "destroy column price" also removes the column with its values.
 *
 * @return NULL after success, and if there is no such report. Otherwise a text that gives the line and column of the
 * first mistake, to be freed with vxStgFree(). The statements before it have taken effect.
 *
 * The text says "incorrect syntax" for every mistake, also if there is no such object or attribute, or if an expression
 * uses a column that does not exist. The column in the text is just after the wrong name or value. To see how the
 * columns of the report are really called, use vxDescribe(report, u"#1.name #2.name").
 *
 * Put all changes into one text. The report is then laid out only once.
 *
 * If a value comes from outside, such as a name that the user has typed, write `~` before each quote and each `~` in
 * it, and remove tabs. Otherwise it can contain other statements and expressions.
 *
 * Pitfalls:
 * - Positions and sizes are in the units of the report. It only measures in pixels if vxDescribe(report,
 *   u"orvex.units") returns 1. For this, call vxSyntaxFromSQL() (orvex/syntax.h) with the description
 *   u"orvex(units=1)". Otherwise an object of 80 x 18 is too small to be read.
 * - "create" does not check expressions. If one is wrong, the result is NULL all the same, and a chart, for example, is
 *   empty. vxDefinitionFaults() (orvex/report.h) then lists the mistake.
 * - A wrong number may change the attribute before it fails: after price.color=0xFF, the colour is 0, which is black.
 */
ORVEX_API const char16_t *vxModify(VX_HANDLE report, const char16_t *text);

/**
 * Frees a text or block of bytes that a function has returned. The comment of that function says whether it must be
 * freed.
 *
 * @param report  any report that exists
 *
 * @retval 1  success
 * @retval 0  it is not such a text or block, or there is no such report
 *
 * A text or block belongs to the report from which it came. After that report has ended, the library may free it at any
 * time. So copy what you still need before you call vxFree() (orvex/report.h).
 */
ORVEX_API int vxStgFree(VX_HANDLE report, const void *text);

#endif
