/* A program with a window in which people enter orders: a form, and the list of its lines below it. Both are reports,
 * order.orvex and order_lines.orvex, and both work on one transaction, so an order is stored with all its lines or not at
 * all.
 *
 *     cc order_entry.c $(pkg-config --cflags --libs orvex) -o order_entry
 *     ./order_entry sample.db examples          a new order
 *     ./order_entry sample.db examples 17       order 17 again
 */
#include <iconv.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <uchar.h>
#include <unistd.h>

#include <orvex/control.h>
#include <orvex/current_item.h>
#include <orvex/database.h>
#include <orvex/events.h>
#include <orvex/items.h>
#include <orvex/library.h>
#include <orvex/print.h>
#include <orvex/properties.h>
#include <orvex/report.h>
#include <orvex/rows.h>
#include <orvex/transaction.h>
#include <orvex/windows.h>

enum { WIDTH = 740, HEIGHT = 544, FORM_HEIGHT = 247 };
enum { LINE_ORDER = 1, LINE_NUMBER, LINE_PRODUCT, LINE_QUANTITY, LINE_PRICE, ORDER_ID = 1, PRODUCT_PRICE = 3 }; /* columns */
enum { TELL_LETTER = 1347, PRESS_LETTER = 1349 }; /* messages to a report, about Alt and a letter */

static VX_HANDLE database, frame, order, lines;
static const char *folder; /* with the definitions */

/* Texts. Files and the command line hold UTF-8, the library takes UTF-16. */

static void widen(char16_t *wide, size_t size, const char *text) {
    char *from = (char *)text, *to = (char *)wide;
    size_t left = strlen(text), room = (size - 1) * sizeof *wide;
    const iconv_t conversion = iconv_open("UTF-16LE", "UTF-8");
    iconv(conversion, &from, &left, &to, &room);
    iconv_close(conversion);
    *(char16_t *)to = 0;
}

static void tell(const char16_t *title, const char16_t *text) { vxAskPerson(frame, title, text, VX_BOX_OK); }

/* Compiles folder/NAME.orvex and lets it work on the transaction. 0 when that fails. */
static VX_HANDLE openReport(const char *name) {
    static char text[100000];
    static char16_t wide[100000];
    char path[1000];
    char16_t place[1000], error[256] = u"";
    const char16_t *const folders[1] = {place};
    snprintf(path, sizeof path, "%s/%s.orvex", folder, name);
    FILE *file = fopen(path, "rb");
    if (!file) return fprintf(stderr, "%s cannot be read.\n", path), (VX_HANDLE)0;
    text[fread(text, 1, sizeof text - 1, file)] = 0;
    fclose(file);
    widen(wide, sizeof text, text);

    const VX_HANDLE report = vxCompile(wide, error, 0, 0);
    if (!report) return tell(u"This is no report", error), (VX_HANDLE)0;
    widen(place, 1000, folder);
    vxSetLibrary(report, folders, 1); /* where the lists are that its fields choose from */
    vxSetTrans(report, database);
    vxInstanceInit(report);
    return report;
}

/* The report as a part of the window. From now on the handle of the part stands for the report. */
static VX_HANDLE show(const char *name, int top, int height, int id) {
    const VX_HANDLE report = openReport(name);
    const uint32_t style = VX_CHILD | VX_VISIBLE | VX_SCROLLS_DOWN;
    return report ? vxCreateWindow(0, 0, style, 0, top, WIDTH, height, frame, id, 0, report) : 0;
}

static int retrieve(VX_HANDLE report, double number) {
    const VX_ARG_VALUE argument = {2, -1, &number}; /* 2: a number */
    const VX_ARG_VALUES arguments = {1, &argument};
    return vxRetrieve(report, &arguments, 0);
}

/* Rows */

/* There always is an empty line to choose a product in. Rows that nobody changed are no changes, and are not stored. */
static void keepEmptyLineBehind(int row) {
    if (row == vxOpRowCount(lines)) vxOpInsertRow(lines, 0, 0);
}

/* The price comes from the list that the field shows; without a product there is none. */
static void productChosen(int row, const char16_t *id) {
    const VX_HANDLE products = vxOpGetChildWindow(lines, u"product_id");
    char16_t condition[40] = u"id = ";
    double price = 0;
    for (size_t i = 0; id[i] && i < 20; ++i) condition[5 + i] = id[i];
    const int found = vxFind(products, condition, 1, vxOpRowCount(products));
    const int isPriced = found > 0 && vxGetItemDouble(products, found, PRODUCT_PRICE, &price, 0, 0) == 0;
    vxSetItemDouble(lines, row, LINE_PRICE, isPriced ? &price : 0);
    keepEmptyLineBehind(row);
}

/* One line for each product. People pass others on the way to the one they want, by its letters or with the arrow keys, so
 * only the order as a whole can be checked. */
