// The dialog in which the user chooses how to print: the pages, the number of copies and the printer.
#include "platform/print/print.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/layout/paper.h"
#include "engine/model/rich_text.h"
#include "engine/print/print_job.h"
#include "engine/props/describe.h"
#include "engine/props/modify.h"
#include "platform/print/pdf_printer.h"
#include "platform/text/unicode.h"
#include "platform/values/number_text.h"
#include "platform/windows/lists.h"

#include <algorithm>

namespace {

// Shows the print dialog and stores the answers as properties of the report, so a caller only
// learns whether to go on. begin() fills the controls, and accept() checks the page list and then
// assigns the properties. The name of an output file is asked for afterwards, in a second dialog,
// because accept() only notes in goesToFile that one is needed.
enum Control {
    printer = 3110,
    copies,
    allPages,
    currentPage,
    somePages,
    pages,
    include,
    setUp,
    // Counting on from setUp, which is 3117, would give 3118, so this number is set explicitly,
    // and collate follows as 3120.
    toFile = 3119,
    collate
};

constexpr std::uint32_t stop = styleTabStop, field = stop | styleBorder | editScrollAcross;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"Printer:", -1, 7, 9, 36, 10},
    {u"static", u"", printer, 46, 9, 134, 10, staticPlain},
    {u"static", u"&Copies:", -1, 7, 26, 36, 10},
    {u"edit", u"", copies, 46, 24, 30, 13, field},
    {u"button", u"Page Range", -1, 7, 42, 173, 70, buttonGroupBox | styleGroup},
    {u"button", u"&All", allPages, 14, 53, 60, 11, buttonRadio | stop | styleGroup},
    {u"button", u"Curr&ent Page", currentPage, 84, 53, 90, 11, buttonRadio},
    {u"button", u"Pa&ges:", somePages, 14, 67, 42, 11, buttonRadio},
    {u"edit", u"", pages, 60, 66, 112, 13, field | styleGroup},
    {u"static", u"Enter page numbers and/or page ranges separated by commas. For example, 2,5,8-10 ", -1, 14, 84, 158, 24},
    {u"static", u"P&rint:", -1, 7, 120, 36, 10},
    {u"combobox", u"", include, 46, 118, 134, 13, stop},
    {u"button", u"OK", answerOk, 188, 7, 46, 14, stop | buttonDefault | styleGroup},
    {u"button", u"Cancel", answerCancel, 188, 25, 46, 14, stop},
    {u"button", u"Prin&ter...", setUp, 188, 43, 46, 14, stop},
    {u"button", u"Print to Fi&le", toFile, 7, 136, 80, 11, buttonCheckBox | stop},
    {u"button", u"Collate Cop&ies", collate, 92, 136, 88, 11, buttonCheckBox | stop}};
// clang-format on

class PrintDialog final : public ReportDialog {
public:
    PrintDialog(VX_INSTANCE& instance, bool isForDocument)
        : ReportDialog(instance, u"PPRINTDLG"), isForDocument_(isForDocument) {}

    // Set by accept(), so it has a meaning only after run() has returned true.
    bool goesToFile = false;

private:
    void begin() override {
        // Drops a name left from an earlier print. It stays empty unless vxRunPrintDialog() gets a
        // new one from the user.
        assignQuietly(instance_, u"orvex.print.filename", Text(u""));
        showPrinter();
        setText(copies, u"1");
        setChecked(item(allPages), true);
        setChecked(item(collate), true);
        const WindowHandle list = listOfDropDown(item(include));
        // accept() stores the place in this list as the property, so the order matters: 0 for all
        // pages, 1 for even and 2 for odd ones.
        setListTexts(list, {vxFormatMessage(MessageName::allPagesInRange), vxFormatMessage(MessageName::evenPages),
                            vxFormatMessage(MessageName::oddPages)});
        chooseInList(list, 0);
        enableWindow(item(currentPage), instance_.print.preview);
    }
    // accept() compares this displayed text with pdfPrinterName, so it must be refreshed whenever
    // the printer changes.
    void showPrinter() const { setText(printer, vxDescribeInstance(instance_, u"orvex.printer")); }

