// Prints with CUPS, the print service of the system, which may run on another machine.
#pragma once

#include "platform/print/print.h"

std::vector<PrinterDescription> cupsPrinters();
std::optional<PrinterDescription> defaultCupsPrinter();

// Returns the usual paper, duplex and colour settings of a printer, as far as they are known. All other settings have
// no value.
PrinterSettings cupsPrinterSettings(std::u16string_view printer);

// Opens a printer. Pages are written to a file, which is sent to the printer when the document is complete.
std::unique_ptr<Printer> openCupsPrinter(std::u16string_view printer, const PrinterSettings& settings);
