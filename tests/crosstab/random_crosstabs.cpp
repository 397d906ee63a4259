// Random crosstabs of random rows. The numbers must be those of a simple pivot table of the same rows. Whatever the
// user or the program changes, the crosstab must look like a new one with the same definition.
//
// For a long run: ORVEX_STEPS=3000 ORVEX_SEED=7 test_crosstab --gtest_filter=*RandomCrosstabs*
#include "engine/expr/value_text.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"
#include "orvex/control.h"
#include "orvex/crosstab.h"
#include "orvex/database.h"
#include "orvex/dialogs.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/settings/settings.h"
#include "platform/windows/dialogs.h"
#include "tests/dialogs/typing.h"
#include "tests/given_steps.h"
#include "tests/platform/db/databases.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <random>
#include <set>

namespace {

// Null, a number or a text. Dates are texts, written as in SQL.
using Cell = std::variant<std::monostate, double, std::string>;

// Null gives the same text as an empty text, like an empty cell in the data of the report.
std::string textOf(const Cell& cell) {
    if (const auto* text = std::get_if<std::string>(&cell)) return *text;
    if (cell.index() == 0) return "";
    char digits[32];
    // Nine digits hide the rounding errors of sums and expressions. The numbers of the report go
    // through this function as well, so both sides are rounded alike: 2000000000 is `2e+09` on
    // both.
    std::snprintf(digits, sizeof digits, "%.9g", std::get<double>(cell));
    return digits;
}

// The order of the members is used by `fillTable`, which sets them by position.
struct Sale {
    Cell shop, city, day, at, pieces, price, weight;
};

// Throws if the cell is null or a text, so callers check `index()` first. `cell * 1` is used below
// to get the number itself.
double operator*(const Cell& a, double b) { return std::get<double>(a) * b; }
// Null if one of the two is null, as in SQL. Index 0 of the variant is null.
Cell times(const Cell& a, const Cell& b) { return a.index() && b.index() ? Cell(a * std::get<double>(b)) : Cell(); }

// An expression for the columns, rows or values of a crosstab:
// - a column of the database table, such as `shop`
// - a column that the select computes, such as `month`
// - an expression that the crosstab computes itself, such as `pieces + 1`
struct Term {
    // Also the key by which `termCalled` finds the term. It must be unique, and must not contain a
    // comma followed by a space, because lists are split there.
    std::string text;
    bool isNumber;
    // Computes the value from the sale alone, without the database or the engine, so that it can
    // serve as the expected result.
    std::function<Cell(const Sale&)> valueIn;
};
const Term terms[] = {
    {"shop", false, [](const Sale& sale) { return sale.shop; }},
    {"city", false, [](const Sale& sale) { return sale.city; }},
    {"day", false, [](const Sale& sale) { return sale.day; }},
    {"pieces", true, [](const Sale& sale) { return sale.pieces; }},
    {"price", true, [](const Sale& sale) { return sale.price; }},
    {"month", false,
     [](const Sale& sale) {
         // Keeps the year and month and sets the first day: `2025-01-31` becomes `2025-01-01`.
         return sale.day.index() ? Cell(std::get<std::string>(sale.day).substr(0, 8) + "01") : Cell();
     }},
    {"twice", true, [](const Sale& sale) { return times(sale.pieces, 2.0); }},
    {"amount", true, [](const Sale& sale) { return times(sale.pieces, sale.price); }},
    {"at", false, [](const Sale& sale) { return sale.at; }},
    {"weight", true, [](const Sale& sale) { return sale.weight; }},
    {"pieces + 1", true, [](const Sale& sale) { return sale.pieces.index() ? Cell(sale.pieces * 1 + 1) : Cell(); }},
    // These expressions compute a simple value in a roundabout way, so their results have rounding errors.
    {"amount / pieces", true, [](const Sale& sale) { return sale.pieces.index() ? times(sale.price, 1.0) : Cell(); }},
    {"price * 1.1 - price * 0.1 + weight", true,
     [](const Sale& sale) {
         // Multiplying by 1.1 and by 0.1 and subtracting gives the price again, so the simple
         // result is price plus weight. It is null if one of them is null.
         const Cell price = times(sale.price, 1.0);
         return price.index() && sale.weight.index() ? Cell(price * 1 + sale.weight * 1) : Cell();
     }},
};

// Nulls are left out first. For cells that are all null, `count` and `sum` give 0, and the other
// functions give null. The caller handles the case without sales.
Cell aggregate(const std::string& function, const std::vector<Cell>& cells) {
    std::vector<Cell> given;
    std::ranges::copy_if(cells, std::back_inserter(given), [](const Cell& cell) { return cell.index() != 0; });
    // Must come before the test for an empty list, since the count of no values is 0 and not null.
    if (function == "count") return double(given.size());
    if (given.empty()) return function == "sum" ? Cell(0.0) : Cell();
    if (function == "min" || function == "max")
        return function == "min" ? std::ranges::min(given) : std::ranges::max(given);
    double sum = 0;
    for (const Cell& cell : given) sum += std::get<double>(cell);
    return function == "sum" ? sum : sum / double(given.size());
}

// Splits a text and keeps empty parts: a text that ends in the separator has an empty last part.
// The result has at least one part. `between` must not be empty, or the search would never
// advance.
std::vector<std::string> parts(const std::string& text, const std::string& between) {
    std::vector<std::string> found;
    std::size_t from = 0;
    for (std::size_t to; (to = text.find(between, from)) != text.npos; from = to + between.size())
        found.push_back(text.substr(from, to - from));
    found.push_back(text.substr(from));
    return found;
}

// The texts come back from the report, so they must be spelled as in `terms`. Throws otherwise,
// which fails the test with the unknown text.
const Term& termCalled(const std::string& text) {
    const auto* found = std::ranges::find(terms, text, &Term::text);
    if (found == std::end(terms)) throw std::runtime_error("no term " + text);
    return *found;
}

struct Lists {
    std::string columns, rows, values;
};

// Computes a pivot table. Returns a line for each row, with tabs between the cells. A crosstab writes its data in the
// same format. The lines are sorted.
std::vector<std::string> pivot(const std::vector<Sale>& sales, const Lists& lists) {
    using Key = std::vector<Cell>;
    // A key has one cell for each expression. Variants are ordered by index first, so null sorts
    // before numbers and texts.
    const auto keyOf = [](const std::vector<std::string>& expressions, const Sale& sale) {
        Key key;
        for (const std::string& text : expressions) key.push_back(termCalled(text).valueIn(sale));
        return key;
    };
    const auto columns = parts(lists.columns, ", "), rows = parts(lists.rows, ", "), values = parts(lists.values, ", ");
    // Collected from all sales, so each line gets cells for all columns, even where the row has no
    // sales. The order of the set is the order in which the cells are expected.
    std::set<Key> columnKeys;
    // Row key, then column key, then the sales that belong to this cell.
    std::map<Key, std::map<Key, std::vector<Sale>>> cells;
    for (const Sale& sale : sales) {
        columnKeys.insert(keyOf(columns, sale));
        cells[keyOf(rows, sale)][keyOf(columns, sale)].push_back(sale);
    }
    std::vector<std::string> lines;
    for (const auto& [rowKey, row] : cells) {
        std::string line;
        for (const Cell& key : rowKey) line += textOf(key) + '\t';
        for (const Key& column : columnKeys)
            for (const std::string& value : values) {
                // For `sum(pieces + 1 for crosstab)`, `open` is 3 and the suffix starts at 14. The
                // argument is the 10 characters from 4 on: `pieces + 1`.
                const std::size_t open = value.find('(');
                const std::string argument = value.substr(open + 1, value.rfind(" for crosstab") - open - 1);
                const auto found = row.find(column);
                std::vector<Cell> items;
                if (found != row.end())
                    for (const Sale& sale : found->second) items.push_back(termCalled(argument).valueIn(sale));
                // A cell without sales is empty even for `count` and `sum`. A cell whose sales
                // have only nulls goes through `aggregate` and can show 0.
                line += (items.empty() ? "" : textOf(aggregate(value.substr(0, open), items))) + '\t';
            }
        // Removes the last tab. The line can't be empty, because `parts` returns at least one
        // expression.
        line.pop_back();
        lines.push_back(line);
    }
    // The map is ordered by value, but the lines are compared as texts: `10` sorts after `2` in
    // the map and before it here.
    std::ranges::sort(lines);
    return lines;
}

// `tryOne` leads through a test: it fills the table, makes a crosstab from a source report, checks
// it, changes it up to three times with a check after each change, and finally damages its
// definition. `sales_` mirrors the database table, and `check` computes the expected numbers from
// it.
class RandomCrosstabs : public DatabaseTest {
protected:
    void SetUp() override {
        DatabaseTest::SetUp();
        // The base class may skip the test. Then there is nothing to connect to.
        if (IsSkipped()) return;
        orvexStandAlone();
        // Copies with a terminating null, which must live until the call below has returned.
        const std::u16string vendor(parameters.vendor.view()), server(parameters.server.view()),
            file(parameters.database.view());
        transaction_ = vxTransConnect(vendor.c_str(), u"", u"", server.c_str(), file.c_str(), u"", u"", u"");
        // If this fails, `frame_` is still 0, and `TearDown` leaves it alone.
        ASSERT_NE(transaction_, 0u);
        frame_ = vxMakeWindow(u"", width, height, vxDefaultProcedure);
    }
    // Releases in reverse order. The base class comes last, because it set up the database first.
    void TearDown() override {
        if (frame_) vxDestroyWindow(frame_);
        if (transaction_) vxTransDisconnect(transaction_);
        DatabaseTest::TearDown();
    }

