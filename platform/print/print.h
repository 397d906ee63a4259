// Printers, paper and print jobs.
//
// The printer "PDF" is always there and is the default: it writes a file. A page is drawn through the same device
// context as a window, in the printer's pixels.
//
//     auto printer = openPrinter({});
//     if (!printer || !printer->startDocument(u"Invoices")) return failed;
//     printer->startPage();
//     drawText(printer->device(), u"Hello", {300, 300, 2000, 400}, textLeft);
//     printer->endPage();
//     if (!printer->endDocument()) return failed;
#pragma once

#include "platform/draw/surface.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// Codes as they are stored in definitions. What is not given stays as the printer has it.
struct PrinterSettings {
    std::optional<int> orientation;  // 1 portrait, 2 landscape
    std::optional<int> paper;        // see findPaper; 256: the length and width below
    std::optional<int> paperLength;  // tenths of a millimetre; hold over the paper's
    std::optional<int> paperWidth;
    std::optional<int> scale;  // per cent
    std::optional<int> copies;
    std::optional<int> source;
    std::optional<int> quality;  // -1 draft to -4 high
    std::optional<int> color;    // 1 black and white, 2 colour
    std::optional<int> duplex;   // 1 one side, 2 and 3 both, turned over the long or the short edge
    std::optional<bool> collate;

    void takeFrom(const PrinterSettings& other);  // everything that the other one gives
    friend bool operator==(const PrinterSettings&, const PrinterSettings&) = default;
};

struct Paper {
    int code;
    const char* name;
    int width, length;  // tenths of a millimetre, upright
};
const Paper* findPaper(int code);  // null when there is none
int paperOfDesktop();              // what people have at home: Letter in America, A4 nearly everywhere else
std::span<const Paper> allPapers();
Size sheetOf(const PrinterSettings& settings);  // the same, whatever the orientation of the pages

struct PrinterDescription {
    Text name, driver, port;
};

// A printer that is ready to lay out for and to print on. Without a document everything can be measured and nothing is
// drawn.
class Printer {
public:
    virtual ~Printer() = default;

    virtual DeviceContext& device() = 0;
    // Between documents and between pages. Paper and orientation change the traits of the device, and its state is that
    // of a new one.
    virtual void changeSettings(const PrinterSettings& settings) = 0;
    // Of the document, when its settings ask for them. 1: whoever prints draws every copy.
    virtual int maxCopies() const { return 1; }
    virtual bool hasSheets() const { return true; }  // false: the pages of a file have no backs

    // Each answers whether it worked. After a failure nothing more is drawn, and the document ends with abort.
    virtual bool startDocument(std::u16string_view name) = 0;
    virtual bool startPage() = 0;
    virtual bool endPage() = 0;
    virtual bool endDocument() = 0;              // false also for one without pages
    virtual void abort() = 0;                    // nothing comes out
    virtual Text refusal() const { return {}; }  // why it didn't take a document, as far as it tells

    // Asked at the end of every page; false makes the page fail.
    std::function<bool()> mayGoOn;
};

// All printers of the machine.
class PrintSystem {
public:
    virtual ~PrintSystem() = default;

    virtual std::vector<PrinterDescription> printers() const = 0;                    // the default one first
    virtual std::optional<PrinterDescription> find(std::u16string_view name) const;  // an empty name: the default one
    virtual PrinterSettings settingsOf(std::u16string_view printer) const = 0;
    // A port that is not empty is the file to write. Null when it cannot be opened.
    virtual std::unique_ptr<Printer> open(std::u16string_view printer, std::u16string_view port,
                                          const PrinterSettings& settings) = 0;
};

// The functions that callers use. An empty printer name is the default printer.
std::vector<PrinterDescription> printers();
bool canPrint();
std::optional<PrinterDescription> findPrinter(std::u16string_view name);
PrinterSettings printerSettings(std::u16string_view printer);

struct PrinterRequest {
    Text printer;   // empty: the default printer
    Text fileName;  // empty: the printer's own port
    PrinterSettings settings;
};
std::unique_ptr<Printer> openPrinter(const PrinterRequest& request);

// For tests: other printers, or the machine's again with null. Answers those before.
std::shared_ptr<PrintSystem> usePrintSystem(std::shared_ptr<PrintSystem> system);
