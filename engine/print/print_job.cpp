#include "engine/print/print_job.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/documents/documents.h"
#include "engine/grid/grid.h"
#include "engine/layout/paper.h"
#include "engine/messages/file_failure.h"
#include "engine/messages/messages.h"
#include "engine/model/rich_text.h"
#include "engine/notify/notify.h"
#include "engine/paint/paint.h"
#include "engine/print/delegates.h"
#include "platform/files/output_file.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <filesystem>
#include <span>
#include <utility>

namespace {

// The job that runs in this thread, or null. Printing dispatches messages, and the code that handles one may try to
// start another job. That job is refused.
thread_local const PrintState* running = nullptr;

class RunningJob {
public:
    explicit RunningJob(VX_INSTANCE& instance) : state_(printState(instance)) {
        running = &state_;
        state_.isRunning = true;
    }
    ~RunningJob() {
        running = nullptr;
        state_.isRunning = false;
        // Otherwise the next job would stop at once, and metafiles would be saved without objects.
        state_.isCancelled = false;
        state_.page = 0;
    }
    RunningJob(const RunningJob&) = delete;
    RunningJob& operator=(const RunningJob&) = delete;

private:
    PrintState& state_;
};

// Calls begin() for the window, and end() when the job is over, unless the report was destroyed.
class LentWindow {
public:
    LentWindow(VX_INSTANCE& instance, const Text& title, bool showsProgress) : instance_(instance) {
        printState(instance).window->begin(instance, title, showsProgress);
    }
    ~LentWindow() {
        if (instance_.isAlive) printState(instance_).window->end(instance_);
    }
    LentWindow(const LentWindow&) = delete;
    LentWindow& operator=(const LentWindow&) = delete;

private:
    VX_INSTANCE& instance_;
};

// A print job arranges the columns of a grid for its pages. When the job is over, this object arranges them for the
// window again.
class GridBack {
public:
    explicit GridBack(VX_INSTANCE& instance) : instance_(instance) {}
    ~GridBack() {
        if (instance_.isAlive) vxGridLayoutColumns(instance_);
    }
    GridBack(const GridBack&) = delete;
    GridBack& operator=(const GridBack&) = delete;

private:
    VX_INSTANCE& instance_;
};

// Delays changes of the heights of headers and footer until a page begins with a new row. The program may change these
// heights before each page. But a page that begins with the rest of a row, with a group trailer or with the summary
// continues the previous page, and so needs the same heights.
class HeightsWithinRow {
public:
    explicit HeightsWithinRow(VX_INSTANCE& instance) : instance_(instance) {}
    ~HeightsWithinRow() {
        if (instance_.isAlive) set(wanted_);
    }
    HeightsWithinRow(const HeightsWithinRow&) = delete;
    HeightsWithinRow& operator=(const HeightsWithinRow&) = delete;

    void pageBegins(int page) {
        RowGeometry& rows = geometryOf(instance_);
        const RowLine line = rows.lineOf(rows.page(page).from);
        isWithinRow_ = line.exists() && line.page < page;
        if (!isWithinRow_) set(std::exchange(wanted_, {}));
        before_ = heights();
    }
    void programWasTold() {
        if (!isWithinRow_ || heights() == before_) return;
        wanted_ = heights();
        set(before_);
    }

private:
    std::vector<int> heights() const {
        std::vector<int> all = {instance_.footer.height, instance_.header.height};
        for (const auto& header : instance_.furtherHeaders) all.push_back(header->height);
        return all;
    }
    void set(const std::vector<int>& wanted) {
        const std::vector<int> now = heights();
        if (wanted.size() != now.size() || wanted == now) return;
        instance_.footer.height = wanted[0];
        instance_.header.height = wanted[1];
        for (std::size_t i = 2; i < wanted.size(); ++i) instance_.furtherHeaders[i - 2]->height = wanted[i];
        vxLayoutRows(instance_);
    }

    VX_INSTANCE& instance_;
    std::vector<int> before_, wanted_;
    bool isWithinRow_ = false;
};

class PrintJob {
public:
    PrintJob(VX_INSTANCE& instance, Printer& printer, const PrintRequest& request)
        : instance_(instance),
          printer_(printer),
          request_(request),
          state_(printState(instance)),
          children_(instance) {}

