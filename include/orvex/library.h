/**
 * @file
 * Reports that another report names in its definition: the lists of drop-down columns, and nested reports.
 *
 * If Orvex is new to you, begin with orvex/report.h, which says what the other headers are for.
 *
 * Store these reports in an existing folder, and let the other report find them there:
 *
 *     vxSaveLibrary(products, u"reports", u"products"); // orvex/storage.h; `products` is from vxCompile()
 *     vxSaveLibrary(lines, u"reports", u"lines");
 *
 *     const char16_t *folders[] = {u"reports"};
 *     vxSetLibrary(report, folders, 1);
 *
 * ## A list of choices
 *
 * This shows the name of each product in place of its number, and lets the user choose from all names:
 *
 *     vxModify(report, u"product_id.ddvx.name=\"products\" product_id.ddvx.datacolumn=\"id\" "
 *                      u"product_id.ddvx.displaycolumn=\"name\" product_id.ddvx.autoretrieve=yes");
 *
 * ## A nested report
 *
 * This shows the lines of each order beside it. The select of the nested report has an argument ("where order_id =
 * :order_id"), which gets the id of the order. Positions are in the units of the report, here pixels: see
 * orvex(units=1) in orvex/syntax.h.
 *
 *     vxModify(report, u"orvex.detail.height.autosize=yes "
 *                      u"create report(band=detail name=lines dataobject=\"lines\" nest_arguments=((\"id\")) "
 *                      u"x=\"200\" y=\"0\" width=\"400\" height=\"20\" height.autosize=yes)");
 *
 * vxModify() is in orvex/properties.h. Change the report before you retrieve its rows.
 */
#ifndef ORVEX_LIBRARY_H
#define ORVEX_LIBRARY_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Sets the folders in which a report finds the reports that it names.
 *
 *     const char16_t *folders[] = {u"reports", u"/usr/share/shop/reports"};
 *     vxSetLibrary(report, folders, 2);
 *
 * @param count  the number of folders
 *
 * @retval  0  success
 * @retval -5  there is no such report, or it is a part of another one
 *
 * For the name products, each folder is searched for products.orvex, a definition, and then for products.vxo, a
 * compiled report (vxSaveLibrary() in orvex/storage.h). The first folder that has one of them is used. Capital and
 * small letters make no difference.
 *
 * A report that was stored together with its lists and nested reports uses those first. vxLoadLibrary()
 * (orvex/storage.h) sets the folders by itself.
 *
 * Pictures and other files that the definition names are also found in these folders, unless the working folder has a
 * file of that name.
 */
ORVEX_API int vxSetLibrary(VX_HANDLE report, const char16_t *const *folders, int count);

/**
 * Returns the report behind an object: the list of a drop-down column, or a nested report with its rows for the first
 * row.
 *
 * @param object  the name of the object
 *
 * @return the report; 0 if there is none. It ends with the report that contains it.
 *
 * The rows of a list are retrieved only once. If your program, or another user, adds rows to its table later, the list
 * lacks them, and columns show numbers instead of the new names. To retrieve the list again, empty it, and retrieve the
 * report that has the column:
 *
 *     vxOpReset(vxOpGetChildWindow(report, u"product_id")); // orvex/rows.h
 *     vxRetrieve(report, arguments, 0);                     // orvex/transaction.h
 *
 * You can also retrieve the list alone, but call vxSetTrans() for it first. Otherwise vxRetrieve() fails, and leaves it
 * empty.
 */
ORVEX_API VX_HANDLE vxOpGetChildWindow(VX_HANDLE report, const char16_t *object);

#endif
