/* A program for entering orders. Its window shows two reports: a form for the order (order.orvex), and below it the list
 * of its lines (order_lines.orvex). Both reports use the same transaction, so an order is saved with all its lines or not
 * at all.
 *
 * To build and start it in the folder of the project, where ./run has made the sample database:
 *
 *     cc examples/order_entry.c $(pkg-config --cflags --libs orvex) -o order_entry
 *     ./order_entry build/sample.db examples          to enter a new order
 *     ./order_entry build/sample.db examples 17       to change order 17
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

/* Sizes in pixels */
enum { WIDTH = 740, HEIGHT = 544, FORM_HEIGHT = 247 };
/* Positions of columns in three reports: the lines of an order, the order itself, and the list of products. The library
 * counts columns and rows from 1. */
enum { LINE_ORDER = 1, LINE_NUMBER, LINE_PRODUCT, LINE_QUANTITY, LINE_PRICE, ORDER_ID = 1, PRODUCT_PRICE = 3 };
/* Messages of vxSendMessage() for Alt and a letter; see orvex/control.h. */
enum { GET_LETTER = 1347, PRESS_LETTER = 1349 };

static VX_HANDLE database; /* the transaction of both reports */
static VX_HANDLE frame, order, lines; /* the window of the program, and the reports in it */
static const char *folder; /* the folder with the definitions of the reports */

/* Texts */

/* Converts UTF-8, as in files and on the command line, to UTF-16, which the library uses. `size` counts characters. */
static void toUtf16(char16_t *wide, size_t size, const char *text) {
    char *from = (char *)text, *to = (char *)wide;
    size_t left = strlen(text), space = (size - 1) * sizeof *wide;
    const iconv_t conversion = iconv_open("UTF-16LE", "UTF-8");
    iconv(conversion, &from, &left, &to, &space);
    iconv_close(conversion);
    *(char16_t *)to = 0;
}

static void showMessage(const char16_t *title, const char16_t *text) { vxAskPerson(frame, title, text, VX_BOX_OK); }

/* Makes a report from the definition NAME.orvex, and connects it to the transaction. Returns 0 if that fails. */
static VX_HANDLE openReport(const char *name) {
    static char text[100000];
    static char16_t wide[100000];
    char path[1000];
    char16_t wideFolder[1000], error[256] = u"";
    const char16_t *const folders[1] = {wideFolder};
    snprintf(path, sizeof path, "%s/%s.orvex", folder, name);
    FILE *file = fopen(path, "rb");
    if (!file) return fprintf(stderr, "%s cannot be read.\n", path), (VX_HANDLE)0;
    text[fread(text, 1, sizeof text - 1, file)] = 0;
    fclose(file);
    toUtf16(wide, sizeof text, text);

    const VX_HANDLE report = vxCompile(wide, error, 0, 0);
    if (!report) return showMessage(u"This is no report", error), (VX_HANDLE)0;
    toUtf16(wideFolder, 1000, folder);
    vxSetLibrary(report, folders, 1); /* the folder also has the reports that are shown as drop-down lists */
    vxSetTrans(report, database);
    vxInstanceInit(report);
    return report;
}

/* Shows a report as a part of the window. From now on, the program uses the returned handle for this report. */
static VX_HANDLE showReport(const char *name, int top, int height, int id) {
    const VX_HANDLE report = openReport(name);
    const uint32_t style = VX_CHILD | VX_VISIBLE | VX_SCROLLS_DOWN;
    return report ? vxCreateWindow(0, 0, style, 0, top, WIDTH, height, frame, id, 0, report) : 0;
}

/* Retrieves the rows for the order with this number, and returns how many there are. */
static int retrieve(VX_HANDLE report, double number) {
    const VX_ARG_VALUE argument = {2, -1, &number}; /* 2: a number; -1: a single value and not a list */
    const VX_ARG_VALUES arguments = {1, &argument};
    return vxRetrieve(report, &arguments, 0);
}

