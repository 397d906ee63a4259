/*
 * Saves a report to a file in one of the formats listed in a table. vxSaveAsInstance() completes
 * the request with a dialog if needed, picks the entry, finishes the user's edit, brings open
 * documents and rows up to date, and then calls the entry's save function with a SaveTask. Such a
 * function returns a count or a failed status, and can leave a message in the instance. The
 * functions for HTML, stored reports and PDF are here too, while the row formats share one
 * template.
 */
#include "engine/export/save_as.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/documents/documents.h"
#include "engine/export/save_picture.h"
#include "engine/export/save_rows.h"
#include "engine/export/save_xml.h"
#include "engine/export/save_xslfo.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/paper.h"
#include "engine/messages/file_failure.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/export_settings.h"
#include "engine/model/life.h"
#include "engine/print/print_job.h"
#include "engine/props/delegates.h"
#include "engine/storage/storage.h"
#include "engine/web/html/generate.h"
#include "engine/window/dialogs.h"
#include "orvex/save.h"
#include "platform/files/encoded_file.h"
#include "platform/files/long_text.h"
#include "platform/files/output_file.h"
#include "platform/print/pdf_printer.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Makes a function with the signature that the table below needs out of a TableFormat, so each row
// format gets a function pointer of its own without a wrapper written by hand.
template <TableFormat format>
Expected<int> rowsAs(VX_INSTANCE& instance, const SaveTask& task) {
    return saveRows(instance, task, format);
}

// Replaces each character beyond ASCII by its number, such as &#8364; for the euro sign. The file does not name its
// encoding, and without a byte-order mark browsers could choose the wrong one.
std::u16string inAscii(std::u16string_view page) {
    std::u16string ascii;
    for (std::size_t i = 0; i < page.size(); ++i) {
        const char16_t unit = page[i];
        if (unit < 0x80) {
            ascii += unit;
            continue;
        }
        ascii += u"&#";
        appendNumber(ascii, characterAt(page, i));
        ascii += u';';
        // A pair counts as 1 here, which skips its second half. The number written above already
        // stands for both halves.
        i += isSurrogatePair(page, i);
    }
    return ascii;
}

// Writes begin, the title, the body, the rows and end, in this order. The rows are collected apart
// from the page in a LongText, which hands them to the same writer as the title and the body. The
// callers pass only ASCII for begin and end, so these need no conversion.
Expected<int> saveHtml(VX_INSTANCE& instance, const SaveTask& task, PageOptions wish, std::u16string_view begin,
                       std::u16string_view end) {
    LongText rows;
    wish.rows = &rows;
    const PageParts page = vxGenerateHTMLTable(instance, wish);
    // Only UTF-16 files keep characters beyond ASCII as they are. For UTF-8 and code pages each
    // one is written as its number.
    const bool hasMark = task.encoding == Encoding::utf16LittleEndian || task.encoding == Encoding::utf16BigEndian;
    const std::unique_ptr<EncodedFile> file = EncodedFile::replace(task.path, task.encoding);
    const auto write = [&](std::u16string_view text) { return file->write(hasMark ? text : inAscii(text)); };
    // The chain stops at the first step that fails, so finish() is reached only after everything
    // was written. If the file could not be opened, nothing is written at all.
    const bool isWritten = file && file->write(begin) && write(page.title) && write(page.body) && rows.read(write) &&
                           file->write(end) && file->finish();
    return isWritten ? Expected(instance.rows.set->count()) : Status::failed;
}
Expected<int> saveHtmlTable(VX_INSTANCE& instance, const SaveTask& task) {
    return saveHtml(instance, task, {.noInputForm = true, .plainPage = true}, {}, {});
}
Expected<int> saveHtmlPage(VX_INSTANCE& instance, const SaveTask& task) {
    return saveHtml(instance, task, {.allRows = true}, u"<HTML>\n<BODY>\n", u"\n</BODY>\n</HTML>\n");
}

