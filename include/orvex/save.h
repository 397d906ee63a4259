/* Saving a report as a file: its rows for other programs, or how it looks. */
#ifndef ORVEX_SAVE_H
#define ORVEX_SAVE_H

#include "orvex/export.h"
#include "orvex/types.h"

/* Formats of files. The negative number of one that holds rows asks for a first row with the names of the columns. */
typedef enum VX_SAVE_FORMAT {
    VX_SAVE_EXCEL2 = 1,
    VX_SAVE_TEXT = 2, /* TAB between the values */
    VX_SAVE_CSV = 3,
    VX_SAVE_SYLK = 4,
    VX_SAVE_WKS = 5,
    VX_SAVE_WK1 = 6,
    VX_SAVE_DIF = 7,
    VX_SAVE_DBASE2 = 8,
    VX_SAVE_DBASE3 = 9,
    VX_SAVE_SQL = 10, /* an INSERT for each row */
    VX_SAVE_REPORT = 12, /* definition and rows: vxLoadFile and vxLoadData read it (orvex/storage.h) */
    VX_SAVE_METAFILE = 13,
    VX_SAVE_HTML_TABLE = 14,
    VX_SAVE_EXCEL5 = 15,
    VX_SAVE_HTML_PAGE = 16,
    VX_SAVE_XML = 17, /* in the encoding of its template */
    VX_SAVE_XSLFO = 18, /* formatting objects, always in UTF-16 */
    VX_SAVE_PDF = 19,
    VX_SAVE_EXCEL8 = 20,
    VX_SAVE_ENHANCED_METAFILE = 21
    /* VX_SAVE_EXCEL8 has room for all letters, the two older ones only for those of the code page. 11 and 22 write a file,
     * too. They are there for programs that have these numbers: use the others. */
} VX_SAVE_FORMAT;

/* Encodings of text files */
typedef enum VX_ENCODING {
    VX_ENCODING_CODE_PAGE = 2,
    VX_ENCODING_UTF8 = 4,
    VX_ENCODING_UTF16_LITTLE_ENDIAN = 8, /* also in place of a number that is not here */
    VX_ENCODING_UTF16_BIG_ENDIAN = 9
} VX_ENCODING;

/* Saves a report. A file of this name is replaced once the new one is complete. The answer is the number of rows written,
 * 1 for XML and PDF; -1 when writing failed, -2 when the name or the format is missing. A number that is no format writes
 * text. In a window a missing name or format is asked for. A value that is being typed goes into its row first; what isn't
 * one yet stays in the edit without a word, and the file is written without it.
 *
 * XML has xsi:nil='true' in place of a text that is null, which vxOpImportFile reads as null again. A template for other
 * programs (orvex/templates.h) has if(isnull(street), '', street) in place of street. */
ORVEX_API int vxOpSaveAs(VX_HANDLE report, const char16_t *fileName, int format, int encoding);

/* Saves what a report shows as plain text, a line for each line of objects and a field for each object: with a quote
 * around it and a separator behind it, both of any length or none. Line breaks within a value become blanks unless they
 * are kept. 1, or -1 when writing failed. The first function writes the code page. */
ORVEX_API int vxSaveAsAscii(VX_HANDLE report, const char16_t *fileName, const char16_t *separator, const char16_t *quote,
                            const char16_t *lineEnd, int keepsLineBreaks);
ORVEX_API int vxSaveAsAsciiEncoded(VX_HANDLE report, const char16_t *fileName, const char16_t *separator,
                                   const char16_t *quote, const char16_t *lineEnd, int keepsLineBreaks, int encoding);

/* What the answer of the last export, import or print job doesn't tell: why it failed, as with a template
 * that is no XML, or that a saved file has question marks in place of letters which its code page lacks. Behind
 * vxOpUpdate it tells that nothing was sent, since rows still come: nothing is to be rolled back then. Behind the
 * retrieve of a crosstab it tells that columns were left out, or why there is none. An empty text
 * when there is nothing to tell. It goes back with vxStgFree. */
ORVEX_API const char16_t *vxGetMessageText(VX_HANDLE report);

/* The encoding that the engine's own XML templates and DTDs name, "UTF-16LE". The text stays. */
ORVEX_API const char16_t *vxXMLGetDefaultEncoding(void);

/* The arguments of vxOpSaveAs as message 1305 takes them, by their address. */
typedef struct VX_SAVEAS_REQUEST {
    const char16_t *fileName;
    int32_t format;
    int32_t encoding;
} VX_SAVEAS_REQUEST;

#endif