/* Rows */

/* Adds an empty line after this row if it is the last one, so that the user can always choose another product. A new row
 * is only saved if one of its items was changed. */
static void keepEmptyLineAfter(int row) {
    if (row == vxOpRowCount(lines)) vxOpInsertRow(lines, 0, 0);
}

/* Sets the price of a line after the user has chosen a product. The drop-down list is a report that also has the prices.
 * If the user has removed the product, the price becomes null. */
static void onProductChosen(int row, const char16_t *id) {
    const VX_HANDLE products = vxOpGetChildWindow(lines, u"product_id");
    char16_t condition[40] = u"id = ";
    double price = 0;
    for (size_t i = 0; id[i] && i < 20; ++i) condition[5 + i] = id[i];
    const int found = vxFind(products, condition, 1, vxOpRowCount(products));
    const int isPriced = found > 0 && vxGetItemDouble(products, found, PRODUCT_PRICE, &price, 0, 0) == 0;
    vxSetItemDouble(lines, row, LINE_PRICE, isPriced ? &price : 0);
    keepEmptyLineAfter(row);
}

/* Checks that each product has only one line. Otherwise shows a message, and returns 0.
 *
 * This is checked when the order is saved, and not when a product is chosen: users who choose with the arrow keys or type
 * the first letters pass other products on the way. */
static int hasEachProductOnce(void) {
    double product = 0, other = 0;
    for (int row = 2; row <= vxOpRowCount(lines); ++row) {
        if (vxGetItemDouble(lines, row, LINE_PRODUCT, &product, 0, 0) != 0) continue;
        for (int before = 1; before < row; ++before) {
            if (vxGetItemDouble(lines, before, LINE_PRODUCT, &other, 0, 0) != 0 || other != product) continue;
            vxSetCurrentRowCol(lines, row, LINE_PRODUCT);
            vxSetFocus(lines);
            showMessage(u"Order entry", u"This product has a line already.");
            return 0;
        }
    }
    return 1;
}

/* Checks that all required fields have a value. Otherwise shows a message, goes to the empty field, and returns 0. */
static int isComplete(VX_HANDLE report, int onlyChangedRows) {
    int row = 1, column = 1;
    VX_NAME name;
    vxFindRequired(report, 0, &row, &column, &name, onlyChangedRows);
    if (row == 0) return 1;
    showMessage(u"The order is not saved", u"A field is still empty.");
    vxSetCurrentRowCol(report, row, column);
    vxSetFocus(report);
    return 0;
}

/* Gives each new line the number of the order, and the next free line number. Other users may have added lines, so the
 * last line number is first read from the database. */
static void numberLines(void) {
    double number = 0, line = 0, shown = 0;
    const VX_HANDLE stored = openReport("order_lines");
    vxGetItemDouble(order, 1, ORDER_ID, &number, 0, 0);
    vxGetItemDouble(stored, retrieve(stored, number), LINE_NUMBER, &line, 0, 0);
    vxFree(stored);
    for (int row = 1; row <= vxOpRowCount(lines); ++row) {
        if (vxGetItemStatus(lines, row, 0, 0) == 3) { /* a new row with changes */
            ++line;
            vxSetItemDouble(lines, row, LINE_ORDER, &number);
            vxSetItemDouble(lines, row, LINE_NUMBER, &line);
        } else if (vxGetItemDouble(lines, row, LINE_NUMBER, &shown, 0, 0) == 0 && shown > line)
            line = shown;
    }
}

/* Stores what the user has typed in the rows of both reports. Returns 0 if one of the texts is not valid.
 *
 * Then deletes the lines without a product, except the last line. There are such lines if the user has looked through the
 * products without choosing one. */
