#include "report.h"

#include "arguments.h"
#include "letter_texts.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/info.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/methods.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/files/output_file.h"
#include "platform/memory/temporary_change.h"
#include "text.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <regex>
#include <span>
#include <sstream>
#include <utility>

namespace {

// Returns the text of a definition. The file is UTF-8, or UTF-16 if it begins with the byte order mark of UTF-16.
std::u16string contentOf(const std::string& fileName) {
    std::error_code failed;
    std::ifstream file(fileName, std::ios::binary);
    if (!file || std::filesystem::is_directory(fileName, failed)) throw Problem(fileName + " cannot be read.");
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    if (const auto text = utf16In(bytes)) return *text;
    const std::string written = bytes.starts_with("\xEF\xBB\xBF") ? bytes.substr(3) : bytes;
    const std::u16string text = utf16Of(written);
    if (utf8Of(text) != written)
        throw Problem(fileName + " is not a report: the file is not UTF-8. Save it with that encoding.");
    return text;
}

// Error messages of the library and of databases, and what the user can do about them. `said` is a regular expression.
constexpr struct {
    const char *said, *advice;
} advices[] = {
    {"incorrect release number", "A report must begin with: release 10;"},
    {"Column lists do not match",
     "The columns in table(...) must be those of the select, in the same order and with types that fit."},
    {"database is locked", "Another program is using it. Try again when that program has finished."},
    {"unable to open database file", "You need permission to read and write it."},
    {"password authentication failed", "Check the user and the password."},
    {"Access denied for user", "Check the user and the password."},
    {R"("-?\d+", which is not a ((positive )?whole )?number)", "Write type=decimal(0) for this column in the report."},
    {R"(", which is not a)",
     "To show it as text, write cast(… as text) in the select and, in a report file, type=char(40) for the column."},
};
std::string withAdvice(const std::string& said) {
    for (const auto& each : advices)
        if (std::regex_search(said, std::regex(each.said)))
            return said + (said.ends_with('.') ? " " : ". ") + each.advice;
    return said;
}

// Describes the mistake that vxCompile() has found. If its position helps the user, quotes the line up to there. Lines
// may be long, so the quotation is shortened at the beginning.
std::string faultIn(const std::u16string& definition, const std::string& said) {
    if (definition.find_first_not_of(u" \t\r\n") == definition.npos) return "the file is empty.";
    // A second table(…) would replace the columns of the first one, and the error would be about something else.
    const std::u16string_view table = u"\ntable(";
    if (const std::size_t first = definition.find(table);
        first != definition.npos && definition.find(table, first + 1) != definition.npos)
        return "it has two table(…) statements, and only one is allowed.";
    int line = 0, column = 0;
    if (std::sscanf(said.c_str(), "Line %d Column %d", &line, &column) != 2 || column < 1) return withAdvice(said);
    std::size_t start = 0;
    while (--line > 0) start = definition.find(u'\n', start) + 1;
    constexpr std::size_t maxShown = 60;
    const std::u16string_view before = std::u16string_view(definition).substr(start, column);
    const std::size_t cut = before.size() > maxShown ? before.size() - maxShown : 0;
    return said + "\n    " + (cut ? "… " : "") + utf8Of(before.substr(cut)) + " ← here";
}

// The formats for the extensions of files. With a negative number, the file begins with the names of the columns.
constexpr struct {
    std::string_view ending;
    int format;
} formats[] = {
    {".csv", -VX_SAVE_CSV},     {".txt", -VX_SAVE_TEXT},  {".xls", -VX_SAVE_EXCEL8},
    {".slk", -VX_SAVE_SYLK},    {".dif", -VX_SAVE_DIF},   {".dbf", VX_SAVE_DBASE3},
    {".sql", VX_SAVE_SQL},      {".vxr", VX_SAVE_REPORT}, {".html", VX_SAVE_HTML_PAGE},
    {".xml", VX_SAVE_XML},      {".fo", VX_SAVE_XSLFO},   {".emf", VX_SAVE_ENHANCED_METAFILE},
    {".wmf", VX_SAVE_METAFILE},
};

std::string endingOf(const std::string& fileName) {
    std::string ending = std::filesystem::path(fileName).extension().string();
    std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return std::tolower(c); });
    return ending;
}

constexpr std::string_view saving = "13", printing = "15";  // values of the attribute "action" of buttons

