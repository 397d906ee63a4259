#include "platform/print/cups_printer.h"

#include "platform/print/pdf_printer.h"
#include "platform/text/unicode.h"

#include <cups/cups.h>
#include <cups/pwg.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <string>

#include <unistd.h>

namespace {

// The options of a job, by the names that every print service knows
class Options {
public:
    Options() = default;
    ~Options() { cupsFreeOptions(count_, options_); }
    Options(const Options&) = delete;
    Options& operator=(const Options&) = delete;

    void add(const char* name, const std::string& value) {
        count_ = cupsAddOption(name, value.c_str(), count_, &options_);
    }
    int count() const { return count_; }
    cups_option_t* all() const { return options_; }

private:
    int count_ = 0;
    cups_option_t* options_ = nullptr;
};

// Where the paper lies, by the codes of definitions
constexpr struct {
    int code;
    const char* name;
} trays[] = {{1, "top"},      {2, "bottom"}, {3, "middle"},          {4, "manual"},
             {5, "envelope"}, {7, "auto"},   {11, "large-capacity"}, {14, "main"}};

void fill(Options& options, const PrinterSettings& settings, Size sheet) {
    constexpr int bothLong = 2, bothShort = 3, blackAndWhite = 1, dotsPerInch = 300, hundredthsPerInch = 2540;
    const auto hundredths = [](int dots) { return dots * hundredthsPerInch / dotsPerInch; };
    // Pages lie as they are read; the printer turns them onto its paper.
    const pwg_media_t* const paper = pwgMediaForSize(hundredths(std::min(sheet.width, sheet.height)),
                                                     hundredths(std::max(sheet.width, sheet.height)));
    if (paper) options.add("media", paper->pwg);
    const auto tray = std::ranges::find(trays, settings.source.value_or(0), [](const auto& each) { return each.code; });
    if (tray != std::end(trays)) options.add("media-col", std::string("{media-source=") + tray->name + "}");
    options.add("copies", std::to_string(std::max(1, settings.copies.value_or(1))));
    options.add("multiple-document-handling", settings.collate.value_or(true) ? "separate-documents-collated-copies"
                                                                              : "separate-documents-uncollated-copies");
    if (settings.duplex)
        options.add("sides", settings.duplex == bothLong    ? "two-sided-long-edge"
                             : settings.duplex == bothShort ? "two-sided-short-edge"
                                                            : "one-sided");
    if (settings.color) options.add("print-color-mode", settings.color == blackAndWhite ? "monochrome" : "color");
    if (settings.quality)
        options.add("print-quality", settings.quality <= -3 ? "5" : settings.quality == -2 ? "4" : "3");
}

class CupsPrinter final : public Printer {
public:
    CupsPrinter(std::string printer, std::string file, const PrinterSettings& settings)
        : printer_(std::move(printer)),
          file_(std::move(file)),
          settings_(settings),
          pages_(openPdfPrinter(fromUtf8(file_), settings)) {}
    ~CupsPrinter() override { std::filesystem::remove(file_, ignored_); }

    DeviceContext& device() override { return pages_->device(); }
    void changeSettings(const PrinterSettings& settings) override {
        settings_.takeFrom(settings);
        pages_->changeSettings(settings_);
    }
    int mostCopies() const override { return 9999; }
    bool startDocument(std::u16string_view name) override {
        name_ = toUtf8(name);
        pages_->mayGoOn = [this] { return !mayGoOn || mayGoOn(); };
        return pages_->startDocument(name);
    }
    bool startPage() override { return pages_->startPage(); }
    bool endPage() override { return pages_->endPage(); }
    bool endDocument() override {
        if (!pages_->endDocument()) return false;
        Options options;
        fill(options, settings_, pages_->device().traits().sheet);
        const int job = cupsPrintFile(printer_.c_str(), file_.c_str(), name_.c_str(), options.count(), options.all());
        std::filesystem::remove(file_, ignored_);
        return job != 0;
    }
    void abort() override { pages_->abort(); }

private:
    const std::string printer_, file_;
    std::string name_;
    PrinterSettings settings_;
    std::unique_ptr<Printer> pages_;
    std::error_code ignored_;
};

// A file of our own: nobody else can have put something in its place.
std::string newFile() {
    std::string name = (std::filesystem::temp_directory_path() / "orvex-print-XXXXXX").string();
    const int descriptor = mkstemp(name.data());
    if (descriptor < 0) return {};
    close(descriptor);
    return name;
}

}  // namespace

std::vector<PrinterDescription> cupsPrinters() {
    std::vector<PrinterDescription> known;
    cups_dest_t* found = nullptr;
    const int count = cupsGetDests(&found);
    for (const cups_dest_t& each : std::span(found, std::max(0, count)))
        if (!each.instance) known.push_back({fromUtf8(each.name), u"cups", u"service"});
    cupsFreeDests(count, found);
    return known;
}

std::optional<PrinterDescription> defaultCupsPrinter() {
    cups_dest_t* const found = cupsGetNamedDest(CUPS_HTTP_DEFAULT, nullptr, nullptr);
    if (!found) return std::nullopt;
    const PrinterDescription printer = {fromUtf8(found->name), u"cups", u"service"};
    cupsFreeDests(1, found);
    return printer;
}

std::unique_ptr<Printer> openCupsPrinter(std::u16string_view printer, const PrinterSettings& settings) {
    const std::string file = newFile();
    if (file.empty()) return nullptr;
    return std::make_unique<CupsPrinter>(toUtf8(printer), file, settings);
}
