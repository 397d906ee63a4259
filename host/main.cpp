// The command `orvex`: shows a report in a window, or writes it to a file.
#include "charts.h"
#include "orvex/control.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/graph.h"
#include "orvex/print.h"
#include "orvex/windows.h"
#include "progress.h"
#include "report.h"
#include "select.h"
#include "text.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <memory>
#include <string>
#include <vector>

namespace {

constexpr const char* usage = R"(Shows a report in a window, or writes it to a PDF if there is no display.

    orvex REPORT [-d DATABASE] [-a VALUE]... [-o FILE]

    REPORT         a report file such as examples/orders.orvex, or a select whose rows you want to see
    -d DATABASE    the database: an SQLite file, or an ODBC connection such as DSN=shop
    -a VALUE       a value that the report asks for; repeat it for each one, in order
    -o FILE        write a file and open no window; the extension sets the format: .pdf .csv .xls .html .xml ...
                   .orvex saves a select as a report file that you can change
)";

struct Wishes {
    std::string report, database, output;
    std::vector<std::string> arguments;
};

Wishes readWishes(const std::vector<std::string>& words) {
    Wishes wishes;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const std::string& word = words[i];
        if (word != "-d" && word != "-a" && word != "-o") {
            if (word.starts_with("-") || !wishes.report.empty())
                throw Problem("'" + word + "' was not expected. See orvex --help.");
            wishes.report = word;
            continue;
        }
        if (++i == words.size()) throw Problem(word + " needs a value.");
        if (word == "-a") wishes.arguments.push_back(words[i]);
        if (word == "-d") wishes.database = words[i];
        if (word == "-o") wishes.output = words[i];
    }
    if (wishes.report.empty()) throw Problem("No report was named. See orvex --help.");
    return wishes;
}

// The main window, and the report that fills it
VX_HANDLE frame = 0, shown = 0;
ReportFile* file = nullptr;
// This exists until the program ends, because events arrive until the last report is destroyed.
std::unique_ptr<Progress> progress;

// If there are unsaved changes, asks whether to save them. Returns false if the user cancels, or answers yes and the
// changes are not saved.
bool mayLeaveRows(VX_HANDLE window) {
    if (!file->hasChanges()) return true;
    switch (vxAskPerson(window, utf16Of(file->title()).c_str(), u"Save the changes?", VX_BOX_YES_NO_CANCEL)) {
        case VX_ANSWER_YES:
            return file->save();
        case VX_ANSWER_NO:
            return true;
        default:
            return false;
    }
}

void tellWhatIsShown() { progress->tell(file->whatIsShown()); }

bool mayReadRows(VX_HANDLE report) {
    const bool isSearchOver = file->endSearch();
    tellWhatIsShown();
    return isSearchOver && mayLeaveRows(report);
}

void buttonPressed(VX_HANDLE report, const std::string& button) {
    constexpr int refuse = 1;
    if ((file->readsRows(button) && !mayReadRows(report)) || !file->buttonPressed(button)) vxSetRC(report, refuse);
}

void hear(VX_HANDLE report, int event) {
    const intptr_t* const arguments = vxGetNotifyArgs(report);
    if (progress) progress->hear(event, arguments);
    if (event == VX_EVENT_DATABASE_ERROR && file->databaseFailed()) vxSetRC(report, 1);
    constexpr int forRows = 1;
    if (event == VX_EVENT_SQL_PREVIEW && arguments[0] == forRows) file->emptyLists();
    // Some buttons do not send VX_EVENT_BUTTON_CLICKED, so ask after each update.
    if (event == VX_EVENT_UPDATE_END) file->askToReadAgain();
    if (event == VX_EVENT_BUTTON_CLICKING)
        buttonPressed(report, utf8Of(reinterpret_cast<const char16_t*>(arguments[1])));
    if (event == VX_EVENT_BUTTON_CLICKED) {
        file->buttonDone(utf8Of(reinterpret_cast<const char16_t*>(arguments[2])), arguments[1] >= 0);
        tellWhatIsShown();  // the button may have ended the preview
    }
    if (event == VX_EVENT_PRINT_START) file->startsPrinting();
    if (event == VX_EVENT_PRINT_END) file->notePrintedPages(static_cast<int>(arguments[0]));
    if (event == VX_EVENT_RETRIEVE_END || event == VX_EVENT_PRINT_END) tellWhatIsShown();
    // Scrolling may have retrieved rows, and the title may still say that they are being read.
    if (event == VX_EVENT_SCROLLED_DOWN && !progress->isPrinting()) tellWhatIsShown();
    if (event == VX_EVENT_GRAPH_CREATED) colorChart(BGR_GetLastGraph());
    if (event == VX_EVENT_RETRIEVE_END) colorChartsWithin(report);
    constexpr int control = 2;
    if (event == VX_EVENT_KEY_DOWN && arguments[0] == 'P' && arguments[1] == control) {
        file->printAsAsked();
        vxSetRC(report, 1);
    }
    constexpr int escape = 27;
    if (event == VX_EVENT_KEY_DOWN && arguments[0] == escape && file->isPreviewed()) {
        file->leavePreview();
        tellWhatIsShown();
        vxSetRC(report, 1);
    }
}