// Parts of error messages about problems that may pass, such as a locked database. The database has not refused a
// particular row, so the same changes may be saved later.
constexpr std::string_view passingFaults[] = {
    "database is locked", "disk is full",      "readonly database",          "lock timeout",
    "statement timeout",  "deadlock detected", "try restarting transaction",
};

constexpr int shownRows = 0, deletedRows = 1, hiddenRows = 2;  // the row buffers

constexpr std::u16string_view bandsWithText[] = {u"header", u"detail", u"footer"};

bool isDatabaseFile(const std::string& database) { return database.find('=') == std::string::npos; }

VX_HANDLE connectionTo(const std::string& database) {
    const std::u16string place = utf16Of(database);
    return isDatabaseFile(database) ? vxTransConnect(u"SQLite", u"", u"", u"", place.c_str(), u"", u"", u"")
                                    : vxTransConnect(u"ODBC", u"", u"", place.c_str(), u"", u"", u"", u"");
}

// Whether all rows of a list come from a select or procedure without arguments.
bool isReadFromDatabase(VX_HANDLE list) {
    VX_INFO_CONTEXT context;
    VX_INFO_TABLE table = {};
    vxInfoBegin(list, &context);
    vxInfoTable(&context, &table);
    const bool hasArguments = table.arguments && table.arguments->count > 0;
    const bool isRead = table.source && !table.data && !hasArguments;
    vxInfoEnd(&context);
    return isRead;
}

std::string failureOf(VX_HANDLE report) {
    char16_t text[512] = {};
    vxGetDBError(report, text, std::size(text) - 1);
    return utf8Of(text);
}

}  // namespace

std::string quoted(const std::string& text) {
    std::string result = "\"";
    for (const char character : text)
        result += (character == '"' || character == '~') ? std::string("~") + character : std::string(1, character);
    return result + '"';
}

VX_HANDLE openDatabase(const std::string& database) {
    const bool isFile = isDatabaseFile(database);
    // Don't repeat the address in the message, because it may contain a password.
    if (isFile && database.find("://") != database.npos)
        throw Problem("Name the database by its file, or by an ODBC connection such as DSN=shop.");
    if (isFile && !std::filesystem::exists(database)) throw Problem("There is no database " + database + ".");
    if (const VX_HANDLE transaction = connectionTo(database)) return transaction;
    char16_t error[512];
    vxTransError(0, error, std::size(error));
    // Don't repeat a connection text in the message, because it may contain a password.
    throw Problem((isFile ? "The database " + database : std::string("The database")) +
                  " cannot be opened: " + withAdvice(utf8Of(error)));
}

ReportFile::ReportFile(const std::string& fileName) : name_(std::filesystem::path(fileName).stem().string()) {
    if (endingOf(fileName) == ".vxr")
        openStored(fileName);
    else
        compile(fileName, contentOf(fileName));
    // Lists and nested reports are searched for in the folder of the report.
    file_ = std::filesystem::absolute(fileName);
    folder_ = file_.parent_path();
    const std::u16string folder = folder_.u16string();
    const char16_t* const folders[] = {folder.c_str()};
    vxSetLibrary(report_, folders, 1);
    texts_ = texts();
    content_ = contentMark();
    filter_ = describe(u"orvex.table.filter");
}

ReportFile::ReportFile(const std::string& name, const std::u16string& definition) : name_(name) {
    compile(name, definition);
    texts_ = texts();
}

void ReportFile::compile(const std::string& fileName, const std::u16string& definition) {
    char16_t error[256];
    report_ = vxCompile(definition.c_str(), error, nullptr, nullptr);
    if (!report_) throw Problem(fileName + " is not a report: " + faultIn(definition, utf8Of(error)));
}

void ReportFile::openStored(const std::string& fileName) {
    const std::u16string name = utf16Of(fileName);
    report_ = vxLoadFile(name.c_str(), nullptr);
    if (!report_) throw Problem(fileName + " is not a stored report.");
    isStored_ = true;
    hasStoredRows_ = vxLoadData(name.c_str(), report_) >= 0;
}

ReportFile::~ReportFile() {
    vxFree(report_);
    if (transaction_) vxTransDisconnect(transaction_);
}

void ReportFile::setWindow(VX_HANDLE window) {
    report_ = window;
    isShown_ = true;
    // Don't let the mouse select cells. Otherwise a click near the edge of a cell selects the cell, and the user cannot
    // type into it.
    vxStgFree(report_, vxModify(report_, u"orvex.selected.mouse=no"));
    hasOnlyPages_ = isPreviewed();
}

