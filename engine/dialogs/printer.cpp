// The dialog in which the user chooses a printer and its settings.
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/props/modify.h"
#include "platform/print/print.h"
#include "platform/text/unicode.h"
#include "platform/windows/lists.h"

#include <algorithm>

namespace {

// An entry of a list. `code` is the number that the report stores if the user chooses this entry.
struct Choice {
    const char16_t* text;
    int code;
};
// Place and code differ: "Landscape" is at place 2 but has code 1, so begin() and accept()
// translate between them. The first entry must be the default, because begin() falls back to place
// 0 for an unknown code.
constexpr Choice orientations[] = {{u"Printer default", 0}, {u"Portrait", 2}, {u"Landscape", 1}};
constexpr Choice colors[] = {{u"Printer default", 0}, {u"Colour", 1}, {u"Black and white", 2}};
constexpr Choice sides[] = {{u"Printer default", 0},
                            {u"One side", 1},
                            {u"Both sides, bound at the long edge", 3},
                            {u"Both sides, bound at the short edge", 2}};

enum Control { printer = 100, paper, orientation, color, duplex };
constexpr std::uint32_t stop = styleTabStop;
constexpr DialogItem items[] = {{u"static", u"P&rinter:", -1, 7, 9, 50, 10},
                                {u"combobox", u"", printer, 60, 7, 140, 13, stop},
                                {u"static", u"&Paper:", -1, 7, 27, 50, 10},
                                {u"combobox", u"", paper, 60, 25, 140, 13, stop},
                                {u"static", u"&Orientation:", -1, 7, 45, 50, 10},
                                {u"combobox", u"", orientation, 60, 43, 140, 13, stop},
                                {u"static", u"Co&lours:", -1, 7, 63, 50, 10},
                                {u"combobox", u"", color, 60, 61, 140, 13, stop},
                                {u"static", u"&Sides:", -1, 7, 81, 50, 10},
                                {u"combobox", u"", duplex, 60, 79, 140, 13, stop},
                                {u"button", u"OK", answerOk, 208, 7, 46, 14, stop | buttonDefault},
                                {u"button", u"Cancel", answerCancel, 208, 25, 46, 14, stop}};

// begin() reads the current values from the print settings, and accept() writes them back as
// properties. The printers and papers come from lists made at run time and are handled separately,
// while the settings with fixed choices share one loop.
class PrinterDialog final : public ReportDialog {
public:
    explicit PrinterDialog(VX_INSTANCE& instance) : ReportDialog(instance, u"PRINTERDLG") {}

private:
    // Connects a control with its property, its entries and the member that holds the current
    // code. Another setting with fixed choices needs an entry in `settings` and a control in
    // `items`.
    struct Setting {
        Control control;
        std::u16string_view attribute;
        std::span<const Choice> choices;
        // Used only for reading. Changes go through `attribute`.
        int PrintSettings::*now;
    };
    static constexpr Setting settings[] = {
        {orientation, u"orvex.print.orientation", orientations, &PrintSettings::orientation},
        {color, u"orvex.print.color", colors, &PrintSettings::color},
        {duplex, u"orvex.print.duplex", sides, &PrintSettings::duplex}};

    WindowHandle list(int id) const { return listOfDropDown(item(id)); }

    void begin() override {
        const auto inUse = findPrinter(instance_.print.printerName);
        for (const PrinterDescription& each : printers()) addToList(list(printer), each.name);
        chooseInList(list(printer), findInList(list(printer), inUse ? inUse->name : Text(u"")));
        // This extra entry for the default moves each paper down by one place, which the lines
        // that convert places below and in accept() have to respect.
        addToList(list(paper), orientations[0].text);
        for (const Paper& each : allPapers()) addToList(list(paper), fromUtf8(each.name));
        const Paper* const sheet = findPaper(instance_.print.paperSize);
        // The subtraction needs a pointer into allPapers(). The paper with index 2 is at place 3,
        // and accept() subtracts 1 again. An unknown size selects the default.
        chooseInList(list(paper), sheet ? static_cast<int>(sheet - allPapers().data()) + 1 : 0);
        for (const Setting& setting : settings) {
            for (const Choice& each : setting.choices) addToList(list(setting.control), each.text);
            // For example, orientation code 1 is found at index 2, "Landscape".
            const auto now = std::ranges::find(setting.choices, instance_.print.*setting.now, &Choice::code);
            chooseInList(list(setting.control),
                         now == setting.choices.end() ? 0 : static_cast<int>(now - setting.choices.begin()));
        }
    }
    bool accept() override {
        // With no entry chosen, the negative place becomes 0, so that the result can be used as an
        // index.
        const auto chosen = [&](int id) { return static_cast<std::size_t>(std::max(0, chosenInList(list(id)))); };
        // Without printers the list is empty, and index 0 would be outside it.
        if (!listTexts(list(printer)).empty())
            assignQuietly(instance_, u"orvex.printer", listTexts(list(printer))[chosen(printer)]);
        // Compares the papers that were found, not their numbers. If both numbers lead to the same
        // result, the stored number is kept.
        if (const int size = chosen(paper) == 0 ? 0 : allPapers()[chosen(paper) - 1].code;
            findPaper(size) != findPaper(instance_.print.paperSize))
            assignQuietly(instance_, u"orvex.print.paper.size", double(size));
        for (const Setting& setting : settings)
            assignQuietly(instance_, setting.attribute, double(setting.choices[chosen(setting.control)].code));
        return true;
    }
};

}  // namespace

// Returns true after the user has accepted, when the properties are already assigned. The print
// dialog passes its own window as the owner.
bool runPrinterDialog(VX_INSTANCE& instance, WindowHandle owner) {
    return PrinterDialog(instance).run({u"Printer", 261, 101, items}, owner);
}
