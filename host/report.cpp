#include "report.h"

#include "orvex/database.h"
#include "orvex/library.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/transaction.h"
#include "text.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <sstream>

namespace {

std::string contentOf(const std::string& fileName) {
    std::error_code failed;
    std::ifstream file(fileName, std::ios::binary);
    if (!file || std::filesystem::is_directory(fileName, failed)) throw Problem(fileName + " cannot be read.");
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string quoted(const std::string& text) {  // for vxModify
    std::string result = "\"";
    for (const char character : text)
        result += (character == '"' || character == '~') ? std::string("~") + character : std::string(1, character);
    return result + '"';
}

std::optional<double> numberIn(const std::string& text) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

// A line "name<TAB>type" becomes "number (number)"; lists that do not exist are answered by a sign.
std::string listed(const std::string& answer) {
    std::istringstream lines(answer);
    std::string result;
    for (std::string line; std::getline(lines, line);)
        if (const std::size_t tab = line.find('\t'); tab != std::string::npos)
            result += (result.empty() ? "" : ", ") + line.substr(0, tab) + " (" + line.substr(tab + 1) + ")";
    return result;
}

std::string failureOf(VX_HANDLE report) {
    char16_t text[512] = {};
    vxGetDBError(report, text, std::size(text) - 1);
    return toUtf8(text);
}

}  // namespace

ReportFile::ReportFile(const std::string& fileName) : name_(std::filesystem::path(fileName).stem().string()) {
    char16_t error[256];
    report_ = vxCompile(toUtf16(contentOf(fileName)).c_str(), error, nullptr, nullptr);
    if (!report_) throw Problem(fileName + " is no report: " + toUtf8(error));
    // The lists and the reports that it names lie beside it.
    const std::u16string folder = std::filesystem::absolute(fileName).parent_path().u16string();
    const char16_t* const folders[] = {folder.c_str()};
    vxSetLibrary(report_, folders, 1);
}

ReportFile::~ReportFile() {
    vxFree(report_);
    if (transaction_) vxTransDisconnect(transaction_);
}

void ReportFile::connect(const std::string& database) {
    const bool isFile = database.find('=') == std::string::npos;
    if (isFile && !std::filesystem::exists(database)) throw Problem("There is no database " + database + ".");
    const std::u16string place = toUtf16(database);
    transaction_ = isFile ? vxTransConnect(u"SQLite", u"", u"", u"", place.c_str(), u"", u"", u"")
                          : vxTransConnect(u"ODBC", u"", u"", place.c_str(), u"", u"", u"", u"");
    char16_t error[512];
    if (!transaction_) {
        vxTransError(0, error, std::size(error));
        throw Problem("The database " + database + " cannot be opened: " + toUtf8(error));
    }
    vxSetTrans(report_, transaction_);
}

void ReportFile::retrieve(const std::vector<std::string>& arguments) {
    enum { text = 1, number = 2 };
    const std::string wanted = listed(describe(u"orvex.table.arguments"));
    if (arguments.empty() && !wanted.empty() && isShown_) {  // the report asks for them itself
        vxRetrieve(report_, nullptr, 0);
        return;
    }
    if (arguments.empty() && !wanted.empty()) throw Problem("The report needs " + wanted + ", each given with -a.");
    std::vector<std::u16string> texts;
    std::vector<double> numbers;
    texts.reserve(arguments.size());
    numbers.reserve(arguments.size());
    std::vector<VX_ARG_VALUE> values;
    for (const std::string& argument : arguments) {
        if (const auto value = numberIn(argument))
            values.push_back({number, -1, &numbers.emplace_back(*value)});
        else
            values.push_back({text, -1, texts.emplace_back(toUtf16(argument)).c_str()});
    }
    const VX_ARG_VALUES given = {static_cast<uint16_t>(values.size()), values.data()};
    if (vxRetrieve(report_, &given, 0) < 0) throw Problem("The rows cannot be read: " + failureOf(report_));
}

void ReportFile::printTo(const std::string& fileName) {
    vxInstanceInit(report_);
    vxModify(report_, toUtf16("orvex.print.filename=" + quoted(fileName)).c_str());
    if (vxPrintObject(report_, 0) != 0) throw Problem(fileName + " cannot be written.");
}

std::string ReportFile::title() const {
    const std::string named = describe(u"orvex.print.documentname");
    return named.empty() || named == "?" || named == "!" ? name_ : named;
}

bool ReportFile::commit() { return !transaction_ || vxTransCommit(transaction_) == 0; }

std::string ReportFile::describe(const char16_t* attribute) const {
    const char16_t* answer = vxDescribe(report_, attribute);
    const std::string text = answer ? toUtf8(answer) : std::string();
    vxStgFree(report_, answer);
    return text;
}