    Status run() {
        bringRowsUpToDate(instance_);
        const LentWindow window(instance_, request_.showsProgress ? title() : Text(), request_.showsProgress);
        std::optional<BusyIndicator> waiting;
        if (!request_.showsProgress) waiting.emplace(instance_);
        checkPinned();
        return request_.document ? printPart() : printDocument();
    }

private:
    // Returns the title of the window that shows the progress. It contains the name of the printer, and either its port
    // or the file to which the report is printed. For example, "Print: Office on orders.pdf" is for a printer called
    // "Office".
    Text title() const {
        const PrinterRequest request = printerRequestOf(instance_);
        const auto named = findPrinter(request.printer);
        const PrinterDescription printer = named ? *named : findPrinter({}).value_or(PrinterDescription());
        return vxFormatMessage(MessageName::printing,
                               {printer.name, request.fileName.empty() ? printer.port : request.fileName});
    }

    // Adds the pages to a document that the program has begun. They are printed with the settings of the document,
    // unless the report overrides them. If this job is cancelled, the pages that it has already printed stay in the
    // document.
    Status printPart() {
        const struct PaperBack {
            Printer& printer;
            const PrinterSettings settings;
            ~PaperBack() { printer.changeSettings(settings); }
        } paperBack{printer_, *request_.document};
        if (instance_.print.overridePrintJob) {
            PrinterSettings own = *request_.document;
            own.takeFrom(printerRequestOf(instance_).settings);
            printer_.changeSettings(own);
        }
        const bool isWhole = printCopies();
        vxNotifyHost(instance_, VX_EVENT_PRINT_END, {sheets_});
        return isWhole ? Status::ok : Status::failed;
    }

    Status printDocument() {
        const Text name = instance_.print.documentName.empty() ? Text(u"Orvex") : instance_.print.documentName;
        constexpr std::size_t longestName = 255;
        if (!printer_.startDocument(name.view().substr(0, longestName))) return Status::failed;
        printer_.mayGoOn = [this] { return goesOn(); };
        const struct StopAsking {
            Printer& printer;
            ~StopAsking() { printer.mayGoOn = nullptr; }
        } stopAsking{printer_};

        bool isWhole = false;
        try {
            isWhole = printCopies();
        } catch (...) {
            printer_.abort();
            throw;
        }
        if (!isWhole) printer_.abort();
        // Usually it is not a failure if there was nothing to print. But a program that saves a PDF has to know that no
        // file was made. And if a report is printed to a file that exists already, the old file could be taken for the
        // new one.
        const Text file = printerRequestOf(instance_).fileName;
        const bool isOlder = !file.empty() && std::filesystem::exists(toUtf8(file));
        const bool mayBeEmpty = sheets_ == 0 && !request_.printer && !isOlder;
        const bool isPrinted = isWhole && (printer_.endDocument() || mayBeEmpty);
        vxNotifyHost(instance_, VX_EVENT_PRINT_END, {sheets_});
        return isPrinted ? Status::ok : Status::failed;
    }

    bool goesOn() {
        if (!state_.isCancelled && !state_.window->dispatchMessages(instance_)) state_.isCancelled = true;
        return !state_.isCancelled;
    }

