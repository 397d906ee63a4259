/**
 * @file
 * Expressions: how to write them, and a dialog in which the user writes one.
 *
 * Filters, sort orders, computed fields, charts, vxFind() (orvex/rows.h) and most attributes of objects use
 * expressions. To try one, let vxDescribe() (orvex/properties.h) calculate it:
 *
 *     vxDescribe(report, u"evaluate(\"round(price * 1.25, 1)\", 1)");
 *
 * ## Values
 *
 *     price                a column, a computed field or a retrieval argument; #2 is the second column
 *     price[-1]            the column in the previous row; price[1] in the next one
 *     12.5                 a number, with a decimal point in every region
 *     'Ann'                a text; "Ann" is the same
 *     2020-07-05           a date. Both zeros are needed: 2020-7-5 is 2008.
 *     10:20:30             a time, with seconds
 *     2020-07-05 10:20:30  a date with a time
 *
 * Within the quotes of a text, ~ begins a special character: ~' is a quote, ~~ the character ~ itself, ~n a new line.
 * Within the quotes of an attribute or of evaluate(), write each ~ twice:
 *
 *     vxFind(report, u"name = 'O~'Neil'", 1, vxOpRowCount(report));
 *     vxModify(report, u"name.color=\"0~tif(name = 'O~~'Neil', 255, 0)\"");
 *
 * If a text comes from outside, such as a name that the user has typed, write ~ before each quote and each ~ in it. If
 * the expression is for an attribute or evaluate(), then do the same with the whole expression.
 *
 * ## Operators
 *
 *     + - * / ^            calculate; ^ is a power, and + also joins texts
 *     = <> < > <= >=       compare. Capital and small letters are different.
 *     between 1 and 5      the value is in this range
 *     in (1, 2, 5)         the value is one of these
 *     like 'A%'            the text has this pattern: % is any text, _ any character
 *     and or not           combine conditions
 *
 * - "and" and "or" are read from left to right, and "not" and "like" take everything that follows them. So put
 *   parentheses around the parts: (name like 'A%') and (price < 5 or price > 10)
 * - There is no word for null, true or false. Use isnull(price) to find out whether a value is missing (null).
 * - The result of a calculation with null is null, and a comparison with null is false, even town <> 'Bern'.
 * - Both sides of a comparison must have the same type: ordered = '2020-07-05' is not valid, because this is a text.
 *
 * ## Functions
 *
 *     if(price > 5, 'high', 'low')             one value if the condition is true, otherwise the other
 *     case(id when 1 then 'A' else 'B')        one of several values; "when 2 then ..." and so on can follow
 *     isnull(x)                                whether x is null
 *     isnumber(s), isdate(s), istime(s)        whether a text contains a number, a date or a time
 *
 *     Texts:
 *     left(s, 3), right(s, 3)                  the first or last 3 characters
 *     mid(s, 5, 4)                             4 characters, from the 5th on; mid(s, 5) takes all the rest
 *     len(s)                                   the number of characters
 *     pos(s, 'a'), lastpos(s, 'a')             the position of the first or last "a"; 0 if there is none
 *     trim(s), lefttrim(s), righttrim(s)       without spaces at both ends, at the start, at the end
 *     upper(s), lower(s), wordcap(s)           LIKE THIS, like this, Like This
 *     replace(s, 1, 3, 'new')                  with "new" in place of 3 characters, from the 1st on
 *     fill('-', 5), space(5)                   five hyphens, five spaces
 *     char(65), asc('A')                       the character with this code, the code of this character
 *     match(s, '^[0-9]+$')                     whether the text has this pattern. Only ^ $ . [ ] * + ? and \ have a
 *                                              special meaning, as in regular expressions.
 *     string(x, '0.00')                        a number, date or time as a text, also with 'yyyy-mm-dd' and so on.
 *                                              Without a format, it is written as usual in the user's region.
 *
 *     Numbers:
 *     round(x, 2), truncate(x, 2)              with 2 decimal places, rounded or cut off
 *     int(x), ceiling(x)                       the next whole number below or above
 *     abs(x), sign(x), mod(x, 3)               without its sign; -1, 0 or 1; the remainder of a division
 *     sqrt(x), exp(x), fact(x)                 square root, power of e, factorial
 *     log(x), logten(x)                        natural logarithm, logarithm to base 10
 *     sin(x), cos(x), tan(x)                   for angles in radians; also asin(x), acos(x), atan(x)
 *     pi(2)                                    twice pi
 *     rand(6)                                  a random whole number from 1 to 6
 *     number(s), real(s)                       the number in a text; 0 if there is none
 *     integer(s), long(s)                      the whole number in a text, up to 32767 or 2147483647; otherwise 0 or
 *                                              null
 *
 *     Dates and times:
 *     today(), now()                           the present date with its time, only the time. date(today()) is the date
 *                                              alone.
 *     year(d), month(d), day(d)                parts of a date
 *     hour(t), minute(t), second(t)            parts of a time
 *     dayname(d), daynumber(d)                 the day of the week: Sunday, 1
 *     daysafter(d, e), secondsafter(t, u)      the days from d to e, the seconds from t to u
 *     relativedate(d, 7), relativetime(t, 90)  7 days later, 90 seconds later
 *     date(s), time(s), datetime(s)            from a text; datetime(d, t) joins a date and a time
 *
 *     Many rows:
 *     sum(x for all), avg(x for all)           total, average
 *     count(x for all)                         the number of rows that have a value. count(x for all distinct) counts
 *                                              each value once.
 *     min(x for all), max(x for all)           the smallest and the largest value
 *     first(x for all), last(x for all)        the values in the first and in the last row
 *     median(x for all), mode(x for all)       the middle value, the most frequent one
 *     stdev(x for all), var(x for all)         standard deviation and variance of a sample. stdevp() and varp() are for
 *                                              the whole population.
 *     percent(x for all)                       the share of this row in the total: 0.25 is 25 %
 *     cumulativesum(x for all)                 the total down to this row; cumulativepercent() is its share
 *     large(name, price, 1 for all)            the name in the row with the highest price; with 2, the second highest.
 *                                              small() begins with the lowest.
 *     crosstabsum(1)                           the total of a row in a crosstab; also crosstabavg(), crosstabcount(),
 *                                              crosstabmin() and crosstabmax()
 *
 *     The report:
 *     getrow(), rowcount(), currentrow()       this row, the number of rows, the row in which the user is
 *     page(), pagecount()                      this page, the number of pages. pageabs() counts on if a group begins
 *                                              with page 1 again.
 *     pageacross(), pagecountacross()          the same for pages side by side
 *     isrownew(), isrowmodified()              whether this row is new, or was changed
 *     isselected(), rowheight()                whether this row is selected, its height
 *     gettext()                                in a validation: what the user has typed
 *     lookupdisplay(kind)                      what the list of choices of this column shows for its value
 *     describe('price.width')                  an attribute, as vxDescribe() returns it
 *     rgb(255, 165, 0)                         a colour, from red, green and blue
 *     bitmap('logo.png')                       a picture, in a computed field
 *     profilestring(f, 'Shop', 'name', '?')    the value after name= in the section [Shop] of the text file f; "?" if
 *                                              there is none. profileint() reads a number.
 *
 * For functions of many rows, "for" says which ones: "for all", "for group 1", "for page", "for graph" in charts, "for
 * crosstab" in crosstabs.
 *
 * Your program can add functions of its own: see orvex/functions.h.
 *
 * ## Letting the user write one
 *
 *     const char16_t *expression = u"price * 2";
 *     if (vxExprDialog(report, 0, u"Discount", &expression, 0) == 0) {
 *         ... // `expression` is what the user has written
 *         vxStgFree(report, expression); // orvex/properties.h
 *     }
 */