bool ReportFile::needsDatabase() const { return !hasStoredRows_ && !describe(u"orvex.table.select").empty(); }

void ReportFile::connect(const std::string& database) {
    transaction_ = openDatabase(database);
    database_ = database;
    vxSetTrans(report_, transaction_);
}

bool ReportFile::databaseFailed() {
    mayBeCutOff_ = true;
    if (!isShown_) return false;
    const int buffer = vxUpdateSQLGetQ(report_), row = vxUpdateSQLGetRow(report_);
    // The reason is the message without the SQL statement.
    const std::string message = failureOf(report_), reason = message.substr(0, message.rfind("\r\n\r\n"));
    if (buffer == deletedRows) return askToKeepDeleted(row, row, reason);
    if (buffer == shownRows && !mayWorkLater(reason)) vxOpScrollToRow(report_, row);
    // If only a document of the row was changed, and another user has deleted the row, the error is that the document
    // cannot be written.
    const std::string itsTable = "FROM " + describe(u"orvex.table.updatetable") + " WHERE";
    const bool isGone = reason.starts_with("Write of blob failed") && message.find(itsTable) != message.npos;
    if (buffer == shownRows && (isGone || reason.starts_with("Row changed"))) return changedByOthers_ = row, true;
    if (reason.ends_with("between retrieve and reselect.")) return isDeletedByOthers_ = true;
    // A failed commit does not say which row was refused. If it was a deleted row, the user can't correct it in the
    // window. So ask whether to restore the deleted rows.
    const bool isCommit = message.starts_with("Transaction error");
    if (isCommit) return askToKeepDeleted(1, vxOpDeletedCount(report_), reason);
    const std::string advised = withAdvice(reason);
    if (advised == reason || std::exchange(hasAdvised_, true)) return false;
    vxAskPerson(report_, utf16Of(title()).c_str(), utf16Of(advised).c_str(), VX_BOX_OK);
    return true;
}

// Rolls the transaction back, and returns whether another attempt to save the same changes can succeed. This is so if
// the error is not about a particular row, but the database is busy or full, for example, or can't be reached.
bool ReportFile::mayWorkLater(const std::string& reason) const {
    vxTransRollback(transaction_);
    // This commits nothing, so it fails only if the connection is lost.
    const bool isCutOff = vxTransCommit(transaction_) != 0;
    const auto says = [&](std::string_view text) { return reason.find(text) != reason.npos; };
    return isCutOff || std::ranges::any_of(passingFaults, says);
}

// If the database refuses to delete rows, asks whether to restore them. As long as they stay deleted, no other changes
// can be saved. While the question is open, the rows are shown above the current row, which is mostly where they were.
// Sorting and groups may move them, so they are found by their ids. Returns false if there are no such rows, or if the
// next attempt to delete them may succeed.
bool ReportFile::askToKeepDeleted(int first, int last, const std::string& reason) {
    if (mayWorkLater(reason)) return false;

    VX_METHODS* const methods = CreateSemanticFunctions();
    std::vector<std::intptr_t> ids;
    for (int row = first; row <= last; ++row)
        methods->table->GetRowIdFromRow(methods, report_, row, deletedRows, &ids.emplace_back());
    const auto placeOf = [&](std::intptr_t id) {
        std::intptr_t place = 0;
        methods->table->GetRowFromRowId(methods, report_, static_cast<int>(id), shownRows, &place);
        return static_cast<int>(place);
    };
    int row = 0, column = 0;
    vxGetCurrentRowCol(report_, &row, &column);
    if (vxRowsMove(report_, first, last, deletedRows, report_, std::max(row, 1), shownRows, 0) != 0) return false;
    vxOpScrollToRow(report_, placeOf(ids.front()));
    const std::u16string question = utf16Of(
        "The database refuses to delete this. Restore what you deleted? You can then save your other changes.\n\n" +
        reason);
    if (vxAskPerson(report_, utf16Of(title()).c_str(), question.c_str(), VX_BOX_YES_NO) == VX_ANSWER_YES) return true;
    for (const std::intptr_t id : ids)
        vxRowsMove(report_, placeOf(id), placeOf(id), shownRows, report_, first++, deletedRows, 0);
    vxSetCurrentRowCol(report_, row, column);
    return true;
}

