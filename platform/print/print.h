// Printers, paper and print jobs.
//
// The printer "PDF" writes a file. It is always there, and is the default if the print service has no default printer.
// Pages are drawn with a device context, like windows, but in pixels of the printer.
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

// The settings of a print job. Definitions of reports have other numbers for orientation, quality, colour and duplex.
// Settings can be left without a value, because openPrinter() begins with those of printerSettings() and then calls
// takeFrom().
struct PrinterSettings {
    std::optional<int> orientation;  // 1 portrait, 2 landscape
    std::optional<int> paper;        // see findPaper(); 256 if only length and width are known
    // In tenths of a millimetre. Length and width are used instead of those of `paper`.
    std::optional<int> paperLength;
    std::optional<int> paperWidth;
    std::optional<int> scale;  // per cent
    std::optional<int> copies;
    std::optional<int> source;
    std::optional<int> quality;  // -1 draft to -4 high
    std::optional<int> color;    // 1 black and white, 2 colour
    std::optional<int> duplex;   // 1 for one side; 2 and 3 for both sides, turned over the long or the short edge
    std::optional<bool> collate;

    // Copies the settings of `other` that have a value. If `other` has a paper, first clears paperLength and paperWidth
    // here, because they belong to the old paper.
    void takeFrom(const PrinterSettings& other);
    friend bool operator==(const PrinterSettings&, const PrinterSettings&) = default;
};

struct Paper {
    int code;
    const char* name;
    int width, length;  // in tenths of a millimetre; landscape orientation swaps them
};
const Paper* findPaper(int code);  // null when there is none
int paperOfDesktop();              // the usual paper of the region: Letter in the USA, for example, and A4 in Europe
std::span<const Paper> allPapers();
Size sheetOf(const PrinterSettings& settings);  // in tenths of a millimetre; doesn't depend on the orientation

struct PrinterDescription {
    Text name, driver, port;
};

// An open printer. Texts can be measured with its device at any time, but only what is drawn after startPage() is
// printed.
class Printer {
public:
    virtual ~Printer() = default;

    virtual DeviceContext& device() = 0;
    // Replaces all settings. The following pages have the new size and orientation. Call this between documents or
    // between pages. It changes the traits of the device, and resets its font, pen and all other drawing settings.
    virtual void changeSettings(const PrinterSettings& settings) = 0;
    // How many copies of a document the printer can make. If this is 1, the caller has to draw each copy.
    virtual int maxCopies() const { return 1; }
    virtual bool hasSheets() const { return true; }  // false for files, whose pages have no reverse side

    // The functions up to endDocument() return whether they succeeded. If startPage() or endPage() fails, draw no more
    // pages, and end the document with abort().
    virtual bool startDocument(std::u16string_view name) = 0;
    virtual bool startPage() = 0;
    virtual bool endPage() = 0;
    // Also returns false if the document has no pages, except in a TestPrinter.
    virtual bool endDocument() = 0;
    virtual void abort() = 0;                    // ends the document without printing it
    virtual Text refusal() const { return {}; }  // why the printer refused a document, if known

    // Called at the end of each page. If it returns false, endPage() fails.
    std::function<bool()> mayGoOn;
};

// The printers of the machine, or those of a test.
class PrintSystem {
public:
    virtual ~PrintSystem() = default;

    // All printers. The first one is the default printer, unless the derived class has a find() of its own.
    virtual std::vector<PrinterDescription> printers() const = 0;
    // Finds a printer by its name. An empty name finds the default printer.
    virtual std::optional<PrinterDescription> find(std::u16string_view name) const;
    virtual PrinterSettings settingsOf(std::u16string_view printer) const = 0;
    // Opens a printer. If `port` is not empty, it is the name of the file to write. Returns null if the printer can't
    // be opened.
    virtual std::unique_ptr<Printer> open(std::u16string_view printer, std::u16string_view port,
                                          const PrinterSettings& settings) = 0;
};

// These functions use the current print system. findPrinter() and openPrinter() take an empty name for the default
// printer.
std::vector<PrinterDescription> printers();
bool canPrint();
std::optional<PrinterDescription> findPrinter(std::u16string_view name);
PrinterSettings printerSettings(std::u16string_view printer);

struct PrinterRequest {
    Text printer;   // empty for the default printer
    Text fileName;  // the file to write; empty for the printer's own port
    PrinterSettings settings;
};
std::unique_ptr<Printer> openPrinter(const PrinterRequest& request);

// Replaces the printers, for tests. Null restores those of the machine. Returns the previous ones.
std::shared_ptr<PrintSystem> usePrintSystem(std::shared_ptr<PrintSystem> system);
