// The printers of the machine's print service: those that put ink on paper.
#pragma once

#include "platform/print/print.h"

std::vector<PrinterDescription> cupsPrinters();
std::optional<PrinterDescription> defaultCupsPrinter();  // none without a service

// As it is set up; what it does not tell is not given
PrinterSettings cupsPrinterSettings(std::u16string_view printer);

// Pages are collected in a file, which goes to the printer when the document is complete.
std::unique_ptr<Printer> openCupsPrinter(std::u16string_view printer, const PrinterSettings& settings);