Expected<int> saveStoredReport(VX_INSTANCE& instance, const SaveTask& task) {
    Storage file(StorageFormat::portable);
    const Expected<int> rows = vxSaveFullState(instance, file, RowState::values);
    // The file is written only if the state was stored without failure. The result is then the
    // count that vxSaveFullState() returned.
    return rows && saveStorage(file, task.path) ? rows : Status::failed;
}

// The number in each entry is what callers pass as the format, and formatCalled() searches for it,
// so the order of the entries does not matter for that search. The last entry has neither a name
// nor a file pattern.
constexpr SaveFormat formats[] = {
    {VX_SAVE_CSV, rowsAs<TableFormat::csv>, u"CSV", u"*.csv", {.headers = true, .encoding = true, .isUsual = true}},
    {VX_SAVE_DBASE2, rowsAs<TableFormat::dbase2>, u"Dbase 2", u"*.dbf"},
    {VX_SAVE_DBASE3, rowsAs<TableFormat::dbase3>, u"Dbase 3", u"*.dbf"},
    {VX_SAVE_DIF, rowsAs<TableFormat::dif>, u"DIF", u"*.dif", {.encoding = true}},
    {VX_SAVE_ENHANCED_METAFILE, saveEnhancedMetafile, u"Enhanced Metafile", u"*.emf", {.isUsual = true}},
    {VX_SAVE_EXCEL2, rowsAs<TableFormat::excel2>, u"Excel", u"*.xls", {.headers = true, .needsEdit = true}},
    {VX_SAVE_EXCEL5, rowsAs<TableFormat::excel5>, u"Excel5", u"*.xls", {.headers = true}},
    {VX_SAVE_EXCEL8,
     rowsAs<TableFormat::excel8>,
     u"Excel8 (97 / 2000 / XP / 2003)",
     u"*.xls",
     {.headers = true, .isUsual = true}},
    {VX_SAVE_HTML_TABLE, saveHtmlTable, u"HTML Table", u"*.html;*.htm", {.encoding = true, .isUsual = true}},
    {VX_SAVE_PDF, vxSavePdf, u"PDF", u"*.pdf", {.isUsual = true}},
    {VX_SAVE_REPORT, saveStoredReport, u"Morvaline Report", u"*.vxr", {.isUsual = true}},
    {VX_SAVE_SQL, rowsAs<TableFormat::sql>, u"SQL", u"*.sql", {.encoding = true, .isUsual = true}},
    {VX_SAVE_SYLK, rowsAs<TableFormat::sylk>, u"SYLK", u"*.xls", {.headers = true}},
    {VX_SAVE_TEXT,
     rowsAs<TableFormat::text>,
     u"Text",
     u"*.txt",
     {.headers = true, .encoding = true, .isUsual = true, .needsEdit = true}},
    {VX_SAVE_WKS, rowsAs<TableFormat::wks>, u"WKS", u"*.wks", {.headers = true}},
    {VX_SAVE_WK1, rowsAs<TableFormat::wk1>, u"WK1", u"*.wk1", {.headers = true}},
    {VX_SAVE_METAFILE, saveMetafile, u"Windows Metafile", u"*.wmf"},
    {VX_SAVE_XML, vxSaveAsXML, u"XML", u"*.xml", {.isUsual = true}},
    {VX_SAVE_XSLFO, vxSaveAsXSLFO, u"XSL-FO", u"*.fo"},
    {VX_SAVE_HTML_PAGE, saveHtmlPage},
};

// Returns the format with this number, or the text format for an unknown number.
const SaveFormat& formatCalled(int number) {
    const auto found = std::ranges::find(formats, number, &SaveFormat::number);
    // The second search is used without a check, so the table must keep its entry for
    // VX_SAVE_TEXT.
    return found != std::end(formats) ? *found : *std::ranges::find(formats, int{VX_SAVE_TEXT}, &SaveFormat::number);
}

}  // namespace

Encoding encodingCalled(int number) {
    switch (number) {
        case VX_ENCODING_CODE_PAGE:
            return Encoding::codePage;
        case VX_ENCODING_UTF8:
            return Encoding::utf8;
        case VX_ENCODING_UTF16_BIG_ENDIAN:
            return Encoding::utf16BigEndian;
        // Any number not listed above is taken as UTF-16 little-endian as well.
        default:
            return Encoding::utf16LittleEndian;
    }
}

