// One report with its database: opened, filled, printed.
#pragma once

#include "orvex/types.h"

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

// Said to the person who started the program, in one sentence.
struct Problem : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct ShownProblem : Problem {  // in a message, too
    using Problem::Problem;
};

std::string quoted(const std::string& text);  // as definitions and vxModify want it

VX_HANDLE openDatabase(const std::string& database);  // a transaction; throws a Problem

class ReportFile {
public:
    explicit ReportFile(const std::string& fileName);
    ReportFile(const std::string& name, const std::u16string& definition);  // of no file
    ~ReportFile();
    ReportFile(const ReportFile&) = delete;
    ReportFile& operator=(const ReportFile&) = delete;

    bool needsDatabase() const;
    void connect(const std::string& database);
    void retrieve(const std::vector<std::string>& arguments);
    void writeTo(const std::string& fileName);  // in the format that its ending names
    std::string message() const;                // what the file lacks; empty when it is whole

    // What people changed: rows, and the texts of a letter. Saving ends with all rows in the database, or none, and the
    // texts in the file; people hear why it failed. A stored report has its rows and documents in the file, too.
    bool hasChanges() const;
    bool save();

    VX_HANDLE handle() const { return report_; }
    void setWindow(VX_HANDLE window);  // which owns it from then on
    std::string title() const;         // of the document, or the name of the file
    // Where it refused one of the rows, that one is shown: nobody can tell it by the message. True: they are asked.
    bool databaseFailed();
    void askToReadAgain();  // that row, when the update is over
    // A person presses a button of the report. False: it shall do nothing, and they have read why. Where there is no
    // printer, printing makes a file, and they hear which.
    bool buttonPressed(const std::string& button);
    bool readsRows(const std::string& button) const;  // in place of those that are there
    void emptyLists() const;                          // when the database is asked for rows
    void buttonDone(const std::string& button, bool hasWorked);
    void printAsAsked();  // with the print dialog, also where a report has no place for a button

    std::string newPdfName() const;  // of the report, in the working folder; nothing is replaced
    void startsPrinting() { hasStartedPrinting_ = true; }
    void notePrintedPages(int pages) { printedPages_ = pages; }
    bool isSearch() const;     // its empty fields take conditions
    bool endSearch();          // so that they count for the next rows; false: one is wrong, and she has read it
    bool isPreviewed() const;  // without its buttons
    void leavePreview();
    std::string whatIsShown() const;  // where people see something else than all rows

    std::vector<std::string> faults() const;  // what does not work, and why: a sentence for each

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
    std::vector<std::string> printSettings() const;  // as vxModify takes them
    Problem notWritten(const std::string& fileName) const;
    void printInto(const std::string& fileName) const;      // from now on; empty: a name that the printer finds
    std::string describe(const char16_t* attribute) const;  // empty: it has no value, or there is none
    std::string reason() const;                             // of what failed last
    std::string textOf(const char16_t* answer) const;       // and gives it back

    std::string name_;
    std::filesystem::path file_, folder_, printed_;
    std::vector<std::u16string> texts_;  // as the file has them
    std::size_t content_ = 0;            // of the file, when it was opened or saved
    std::string database_;
    std::string filter_;  // of the definition
    VX_HANDLE report_ = 0, transaction_ = 0;
    int printedPages_ = 0;
    bool isShown_ = false, isStored_ = false, hasStoredRows_ = false, mayBeCutOff_ = false;
    int changedByOthers_ = 0;         // a row, while its changes are refused for that
    bool isDeletedByOthers_ = false;  // it turns out when it is read again
    bool hasStartedPrinting_ = false;
    bool hasAdvised_ = false;    // since she pressed a button: each row of a report within may fail alike
    bool hasOnlyPages_ = false;  // so far: labels, for example, are never seen without their paper
    int retrieves_ = 0;          // that run, so that half of the rows would be taken for all
};
