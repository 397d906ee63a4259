/*
 * Connects the public print functions to one replaceable print system, by default the machine's
 * own, which joins the PDF printer with those of CUPS. Opening a printer first resolves its name,
 * then layers the settings, and lastly chooses between a PDF file and CUPS. The current system is
 * shared state that usePrintSystem() exchanges.
 */
#include "platform/print/print.h"

#include "platform/print/cups_printer.h"
#include "platform/print/pdf_printer.h"

namespace {

class Machine final : public PrintSystem {
public:
    std::vector<PrinterDescription> printers() const override {
        std::vector<PrinterDescription> all = cupsPrinters();
        all.insert(all.begin(), pdf());
        return all;
    }
    // Finds a printer. The PDF printer is found without asking the print service, which may be on another machine and
    // take long to answer.
    std::optional<PrinterDescription> find(std::u16string_view name) const override {
        if (name == pdfPrinterName) return pdf();
        // The qualified call runs the search of the base class, which goes through printers() and
        // so asks CUPS.
        if (!name.empty()) return PrintSystem::find(name);
        const std::optional<PrinterDescription> usual = defaultCupsPrinter();
        return usual ? usual : pdf();
    }
    PrinterSettings settingsOf(std::u16string_view printer) const override {
        // The PDF settings are the base, so orientation, paper and scale have a value even if CUPS
        // reports none.
        PrinterSettings settings = pdfPrinterSettings();
        if (printer != pdfPrinterName) settings.takeFrom(cupsPrinterSettings(printer));
        return settings;
    }
    std::unique_ptr<Printer> open(std::u16string_view printer, std::u16string_view port,
                                  const PrinterSettings& settings) override {
        // A file name turns a job for any printer into a PDF, though its settings still come from
        // the chosen printer.
        const bool isFile = printer == pdfPrinterName || !port.empty();
        return isFile ? openPdfPrinter(port, settings) : openCupsPrinter(printer, settings);
    }

private:
    // Makes new texts for each caller, because a Text belongs to one thread.
    static PrinterDescription pdf() { return {pdfPrinterName, u"pdf", u"file"}; }
};

// The machine's system is created at the first call.
std::shared_ptr<PrintSystem>& system() {
    static std::shared_ptr<PrintSystem> inUse = std::make_shared<Machine>();
    return inUse;
}

}  // namespace

void PrinterSettings::takeFrom(const PrinterSettings& other) {
    constexpr std::optional<int> PrinterSettings::*numbers[] = {
        &PrinterSettings::orientation, &PrinterSettings::paper,   &PrinterSettings::paperLength,
        &PrinterSettings::paperWidth,  &PrinterSettings::scale,   &PrinterSettings::copies,
        &PrinterSettings::source,      &PrinterSettings::quality, &PrinterSettings::color,
        &PrinterSettings::duplex};
    // Must precede the copying, so that a size given along with the new paper survives. If `other`
    // has only a paperWidth, the old paperLength stays.
    if (other.paper) paperLength = paperWidth = {};  // the size of the previous paper no longer applies
    for (const auto number : numbers)
        if (other.*number) this->*number = other.*number;
    if (other.collate) collate = other.collate;
}

std::vector<PrinterDescription> printers() { return system()->printers(); }

// The machine's system answers the first search without asking CUPS. The second is for a
// replacement that has no PDF printer.
bool canPrint() { return findPrinter(pdfPrinterName) || findPrinter({}); }

std::optional<PrinterDescription> PrintSystem::find(std::u16string_view name) const {
    for (const PrinterDescription& printer : printers())
        if (name.empty() || printer.name == name) return printer;
    return std::nullopt;
}
std::optional<PrinterDescription> findPrinter(std::u16string_view name) { return system()->find(name); }

PrinterSettings printerSettings(std::u16string_view printer) { return system()->settingsOf(printer); }

std::unique_ptr<Printer> openPrinter(const PrinterRequest& request) {
    const std::optional<PrinterDescription> printer = findPrinter(request.printer);
    if (!printer) return nullptr;
    // Uses the name that was found, since the requested one may be empty. The request is applied
    // last and so overrides the printer's own settings.
    PrinterSettings settings = printerSettings(printer->name);
    settings.takeFrom(request.settings);
    return system()->open(printer->name, request.fileName, settings);
}

std::shared_ptr<PrintSystem> usePrintSystem(std::shared_ptr<PrintSystem> replacement) {
    return std::exchange(system(), replacement ? std::move(replacement) : std::make_shared<Machine>());
}