    void command(int id, int notice) override {
        // Typing a range selects its button. The other two are cleared by hand, because accept()
        // tests them first and would ignore the typed range if one of them stayed checked.
        if (id == pages && notice == noticeChanged) {
            for (const int each : {allPages, currentPage}) setChecked(item(each), false);
            setChecked(item(somePages), true);
        }
        if (id == setUp) {
            // That dialog assigns its settings to the report itself when the user accepts it, so
            // only the displayed name has to be updated here.
            runPrinterDialog(instance_, window());
            showPrinter();
        }
    }

    // Returns the number of the current page among all pages, because page ranges use these numbers. The numbers of
    // page() can begin again with each document or group.
    Text currentPageText() const {
        // A rich text view counts its pages with the traits of the printer's device. Without such
        // a view, or if no printer device can be created, the scroll position is used.
        const auto paper = instance_.richTextView ? vxCreatePrinterDC(instance_) : nullptr;
        const int page = paper ? instance_.richTextView->print(paper->device().traits())->inView()
                               : targetOf(instance_).scroll.page / instance_.print.pagesOnSheet();
        // Pages are counted from 0 up to here. For example, scroll page 5 with two pages on a
        // sheet gives 5 / 2 = 2, and so the text "3".
        return Text(decimalText(page + 1));
    }

    // Returns false if the text is clearly not a list of pages. The list has to begin with a page, because otherwise
    // the whole report would be printed.
    static bool isPageList(const Text& text) {
        constexpr std::u16string_view characters = u"0123456789,- ";
        const std::u16string_view typed = trimmed(text);
        // "2,5,8-10" has only permitted characters and no open end. "8-" is refused because its
        // range has no end, and "5;7" because of the semicolon.
        return typed.find_first_not_of(characters) == typed.npos && !typed.ends_with(u'-') &&
               !vxParsePageRange(typed).empty();
    }

    // The page list is checked before the first assignment, so a refused input leaves these
    // properties unchanged.
    bool accept() override {
        const Text typed = text(pages);
        // Text in the page field matters only while its button is checked. Otherwise it may be
        // anything.
        if (isChecked(item(somePages)) && !isPageList(typed)) {
            tell(vxFormatMessage(MessageName::badPageList, {typed}));
            goTo(pages);
            return false;
        }
        // An empty range stands for all pages.
        const Text range = isChecked(item(allPages))      ? Text(u"")
                           : isChecked(item(currentPage)) ? currentPageText()
                                                          : typed;
        // If no entry is chosen, the negative place becomes 0, which is the entry for all pages.
        const double chosen = std::max(0, chosenInList(listOfDropDown(item(include))));
        assignQuietly(instance_, u"orvex.print.copies", double(number(copies).value_or(1)));
        assignQuietly(instance_, u"orvex.print.collate", Text(isChecked(item(collate)) ? u"yes" : u"no"));
        assignQuietly(instance_, u"orvex.print.page.range", range);
        assignQuietly(instance_, u"orvex.print.page.rangeinclude", chosen);
        // The PDF printer needs a file name even if the box is not checked, except when a document
        // is printed. The check box counts in both cases.
        goesToFile = isChecked(item(toFile)) || (!isForDocument_ && text(printer) == pdfPrinterName);
        return true;
    }

    const bool isForDocument_;
};

std::optional<Text> vxAskPrintFileName(VX_INSTANCE& instance) {
    // The printer "PDF" makes files that other applications open, so the extension .pdf is offered first.
    const auto chosen = findPrinter(instance.print.printerName);
    // Names and patterns alternate, separated by tabs. The PDF part must end with a tab, because
    // the other types are appended directly to it.
    std::u16string types = chosen && chosen->name == pdfPrinterName ? u"PDF (*.pdf)\t*.pdf\t" : u"";
    types += messageTemplate(MessageName::printFileTypes);
    const auto file =
        askFile(instance, {.title = vxFormatMessage(MessageName::printToFile), .types = fileTypes(types, u'\t')});
    return file ? std::optional(file->path) : std::nullopt;
}

}  // namespace

// Returns true if printing can go on. Cancelling either dialog gives false.
bool vxRunPrintDialog(VX_INSTANCE& instance, bool isForDocument) {
    if (!canAsk(instance)) return false;
    const Operation operation(instance);
    PrintDialog dialog(instance, isForDocument);
    if (!dialog.run({u"Print", 241, 150, items})) return false;
    if (!dialog.goesToFile) return true;
    const std::optional<Text> name = vxAskPrintFileName(instance);
    if (name) assignQuietly(instance, u"orvex.print.filename", *name);
    return name.has_value();
}
