// The printer that is always there: it writes a PDF file.
#pragma once

#include "platform/print/print.h"

inline constexpr const char16_t* pdfPrinterName = u"PDF";

PrinterSettings pdfPrinterSettings();

// Opens the PDF printer. Without a file name, the file is named after the document. It is then written to the current
// folder, and never replaces another file.
std::unique_ptr<Printer> openPdfPrinter(std::u16string_view fileName, const PrinterSettings& settings);