// If another user has changed or deleted a row that should be saved, asks whether to read this row again. No other
// changes can be saved before the user has agreed.
void ReportFile::askToReadAgain() {
    const int row = std::exchange(changedByOthers_, 0);
    if (row == 0) return;
    vxTransRollback(transaction_);  // releases the locks, so that other users need not wait for the answer
    constexpr const char16_t* question =
        u"Somebody else has changed this row. Replace your changes with theirs? You can then save the other rows.";
    if (vxAskPerson(report_, utf16Of(title()).c_str(), question, VX_BOX_YES_NO) != VX_ANSWER_YES) return;
    vxOpReselectRow(report_, row);
    if (!std::exchange(isDeletedByOthers_, false)) return;
    vxAskPerson(report_, utf16Of(title()).c_str(), u"The other person has deleted this row.", VX_BOX_OK);
    vxRowsDiscard(report_, row, row, shownRows);
}

// If a database operation has failed, finds out whether the connection was lost, for example because the server has
// restarted. In this case, connects to the database again. The rows still have their unsaved changes, so the next
// attempt to save them can succeed.
void ReportFile::connectAgain() {
    if (!std::exchange(mayBeCutOff_, false) || !transaction_ || vxTransCommit(transaction_) == 0) return;
    char16_t reason[512] = {};
    vxTransError(transaction_, reason, std::size(reason));
    // The connection is not lost. It is busy because rows of this window are still arriving.
    if (utf8Of(reason).find("still busy") != std::string::npos) return;
    const VX_HANDLE connection = connectionTo(database_);
    // The next operation that needs the database will report the error.
    if (!connection) return void(mayBeCutOff_ = true);
    vxSetTrans(report_, connection);
    vxTransDisconnect(std::exchange(transaction_, connection));
}

// Retrieves the rows and commits, because a select may also change something, such as mark the rows that it returns.
void ReportFile::retrieve(const std::vector<std::string>& words) {
    readRows(words);
    if (vxTransCommit(transaction_) == 0) return;
    char16_t reason[512] = {};
    vxTransError(transaction_, reason, std::size(reason));
    throw Problem("The rows cannot be read: " + utf8Of(reason));
}

void ReportFile::readRows(const std::vector<std::string>& words) {
    const std::vector<ReportArgument> wanted = argumentsIn(describe(u"orvex.table.arguments"));
    // In a window the user sees the rows arrive, and can close the window before all rows have arrived.
    const int isWatched = isShown_;
    const TemporaryChange reading(retrieves_, retrieves_ + 1);
    // The report asks the user for the missing values itself.
    if (words.empty() && !wanted.empty() && isShown_) {
        vxRetrieve(report_, nullptr, isWatched);
        return;
    }
    const ArgumentValues arguments(wanted, words);
    const bool hasRetrieved = vxRetrieve(report_, arguments.given(), isWatched) >= 0;
    const bool isClosed = describe(u"orvex.units").empty();
    const bool hasRowsOfItsOwn = describe(u"orvex.table.select").empty() && describe(u"orvex.table.procedure").empty();
    if (!hasRetrieved && !isClosed && !hasRowsOfItsOwn) {
        const std::string problem = "The rows cannot be read: " + withAdvice(reason());
        isShown_ ? throw ShownProblem(problem) : throw Problem(problem);
    }
    const std::string missing = hasRetrieved && !isShown_ ? failureOf(report_) : std::string();
    if (!missing.empty()) std::cerr << "orvex: a list cannot be filled: " << missing << "\n";
    const std::string leftOut = hasRetrieved && !isShown_ ? message() : std::string();
    if (!leftOut.empty()) std::cerr << "orvex: " << leftOut << "\n";
}

// Returns the drop-down lists that have to be retrieved again, because other users may have added rows to them.
std::vector<VX_HANDLE> ReportFile::listsToReadAgain() const {
    std::vector<VX_HANDLE> lists;
    std::istringstream objects(describe(u"orvex.objects"));
    for (std::string name; std::getline(objects, name, '\t');) {
        if (describe(utf16Of(name + ".ddvx.autoretrieve").c_str()) != "yes") continue;
        const VX_HANDLE list = vxOpGetChildWindow(report_, utf16Of(name).c_str());
        if (vxOpRowCount(list) == 0 || !isReadFromDatabase(list)) continue;
        // Retrieve all rows of the list. The columns of the report show texts from the list in place of their values.
        // They can't do this for a value whose row is missing.
        vxStgFree(list, vxModify(list, u"orvex.retrieve.asneeded=no"));
        lists.push_back(list);
    }
    return lists;
}