static int acceptTexts(void) {
    double product = 0;
    if (vxOpAcceptText(order) != 1 || vxOpAcceptText(lines) != 1) return 0;
    for (int row = vxOpRowCount(lines) - 1; row > 0; --row)
        if (vxGetItemDouble(lines, row, LINE_PRODUCT, &product, 0, 0) != 0) vxOpDeleteRow(lines, row);
    return 1;
}

/* Returns 1 if there is anything to save, or if a text is not valid. */
static int hasChanges(void) {
    return !acceptTexts() || vxOpModifiedCount(order) + vxOpModifiedCount(lines) + vxOpDeletedCount(lines) > 0;
}

/* Saves the order and its lines. Returns 0 if that fails, after the user has seen a message.
 *
 * The third argument of vxOpUpdate() is 1, so all changes count as unsaved until vxClearOriginalValues() is called after
 * the commit. If something fails before this call, the user can correct the mistake and save again. If a statement
 * fails, the report itself shows the message of the database. */
static int save(void) {
    char16_t reason[300] = u"";
    /* Check both reports before saving the first one: accepting a text in one of them can change the other. */
    if (!acceptTexts() || !isComplete(order, 0) || !isComplete(lines, 1) || !hasEachProductOnce()) return 0;
    if (vxOpUpdate(order, 0, 1) != 0) return vxTransRollback(database), 0;
    numberLines(); /* a new order has just got its number from the database */
    if (vxOpUpdate(lines, 0, 1) != 0) return vxTransRollback(database), 0;
    if (vxTransCommit(database) != 0) {
        vxTransError(database, reason, 300);
        vxTransRollback(database);
        showMessage(u"The order is not saved", reason);
        return 0;
    }
    vxClearOriginalValues(order);
    vxClearOriginalValues(lines);
    return 1;
}

/* Prints the invoice of the order to a PDF file in the working folder. The invoice is a third report, without a window. */
static void printInvoice(void) {
    char name[40], folder[900] = "", text[1000];
    char16_t wide[1000];
    double number = 0;
    const VX_HANDLE invoice = openReport("invoice");
    if (!invoice) return;
    vxGetItemDouble(order, 1, ORDER_ID, &number, 0, 0);
    snprintf(name, sizeof name, "Invoice %.0f.pdf", number);
    snprintf(text, sizeof text, "orvex.print.filename=\"%s\"", name);
    toUtf16(wide, 1000, text);
    vxModify(invoice, wide);
    const int rows = retrieve(invoice, number);
    const int isPrinted = rows > 0 && vxPrintObject(invoice, 0, 0) == 0;
    snprintf(text, sizeof text, "It is in %s/%s", getcwd(folder, sizeof folder) ? folder : ".", name);
    toUtf16(wide, 1000, text);
    showMessage(u"Invoice", isPrinted ? wide : rows == 0 ? u"The order has no lines yet." : u"It cannot be printed.");
    vxFree(invoice);
}

/* Events */

static int isNamed(const char16_t *name, const char16_t *wanted) {
    while (*name && *name == *wanted) ++name, ++wanted;
    return *name == *wanted;
}

/* Handles an event of one of the reports. orvex/events.h lists the events with their arguments and answers; vxSetRC() sets
 * the answer. */