    bool printCopies() {
        const GridBack gridBack(instance_);
        PrintLayout layout(instance_, printer_.device().traits());
        vxGridLayoutColumns(instance_);
        const DeviceTraits& traits = printer_.device().traits();
        documents_ = instance_.richTextView ? instance_.richTextView->print(traits) : nullptr;
        columns_ = instance_.print.pagesOnSheet();
        pages_ = documents_ ? documents_->count() : layOut(layout.rows);
        vxNotifyHost(instance_, VX_EVENT_PRINT_START, {pages_});
        const std::vector<PageSpan> wanted = vxParsePageRange(instance_.print.pageRange);

        // The printer makes the copies if it can, and if they need not be collated.
        constexpr int maxCopies = 999;  // limits the size of PDF files, which contain every copy
        const int copies = std::clamp(instance_.print.copies, 1, maxCopies);
        const int byPrinter = request_.document ? 1 : printer_.maxCopies();
        const bool makesCopies = copies > 1 && (instance_.print.collate || byPrinter < copies);
        // If both sides of the paper are printed, each copy begins on a new sheet. So does each group that begins a new
        // page and restarts the page numbers, such as an invoice. If necessary, the back of the previous sheet stays
        // empty. But if the caller adds the pages to a document of its own (PrintRequest::document), groups do not
        // begin a new sheet, because the sheets of such a document stay together like those of a book. Rich text
        // reports already have empty pages where they are needed.
        const bool hasInvoices =
            !request_.document && !documents_ && std::ranges::any_of(instance_.groups, &VX_GROUP::resetPageCount);
        const bool leavesBacks = (makesCopies || hasInvoices) && printer_.hasSheets() && printsOnBothSides(instance_);
        for (int copy = makesCopies ? 1 : copies; copy <= copies; ++copy) {
            beginsSheet_ = leavesBacks;
            // The program may change heights before each page, and then the number of pages can change, too.
            const auto isThere = [&](int page) {
                return documents_ || page == 1 ? page <= pages_ : layout.rows.hasPage((page - 1) * columns_);
            };
            for (int page = 1; isThere(page); ++page) {
                if (state_.isCancelled) return false;
                pages_ = std::max(pages_, page);
                beginsSheet_ |= leavesBacks && hasInvoices && beginsInvoice(layout.rows, (page - 1) * columns_);
                if (isWanted(page, wanted) && !printPage(page, copy, makesCopies)) return false;
            }
        }
        return !state_.isCancelled;
    }

    // Lays out all rows and returns the number of pages. Newspaper columns on the same sheet count as one page. If the
    // report is wider than the paper, the sheets side by side count as one page, too. Laying out can take long, so the
    // user can cancel it.
    int layOut(RowGeometry& rows) {
        const auto sheets = [&] { return std::max(1, (rows.likelyPageCount() + columns_ - 1) / columns_); };
        while (!rows.isComplete() && children_.areRead() && goesOn()) {
            checkPinned();
            rows.layOutMore();
            state_.window->showProgress(instance_, vxFormatMessage(MessageName::preparingPage, {1, sheets()}));
        }
        checkPinned();
        return sheets();
    }

    // Whether an invoice begins on this page, or anything else that starts on a new page and numbers its pages from 1.
    bool beginsInvoice(RowGeometry& rows, int page) const {
        const RowLine line = rows.lineOf(rows.page(page).from);
        const int outermost = line.exists() && line.page == page ? groupStartingAt(instance_, line.first) : -1;
        if (outermost < 0) return false;
        const auto begun = std::span(instance_.groups).subspan(static_cast<std::size_t>(outermost));
        return std::ranges::any_of(begun, &VX_GROUP::newPage) && std::ranges::any_of(begun, &VX_GROUP::resetPageCount);
    }

    bool isWanted(int page, const std::vector<PageSpan>& wanted) const {
        enum Include { all, even, odd };
        const int include = instance_.print.pageRangeInclude;
        if ((include == even && page % 2 == 1) || (include == odd && page % 2 == 0)) return false;
        return wanted.empty() || std::ranges::any_of(wanted, [&](const PageSpan& span) {
                   return span.first <= page && page <= span.last;
               });
    }

    bool printPage(int page, int copy, bool namesCopy) {
        state_.page = page;
        ScrollPosition& scroll = targetOf(instance_).scroll;
        scroll.page = (page - 1) * columns_;
        if (!documents_) heights_.pageBegins(scroll.page);
        const bool isSkipped = vxNotifyHost(instance_, VX_EVENT_PRINT_PAGE, {page, copy}) != 0;
        checkPinned();
        if (!documents_) heights_.programWasTold();
        if (isSkipped) return true;
        if (!goesOn()) return false;
        checkPinned();
        if (std::exchange(beginsSheet_, false) && sheets_ % 2 == 1 && !printSheet([] {})) return false;
        state_.window->showProgress(instance_, namesCopy
                                                   ? vxFormatMessage(MessageName::preparingCopy, {page, pages_, copy})
                                                   : vxFormatMessage(MessageName::preparingPage, {page, pages_}));
        if (documents_) return printSheet([&] { documents_->draw(page - 1, printer_.device()); });
        const PagesAcross across = vxGetHorizontalExtent(instance_);
        for (int sheet = 0; sheet < across.count; ++sheet) {
            scroll.pageLeft = sheet * across.pageWidth;
            if (!printSheet([&] { vxPaintBands(instance_, printer_.device()); })) return false;
        }
        scroll.pageLeft = 0;
        return true;
    }