// Empties the lists that have to be retrieved again. The report then retrieves them by itself, before its own rows,
// because it may sort its rows by the texts from the lists.
void ReportFile::emptyLists() const {
    for (const VX_HANDLE list : listsToReadAgain()) vxOpReset(list);
}

// Retrieves the drop-down lists again. The new rows are first read into a hidden report, where errors show no message.
// They replace the rows of the list only after all of them have arrived. If none arrive, the list keeps its old rows,
// so that the columns of the report can still show texts from it.
void ReportFile::readListsAgain() {
    for (const VX_HANDLE list : listsToReadAgain()) {
        char16_t error[256];
        const std::u16string definition = utf16Of(textOf(vxDescribe(list, u"orvex.syntax")));
        const VX_HANDLE read = vxCompile(definition.c_str(), error, nullptr, nullptr);
        vxInstanceInit(read);
        const auto retrieved = [&] {
            vxSetTrans(read, transaction_);
            return vxRetrieve(read, nullptr, 0);
        };
        const VX_HANDLE before = transaction_;
        int rows = retrieved();
        if (rows < 0) {
            mayBeCutOff_ = true;
            connectAgain();
            if (transaction_ != before) rows = retrieved();
        }
        if (rows > 0) {
            vxOpReset(list);
            vxRowsMove(read, 1, rows, shownRows, list, 1, shownRows, 0);
            // The rows that the filter hides are needed, too, because older rows of the report may refer to them.
            vxRowsMove(read, 1, vxOpFilteredCount(read), hiddenRows, list, 1, hiddenRows, 0);
        }
        vxFree(read);
        // Don't try the other lists, because each attempt may have to wait for a lock of another user.
        if (rows < 0) return;
    }
}

void ReportFile::writeTo(const std::string& fileName) {
    vxInstanceInit(report_);
    const std::string ending = endingOf(fileName);
    if (ending == ".pdf") return printTo(fileName);
    const auto found = std::ranges::find(formats, ending, [](const auto& each) { return each.ending; });
    if (found == std::end(formats)) {
        std::string known = ".pdf";
        for (const auto& each : formats) known.append(" ").append(each.ending);
        throw Problem("'" + fileName + "' cannot be written: its ending must be one of " + known + ".");
    }
    if (vxOpSaveAs(report_, utf16Of(fileName).c_str(), found->format, VX_ENCODING_UTF8) < 0) throw notWritten(fileName);
}

// Returns the error for a file that could not be written. The reason may be a database error, because the rows of
// nested reports are only retrieved while the file is being written.
Problem ReportFile::notWritten(const std::string& fileName) const {
    const std::string failure = reason();
    return Problem(fileName + " cannot be written" + (failure.empty() ? "." : ": " + failure));
}

void ReportFile::printInto(const std::string& fileName) const {
    vxStgFree(report_, vxModify(report_, utf16Of("orvex.print.filename=" + quoted(fileName)).c_str()));
}

// Prints into a PDF. If the report sets a paper size, this needs no printer. The print service is then not asked,
// because it may not respond. Otherwise the pages get the paper size of the printer.
void ReportFile::printTo(const std::string& fileName) {
    const bool namesPaper = describe(u"orvex.print.paper.size") != "0";
    if (namesPaper) vxStgFree(report_, vxModify(report_, u"orvex.printer='PDF'"));
    printInto(fileName);
    if (vxPrintObject(report_, 0, 0) != 0) throw notWritten(fileName);
}

std::string ReportFile::title() const {
    const std::string named = describe(u"orvex.print.documentname");
    return named.empty() ? name_ : named;
}

bool ReportFile::hasChanges() const {
    // vxOpModifiedCount() also takes over documents that the user has changed in other applications, so that texts()
    // returns them. hasChangedRows() only calls it if the report can save rows.
    vxOpModifiedCount(report_);
    return isTypedRefused() || hasChangedRows() || texts() != texts_;
}
bool ReportFile::save() {
    if (isTypedRefused()) return false;  // the text stays in its field, and the user has been told why
    if (hasRowsInFile()) return saveTexts();
    return (texts() == texts_ || saveTexts()) && (!hasChangedRows() || saveRows());
}

