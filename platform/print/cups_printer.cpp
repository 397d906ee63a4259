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

// Sides and colours, by the codes of settings
constexpr struct {
    int code;
    std::string_view name;
} sides[] = {{1, "one-sided"}, {2, "two-sided-long-edge"}, {3, "two-sided-short-edge"}},
  colorModes[] = {{1, "monochrome"}, {2, "color"}};

// What the report and the printer agree on is left to the printer.
void fill(Options& options, const PrinterSettings& settings, const PrinterSettings& usual, Size sheet) {
    constexpr int dotsPerInch = 300, hundredthsPerInch = 2540;
    const auto nameOf = [](const auto& names, int code) {
        const auto found = std::ranges::find(names, code, [](const auto& each) { return each.code; });
        return std::string(found == std::end(names) ? names[0].name : found->name);
    };
    const auto hundredths = [](int dots) { return dots * hundredthsPerInch / dotsPerInch; };
    // Pages lie as they are read; the printer turns them onto its paper.
    const pwg_media_t* const paper = pwgMediaForSize(hundredths(std::min(sheet.width, sheet.height)),
                                                     hundredths(std::max(sheet.width, sheet.height)));
    const bool isUsual = settings.paper == usual.paper && settings.paperWidth == usual.paperWidth &&
                         settings.paperLength == usual.paperLength;
    if (paper && !isUsual) options.add("media", paper->pwg);
    const auto tray = std::ranges::find(trays, settings.source.value_or(0), [](const auto& each) { return each.code; });
    if (tray != std::end(trays)) options.add("media-col", std::string("{media-source=") + tray->name + "}");
    options.add("copies", std::to_string(std::max(1, settings.copies.value_or(1))));
    options.add("multiple-document-handling", settings.collate.value_or(true) ? "separate-documents-collated-copies"
                                                                              : "separate-documents-uncollated-copies");
    if (settings.duplex && settings.duplex != usual.duplex) options.add("sides", nameOf(sides, *settings.duplex));
    if (settings.color && settings.color != usual.color)
        options.add("print-color-mode", nameOf(colorModes, *settings.color));
    if (settings.quality)
        options.add("print-quality", settings.quality <= -3 ? "5" : settings.quality == -2 ? "4" : "3");
}

// Sheets that have no code keep their size.
void takePaper(PrinterSettings& settings, int width, int length) {
    constexpr int ownSize = 256, tolerance = 5;  // tenths of a millimetre
    const auto isSame = [&](const Paper& paper) {
        return std::abs(paper.width - width) <= tolerance && std::abs(paper.length - length) <= tolerance;
    };
    const auto known = std::ranges::find_if(allPapers(), isSame);
    if (known != allPapers().end()) {
        settings.paper = known->code;
    } else {
        settings.paper = ownSize;
        settings.paperWidth = width;
        settings.paperLength = length;
    }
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
        fill(options, settings_, cupsPrinterSettings(fromUtf8(printer_)), pages_->device().traits().sheet);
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

PrinterSettings cupsPrinterSettings(std::u16string_view name) {
    PrinterSettings settings;
    cups_dest_t* const printer = cupsGetNamedDest(CUPS_HTTP_DEFAULT, toUtf8(name).c_str(), nullptr);
    if (!printer) return settings;
    const auto option = [&](const char* option) {
        const char* const value = cupsGetOption(option, printer->num_options, printer->options);
        return std::string(value ? value : "");
    };
    const auto take = [&](std::optional<int>& setting, const auto& names, const std::string& value) {
        const auto found = std::ranges::find(names, value, [](const auto& each) { return each.name; });
        if (found != std::end(names)) setting = found->code;
    };
    take(settings.duplex, sides, option("sides"));
    take(settings.color, colorModes, option("print-color-mode"));
    const std::string media = option("media");
    const pwg_media_t* paper = pwgMediaForPWG(media.c_str());
    if (!paper) paper = pwgMediaForPPD(media.c_str());
    if (!paper) paper = pwgMediaForLegacy(media.c_str());
    if (paper) takePaper(settings, (paper->width + 5) / 10, (paper->length + 5) / 10);
    cupsFreeDests(1, printer);
    return settings;
}

std::unique_ptr<Printer> openCupsPrinter(std::u16string_view printer, const PrinterSettings& settings) {
    const std::string file = newFile();
    if (file.empty()) return nullptr;
    return std::make_unique<CupsPrinter>(toUtf8(printer), file, settings);
}
