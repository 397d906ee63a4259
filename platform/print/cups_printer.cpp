#include "platform/print/cups_printer.h"

#include "platform/print/pdf_printer.h"
#include "platform/text/unicode.h"

#include <cups/cups.h>
#include <cups/pwg.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <iterator>
#include <string>

#include <unistd.h>

namespace {

// The options of a print job. Their names and values are those of CUPS.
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

// The paper trays, by the codes in definitions
constexpr struct {
    int code;
    const char* name;
} trays[] = {{1, "top"},      {2, "bottom"}, {3, "middle"},          {4, "manual"},
             {5, "envelope"}, {7, "auto"},   {11, "large-capacity"}, {14, "main"}};

// The values for duplex and colour, by the codes of PrinterSettings
constexpr struct {
    int code;
    std::string_view name;
} sides[] = {{1, "one-sided"}, {2, "two-sided-long-edge"}, {3, "two-sided-short-edge"}},
  colorModes[] = {{1, "monochrome"}, {2, "color"}};

// A printer of the print service, and the properties that its driver reports
class Destination {
public:
    explicit Destination(const std::string& name)
        : printer_(cupsGetNamedDest(CUPS_HTTP_DEFAULT, name.c_str(), nullptr)) {
        // Read the properties only if the print service has them. If it does not, cupsCopyDestInfo() would ask the
        // printer through the network, which takes a minute if the printer is switched off.
        const bool isKnownToService = isThere() && !set("printer-uri-supported").empty();
        if (isKnownToService) driver_ = cupsCopyDestInfo(CUPS_HTTP_DEFAULT, printer_);
    }
    ~Destination() {
        cupsFreeDestInfo(driver_);
        cupsFreeDests(isThere() ? 1 : 0, printer_);
    }
    Destination(const Destination&) = delete;
    Destination& operator=(const Destination&) = delete;

    bool isThere() const { return printer_ != nullptr; }

    // The printer's default for an option. It applies to jobs that don't set the option.
    std::string own(const char* option) const {
        ipp_attribute_t* const found =
            driver_ ? cupsFindDestDefault(CUPS_HTTP_DEFAULT, printer_, driver_, option) : nullptr;
        const char* const value = found ? ippGetString(found, 0, nullptr) : nullptr;
        return value ? value : "";
    }

    // The user's default for an option, or that of the printer. The print service does not apply the user's defaults by
    // itself: programs have to set them for each job.
    std::string usual(const char* option) const {
        const std::string ofDriver = option == std::string_view("media") ? set("PageSize") : "";
        const std::string ofPerson = ofDriver.empty() ? set(option) : ofDriver;
        return ofPerson.empty() ? own(option) : ofPerson;
    }

    // The printer's name for paper of this size, or an empty text if there is none. Width and length are in hundredths
    // of a millimetre. Many printers list borderless paper separately. It is only taken if there is no usual paper of
    // this size.
    std::string paper(int width, int length) const {
        constexpr int tolerance = 50;
        std::string withoutEdges;
        const int count = driver_ ? cupsGetDestMediaCount(CUPS_HTTP_DEFAULT, printer_, driver_, 0) : 0;
        for (int i = 0; i < count; ++i) {
            cups_size_t own = {};
            cupsGetDestMediaByIndex(CUPS_HTTP_DEFAULT, printer_, driver_, i, 0, &own);
            if (std::abs(own.width - width) > tolerance || std::abs(own.length - length) > tolerance) continue;
            if (own.left + own.right + own.top + own.bottom > 0) return own.media;
            if (withoutEdges.empty()) withoutEdges = own.media;
        }
        return withoutEdges;
    }

    // Whether the printer supports this paper. It may do so without listing the paper, for example because it cuts the
    // paper from a roll.
    bool cuts(const std::string& paper) const {
        return driver_ && cupsCheckDestSupported(CUPS_HTTP_DEFAULT, printer_, driver_, "media", paper.c_str()) != 0;
    }

private:
    std::string set(const char* option) const {
        const char* const value = cupsGetOption(option, printer_->num_options, printer_->options);
        return value ? value : "";
    }