static int hasProductsOnce(void) {
    double product = 0, other = 0;
    for (int row = 2; row <= vxOpRowCount(lines); ++row) {
        if (vxGetItemDouble(lines, row, LINE_PRODUCT, &product, 0, 0) != 0) continue;
        for (int before = 1; before < row; ++before) {
            if (vxGetItemDouble(lines, before, LINE_PRODUCT, &other, 0, 0) != 0 || other != product) continue;
            vxSetCurrentRowCol(lines, row, LINE_PRODUCT);
            vxSetFocus(lines);
            tell(u"Order entry", u"This product has a line already.");
            return 0;
        }
    }
    return 1;
}

/* Leads to the first field that still needs a value. */
static int isComplete(VX_HANDLE report, int onlyChangedRows) {
    int row = 1, column = 1;
    VX_NAME name;
    vxFindRequired(report, 0, &row, &column, &name, onlyChangedRows);
    if (row == 0) return 1;
    tell(u"The order is not saved", u"A field is still empty.");
    vxSetCurrentRowCol(report, row, column);
    vxSetFocus(report);
    return 0;
}

/* New lines get the number of their order, and go on behind the last one, in the database or still shown here. */
static void numberLines(void) {
    double number = 0, line = 0, shown = 0;
    const VX_HANDLE stored = openReport("order_lines");
    vxGetItemDouble(order, 1, ORDER_ID, &number, 0, 0);
    vxGetItemDouble(stored, retrieve(stored, number), LINE_NUMBER, &line, 0, 0);
    vxFree(stored);
    for (int row = 1; row <= vxOpRowCount(lines); ++row) {
        if (vxGetItemStatus(lines, row, 0, 0) == 3) { /* new, and somebody filled it in */
            ++line;
            vxSetItemDouble(lines, row, LINE_ORDER, &number);
            vxSetItemDouble(lines, row, LINE_NUMBER, &line);
        } else if (vxGetItemDouble(lines, row, LINE_NUMBER, &shown, 0, 0) == 0 && shown > line)
            line = shown;
    }
}

/* What stands in a field belongs to its row only when the field takes it. Whoever looked through the products and thought
 * better of it left an empty line above the last one. */
static int takeAll(void) {
    double product = 0;
    if (vxOpAcceptText(order) != 1 || vxOpAcceptText(lines) != 1) return 0;
    for (int row = vxOpRowCount(lines) - 1; row > 0; --row)
        if (vxGetItemDouble(lines, row, LINE_PRODUCT, &product, 0, 0) != 0) vxOpDeleteRow(lines, row);
    return 1;
}

static int hasChanges(void) {
    return !takeAll() || vxOpModifiedCount(order) + vxOpModifiedCount(lines) + vxOpDeletedCount(lines) > 0;
}

/* Both reports keep their changes marked until the database has all of them for good, so a failure loses nothing: people
 * mend what is wrong and save again. A report itself tells them what its statements met. */
static int save(void) {
    char16_t reason[300] = u"";
    /* Before the first one is sent: what is typed in one report may change the other. */
    if (!takeAll() || !isComplete(order, 0) || !isComplete(lines, 1) || !hasProductsOnce()) return 0;
    if (vxOpUpdate(order, 0, 1) != 0) return vxTransRollback(database), 0;
    numberLines();
    if (vxOpUpdate(lines, 0, 1) != 0) return vxTransRollback(database), 0;
    if (vxTransCommit(database) != 0) {
        vxTransError(database, reason, 300);
        vxTransRollback(database);
        tell(u"The order is not saved", reason);
        return 0;
    }
    vxClearOriginalValues(order);
    vxClearOriginalValues(lines);
    return 1;
}

/* The invoice is a report of its own, which nobody sees on the screen. It becomes a PDF in the working folder. */
static void printInvoice(void) {
    char name[40], folder[900] = "", text[1000];
    char16_t wide[1000];
    double number = 0;
    const VX_HANDLE invoice = openReport("invoice");
    if (!invoice) return;
    vxGetItemDouble(order, 1, ORDER_ID, &number, 0, 0);
    snprintf(name, sizeof name, "Invoice %.0f.pdf", number);
    snprintf(text, sizeof text, "orvex.print.filename=\"%s\"", name);
    widen(wide, 1000, text);
    vxModify(invoice, wide);
    const int rows = retrieve(invoice, number);
    const int isPrinted = rows > 0 && vxPrintObject(invoice, 0, 0) == 0;
    snprintf(text, sizeof text, "It is in %s/%s", getcwd(folder, sizeof folder) ? folder : ".", name);
    widen(wide, 1000, text);
    tell(u"Invoice", isPrinted ? wide : rows == 0 ? u"The order has no lines yet." : u"It cannot be printed.");
    vxFree(invoice);
}

/* Events */

static int isNamed(const char16_t *name, const char16_t *wanted) {
    while (*name && *name == *wanted) ++name, ++wanted;
    return *name == *wanted;
}