    // A number from 0 to `end - 1`. `end` must be greater than 0. The remainder is taken unsigned,
    // so it is never negative.
    int below(int end) { return int(random_() % unsigned(end)); }
    template <class List>
    const auto& any(const List& list) {
        // The list must not be empty, and must outlive the returned reference.
        return list[std::size_t(below(int(std::size(list))))];
    }

    void fillTable() {
        create(u"crosstab_sales",
               u"shop varchar(9), city varchar(12), day date, at timestamp, pieces integer, price decimal(10, 2), "
               u"weight double precision");
        // Must match the database table row for row, so the sales of the previous seed are
        // dropped.
        sales_.clear();
        // Null in one of nine cases on average, otherwise one of the given values.
        const auto some = [&](std::initializer_list<Cell> from) {
            return below(9) == 0 ? Cell() : from.begin()[below(int(from.size()))];
        };
        std::string statement = "insert into crosstab_sales values ";
        // Between 1 and 20 sales, so the table is never empty.
        for (int i = 1 + below(20); i > 0; --i) {
            // The reference is only valid in this round, because the next `emplace_back` can move
            // the elements.
            const Sale& sale =
                sales_.emplace_back(some({"Ann", "Bob", "Cid"}), some({"Ulm", "Bonn", "Rom, East"}),
                                    some({"2025-01-07", "2025-01-31", "2025-03-01", "2024-12-24"}),
                                    some({"2025-01-07 10:20:30", "2025-01-07 00:00:00", "2025-11-30 23:59:59"}),
                                    some({1.0, 2.0, 10.0, 7.0, 2000000000.0}), some({0.25, 1234567.5, 19.99, 3.0}),
                                    some({0.5, 1e9, 2.125}));
            // The sale is already in the list, so size 1 means the first.
            statement += sales_.size() == 1 ? "(" : ", (";
            // The insert names no columns, so this must be the order of the columns in `create`.
            for (const Cell& cell : {sale.shop, sale.city, sale.day, sale.at, sale.pieces, sale.price, sale.weight}) {
                // Index 2 is a text. The sample texts contain no quotes, so they need no escaping.
                const std::string value = textOf(cell), quote = cell.index() == 2 ? "'" : "";
                statement +=
                    (&cell == &sale.shop ? "" : "") + (cell.index() == 0 ? "null" : quote + value + quote) + ",";
            }
            // Replaces the comma after the last value.
            statement.back() = ')';
        }
        run(fromUtf8(statement));
        // The reports read through the connection of `transaction_`, which can't see rows that
        // aren't committed.
        database->commit();
    }