    cups_dest_t* const printer_;
    cups_dinfo_t* driver_ = nullptr;
};

// Returns the print service's name for a sheet of this size. Labels can be wider than high. Other sheets are usually in
// the printer in portrait orientation, and the printer turns the pages.
std::string nameOfPaper(const Destination& printer, Size sheet) {
    constexpr int hundredths = 10;
    const int width = sheet.width * hundredths, length = sheet.height * hundredths;
    for (const std::string& own : {printer.paper(width, length), printer.paper(length, width)})
        if (!own.empty()) return own;
    const auto named = [](int across, int down) {
        const pwg_media_t* const paper = pwgMediaForSize(across, down);
        return std::string(paper ? paper->pwg : "");
    };
    const std::string asWanted = named(width, length);
    return printer.cuts(asWanted) ? asWanted : named(std::min(width, length), std::max(width, length));
}

// Sets the options of a job. Paper, duplex and colour are left out if they are the defaults of the printer.
void fill(Options& options, const PrinterSettings& settings, const PrinterSettings& own, const Destination& printer) {
    const auto nameOf = [](const auto& names, int code) {
        const auto found = std::ranges::find(names, code, [](const auto& each) { return each.code; });
        return std::string(found == std::end(names) ? names[0].name : found->name);
    };
    const bool isOwn =
        settings.paper == own.paper && settings.paperWidth == own.paperWidth && settings.paperLength == own.paperLength;
    if (const std::string paper = isOwn ? "" : nameOfPaper(printer, sheetOf(settings)); !paper.empty())
        options.add("media", paper);
    const auto tray = std::ranges::find(trays, settings.source.value_or(0), [](const auto& each) { return each.code; });
    if (tray != std::end(trays)) options.add("media-col", std::string("{media-source=") + tray->name + "}");
    options.add("copies", std::to_string(std::max(1, settings.copies.value_or(1))));
    options.add("multiple-document-handling", settings.collate.value_or(true) ? "separate-documents-collated-copies"
                                                                              : "separate-documents-uncollated-copies");
    if (settings.duplex && settings.duplex != own.duplex) options.add("sides", nameOf(sides, *settings.duplex));
    if (settings.color && settings.color != own.color)
        options.add("print-color-mode", nameOf(colorModes, *settings.color));
    if (settings.quality)
        options.add("print-quality", settings.quality <= -3 ? "5" : settings.quality == -2 ? "4" : "3");
}

// Sets the paper by its size in tenths of a millimetre: the code for this size, or the size itself if there is no code.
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

// Reads the settings of a printer. `answer` is the function that returns the value of an option: own() or usual().
PrinterSettings settingsOf(const Destination& printer, std::string (Destination::*answer)(const char*) const) {
    PrinterSettings settings;
    if (!printer.isThere()) return settings;
    const auto take = [](std::optional<int>& setting, const auto& names, const std::string& value) {
        const auto found = std::ranges::find(names, value, [](const auto& each) { return each.name; });
        if (found != std::end(names)) setting = found->code;
    };
    take(settings.duplex, sides, (printer.*answer)("sides"));
    take(settings.color, colorModes, (printer.*answer)("print-color-mode"));
    const std::string media = (printer.*answer)("media");
    const pwg_media_t* paper = pwgMediaForPWG(media.c_str());
    if (!paper) paper = pwgMediaForPPD(media.c_str());
    if (!paper) paper = pwgMediaForLegacy(media.c_str());
    if (paper) takePaper(settings, (paper->width + 5) / 10, (paper->length + 5) / 10);
    return settings;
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
        settings_ = settings;
        pages_->changeSettings(settings);
    }
    int maxCopies() const override { return 9999; }
    bool startDocument(std::u16string_view name) override {
        name_ = toUtf8(name);
        ofPages_.clear();
        pages_->mayGoOn = [this] { return !mayGoOn || mayGoOn(); };
        return pages_->startDocument(name);
    }
    bool startPage() override {
        if (ofPages_.empty() || ofPages_.back() != settings_) ofPages_.push_back(settings_);
        return pages_->startPage();
    }
    bool endPage() override { return pages_->endPage(); }
    bool endDocument() override {
        if (!pages_->endDocument()) return false;
        Options options;
        const Destination printer(printer_);
        fill(options, settingsOfJob(), settingsOf(printer, &Destination::own), printer);
        const int job = cupsPrintFile(printer_.c_str(), file_.c_str(), name_.c_str(), options.count(), options.all());
        if (job == 0) refusal_ = fromUtf8(cupsLastErrorString());
        std::filesystem::remove(file_, ignored_);
        return job != 0;
    }
    void abort() override { pages_->abort(); }
    Text refusal() const override { return refusal_; }

private:
    // Returns the settings of the whole job. The reports in a document can have different settings, but a job has only
    // one value for each setting, such as the paper size. If a setting is not the same for all pages, the one that
    // applies when the document ends is used.
    PrinterSettings settingsOfJob() const {
        const PrinterSettings& first = ofPages_.front();
        const auto isCommon = [&](auto fact) {
            const auto isSame = [&](const PrinterSettings& each) {
                return std::invoke(fact, each) == std::invoke(fact, first);
            };
            return std::ranges::all_of(ofPages_, isSame);
        };
        PrinterSettings job = settings_;
        if (isCommon(sheetOf)) {
            job.paper = first.paper;
            job.paperWidth = first.paperWidth;
            job.paperLength = first.paperLength;
        }
        for (const auto setting :
             {&PrinterSettings::duplex, &PrinterSettings::color, &PrinterSettings::source, &PrinterSettings::quality})
            if (isCommon(setting)) job.*setting = first.*setting;
        return job;
    }

    const std::string printer_, file_;
    std::string name_;
    PrinterSettings settings_;
    std::vector<PrinterSettings> ofPages_;  // one entry for consecutive pages with the same settings
    Text refusal_;
    std::unique_ptr<Printer> pages_;
    std::error_code ignored_;
};

// Creates a temporary file, whose name no other user can know in advance. Returns an empty name if the file can't be
// created. Throws if there is no folder for temporary files.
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
    return settingsOf(Destination(toUtf8(name)), &Destination::usual);
}

std::unique_ptr<Printer> openCupsPrinter(std::u16string_view printer, const PrinterSettings& settings) {
    const std::string file = newFile();
    if (file.empty()) return nullptr;
    return std::make_unique<CupsPrinter>(toUtf8(printer), file, settings);
}
