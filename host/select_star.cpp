#include "select_star.h"

#include "orvex/items.h"
#include "orvex/report.h"
#include "orvex/syntax.h"
#include "orvex/transaction.h"
#include "report.h"
#include "text.h"

#include <algorithm>
#include <iostream>
#include <iterator>
#include <optional>
#include <regex>
#include <string_view>
#include <vector>

namespace {

// Returns the column for which the library has refused a select, because it contains pictures or documents. Returns an
// empty text if the error message says something else.
std::string pictureIn(const std::string& said) {
    constexpr std::string_view before = "data type (";
    const std::size_t start = said.find(before), name = start + before.size();
    return start == said.npos ? std::string() : said.substr(name, said.rfind(')') - name);
}

std::string listOf(const std::vector<std::string>& names) {
    std::string list;
    for (const std::string& name : names) list += (list.empty() ? "" : ", ") + name;
    return list;
}

// A "select *" from one table, divided so that the star can be replaced by the names of columns
struct SelectStar {
    std::string owner, name;    // the owner and the name of the table, without quotes
    std::string table, behind;  // the table as it is written in the select, and the text after it
};

// Recognises a "select *" from one table. Returns std::nullopt for all other selects, and also in case of doubt, for
// example if the table has an alias, if there is a UNION, or if GROUP BY or ORDER BY refers to columns by their
// numbers.
std::optional<SelectStar> selectOfAllIn(const std::string& select) {
    const auto like = [](const std::string& text) { return std::regex(text, std::regex::icase); };
    const std::string part = R"re(("[^"\\]+"|`[^`\\]+`|\[[^\]\\]+\]|[^\s"'`\\.,;()*[\]]+))re";
    const std::regex begin = like(R"(\s*select\s+\*\s*from\s+((?:)" + part + R"(\.)?)" + part + ")");
    const std::regex following = like(R"(\s*($|;|(where|order|limit)\b))");
    const auto atOnce = std::regex_constants::match_continuous;
    std::smatch found, by;
    if (!std::regex_search(select, found, begin, atOnce)) return {};
    const SelectStar all = {withoutQuotes(found[2]), withoutQuotes(found[3]), found[1], found.suffix()};
    if (!std::regex_search(all.behind, following, atOnce)) return {};
    if (std::regex_search(all.behind, like(R"(\b(union|except|intersect)\b)"))) return {};
    const bool hasLists = std::regex_search(all.behind, by, like(R"(\bby\b)"));
    if (hasLists && std::regex_search(by.suffix().str(), like(R"((^|,)[\s(+]*\d)"))) return {};
    return all;
}

// Selects that return the names of the columns to which "select *" refers. The names may be in quotes. The first select
// is for SQLite, the others are for PostgreSQL and MySQL. Each database refuses the selects of the others.
constexpr const char* questions[] = {
    R"(select '"' || replace(name, '"', '""') || '"' from pragma_table_xinfo(:name, nullif(:owner, '')) where hidden <> 1)",
    "select quote_ident(attname) from pg_attribute where attrelid = cast(:table as regclass) and attnum > 0 "
    "and not attisdropped order by attnum",
    "select concat('`', replace(column_name, '`', '``'), '`') from information_schema.columns "
    "where table_schema = ifnull(nullif(:owner, ''), database()) and table_name = :name "
    "and extra not like '%invisible%' order by ordinal_position",
};

std::vector<std::string> columnsOf(const SelectStar& all, VX_HANDLE connection) {
    const std::u16string owner = utf16Of(all.owner), name = utf16Of(all.name), table = utf16Of(all.table);
    const VX_ARG_VALUE values[] = {{1, -1, owner.c_str()}, {1, -1, name.c_str()}, {1, -1, table.c_str()}};
    const VX_ARG_VALUES arguments = {std::size(values), values};
    std::vector<std::string> columns;
    for (const char* const question : questions) {
        const std::string definition = R"(release 10; table(column=(type=char(200) name=name dbname="name")
            arguments=(("owner", string), ("name", string), ("table", string)) retrieve=)" +
                                       quoted(question) + ")";
        const VX_HANDLE report = vxCompile(utf16Of(definition).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        vxSetTrans(report, connection);
        for (int row = 1, rows = vxRetrieve(report, &arguments, 0); row <= rows; ++row) {
            char16_t column[201] = {};
            vxGetItemString(report, row, 1, column, std::size(column) - 1, 0, 0);
            columns.push_back(utf8Of(column));
        }
        vxFree(report);
        if (!columns.empty()) break;
    }
    return columns;
}

// Returns the definition that the library generates for a select. If there is none, returns an empty text, and `said`
// gives the reason.
std::u16string syntaxOf(const std::string& select, VX_HANDLE connection, const char16_t* looks, std::string& said) {
    char16_t error[512] = {};
    const char16_t* const made = vxSyntaxFromSQL(connection, utf16Of(select).c_str(), nullptr, looks, error);
    const std::u16string syntax = made ? made : u"";
    vxSyntaxFree(made);
    said = utf8Of(error);
    return syntax;
}

}  // namespace

std::string withoutQuotes(std::string name) {
    std::erase_if(name, [](char c) { return std::string_view("\"`[]").find(c) != std::string_view::npos; });
    return name;
}

std::string sentenceIn(const std::string& refusal) {
    if (const std::string picture = pictureIn(refusal); !picture.empty())
        return "The column " + picture +
               " holds pictures or documents, which a list can't show. Name only the other columns in the select.";
    return "The rows cannot be read: " + refusal.substr(0, refusal.find_first_of("\r\n"));
}

std::u16string syntaxWithoutPictures(const std::string& select, VX_HANDLE connection, const char16_t* looks) {
    std::string said;
    std::u16string syntax = syntaxOf(select, connection, looks, said);
    if (!syntax.empty()) return syntax;
    const Problem refusal(sentenceIn(said));
    const std::optional<SelectStar> all = pictureIn(said).empty() ? std::nullopt : selectOfAllIn(select);
    if (!all) throw refusal;

    std::vector<std::string> columns = columnsOf(*all, connection), leftOut;
    while (syntax.empty()) {
        const std::string& picture = leftOut.emplace_back(pictureIn(said));
        const auto isPicture = [&](const std::string& name) { return withoutQuotes(name) == withoutQuotes(picture); };
        if (std::erase_if(columns, isPicture) == 0 || columns.empty()) throw refusal;
        syntax = syntaxOf("select " + listOf(columns) + " from " + all->table + all->behind, connection, looks, said);
    }
    std::cout << "Columns with pictures or documents are left out: " << listOf(leftOut) << "\n";
    return syntax;
}