    std::string list(bool withNumbers = true) {
        std::vector<std::string> chosen;
        for (int i = 1 + below(3); i > 0; --i) {
            const Term& term = any(terms);
            // A term that is drawn twice is dropped, so there can be fewer terms than draws.
            if (std::ranges::find(chosen, term.text) == chosen.end() && (withNumbers || !term.isNumber))
                chosen.push_back(term.text);
        }
        if (chosen.empty()) chosen.push_back("shop");
        return joined(chosen);
    }
    std::string values() {
        static constexpr const char* functions[] = {"sum", "avg", "min", "max", "count"};
        std::vector<std::string> chosen;
        for (int i = 1 + below(3); i > 0; --i) {
            const Term& term = any(terms);
            // Texts and dates can't be added up, so they only get the last three functions: `min`,
            // `max` and `count`.
            const std::string text =
                std::string(functions[term.isNumber ? below(5) : 2 + below(3)]) + "(" + term.text + " for crosstab)";
            if (std::ranges::find(chosen, text) == chosen.end()) chosen.push_back(text);
        }
        return joined(chosen);
    }
    static std::string joined(const std::vector<std::string>& texts) {
        std::string all;
        for (const std::string& text : texts) all += (all.empty() ? "" : ", ") + text;
        return all;
    }