static void hear(VX_HANDLE report, int event) {
    const intptr_t *const arguments = vxGetNotifyArgs(report);
    switch (event) {
        case VX_EVENT_TAB_OUT: /* behind the last field of the form come the lines, and before them the form */
        case VX_EVENT_BACK_TAB_OUT:
            vxSetFocus(report == order ? lines : order);
            break;
        case VX_EVENT_ENTER_KEY: { /* from a product to its quantity, then down, and into the empty line to its product */
            const int row = vxOpGetRow(lines), last = vxOpRowCount(lines), isProduct = vxOpGetColumn(lines) == LINE_PRODUCT;
            if (report != lines || (isProduct ? row == last : row + 1 < last)) break;
            vxSetCurrentRowCol(lines, isProduct ? row : last, isProduct ? LINE_QUANTITY : LINE_PRODUCT);
            vxSetRC(lines, 1);
            break;
        }
        case VX_EVENT_ITEM_CHANGED: /* row, object, text, column */
            if (report == lines && arguments[3] == LINE_PRODUCT)
                productChosen((int)arguments[0], (const char16_t *)arguments[2]);
            break;
        case VX_EVENT_ITEM_REJECTED: /* row, object, text; 2: what is empty is taken, and asked for when people save */
            if (*(const char16_t *)arguments[2] == 0) vxSetRC(report, 2);
            break;
        case VX_EVENT_SYSTEM_CHARACTER: { /* Alt and a letter that belongs to the other report */
            const intptr_t letter = vxSendMessage(report, TELL_LETTER, 0, 0);
            if (vxSendMessage(report == order ? lines : order, PRESS_LETTER, letter, 0)) vxSetRC(report, 1);
            break;
        }
        case VX_EVENT_BUTTON_CLICKING: { /* row, object; 1: the report itself does nothing */
            const char16_t *const button = (const char16_t *)arguments[1];
            if (isNamed(button, u"save")) save(), vxSetRC(report, 1);
            if (isNamed(button, u"invoice") && save()) printInvoice();
            if (isNamed(button, u"remove")) keepEmptyLineBehind(vxOpGetRow(lines));
            break;
        }
    }
}

static int mayClose(void) {
    if (!hasChanges()) return 1;
    const int answer = vxAskPerson(frame, u"Order entry", u"Save the changes?", VX_BOX_YES_NO_CANCEL);
    return answer == VX_ANSWER_NO || (answer == VX_ANSWER_YES && save());
}

/* The messages of the window. Reports in it send their events as VX_COMMAND. */
static intptr_t procedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    switch (message) {
        case VX_COMMAND:
            hear((VX_HANDLE)value, (int)(word >> 16 & 0xFFFF));
            return 0;
        case VX_SIZED: {
            const int width = value & 0xFFFF, height = value >> 16 & 0xFFFF;
            vxMoveWindow(order, 0, 0, width, FORM_HEIGHT);
            vxMoveWindow(lines, 0, FORM_HEIGHT, width, height - FORM_HEIGHT);
            return 0;
        }
        case VX_CLOSE:
            if (mayClose()) vxDestroyWindow(window);
            return 0;
        case VX_DESTROYED:
            vxQuit(0);
            return 0;
        default:
            return vxDefaultProcedure(window, message, word, value);
    }
}

int main(int count, char **words) {
    char16_t file[1000];
    if (count < 3) return fprintf(stderr, "order_entry DATABASE FOLDER [NUMBER]\n"), 2;
    folder = words[2];
    widen(file, 1000, words[1]);
    database = vxTransConnect(u"SQLite", 0, 0, 0, file, 0, 0, 0);
    if (!database) return fprintf(stderr, "%s is no database.\n", words[1]), 1;

    frame = vxMakeWindow(u"Order entry", WIDTH, HEIGHT, procedure);
    order = show("order", 0, FORM_HEIGHT, 1);
    lines = show("order_lines", FORM_HEIGHT, HEIGHT - FORM_HEIGHT, 2);
    if (!order || !lines) return 1;
    /* Both definitions are also used alone. Here the form needs no buttons, and the lines get another one. */
    vxModify(order, u"orvex.footer.height=0");
    vxModify(lines, u"create button(band=footer name=invoice text=\"&Invoice\" x=\"224\" y=\"10\" width=\"90\" "
                    u"height=\"26\" action=\"0\" enabled=yes color=\"3352863\" font.face=\"Arial\" font.height=\"-10\")");
    if (count == 3) {
        vxOpInsertRow(order, 0, 0);
    } else if (retrieve(order, atof(words[3])) < 1 || retrieve(lines, atof(words[3])) < 0) {
        return fprintf(stderr, "There is no order %s.\n", words[3]), 1;
    }
    keepEmptyLineBehind(vxOpRowCount(lines));
    vxShowWindow(frame, 1);
    vxSetFocus(order);
    vxRunMessages(); /* until vxQuit */
    vxTransDisconnect(database);
    return 0;
}
