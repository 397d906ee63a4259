/* Stores a price list in memory instead of a file. The program lists the reports in a folder, retrieves the rows of one of
 * them, and changes a price. Then it turns the report into bytes, and makes a new report from these bytes.
 *
 * To build and start it in the folder of the project, where ./run has made the sample database:
 *
 *     cc examples/price_list.c $(pkg-config --cflags --libs orvex) -o price_list && ./price_list */
#include <locale.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <orvex/database.h>
#include <orvex/events.h>
#include <orvex/items.h>
#include <orvex/properties.h>
#include <orvex/report.h>
#include <orvex/rows.h>
#include <orvex/services.h>
#include <orvex/storage.h>
#include <orvex/transaction.h>

static const char16_t *const library = u"examples"; /* a folder with reports */
static VX_SERVICES *services;

enum { NAME = 2, PRICE = 5 }; /* columns, counted from 1 */

static void fail(const char *what) {
    fprintf(stderr, "%s\n", what);
    exit(1);
}

/* Prints a text of the library as UTF-8. The library uses UTF-16. */
static void print(const char16_t *text) {
    char character[16];
    mbstate_t state = {0};
    for (; *text; ++text) fwrite(character, 1, c16rtomb(character, *text, &state), stdout);
}

/* Receives the events of the report. The code of an event is event >> 16. */
static void onEvent(VX_HANDLE report, unsigned message, uintptr_t event, VX_HANDLE sender, void *context) {
    (void)message, (void)sender, (void)context;
    if (event >> 16 == VX_EVENT_RETRIEVE_END) printf("%d products came\n", (int)vxGetNotifyArgs(report)[0]);
}

/* Prints the names of the reports in the folder, and when they were changed. */
static void listLibrary(void) {
    int length = 0;
    if (!services->table->GetLibraryDirectoryLength(services, library, &length)) fail("Call this where the examples are");
    char16_t *entries = malloc((size_t)(length + 1) * sizeof *entries);
    services->table->GetLibraryDirectory(services, library, entries, length + 1);
    print(entries);
    printf("\n");
    free(entries);
}

static void printPrice(VX_HANDLE report, int row) {
    char16_t name[41] = u"", price[40] = u"";
    VX_DECIMAL decimal;
    vxGetItemString(report, row, NAME, name, 40, 0, 0);
    vxGetItemDecimal(report, row, PRICE, &decimal, 0, 0);
    services->table->DecimalToText(services, &decimal, price, NULL);
    print(name);
    printf(": ");
    print(price);
    printf("\n");
}

/* Returns the report with its rows as bytes. The caller frees them. */
static void *bytesOf(VX_HANDLE report, int *length) {
    VX_STORAGE *storage = NULL;
    vxStgCreateInMemory(u"prices", 0, 0, &storage);
    const char16_t *definition = vxDescribe(report, u"orvex.syntax");
    if (!vxSaveStorage(storage, definition, report) || vxSaveDataStorage(storage, report) != 0) fail("It cannot be kept");
    vxStgFree(report, definition);
    void *block = vxStgSaveToMemory(storage, report, length);
    void *bytes = memcpy(malloc((size_t)*length), block, (size_t)*length); /* a copy, because the report owns the block */
    vxFreeBlob(report, block);
    storage->table->Release(storage);
    return bytes;
}

/* Makes a new report from the bytes of bytesOf(). */
static VX_HANDLE reportFrom(const void *bytes, int length) {
    VX_STORAGE *storage = NULL;
    if (vxStgOpenFromMemory(bytes, length, NULL, 0, NULL, 0, &storage) < 0) fail("These bytes are no report");
    const VX_HANDLE report = vxLoadStorage(storage, NULL);
    vxInstanceInit(report);
    vxLoadDataStorage(storage, report, 0);
    storage->table->Release(storage);
    return report;
}

int main(void) {
    setlocale(LC_CTYPE, "C.UTF-8"); /* for print() */
    services = CreateExternalFunctions();
    listLibrary();

    const VX_HANDLE database = vxTransConnect(u"SQLite", 0, 0, 0, u"build/sample.db", 0, 0, 0);
    const VX_HANDLE report = vxLoadLibrary(&library, 1, u"products", NULL);
    if (!database || !report) fail("Call this where the examples and build/sample.db are");
    DS_SetNotifyFunc(report, onEvent);
    vxInstanceInit(report);
    vxSetTrans(report, database);
    vxRetrieve(report, NULL, 0);

    VX_DECIMAL price;
    int isExact = 0;
    services->table->TextToDecimal(services, u"4.35", &price, &isExact);
    if (isExact) vxSetItemDecimal(report, 1, PRICE, &price);

    int length = 0;
    void *bytes = bytesOf(report, &length);
    vxFree(report);
    vxTransDisconnect(database);

    const VX_HANDLE kept = reportFrom(bytes, length);
    printf("%d products were kept\n", vxOpRowCount(kept));
    for (int row = 1; row <= 3; ++row) printPrice(kept, row);
    vxFree(kept);
    free(bytes);
    services->table->Release(services);
    return 0;
}
