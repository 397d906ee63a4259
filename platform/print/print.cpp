#include "platform/print/print.h"

#include "platform/print/pdf_printer.h"

namespace {

// The printers of this machine. Those that put ink on paper come with the dialog that chooses them.
class Machine final : public PrintSystem {
public:
    std::vector<PrinterDescription> printers() const override { return {{pdfPrinterName, u"pdf", u"file"}}; }
    PrinterSettings settingsOf(std::u16string_view) const override { return pdfPrinterSettings(); }
    int copiesMadeBy(std::u16string_view) const override { return 1; }
    std::unique_ptr<Printer> open(std::u16string_view, std::u16string_view port,
                                  const PrinterSettings& settings) override {
        return openPdfPrinter(port, settings);
    }
};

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
    for (const auto number : numbers)
        if (other.*number) this->*number = other.*number;
    if (other.collate) collate = other.collate;
}

std::vector<PrinterDescription> printers() { return system()->printers(); }

bool canPrint() { return !printers().empty(); }

std::optional<PrinterDescription> findPrinter(std::u16string_view name) {
    for (const PrinterDescription& printer : printers())
        if (name.empty() || printer.name == name) return printer;
    return std::nullopt;
}

PrinterSettings printerSettings(std::u16string_view printer) { return system()->settingsOf(printer); }

int copiesMadeBy(std::u16string_view printer) { return system()->copiesMadeBy(printer); }

std::unique_ptr<Printer> openPrinter(const PrinterRequest& request) {
    const std::optional<PrinterDescription> printer = findPrinter(request.printer);
    if (!printer) return nullptr;
    PrinterSettings settings = printerSettings(printer->name);
    settings.takeFrom(request.settings);
    return system()->open(printer->name, request.fileName, settings);
}

std::shared_ptr<PrintSystem> usePrintSystem(std::shared_ptr<PrintSystem> replacement) {
    return std::exchange(system(), replacement ? std::move(replacement) : std::make_shared<Machine>());
}