// Returns what the user can change in the file of the report, except for rows: the texts of a rich text report and, in
// a stored report (a .vxr file), the documents in its objects.
std::vector<std::u16string> ReportFile::texts() const {
    std::vector<std::u16string> texts;
    for (const std::u16string_view band : bandsWithText)
        texts.push_back(utf16Of(describe((u"orvex." + std::u16string(band) + u".text").c_str())));
    std::istringstream objects(isStored_ ? describe(u"orvex.objects") : std::string());
    for (std::string name; std::getline(objects, name, '\t');) {
        if (describe(utf16Of(name + ".type").c_str()) != "ole") continue;
        const std::u16string object = utf16Of(name);
        std::string document(std::max(0, vxGetObjectBytes(report_, object.c_str(), nullptr, 0)), '\0');
        vxGetObjectBytes(report_, object.c_str(), document.data(), static_cast<int>(document.size()));
        texts.emplace_back(document.begin(), document.end());
    }
    return texts;
}

// If the file has changed since it was opened or last saved, asks whether to replace it. If the answer is no, nothing
// is saved, and the window stays open.
bool ReportFile::mayReplaceFile() const {
    if (contentMark() == content_) return true;
    const std::string question =
        file_.filename().string() + " has changed since you opened it. Replace it with your version?";
    return vxAskPerson(report_, utf16Of(title()).c_str(), utf16Of(question).c_str(), VX_BOX_YES_NO) == VX_ANSWER_YES;
}

// Returns a hash of the file, which shows whether its content has changed.
std::size_t ReportFile::contentMark() const {
    std::ifstream file(file_, std::ios::binary);
    std::size_t mark = 0;
    std::string part(1 << 20, '\0');
    while (file.read(part.data(), static_cast<std::streamsize>(part.size())) || file.gcount() > 0)
        mark = mark * 31 + std::hash<std::string_view>()({part.data(), static_cast<std::size_t>(file.gcount())});
    return mark;
}

bool ReportFile::saveTexts() {
    if (!mayReplaceFile()) return false;
    const std::vector<std::u16string> now = texts();
    try {
        if (!isStored_)
            writeDefinition(now);
        else if (vxOpSaveAs(report_, file_.u16string().c_str(), VX_SAVE_REPORT, VX_ENCODING_UTF8) < 0)
            throw Problem(file_.string() + " cannot be written.");
        texts_ = now;
        content_ = contentMark();
        return true;
    } catch (const std::exception& reason) {
        vxAskPerson(report_, u"The text was not saved", utf16Of(reason.what()).c_str(), VX_BOX_OK);
        return false;
    }
}

// Writes the texts of a rich text report into its definition, with header and footer. From then on, the report no
// longer reads the word processor file that the definition may have named. So the name is removed, and nobody goes on
// changing that file in vain.
void ReportFile::writeDefinition(const std::vector<std::u16string>& texts) const {
    std::u16string definition = withoutLetterFile(contentOf(file_.string()));
    for (std::size_t i = 0; i < std::size(bandsWithText); ++i)
        definition = withText(definition, bandsWithText[i], texts[i]);
    const std::string written = utf8Of(definition);
    const std::unique_ptr<OutputFile> file = OutputFile::replace(file_.string());
    if (!file || !file->write(std::as_bytes(std::span(written))) || !file->finish())
        throw Problem(file_.string() + " cannot be written.");
}

bool ReportFile::canSaveRows() const {
    return hasRowsInFile() || (transaction_ && !describe(u"orvex.table.updatetable").empty());
}

// Whether the user has typed something that should be saved, but is not a valid value. Search conditions don't count,
// because they are not saved. Nor does a new row in which nothing was typed yet, although it may lack a required value.
bool ReportFile::isTypedRefused() const {
    if (!canSaveRows() || isSearch() || vxOpAcceptText(report_) == 1) return false;
    constexpr int untouched = 2;  // a new row without changes
    return vxGetCurrentTextLength(report_) > 0 ||
           vxGetItemStatus(report_, vxOpGetRow(report_), 0, shownRows) != untouched;
}

bool ReportFile::hasChangedRows() const {
    return canSaveRows() && (vxOpModifiedCount(report_) > 0 || vxOpDeletedCount(report_) > 0);
}