    template <class Draw>
    bool printSheet(Draw draw) {
        if (!printer_.startPage()) return false;
        draw();
        if (!printer_.endPage() || state_.isCancelled || !children_.areRead()) return false;
        ++sheets_;
        return true;
    }

    VX_INSTANCE& instance_;
    Printer& printer_;
    const PrintRequest request_;
    PrintState& state_;
    const NeededChildren children_;
    HeightsWithinRow heights_{instance_};
    int columns_ = 1, pages_ = 1, sheets_ = 0;
    // The next page must begin a new sheet, because it is the first one of a copy, or of a group such as an invoice.
    // See printCopies().
    bool beginsSheet_ = false;
    std::unique_ptr<RichTextView::PrintedPages> documents_;  // the pages of a rich text report; null for others
};

Text whyThereIsNoPrinter(const VX_INSTANCE& instance) {
    const Text& wanted = instance.print.printerName;
    if (wanted.empty() || findPrinter(wanted)) return {};
    return vxFormatMessage(MessageName::badArgumentValue, {wanted, u"orvex.print.printername"});
}

}  // namespace

PrintState::PrintState() {
    static PrintWindowDelegate none;
    window = &none;
}

PrintState& printState(VX_INSTANCE& instance) {
    return instance.printing ? *instance.printing : instance.printing.make();
}

Status vxPrintJob(VX_INSTANCE& instance, const PrintRequest& request) {
    if (running) return Status::failed;
    const std::unique_ptr<Printer> own = request.printer ? nullptr : vxCreatePrinterDC(instance);
    Printer* const printer = request.printer ? request.printer : own.get();
    if (!printer) instance.messageText = whyThereIsNoPrinter(instance);
    if (!printer || !hasFonts(instance)) return Status::failed;
    const Operation operation(instance);
    syncOpenDocuments(instance);
    checkPinned();
    if (!retrieveRest(instance)) return Status::failed;
    const RunningJob job(instance);
    takeOutputFailure();  // forgets why an earlier file could not be written
    const Status printed = PrintJob(instance, *printer, request).run();
    if (printed != Status::ok && instance.messageText.empty()) instance.messageText = printer->refusal();
    if (printed != Status::ok && instance.messageText.empty()) instance.messageText = reasonOf(takeOutputFailure());
    return printed;
}

bool cancelPrint(VX_INSTANCE& instance) {
    if (!instance.printing || !instance.printing->isRunning) return false;
    instance.printing->isCancelled = true;
    return true;
}

bool isPrintCancelled() { return running && running->isCancelled; }

std::vector<PageSpan> vxParsePageRange(std::u16string_view text) {
    std::vector<PageSpan> spans;
    std::size_t at = 0;
    const auto skipBlanks = [&] {
        while (at < text.size() && text[at] == u' ') ++at;
    };
    const auto takeNumber = [&]() -> std::optional<int> {
        skipBlanks();
        std::optional<int> number;
        for (; at < text.size() && isDigit(text[at]); ++at)
            number = std::min(number.value_or(0) * std::int64_t{10} + (text[at] - u'0'), std::int64_t{1} << 30);
        skipBlanks();
        return number;
    };
    while (const std::optional<int> first = takeNumber()) {
        PageSpan span = {*first, *first};
        const bool isRange = at < text.size() && text[at] == u'-';
        if (isRange) {
            ++at;
            const std::optional<int> last = takeNumber();
            if (!last) break;
            span.last = *last;
        }
        spans.push_back(span);
        if (at == text.size()) break;
        if (text[at] == u',')
            ++at;
        else if (isRange || !isDigit(text[at]))
            break;
    }
    return spans;
}