#ifndef ORVEX_EXPRESSIONS_H
#define ORVEX_EXPRESSIONS_H

#include "orvex/export.h"
#include "orvex/types.h"

/**
 * Lets the user write an expression. The dialog lists the columns and functions, and only accepts an expression that
 * the report can evaluate.
 *
 * @param owner       the window that is blocked until the dialog closes; 0 for the one of the report
 * @param title       the title of the dialog, or NULL
 * @param text        points to the expression that is shown first, or to NULL. If the result is 0, it receives the new
 *                    one, to be freed with vxStgFree() (orvex/properties.h), or NULL if the user has left it empty.
 * @param mayBeEmpty  1 to accept an empty text
 *
 * @retval  0  success
 * @retval -5  there is no such report, or `text` is NULL
 * @retval -9  the user has cancelled, or cannot be asked because the report has no window or shows no messages
 */
ORVEX_API int vxExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text, int mayBeEmpty);

/** Lets the user write a condition, such as a validation: an expression that is true or false. See vxExprDialog(). */
ORVEX_API int vxValidationExprDialog(VX_HANDLE report, VX_HANDLE owner, const char16_t *title, const char16_t **text,
                                     int mayBeEmpty);

/** Sends a message to the open dialog for expressions; see vxFilterDlgProc() (orvex/dialogs.h). */
ORVEX_API intptr_t vxModifyExprDlgProc(VX_HANDLE dialog, unsigned message, uintptr_t word, intptr_t value);

#endif
