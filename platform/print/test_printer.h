// Printers for tests: no printer at all, or one with fixed properties that records its pages. A TestPrinter must exist
// as long as the printers that it opens.
#pragma once

#include "platform/print/print.h"

class NoPrinters : public PrintSystem {
public:
    std::vector<PrinterDescription> printers() const override { return {}; }
    PrinterSettings settingsOf(std::u16string_view) const override { return {}; }
    std::unique_ptr<Printer> open(std::u16string_view, std::u16string_view, const PrinterSettings&) override {
        return nullptr;
    }
};

class TestPrinter : public PrintSystem {
public:
    // By default: Letter paper at 100 dots per inch, with margins of a quarter of an inch that can't be printed on.
    TestPrinter();
    explicit TestPrinter(const DeviceTraits& traits);

    struct Document {
        Text name, port;
        PrinterSettings settings;
        std::vector<std::shared_ptr<Recording>> pages;
        bool aborted = false;
    };
    std::vector<Document> documents;
    int copies = 1;  // how many copies the printer can make
    bool refusesDocuments = false;

    std::vector<PrinterDescription> printers() const override;
    PrinterSettings settingsOf(std::u16string_view printer) const override;
    std::unique_ptr<Printer> open(std::u16string_view printer, std::u16string_view port,
                                  const PrinterSettings& settings) override;

private:
    class Job;
    DeviceTraits traits_;
};