std::span<const SaveFormat> saveFormats() { return formats; }

Expected<int> vxSaveAsInstance(VX_INSTANCE& instance, SaveRequest request) {
    constexpr int neverAsks = 11;
    // Worked out before the dialog can complete the request, so the end of this function still
    // knows that the caller left something open.
    const bool isOpen = request.fileName.empty() || request.format == 0 || request.format == SaveRequest::usualFormats;
    // Format 11 goes ahead without the dialog, even if there is no file name.
    if (isOpen && request.format != neverAsks && !reportDialogs().askSaveAs(instance, request)) return Status::notSaved;
    // The sign of the format only tells whether headers are wanted: -8 and 8 select the same
    // entry, and -8 adds headers. Clamping comes before std::abs because the absolute value of the
    // smallest int does not fit into an int.
    const SaveFormat& format =
        formatCalled(std::abs(std::clamp(request.format, -SaveRequest::usualFormats, SaveRequest::usualFormats)));
    const Operation operation(instance);
    // The edit is submitted for every format, but a refusal stops only those with needsEdit. The
    // others save the report without it.
    const bool isAccepted = instance.data->edit->acceptEdit(instance);
    checkPinned();
    if (!isAccepted && format.traits.needsEdit) return Status::editRefused;
    syncOpenDocuments(instance);
    checkPinned();
    // Rows that were not retrieved yet would be missing from the file.
    if (!retrieveRest(instance)) return Status::failed;
    const BusyIndicator waiting(instance);
    // An old message would be taken for one from this save, both when the reason of a failure is
    // filled in and when the message is shown at the end.
    instance.messageText = Text();
    takeOutputFailure();  // forget the failure of an earlier file
    const NeededChildren children(instance);
    const Expected<int> saved = format.save(instance, {.path = toUtf8(request.fileName),
                                                       .hasHeaders = request.format < 0,
                                                       .encoding = encodingCalled(request.encoding)});
    checkPinned();
    // A message set by the format itself is kept. The reason from the file is used only if there
    // is none.
    if (!saved && instance.messageText.empty()) instance.messageText = reasonOf(takeOutputFailure());
    // If a nested report could not be read, the save counts as failed even if the file was
    // written.
    if (!children.areRead()) return Status::failed;
    // A saved file can lack something, for example characters that its encoding does not have. Show the message about
    // it if the caller left the file name or the format open.
    if (saved && isOpen && !instance.messageText.empty()) showMessage(instance, instance.messageText);
    return saved;
}

// Saves a report as a PDF. The engine always draws the pages itself, even if the settings name a formatter. If they
// name one, the result is the number of rows instead of 1, and the report is also printed if the settings say so.
Expected<int> vxSavePdf(VX_INSTANCE& instance, const SaveTask& task) {
    VX_INSTANCE& design = designOf(instance);
    const CVX_ExportDataPDF* const settings = design.exports ? design.exports->pdf.get() : nullptr;
    const bool namesFormatter = settings && settings->method == CVX_ExportDataPDF::Method::formatter;
    const bool printsToo = namesFormatter && [&] {
        // The setting is read with row 0 as the row for evaluation, and only while this lambda
        // runs. Without a formatter the lambda is not called at all.
        const EvaluationRow first(design, 0);
        return numberOf(design, settings->print) != 0;
    }();
    // Starts with the report's own print settings and replaces only the printer and the file name.
    PrinterRequest request = printerRequestOf(instance);
    request.printer = pdfPrinterName;
    request.fileName = fromUtf8(task.path);
    const std::unique_ptr<Printer> printer = openPrinter(request);
    if (!printer || vxPrintJob(instance, {.printer = printer.get()}) != Status::ok) return Status::failed;
    checkPinned();
    // This second job names no printer, unlike the one above. It runs only after the PDF
    // succeeded, and if it fails the whole call fails, although the PDF has been made.
    if (printsToo && vxPrintJob(instance) != Status::ok) return Status::failed;
    return namesFormatter ? instance.rows.set->count() : 1;
}
