// One report with its database: opens it, retrieves its rows, prints and saves it.
#pragma once

#include "orvex/types.h"

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

// An error. Its text is a sentence for the user.
struct Problem : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct ShownProblem : Problem {  // the user has already seen it in a message
    using Problem::Problem;
};

std::string quoted(const std::string& text);  // puts a text into quotes, for definitions and vxModify()

VX_HANDLE openDatabase(const std::string& database);  // returns a transaction; throws a Problem

class ReportFile {
public:
    explicit ReportFile(const std::string& fileName);
    // Creates a report from a definition that is not in a file. `name` is used where the name of the file would be
    // shown.
    ReportFile(const std::string& name, const std::u16string& definition);
    ~ReportFile();
    ReportFile(const ReportFile&) = delete;
    ReportFile& operator=(const ReportFile&) = delete;

    bool needsDatabase() const;
    void connect(const std::string& database);
    void retrieve(const std::vector<std::string>& arguments);
    void writeTo(const std::string& fileName);  // the extension sets the format
    // Returns the message that the library has left, for example about what is missing in a written file. Empty if
    // there is none.
    std::string message() const;

    // Changes by the user: in rows that can be saved, and in the texts of a rich text report. save() stores the rows in
    // the database, either all of them or none, and the texts in the file of the report. A stored report (a .vxr file)
    // can also contain documents and rows. Changed documents are saved in this file. If there is no database, changed
    // rows are saved there, too. If saving fails, save() tells the user why and returns false.
    bool hasChanges() const;
    bool save();

    VX_HANDLE handle() const { return report_; }
    void setWindow(VX_HANDLE window);  // the report ends with the window
    std::string title() const;         // the title of the document, or the name of the file
    // Call this when a database operation has failed. If the database has refused a row, scrolls to it, because the
    // error message does not say which one it is. A row that the filter hides stays hidden. Returns true if the library
    // need not show its own message.
    bool databaseFailed();
    // Call this when an update is over. If another user has changed one of the rows, asks whether to read it again.
    void askToReadAgain();
    // Call this before the action of a button. Returns false if the action must not run; the user has then been told
    // why. If there is no default printer, and neither the report nor the user has chosen a printer or a file, a button
    // that prints writes a new PDF, and buttonDone() tells the user its name.
    bool buttonPressed(const std::string& button);
    bool readsRows(const std::string& button) const;  // whether the button replaces the rows by newly retrieved ones
    // Empties the drop-down lists that have to be retrieved again. Call this before the rows are retrieved.
    void emptyLists() const;
    void buttonDone(const std::string& button, bool hasWorked);
    // Shows the print dialog, and prints what the user has chosen there. If rows are still being retrieved, only tells
    // the user to try again later. This is what Ctrl+P does, also in reports without a button for printing.
    void printAsAsked();

    // Returns a name for a PDF in the working directory that no other file has.
    std::string newPdfName() const;
    void startsPrinting() { hasStartedPrinting_ = true; }
    void notePrintedPages(int pages) { printedPages_ = pages; }
    bool isSearch() const;  // whether the user is typing search conditions into the fields
    // Ends a search, so that its conditions apply when the rows are retrieved again. Returns false if one of the
    // conditions is not valid; the user has then been told why.
    bool endSearch();
    bool isPreviewed() const;  // whether the print preview is shown
    void leavePreview();
    // Returns a hint for the title, such as "search" or "filtered". Empty if the window shows the rows as usual.
    std::string whatIsShown() const;

    // Returns a sentence for each fault that was found in the report, with the reason.
    std::vector<std::string> faults() const;

private:
    void readRows(const std::vector<std::string>& arguments);
    void connectAgain();
    std::vector<VX_HANDLE> listsToReadAgain() const;
    void readListsAgain();
    bool addsRow(const std::string& button) const;
    void compile(const std::string& fileName, const std::u16string& definition);
    void openStored(const std::string& fileName);
    std::string actionOf(const std::string& button) const;
    bool hasRowsInFile() const { return hasStoredRows_ && !transaction_; }
    bool canSaveRows() const;
    bool isTypedRefused() const;
    bool hasChangedRows() const;
    bool saveRows();
    bool mayWorkLater(const std::string& reason) const;
    bool askToKeepDeleted(int first, int last, const std::string& reason);
    std::vector<std::u16string> texts() const;
    bool saveTexts();
    bool mayReplaceFile() const;
    std::size_t contentMark() const;
    void writeDefinition(const std::vector<std::u16string>& texts) const;
    void printTo(const std::string& fileName);
    void tellHowPrinted(bool hasWorked, bool asks, const std::filesystem::path& file) const;
    std::vector<std::string> printSettings() const;  // the current settings, as texts for vxModify()
    Problem notWritten(const std::string& fileName) const;
    // Sets the PDF file for all following print jobs. If the name is empty, they go to the printer.
    void printInto(const std::string& fileName) const;
    // Returns the value of an attribute. It is empty if the attribute has no value or does not exist.
    std::string describe(const char16_t* attribute) const;
    std::string reason() const;                        // why the last operation has failed
    std::string textOf(const char16_t* answer) const;  // copies a text that the library has returned, and frees it

    std::string name_;
    std::filesystem::path file_, folder_, printed_;
    std::vector<std::u16string> texts_;  // the result of texts() when the file was opened or saved
    std::size_t content_ = 0;            // the result of contentMark() at that time
    std::string database_;
    std::string filter_;  // the filter in the definition
    VX_HANDLE report_ = 0, transaction_ = 0;
    int printedPages_ = 0;
    bool isShown_ = false, isStored_ = false, hasStoredRows_ = false, mayBeCutOff_ = false;
    // The row that the last update could not save, because another user has changed or deleted it. 0 if there is none,
    // or if the user was already asked what to do.
    int changedByOthers_ = 0;
    // Whether another user has deleted the row that askToReadAgain() has tried to read again.
    bool isDeletedByOthers_ = false;
    bool hasStartedPrinting_ = false;
    // Whether advice on an error was already shown since the user pressed a button. It is shown only once, because each
    // row of a nested report may fail for the same reason.
    bool hasAdvised_ = false;
    // True if the report has begun in the preview, until Esc ends the preview. For labels it stays true. As long as it
    // is true, the title does not say how to leave the preview.
    bool hasOnlyPages_ = false;
    // The number of retrieves of this report that are running. Ctrl+P does not print meanwhile, because the rows that
    // have not arrived yet would be missing on paper.
    int retrieves_ = 0;
};