// Saves the changed rows. They count as changed until the commit has succeeded. Errors of single statements have
// already been shown.
bool ReportFile::saveRows() {
    connectAgain();
    // Don't let vxOpUpdate() accept the text that the user is typing. isTypedRefused() has already tried this, and has
    // ignored errors in a new row without changes. vxOpUpdate() would fail because of such an error, and the other rows
    // would not be saved.
    constexpr int leavesEdit = 1;
    if (vxOpUpdate(report_, leavesEdit, 1) != 0) {
        // If there is a message, it says that rows are still arriving. In this case, nothing was sent to the database.
        // Don't roll back then, because this could end the retrieve.
        if (const std::string refusal = message(); !refusal.empty())
            return vxAskPerson(report_, utf16Of(title()).c_str(), utf16Of(refusal).c_str(), VX_BOX_OK), false;
        vxTransRollback(transaction_);
        return false;
    }
    if (vxTransCommit(transaction_) == 0) {
        vxClearOriginalValues(report_);
        return true;
    }
    char16_t reason[512] = {};
    vxTransError(transaction_, reason, std::size(reason));
    vxTransRollback(transaction_);
    if (!askToKeepDeleted(1, vxOpDeletedCount(report_), utf8Of(reason)))
        vxAskPerson(report_, u"Your changes were not saved", reason, VX_BOX_OK);
    return false;
}

std::string ReportFile::newPdfName() const {
    std::string name = name_ + ".pdf";
    for (int number = 2; std::filesystem::exists(name); ++number) name = name_ + " " + std::to_string(number) + ".pdf";
    return name;
}

std::string ReportFile::actionOf(const std::string& button) const {
    return describe(utf16Of(button + ".action").c_str());
}

bool ReportFile::readsRows(const std::string& button) const {
    const std::string action = actionOf(button);
    return action == "1" || action == "2";
}

bool ReportFile::endSearch() {
    if (isSearch()) vxStgFree(report_, vxModify(report_, u"orvex.querymode=no"));
    return !isSearch();
}

bool ReportFile::addsRow(const std::string& button) const {
    const std::string action = actionOf(button);
    return action == "11" || action == "12";
}

bool ReportFile::buttonPressed(const std::string& button) {
    if (isSearch() && actionOf(button) == saving) {
        constexpr const char16_t* told = u"You are searching, so there is nothing to save.";
        return vxAskPerson(report_, utf16Of(title()).c_str(), told, VX_BOX_OK), false;
    }
    // In a search, the button would only add a line of search conditions. So end the search first. Also remove the
    // conditions, because the next retrieve might otherwise leave out the new row.
    if (addsRow(button) && isSearch())
        vxStgFree(report_, vxModify(report_, u"orvex.queryclear=yes orvex.querymode=no"));
    connectAgain();
    hasStartedPrinting_ = hasAdvised_ = false;
    retrieves_ += readsRows(button);
    // For other buttons, don't read orvex.printer: this may ask the print service, which may not respond.
    if (actionOf(button) != printing) return true;
    const bool makesFile = describe(u"orvex.printer") == "PDF" && describe(u"orvex.print.filename").empty();
    if (!makesFile) return true;
    printed_ = std::filesystem::absolute(newPdfName());
    printInto(printed_.string());
    return true;
}

void ReportFile::buttonDone(const std::string& button, bool hasWorked) {
    retrieves_ -= readsRows(button);
    if (hasWorked && addsRow(button)) readListsAgain();
    if (actionOf(button) != printing) return;
    const std::filesystem::path file = std::exchange(printed_, {});
    if (!file.empty()) printInto("");
    const bool asks = describe(u"orvex.print.prompt") == "yes" || describe(u"orvex.print.orientation") == "3";
    tellHowPrinted(hasWorked, asks, file);
}

void ReportFile::tellHowPrinted(bool hasWorked, bool asks, const std::filesystem::path& file) const {
    std::u16string said;
    // Say nothing if the user has cancelled the dialog, or already knows that the typed text is not valid.
    if (!hasWorked && asks && !hasStartedPrinting_ && message().empty()) return;
    if (!hasWorked)
        said = utf16Of("The report was not printed.\n" + message());
    else if (printedPages_ == 0)
        said = u"There is nothing to print: the report doesn't have these pages.";
    else if (std::filesystem::exists(file))
        said = u"No default printer is set. The report was written to " + file.u16string();
    if (!said.empty()) vxAskPerson(report_, utf16Of(title()).c_str(), said.c_str(), VX_BOX_OK);
}

