/* A simulated application server: the functions of both of its libraries. They record how they are called. */
#include <stdarg.h>
#include <stdint.h>
#include <stdio.h>
#include <string.h>

/* Stands in for the server by writing each description, row and end of results as a line of text
   into testTold, which a test can compare. QelBeginResults starts a new record, QelBindCol stores
   where the values of a column lie, and QelSendData reads them from there for each row. The cs_
   functions keep no record and only check their arguments. */
enum { accepted = 1000, columnsAtMost = 16, longest = 4096 };

/* Points into memory of the caller, which must stay valid until the last row is sent. */
struct Column {
    int type;
    const void* data;
    const int32_t* length;
    const int16_t* indicator;
};
static struct Column columns[columnsAtMost];
static int columnCount;

int testIsInside = 1, testRowsTaken = 100; /* set by the test */
char testTold[longest];

/* Appends to the record and cuts off what does not fit. It returns accepted so that callers can
   pass that on as their own answer. */
static int tell(const char* format, ...) {
    const size_t used = strlen(testTold);
    va_list values;
    va_start(values, format);
    vsnprintf(testTold + used, longest - used, format, values);
    va_end(values);
    return accepted;
}

int QelInQuelan(void) { return testIsInside; }

int QelBeginResults(int count) {
    columnCount = count;
    testTold[0] = 0;
    return tell("%d columns\n", count);
}

int QelDescribeCol(int column, int first, const uint16_t* name, int type, int length, int precision, int scale,
                   int last) {
    (void)first, (void)last;
    return tell("%d %c %d(%d) %d.%d\n", column, name[0], type, length, precision, scale);
}

int QelBindCol(int column, int first, int type, void* data, int size, int32_t* length, int16_t* indicator) {
    (void)first, (void)size;
    columns[column - 1] = (struct Column){type, data, length, indicator};
    return accepted;
}

int QelSendData(void) {
    /* With testRowsTaken at 2, two rows are recorded and the third call returns 0 and records
       nothing. */
    if (testRowsTaken-- == 0) return 0;
    for (int i = 0; i < columnCount; ++i) {
        const struct Column* column = &columns[i];
        const int32_t* numbers = column->data;
        /* Checked first, so the data of a null value is not read. */
        if (*column->indicator == -1)
            tell("null");
        else if (column->type == 10)
            tell("%g", *(const double*)column->data);
        else if (column->type == 9)
            tell("%g", *(const float*)column->data);
        else if (column->type == 8)
            tell("%d", numbers[0]);
        else if (column->type == 12)
            tell("%d:%d", numbers[0], numbers[1]);
        else
            tell("%.*s", *column->length, (const char*)column->data);
        tell(i + 1 < columnCount ? "|" : "\n");
    }
    return accepted;
}

int QelEndResults(int count) { return tell("%d rows\n", count); }

struct Format {
    char name[132];
    int32_t nameLength, type, format, longest, scale, precision, status, count, userType;
    void* locale;
};

int cs_ctx_global(int32_t version, void** context) {
    *context = columns;
    return version == 1100;
}

/* The real server converts the text to a number. Here it remains a text. */
int cs_convert(void* context, const struct Format* from, const char* text, const struct Format* to, char* result,
               int32_t* length) {
    (void)length;
    /* A precision of 5 allows six characters, such as 123.45, but not seven. The context must be
       the address that cs_ctx_global gave out. */
    if (context != columns || from->type != 0 || to->type != 17 || strlen(text) > (size_t)to->precision + 1) return 0;
    strcpy(result, text);
    return 1;
}
