/* A report with a document of a type that only this program knows. The program provides three functions for such documents.
 * With them, the report fills the document with data from its rows, and scripts read its properties and call its methods.
 * Here, the program itself takes the steps that a script would take.
 *
 *     cc examples/stock_sheet.c $(pkg-config --cflags --libs orvex) -o stock_sheet && ./stock_sheet */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <orvex/automation.h>
#include <orvex/documents.h>
#include <orvex/paint.h>
#include <orvex/report.h>

/* The rows are a part of the definition. The OLE object named sheet contains the document. Its target= says which data the
 * document gets from each row: the stock. */
static const char16_t definition[] =
    u"release 10; orvex(units=1) detail(height=20)"
    u" table(column=(type=char(20) name=product dbname=\"product\") column=(type=long name=stock dbname=\"stock\"))"
    u" data(\"Rye crackers\", 480, \"Sea salt flakes\", 340, \"Goat cheese\", 36)"
    u" column(band=detail id=1 x=\"0\" y=\"0\" width=\"200\" height=\"18\")"
    u" ole(name=sheet band=header x=\"0\" y=\"0\" width=\"200\" height=\"100\" clientname=\"Stock\" target=\"stock\")";

/* Fills the document, and returns its new bytes. A document of this type is a text with a number on each line. The report
 * provides its data in the same form, so the characters only have to be copied. */
static const void *fill(VX_HANDLE report, const VX_DOCUMENT *document, const VX_DOCUMENT_DATA *data, int32_t *size) {
    static char lines[1000];
    int32_t length = 0;
    (void)report, (void)document;
    for (const char16_t *at = data->tabText; *at && length < 999; ++at) lines[length++] = (char)*at;
    *size = length;
    return lines;
}

static double total(const VX_DOCUMENT *document) {
    char lines[1001] = "";
    double sum = 0;
    memcpy(lines, document->bytes, document->size < 1000 ? (size_t)document->size : 1000);
    for (char *line = strtok(lines, "\r\n"); line; line = strtok(0, "\r\n")) sum += atof(line);
    return sum;
}

/* Returns 1 if both names are equal. */
static int is(const char16_t *name, const char *wanted) {
    while (*name && *name == (char16_t)*wanted) ++name, ++wanted;
    return *name == 0 && *wanted == 0;
}

/* Reads a property of a document for a script. The only property is Total. */
static int read_property(VX_HANDLE report, const VX_DOCUMENT *document, const char16_t *property, VX_PATH_VALUE *result) {
    (void)report;
    if (!is(property, "Total")) return 0;
    result->type = VX_PATH_REAL;
    result->value.kind = VX_CALL_NUMBER;
    result->value.number = total(document);
    return 1;
}

/* Calls a method of a document for a script. The only method is Boxes(size), which returns how many boxes of this size
 * are needed for the total. */
static int call_method(VX_HANDLE report, const VX_DOCUMENT *document, const char16_t *method, const VX_PATH_VALUE *arguments,
                       int32_t count, VX_PATH_VALUE *result) {
    if (!is(method, "Boxes") || count != 1 || arguments[0].value.number <= 0) return 0;
    read_property(report, document, u"Total", result);
    result->value.number = (int)((result->value.number + arguments[0].value.number - 1) / arguments[0].value.number);
    return 1;
}

int main(void) {
    const VX_DOCUMENT_FUNCTIONS functions = {.fill = fill, .call = call_method, .read = read_property};
    const VX_HANDLE report = vxCompile(definition, 0, 0, 0);
    vxInstanceInit(report);
    vxSetObjectBytes(report, u"sheet", "0", 1); /* only an object that has a document can be filled */
    vxSetDocumentFunctions(report, &functions);

    /* Do the same as a script with report.sheet.object.Total and report.sheet.object.Boxes(24). See orvex/automation.h. */
    VX_OBJECT_STORAGE *const root = vxCreateObjectStorage(report, 0, 0);
    VX_PATH_VALUE sheet, document, value;
    if (vxGetProperty(root, u"sheet", 0, &sheet) != 1 || vxGetProperty(sheet.object, u"object", 0, &document) != 1) return 1;
    if (vxGetProperty(document.object, u"Total", 1, &value) != 1) return 1;
    printf("In stock: %.0f\n", value.value.number);
    const VX_PATH_VALUE size = {.type = VX_PATH_REAL, .value = {.kind = VX_CALL_NUMBER, .number = 24}};
    if (vxInvokeMethod(document.object, u"Boxes", &size, 1, &value) != 1) return 1;
    printf("Boxes of 24: %.0f\n", value.value.number);

    vxDestroyObjectStorage(document.object);
    vxDestroyObjectStorage(sheet.object);
    vxDestroyObjectStorage(root);
    vxFree(report);
    return 0;
}
