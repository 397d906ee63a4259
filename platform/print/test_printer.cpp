/*
 * Replaces printing by recording: a test opens a printer, draws pages on its device and then reads
 * them from `documents`. Each job keeps a reference to its TestPrinter, reads the traits, copies
 * and refusal flag from there, and adds its document there when startDocument succeeds. Pages are
 * stored only between startDocument and the endDocument or abort that follows, in the document
 * that was added last.
 */
#include "platform/print/test_printer.h"

namespace {

constexpr const char16_t* testPrinterName = u"Test";

// With the default traits, orientation 2 turns the area of 800 x 1050 into 1050 x 800, and the
// sheet of 850 x 1100 into 1100 x 850. Other orientations change nothing.
DeviceTraits turned(DeviceTraits traits, const PrinterSettings& settings) {
    constexpr int landscape = 2;
    if (settings.orientation != landscape) return traits;
    std::swap(traits.size.width, traits.size.height);
    std::swap(traits.sheet.width, traits.sheet.height);
    std::swap(traits.printableCorner.x, traits.printableCorner.y);
    std::swap(traits.dotsPerInchAcross, traits.dotsPerInchDown);
    return traits;
}

}  // namespace

// Prints any number of documents, one after another, and adds them to `documents` of the test printer.
class TestPrinter::Job final : public Printer {
public:
    Job(TestPrinter& printer, std::u16string_view port, const PrinterSettings& settings)
        : printer_(printer), port_(port), settings_(settings) {
        changeSettings(settings);
    }

    DeviceContext& device() override { return *device_; }

    void changeSettings(const PrinterSettings& settings) override {
        settings_ = settings;
        // The device draws on the recording, so a new recording needs a new device too.
        page_ = std::make_unique<Recording>(turned(printer_.traits_, settings));
        device_ = DeviceContext(*page_);
    }

    int maxCopies() const override { return printer_.copies; }

    bool startDocument(std::u16string_view name) override {
        if (printer_.refusesDocuments) return false;
        printer_.documents.push_back({name, port_, settings_, {}});
        return isOpen_ = true;
    }

    bool startPage() override {
        // The result is dropped, so that nothing drawn before the page began gets into it.
        page_->take();
        return isOpen_;
    }

    bool endPage() override {
        // The page is stored before mayGoOn is asked, so it is kept even if the answer is no.
        if (isOpen_) printer_.documents.back().pages.push_back(page_->take());
        return isOpen_ && (!mayGoOn || mayGoOn());
    }

    bool endDocument() override { return std::exchange(isOpen_, false); }

    void abort() override {
        // After endDocument this does nothing, so a finished document is not marked as aborted.
        if (std::exchange(isOpen_, false)) printer_.documents.back().aborted = true;
    }

private:
    TestPrinter& printer_;
    Text port_;
    PrinterSettings settings_;
    bool isOpen_ = false;
    std::unique_ptr<Recording> page_;
    std::optional<DeviceContext> device_;
};

TestPrinter::TestPrinter()
    : TestPrinter({.size = {800, 1050},
                   .dotsPerInchAcross = 100,
                   .dotsPerInchDown = 100,
                   .printer = true,
                   .sheet = {850, 1100},
                   .printableCorner = {25, 25}}) {}

TestPrinter::TestPrinter(const DeviceTraits& traits) : traits_(traits) {}

std::vector<PrinterDescription> TestPrinter::printers() const { return {{testPrinterName, u"test", u"none"}}; }

PrinterSettings TestPrinter::settingsOf(std::u16string_view) const { return {.orientation = 1, .copies = 1}; }

std::unique_ptr<Printer> TestPrinter::open(std::u16string_view, std::u16string_view port,
                                           const PrinterSettings& settings) {
    return std::make_unique<Job>(*this, port, settings);
}