    std::string sourceReport(const Lists& lists) {
        // Each database has its own expression for the first day of the month. All must agree with
        // the term `month`.
        const std::string month = isPostgres()  ? "cast(date_trunc('month', day) as date)"
                                  : isMariadb() ? "cast(date_format(day, '%Y-%m-01') as date)"
                                                : "date(day, 'start of month')";
        // The column names must be those of `terms`, and the select must return them in the order
        // of the table's columns. `day` and `price` also get a column object with a format.
        return R"(release 10; orvex(units=1) header(height=20) detail(height=20) table(
            column=(type=char(9) name=shop dbname="shop") column=(type=char(12) name=city dbname="city")
            column=(type=date name=day dbname="day") column=(type=datetime name=at dbname="at")
            column=(type=long name=pieces dbname="pieces") column=(type=decimal(2) name=price dbname="price")
            column=(type=number name=weight dbname="weight") column=(type=date name=month dbname="month")
            column=(type=number name=twice dbname="twice") column=(type=decimal(2) name=amount dbname="amount")
            retrieve="select shop, city, day, at, pieces, price, weight, )" +
               month + R"( as month, pieces * 2.0 as twice, pieces * price as amount from crosstab_sales")
            column(band=detail id=3 x="0" y="0" width="90" height="18" name=day format="yyyy-mm-dd")
            column(band=detail id=6 x="100" y="0" width="90" height="18" name=price format="#,##0.00" color="255")
            crosstab(band=foreground columns=")" +
               lists.columns + "\" rows=\"" + lists.rows + "\" values=\"" + lists.values + "\" crosstabonly=yes)";
    }