intptr_t frameProcedure(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    switch (message) {
        case VX_COMMAND:
            hear(static_cast<VX_HANDLE>(value), static_cast<int>(word >> 16 & 0xFFFF));
            return 0;
        case VX_SIZED:
            vxMoveWindow(shown, 0, 0, value & 0xFFFF, value >> 16 & 0xFFFF);
            return 0;
        case VX_FOCUSED:
            vxSetFocus(shown);
            return 0;
        case VX_CLOSE:
            if (progress->isPrinting())
                vxCancelPrint(shown);
            else if (mayLeaveRows(window)) {
                vxLeaveDocuments(shown);
                vxDestroyWindow(window);
            }
            return 0;
        case VX_DESTROYED:
            vxQuit(0);
            return 0;
        default:
            return vxDefaultProcedure(window, message, word, value);
    }
}

int showInWindow(ReportFile& report, const Wishes& wishes) {
    constexpr int width = 1000, height = 700;
    constexpr uint32_t style = VX_CHILD | VX_VISIBLE | VX_SCROLLS_DOWN | VX_SCROLLS_ACROSS | VX_SCROLLS_AT_ONCE;
    file = &report;
    frame = vxMakeWindow(utf16Of(report.title()).c_str(), width, height, frameProcedure);
    progress = std::make_unique<Progress>(frame, report.title());
    shown = vxCreateWindow(nullptr, nullptr, style, 0, 0, width, height, frame, 1, nullptr, report.handle());
    if (!shown) throw Problem("The report cannot be shown in a window.");
    report.setWindow(shown);
    vxShowWindow(frame, 1);
    vxSetFocus(shown);
    wishes.database.empty() ? colorChartsWithin(shown) : report.retrieve(wishes.arguments);
    // Correct the title, which may still say that rows are being read. VX_EVENT_RETRIEVE_END does this, too, but comes
    // later if the last rows are only retrieved when they are needed.
    tellWhatIsShown();
    return vxRunMessages();
}

// Writes a definition to a new file, and prints the name of the file in the terminal.
int write(const std::u16string& definition, const std::string& fileName) {
    writeNewFile(fileName, definition);
    std::cout << "The definition is in " << std::filesystem::absolute(fileName).lexically_normal().string() << "\n";
    return 0;
}

int run(const Wishes& wishes) {
    const bool isFromSelect = isSelect(wishes.report);
    if (isFromSelect && wishes.database.empty()) throw Problem("A select needs a database: -d DATABASE.");
    const std::u16string definition = isFromSelect ? definitionOf(wishes.report, wishes.database) : std::u16string();
    if (isFromSelect && wishes.output.ends_with(".orvex")) return write(definition, wishes.output);
    ReportFile report = isFromSelect ? ReportFile("rows", definition) : ReportFile(wishes.report);
    for (const std::string& fault : report.faults()) std::cerr << "orvex: " << fault << "\n";
    if (!wishes.database.empty())
        report.connect(wishes.database);
    else if (report.needsDatabase())
        throw Problem("The report needs a database: -d DATABASE.");
    if (wishes.output.empty() && vxHasDisplay()) return showInWindow(report, wishes);
    DS_SetNotifyFunc(report.handle(), [](VX_HANDLE from, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
        if ((event >> 16 & 0xFFFF) == VX_EVENT_GRAPH_CREATED) colorChart(BGR_GetLastGraph());
        if ((event >> 16 & 0xFFFF) == VX_EVENT_PRINT_START) colorChartsWithin(from);
    });
    if (!wishes.database.empty()) report.retrieve(wishes.arguments);
    const std::string output = wishes.output.empty() ? report.newPdfName() : wishes.output;
    report.writeTo(output);
    if (const std::string missing = report.message(); !missing.empty()) std::cerr << "orvex: " << missing << "\n";
    std::cout << "The report is in " << std::filesystem::absolute(output).lexically_normal().string() << "\n";
    return 0;
}

// Reports an error in the terminal. If there may be no terminal, for example because the program was started by an
// icon, also shows the error in a message box. Shows no box if the user has already seen the error, or if the option -o
// was used.
void tell(const std::exception& problem, const std::vector<std::string>& words) {
    std::cerr << "orvex: " << problem.what() << "\n";
    const bool isSeen =
        isatty(STDERR_FILENO) || std::ranges::count(words, "-o") > 0 || dynamic_cast<const ShownProblem*>(&problem);
    if (!isSeen && vxHasDisplay()) vxAskPerson(frame, u"Orvex", utf16Of(problem.what()).c_str(), VX_BOX_OK);
}

}  // namespace

int main(int count, char** words) {
    const std::vector<std::string> given(words + 1, words + count);
    if (given.empty() || given[0] == "-h" || given[0] == "--help") {
        (given.empty() ? std::cerr : std::cout) << usage;
        return given.empty() ? 2 : 0;
    }
    if (given[0] == "--version") {
        std::cout << "orvex " ORVEX_VERSION "\n";
        return 0;
    }
    try {
        return run(readWishes(given));
    } catch (const std::exception& problem) {
        tell(problem, given);
        return 1;
    }
}
