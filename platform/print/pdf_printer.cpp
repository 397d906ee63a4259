/*
 * Implements a printer that draws pages on a PDF surface and streams the bytes to an output file.
 * Settings become device traits in pixels, and a document then runs from startDocument() through
 * pairs of startPage() and endPage() to endDocument() or abort(). One flag, works_, carries any
 * failure from the file or from mayGoOn through all later steps, so the output is finished only if
 * everything succeeded.
 */
#include "platform/print/pdf_printer.h"

#include "platform/draw/pdf_surface.h"
#include "platform/files/output_file.h"
#include "platform/text/unicode.h"

namespace {

constexpr int dotsPerInch = 300;
constexpr int tenthsPerInch = 254;  // tenths of a millimetre
constexpr int smallestScale = 10, largestScale = 1000;
constexpr int landscape = 2, blackAndWhite = 1;

// Adding half the divisor rounds to the nearest dot: 2100 tenths, the width of A4, become 2480.
int dotsOf(int tenths) { return (tenths * dotsPerInch + tenthsPerInch / 2) / tenthsPerInch; }

DeviceTraits traitsFor(const PrinterSettings& settings) {
    const Size paper = sheetOf(settings);
    Size sheet = {dotsOf(paper.width), dotsOf(paper.height)};
    if (settings.orientation == landscape) std::swap(sheet.width, sheet.height);
    const int scale = std::clamp(settings.scale.value_or(100), smallestScale, largestScale);
    // The drawing area grows as the scale shrinks, while the sheet stays the same: at 50 per cent,
    // a sheet of 2480 dots gets 4960 to draw on. The lower limit of the scale also rules out a
    // division by zero.
    return {.size = {sheet.width * 100 / scale, sheet.height * 100 / scale},
            .dotsPerInchAcross = dotsPerInch,
            .dotsPerInchDown = dotsPerInch,
            .printer = true,
            .colors = settings.color == blackAndWhite ? 256 : 1 << 24,
            .sheet = sheet};
}

// Makes a file name from the name of a document, which can contain any characters.
std::string fileNameOf(std::u16string_view document) {
    constexpr std::size_t longestName = 200;  // in bytes; leaves space for a number and the extension
    std::u16string name(document.empty() ? u"Orvex" : document);
    for (char16_t& character : name)
        if (character < u' ' || character == u'/' || character == u'\\' || character == 0x7F) character = u'_';
    // A leading dot would make the file hidden on Unix. The name is never empty here, since an
    // empty document name was replaced above.
    if (name[0] == u'.') name[0] = u'_';
    while (toUtf8(name).size() > longestName) name.pop_back();
    return toUtf8(name);
}

class PdfPrinter final : public Printer {
public:
    PdfPrinter(std::u16string_view fileName, const PrinterSettings& settings)
        : fileName_(toUtf8(fileName)), surface_(traitsFor(settings)), device_(surface_) {}

    bool hasSheets() const override { return false; }
    DeviceContext& device() override { return device_; }

    void changeSettings(const PrinterSettings& settings) override {
        surface_.setTraits(traitsFor(settings));
        // A new context is built because the old one was made for the previous traits.
        device_ = DeviceContext(surface_);
    }

    bool startDocument(std::u16string_view name) override {
        abort();
        file_ = fileName_.empty() ? OutputFile::create(fileNameOf(name), ".pdf") : OutputFile::replace(fileName_);
        if (!file_) return false;
        works_ = true;
        hasPages_ = false;
        // After the first failed write, the flag stays false and no more bytes reach the file. It
        // has to be true before startFile(), or the first bytes would be dropped.
        surface_.startFile([this](std::span<const std::byte> bytes) { return works_ = works_ && file_->write(bytes); },
                           name);
        return true;
    }

    bool startPage() override {
        if (works_) surface_.startPage();
        return works_;
    }

    bool endPage() override {
        surface_.endPage();
        // mayGoOn isn't called after a failure. If it stops the first page, hasPages_ stays false
        // and endDocument() discards the file.
        works_ = works_ && (!mayGoOn || mayGoOn());
        hasPages_ |= works_;
        return works_;
    }

    bool endDocument() override {
        if (!hasPages_) abort();  // a PDF without pages can't be opened
        if (!file_) return false;
        // endFile() comes first because a write during it can still clear works_.
        const bool written = surface_.endFile() && works_;
        const std::unique_ptr<OutputFile> file = std::move(file_);
        works_ = false;
        return written && file->finish();
    }

    void abort() override {
        works_ = false;
        surface_.dropFile();
        file_.reset();
    }

private:
    std::string fileName_;
    std::unique_ptr<OutputFile> file_;
    bool works_ = false;  // a document is open and nothing has failed
    bool hasPages_ = false;
    // Must be declared before device_, which is constructed from it.
    PdfSurface surface_;
    DeviceContext device_;
};

}  // namespace

PrinterSettings pdfPrinterSettings() {
    return {.orientation = 1,
            .paper = paperOfDesktop(),
            .scale = 100,
            .copies = 1,
            .color = 2,
            .duplex = 1,
            .collate = true};
}

std::unique_ptr<Printer> openPdfPrinter(std::u16string_view fileName, const PrinterSettings& settings) {
    return std::make_unique<PdfPrinter>(fileName, settings);
}