    struct Seen {
        // `data` has a line for each row, in the order of the report. `drawn` has the position and
        // text of each text on the page, so a shifted text is a difference, too.
        std::vector<std::string> data, drawn;
    };
    // Returns its argument, so that a report can be created and shown in one expression.
    VX_HANDLE show(VX_HANDLE report) {
        constexpr unsigned child = 0x40000000, visible = 0x10000000;
        vxSetTrans(report, transaction_);
        vxCreateWindow(u"", u"", child | visible, 0, 0, width, height, frame_, 1, nullptr, report);
        vxShowWindow(frame_, 1);
        return report;
    }
    static std::string describe(VX_HANDLE report, const char* request) {
        const char16_t* const answer = vxDescribe(report, fromUtf8(request).c_str());
        // Copies the answer, because it is freed in the next line.
        const std::string text = answer ? toUtf8(answer) : "no answer";
        vxStgFree(report, answer);
        return text;
    }
    // Reads the rows directly from the engine and writes them in the format of `pivot`. Columns
    // are counted from 1.
    static Seen look(VX_HANDLE report) {
        Seen seen;
        const RowSet& rows = *findInstance(report)->rows.set;
        for (const RowId row : rows.rows()) {
            std::string line;
            for (int column = 1; column <= rows.columnCount(); ++column) {
                const ColumnType type = rows.type(column);
                const double number = rows.number(row, column);
                // The tab is added before the test for null, so that a null leaves an empty cell
                // and later cells keep their place.
                line += column == 1 ? "" : "\t";
                if (rows.isNull(row, column)) continue;
                line += holdsNumbers(type) ? textOf(number)
                        : holdsTexts(type) ? toUtf8(rows.text(row, column))
                                           : dateTimeText(rows.datetime(row, column), fetchedAs(type));
            }
            seen.data.push_back(line);
        }
        // The callback is a plain function pointer, so the lambda can't capture `seen` and gets it
        // through the `void*` argument.
        orvexDrawnTexts(
            report, 0, 0, width, height,
            [](void* to, int x, int y, const char16_t* text) {
                static_cast<Seen*>(to)->drawn.push_back(std::to_string(x) + " " + std::to_string(y) + " " +
                                                        toUtf8(text));
            },
            &seen);
        return seen;
    }