// Returns the print settings. The name of the printer is taken from the definition, because vxDescribe() returns the
// default printer if the report names none.
std::vector<std::string> ReportFile::printSettings() const {
    VX_INFO_CONTEXT context;
    VX_INFO_ORVEX written = {};
    vxInfoBegin(report_, &context);
    vxInfoOrvex(&context, &written);
    std::vector<std::string> settings = {"orvex.print.printername=" + quoted(utf8Of(written.print_printername))};
    vxInfoEnd(&context);
    for (const char* const each : {"filename", "paper.size", "orientation", "color", "duplex", "copies", "collate",
                                   "page.range", "page.rangeinclude"}) {
        const std::string name = std::string("orvex.print.") + each;
        settings.push_back(name + "=" + quoted(describe(utf16Of(name).c_str())));
    }
    return settings;
}

void ReportFile::printAsAsked() {
    if (retrieves_ > 0) {
        vxAskPerson(report_, utf16Of(title()).c_str(), u"The rows are still being read. Try again in a moment.",
                    VX_BOX_OK);
        return;
    }
    connectAgain();
    hasStartedPrinting_ = false;
    const std::vector<std::string> before = printSettings();
    tellHowPrinted(vxOpPrintEx(report_, 0) == 0, true, {});
    // The user's choices are only for this job, so restore the old settings. Change only those that differ, because
    // each change may lay out the pages again.
    const std::vector<std::string> now = printSettings();
    for (std::size_t i = 0; i < before.size(); ++i)
        if (now[i] != before[i]) vxStgFree(report_, vxModify(report_, utf16Of(before[i]).c_str()));
}

bool ReportFile::isSearch() const { return describe(u"orvex.querymode") == "yes"; }
std::string ReportFile::whatIsShown() const {
    if (isPreviewed() && !hasOnlyPages_) return "press Esc to go back";
    if (isSearch()) return "search";
    const bool isFiltered = vxOpFilteredCount(report_) > 0 && describe(u"orvex.table.filter") != filter_;
    return isFiltered ? "filtered" : "";
}
bool ReportFile::isPreviewed() const { return describe(u"orvex.print.preview") == "yes"; }
void ReportFile::leavePreview() {
    vxStgFree(report_, vxModify(report_, u"orvex.print.preview=no"));
    hasOnlyPages_ = isPreviewed();
}

std::vector<std::string> ReportFile::faults() const {
    std::vector<std::string> faults;
    std::istringstream unread(textOf(vxDefinitionFaults(report_)));
    for (std::string attribute, reason; std::getline(unread, attribute, '\t') && std::getline(unread, reason);) {
        const bool hasEffect = attribute.ends_with(".text") || attribute == "orvex.data";
        // Show the wrong value, too, because an object without a name can only be found by it.
        if (const std::size_t value = reason.find('\t'); value != reason.npos) reason.replace(value, 1, "\n    ");
        faults.push_back(attribute + (hasEffect ? ": " : " has no effect: ") + reason);
    }
    // Also list missing files: the document that a rich text report names, and the files of picture objects.
    if (isStored_ || file_.empty()) return faults;
    std::istringstream objects(describe(u"orvex.objects"));
    const auto attribute = [&](const std::string& name) { return describe(utf16Of(name).c_str()); };
    const auto needsFile = [&](const std::string& object, const std::string& file) {
        const bool isNamed = !file.empty() && file.find("://") == std::string::npos;
        if (isNamed && !std::filesystem::exists(file) && !std::filesystem::exists(folder_ / file))
            faults.push_back(object + " stays empty: there is no " + (folder_ / file).string() + ".");
    };
    if (texts_[1].empty()) needsFile("The letter", utf8Of(letterFileOf(contentOf(file_.string()))));
    for (std::string name; std::getline(objects, name, '\t');) {
        const std::string type = attribute(name + ".type");
        if (type == "bitmap") needsFile("The picture " + name, attribute(name + ".filename"));
    }
    return faults;
}

std::string ReportFile::describe(const char16_t* attribute) const {
    const std::string value = textOf(vxDescribe(report_, attribute));
    return value == "?" || value == "!" ? "" : value;
}

std::string ReportFile::reason() const {
    const std::string failure = failureOf(report_);
    return failure.empty() ? message() : failure;
}
std::string ReportFile::message() const { return textOf(vxGetMessageText(report_)); }

std::string ReportFile::textOf(const char16_t* answer) const {
    const std::string text = answer ? utf8Of(answer) : std::string();
    vxStgFree(report_, answer);
    return text;
}