static void onEvent(VX_HANDLE report, int event) {
    const intptr_t *const arguments = vxGetNotifyArgs(report);
    switch (event) {
        case VX_EVENT_TAB_OUT: /* after the last field of a report, Tab leads to the other report */
        case VX_EVENT_BACK_TAB_OUT: /* so does Shift+Tab before the first field */
            vxSetFocus(report == order ? lines : order);
            break;
        case VX_EVENT_ENTER_KEY: {
            /* Enter leads from a product to its quantity, and then to the quantity in the next line. If the next line is
             * the empty last one, Enter leads to its product instead. */
            const int row = vxOpGetRow(lines), last = vxOpRowCount(lines);
            const int isProduct = vxOpGetColumn(lines) == LINE_PRODUCT;
            if (report != lines || (isProduct ? row == last : row + 1 < last)) break;
            vxSetCurrentRowCol(lines, isProduct ? row : last, isProduct ? LINE_QUANTITY : LINE_PRODUCT);
            vxSetRC(lines, 1);
            break;
        }
        case VX_EVENT_ITEM_CHANGED: /* arguments: row, object, text, column */
            if (report == lines && arguments[3] == LINE_PRODUCT)
                onProductChosen((int)arguments[0], (const char16_t *)arguments[2]);
            break;
        case VX_EVENT_ITEM_REJECTED:
            /* Arguments: row, object, text. Answer 2 accepts an empty text in a required field, so that the user can fill
             * in the fields in any order. save() checks them. */
            if (*(const char16_t *)arguments[2] == 0) vxSetRC(report, 2);
            break;
        case VX_EVENT_SYSTEM_CHARACTER: { /* Alt and a letter that this report does not use; perhaps the other one does */
            const intptr_t letter = vxSendMessage(report, GET_LETTER, 0, 0);
            if (vxSendMessage(report == order ? lines : order, PRESS_LETTER, letter, 0)) vxSetRC(report, 1);
            break;
        }
        case VX_EVENT_BUTTON_CLICKING: { /* arguments: row, object; answer 1 prevents the button's own action */
            const char16_t *const button = (const char16_t *)arguments[1];
            if (isNamed(button, u"save")) save(), vxSetRC(report, 1);
            if (isNamed(button, u"invoice") && save()) printInvoice();
            if (isNamed(button, u"remove")) keepEmptyLineAfter(vxOpGetRow(lines)); /* the button then deletes this row */
            break;
        }
    }
}

/* Asks the user whether to save the changes, if there are any. Returns 0 if the window must stay open. */
static int mayClose(void) {
    if (!hasChanges()) return 1;
    const int answer = vxAskPerson(frame, u"Order entry", u"Save the changes?", VX_BOX_YES_NO_CANCEL);
    return answer == VX_ANSWER_NO || (answer == VX_ANSWER_YES && save());
}

/* Handles the messages of the window. The events of the reports arrive as VX_COMMAND. */
static intptr_t procedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    switch (message) {
        case VX_COMMAND:
            onEvent((VX_HANDLE)value, (int)(word >> 16 & 0xFFFF));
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
    toUtf16(file, 1000, words[1]);
    database = vxTransConnect(u"SQLite", 0, 0, 0, file, 0, 0, 0);
    if (!database) return fprintf(stderr, "%s is no database.\n", words[1]), 1;

    frame = vxMakeWindow(u"Order entry", WIDTH, HEIGHT, procedure);
    order = showReport("order", 0, FORM_HEIGHT, 1);
    lines = showReport("order_lines", FORM_HEIGHT, HEIGHT - FORM_HEIGHT, 2);
    if (!order || !lines) return 1;
    /* Both reports can also be used without this program, and have buttons for that. Here, the buttons of the form are
     * hidden, and the list of lines gets one more button. */
    vxModify(order, u"orvex.footer.height=0");
    vxModify(lines, u"create button(band=footer name=invoice text=\"&Invoice\" x=\"224\" y=\"10\" width=\"90\" "
                    u"height=\"26\" action=\"0\" enabled=yes color=\"3352863\" font.face=\"Arial\" font.height=\"-10\")");
    if (count == 3) {
        vxOpInsertRow(order, 0, 0);
    } else if (retrieve(order, atof(words[3])) < 1 || retrieve(lines, atof(words[3])) < 0) {
        return fprintf(stderr, "There is no order %s.\n", words[3]), 1;
    }
    keepEmptyLineAfter(vxOpRowCount(lines));
    vxShowWindow(frame, 1);
    vxSetFocus(order);
    vxRunMessages(); /* returns after vxQuit() */
    vxTransDisconnect(database);
    return 0;
}