    // Computes a pivot table from the expressions of the crosstab, and expects the same numbers in the report. A new
    // report with the definition of the crosstab must have the same rows, and show the same page.
    void check(VX_HANDLE report) {
        // Asks the report instead of remembering what was set, because in the dialog the keys
        // decide what the lists become.
        const Lists lists = {describe(report, "orvex.crosstab.columns"), describe(report, "orvex.crosstab.rows"),
                             describe(report, "orvex.crosstab.values")};
        const Seen seen = look(report);
        // A sorted copy, because `pivot` sorts its lines by text. `seen.data` keeps its order for
        // the comparison with the new report, where the order counts.
        std::vector<std::string> sorted = seen.data;
        std::ranges::sort(sorted);
        EXPECT_EQ(sorted, pivot(sales_, lists));

        std::vector<std::string> texts = {describe(report, "orvex.syntax")};
        // While `staticmode` is on, the written definition contains the objects that the page shows, one for each
        // column. A report with this definition must show the same page, too.
        if (describe(report, "orvex.crosstab.staticmode") == "no") {
            // Switched on only to write the definition, then off again, so that later changes
            // start from the same state. If it was on already, the first text covers this case.
            modify(report, "orvex.crosstab.staticmode=yes");
            texts.push_back(describe(report, "orvex.syntax"));
            modify(report, "orvex.crosstab.staticmode=no");
        }
        for (const std::string& syntax : texts) {
            const VX_HANDLE afresh = vxCompile(fromUtf8(syntax).c_str(), nullptr, nullptr, nullptr);
            ASSERT_NE(afresh, 0u) << syntax;
            show(afresh);
            vxRetrieve(afresh, nullptr, 0);
            const Seen again = look(afresh);
            EXPECT_EQ(seen.data, again.data) << syntax;
            EXPECT_EQ(seen.drawn, again.drawn) << syntax;
            // Retrieves again with a decimal comma and another date order. The data must stay the
            // same, so numbers and dates must not pass through texts of the region on their way.
            // Only the data is compared here, not the drawn texts.
            useSettings(u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.MM.yyyy\niDate=1");
            vxRetrieve(afresh, nullptr, 0);
            EXPECT_EQ(seen.data, look(afresh).data) << "in another region: " << syntax;
            // The settings must be reset before the next report is compared.
            useSettings(u"");
            vxFree(afresh);
        }
        // A message that was shown on the way is a failure, even if the rows are right.
        for (const std::string& message : messages()) ADD_FAILURE() << message;
    }

    // Null means success. Returns the statement, so that `change` can pass it on for the trace.
    std::string modify(VX_HANDLE report, const std::string& statement) {
        const char16_t* const error = vxModify(report, fromUtf8(statement).c_str());
        EXPECT_EQ(error, nullptr) << statement << ": " << toUtf8(error ? error : u"");
        vxStgFree(report, error);
        return statement;
    }

    // Makes one random change and returns its description. `tryOne` collects these to show the
    // steps that led to a failure.
    std::string change(VX_HANDLE report) {
        switch (below(5)) {
            case 0:
                return modify(report, "orvex.crosstab.columns=\"" + list() + "\"");
            case 1:
                return modify(report, "orvex.crosstab.rows=\"" + list() + "\"");
            case 2:
                return modify(report, "orvex.crosstab.values=\"" + values() + "\"");
            case 3: {
                std::vector<std::string> names = parts(describe(report, "orvex.objects"), "\t");
                std::erase_if(names, [](const std::string& each) { return each.find("_t") != each.npos; });  // headings
                const std::string& name = any(names);
                return modify(report, name + ".width=" + std::to_string(20 + below(200)));
            }
            // Number 4, so one change in five goes through the dialog.
            default:
                return askPerson(report);
        }
    }
    // Presses one to nine random keys in the crosstab dialog. The result isn't predicted: `check`
    // reads the lists afterwards.
    std::string askPerson(VX_HANDLE report) {
        // Keys that are listed twice are drawn twice as often.
        static constexpr const char* keys[] = {"Tab", "Tab", "Down", "Down", "Up", "C", "R", "V"};
        std::string pressed;
        for (int i = 1 + below(9); i > 0; --i) pressed += std::string(any(keys)) + " ";
        // Must be prepared before the dialog opens, since the call that shows it returns only when
        // it is closed. `pressed` is captured by value.
        prepareBoxAnswer(answerOk, [=](WindowHandle dialog) {
            type(pressed);
            // A disabled OK button can't close the dialog, so it is left with Esc.
            for (const WindowHandle control : childrenOf(dialog))
                if (idOf(control) == answerOk && !isEnabled(control)) type("Esc");
        });
        vxCrosstabDLG(report);
        takeShownBoxes();
        return "dialog: " + pressed;
    }

    // Damages the definition as people may do in an editor: columns are missing, or shown twice. The crosstab can look
    // odd then, but it must not crash.
    void spoil(VX_HANDLE report) {
        // The written definition has one statement per line in most places, so damaging a line
        // hits about one object.
        std::vector<std::string> lines = parts(describe(report, "orvex.syntax"), "\r\n");
        for (int i = 1 + below(3); i > 0; --i) {
            const std::size_t line = std::size_t(below(int(lines.size()))),
                              other = std::size_t(below(int(lines.size())));
            // Other lines stay intact. A draw that hits one is used up, so some definitions remain
            // undamaged.
            if (!lines[line].starts_with("column") && !lines[line].starts_with("compute")) continue;
            const int change = below(3);
            if (change == 0) lines.erase(lines.begin() + std::ptrdiff_t(line));
            // The inserted line is an element of the same vector, which `insert` allows.
            if (change == 1) lines.insert(lines.begin() + std::ptrdiff_t(line), lines[line]);
            if (change == 2 && lines[other].starts_with("column")) std::swap(lines[line], lines[other]);
        }
        std::string text;
        for (const std::string& line : lines) text += line + "\r\n";
        char16_t error[256];
        const VX_HANDLE spoilt = vxCompile(fromUtf8(text).c_str(), error, nullptr, nullptr);
        // The compiler may refuse a damaged definition. That is a valid result.
        if (spoilt == 0) return;
        show(spoilt);
        // The process number keeps test processes that run at the same time from sharing the file.
        const std::u16string file = fromUtf8(testing::TempDir() + "spoilt" + std::to_string(getpid())).c_str();
        // The first round uses the compiled report and saves it. The 0 stands for the second
        // round, which loads this file, so it must come second.
        for (VX_HANDLE each : {spoilt, VX_HANDLE(0)}) {
            if (each == 0) each = show(vxLoadFile(file.c_str(), nullptr));
            vxRetrieve(each, nullptr, 0);
            // The result is ignored. Reading and drawing must merely work without a crash.
            look(each);
            vxSaveFile(file.c_str(), u"release 10;", each);
            vxFree(each);
        }
        std::filesystem::remove(toUtf8(file));
        takeShownBoxes();
    }

    void tryOne(unsigned seed) {
        // Comes before the first draw, so a test depends on its seed and not on the tests before
        // it.
        random_.seed(seed);
        fillTable();
        // The elements of a braced list are evaluated from left to right, so the draws have a
        // fixed order.
        const Lists lists = {list(), list(), values()};
        SCOPED_TRACE("columns " + lists.columns + ", rows " + lists.rows + ", values " + lists.values);
        const VX_HANDLE source = vxCompile(fromUtf8(sourceReport(lists)).c_str(), nullptr, nullptr, nullptr);
        ASSERT_NE(source, 0u);
        vxInstanceInit(source);
        vxSetTrans(source, transaction_);
        const bool isDynamic = below(3) > 0;
        // A crosstab that isn't dynamic is made from a source with rows. A dynamic one is tried
        // both with and without them.
        if (!isDynamic || below(2) == 0) { ASSERT_EQ(vxRetrieve(source, nullptr, 0), int(sales_.size())); }
        const VX_HANDLE report = isDynamic ? vxCrosstabDefDynamic(source) : vxCrosstabDef(source);
        // Freed before the crosstab is used, so the crosstab must not depend on its source.
        vxFree(source);
        ASSERT_NE(report, 0u);
        show(report);
        vxRetrieve(report, nullptr, 0);
        check(report);
        std::string done;
        // Stops at the first failure, so the last change in the trace is the one that caused it.
        for (int i = 0; i < 3 && !HasFailure(); ++i) {
            done += change(report) + "\n";
            SCOPED_TRACE(done);
            check(report);
        }
        // Works on a copy of the definition. `report` itself stays intact and is freed here.
        spoil(report);
        vxFree(report);
    }

    // Shared by the frame, the report's window and the area that `look` reads, so the whole window
    // is compared.
    static constexpr int width = 2000, height = 700;
    std::mt19937 random_;
    std::vector<Sale> sales_;
    // 0 means that there is none. `TearDown` relies on this if `SetUp` stopped early.
    VX_HANDLE transaction_ = 0, frame_ = 0;
};

// Runs one test for each seed from `first` on, and stops at the first seed that fails. The trace
// names it. Since each seed starts afresh, a failure can be repeated with this seed alone.
TEST_P(RandomCrosstabs, matchTheirDefinitionAndRows) {
    const unsigned count = givenSteps(25), first = givenNumber("ORVEX_SEED", 1);
    for (unsigned seed = first; seed < first + count && !HasFailure(); ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        tryOne(seed);
    }
}

ON_ALL_DATABASES(RandomCrosstabs);

}  // namespace
