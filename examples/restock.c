/* Retrieves the products of which fewer than 50 are in stock, adds 100 to the stock of each, and saves them. This is the
 * simplest way to change rows with a report. It needs no window.
 *
 * To build and start it in the folder of the project, where ./run has made the sample database:
 *
 *     cc examples/restock.c $(pkg-config --cflags --libs orvex) -o restock && ./restock build/sample.db */
#include <locale.h>
#include <stdio.h>
#include <stdlib.h>

#include <orvex/database.h>
#include <orvex/items.h>
#include <orvex/properties.h>
#include <orvex/report.h>
#include <orvex/rows.h>
#include <orvex/transaction.h>

/* The report: its columns, and how rows are retrieved and saved. :least is the value that the program gives to
 * vxRetrieve(). Only the column with update=yes is saved. The column with key=yes identifies a row. */
static const char16_t definition[] =
    u"release 10;"
    u"table(column=(type=long key=yes name=id dbname=\"id\")"
    u"      column=(type=char(40) name=name dbname=\"name\")"
    u"      column=(type=long update=yes name=stock dbname=\"stock\")"
    u"      arguments=((\"least\", number))"
    u"      retrieve=\"select id, name, stock from products where stock < :least order by name\" update=\"products\")";

enum { NAME = 2, STOCK = 3 }; /* columns, counted from 1 */

/* Prints a text of the library as UTF-8. The library uses UTF-16. */
static void print(FILE *file, const char16_t *text) {
    char character[16];
    mbstate_t state = {0};
    for (; *text; ++text) fwrite(character, 1, c16rtomb(character, *text, &state), file);
}

/* Prints what has failed and the reason that the database gives, and ends the program. Without a transaction, prints why
 * the last connection could not be opened. */
static void fail(const char *what, VX_HANDLE transaction) {
    char16_t reason[200] = u"";
    vxTransError(transaction, reason, 200);
    fprintf(stderr, "%s: ", what);
    print(stderr, reason);
    fprintf(stderr, "\n");
    exit(1);
}

int main(int count, char **words) {
    char16_t file[1000] = u"";
    mbstate_t state = {0};
    setlocale(LC_CTYPE, "C.UTF-8"); /* for print(), and for the file name below */
    if (count != 2) return fprintf(stderr, "restock DATABASE\n"), 1;
    /* Convert the file name to UTF-16. */
    for (size_t i = 0, length = 0; length < 999; ++length) {
        const size_t bytes = mbrtoc16(file + length, words[1] + i, MB_CUR_MAX, &state);
        if (bytes == 0) break; /* the end */
        if (bytes != (size_t)-3) i += bytes < 8 ? bytes : 1; /* -3: the second half of a character such as an emoji */
    }

    const VX_HANDLE database = vxTransConnect(u"SQLite", 0, 0, 0, file, 0, 0, 0);
    const VX_HANDLE report = vxCompile(definition, 0, 0, 0);
    if (!database) fail("There is no such database", 0);
    vxInstanceInit(report);
    vxSetTrans(report, database);

    const double least = 50;
    const VX_ARG_VALUE argument = {2, -1, &least}; /* 2: a number; -1: a single value and not a list */
    const VX_ARG_VALUES arguments = {1, &argument};
    const int rows = vxRetrieve(report, &arguments, 0);
    if (rows < 0) fail("The products cannot be read", database);

    for (int row = 1; row <= rows; ++row) {
        char16_t name[41] = u"";
        double stock = 0;
        vxGetItemString(report, row, NAME, name, 40, 0, 0);
        vxGetItemDouble(report, row, STOCK, &stock, 0, 0);
        const int32_t more = (int32_t)stock + 100;
        vxSetItemLong(report, row, STOCK, &more);
        print(stdout, name);
        printf(": %.0f, now %d\n", stock, more);
    }

    /* A report can evaluate any expression, such as the sum of a column. */
    const char16_t *sum = vxDescribe(report, u"evaluate(\"sum(stock for all)\", 1)");
    printf("%d products changed, in stock now: ", vxOpModifiedCount(report));
    print(stdout, sum);
    printf("\n");
    vxStgFree(report, sum);

    /* This program ends if the commit fails. If your program goes on after that, the last argument of vxOpUpdate() must be
     * 1: see orvex/transaction.h. */
    if (vxOpUpdate(report, 0, 0) != 0 || vxTransCommit(database) != 0) fail("Nothing was changed", database);
    vxFree(report);
    vxTransDisconnect(database);
    return 0;
}
