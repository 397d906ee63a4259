// Random calls that read, change and arrange rows. The same is done with plain lists, and the results must be equal. It
// makes no difference whether the calls are made for the owner of the rows or for a report that shares them, with or
// without a window, in query mode or not.
//
// For a long run: ORVEX_STEPS=1000000 ORVEX_SEED=7 test_api --gtest_filter=SameRows*
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <random>
#include <sstream>
#include <string>
#include <vector>

namespace {

// The computed items are asked for by number, in the order of their definition: worth is 1001,
// all_stock 1002, of_group 1003 and so_far 1004. Machine::insert repeats the initial values of
// fruit and stock, and compareRequired relies on price being the one required column.
constexpr const char16_t* definition =
    uR"_(release 10; orvex(units=1)
table(column=(type=char(10) update=yes name=fruit dbname="fruit" initial="new")
 column=(type=long update=yes key=yes name=stock dbname="stock" initial="5")
 column=(type=decimal(2) update=yes name=price dbname="price") column=(type=number name=weight dbname="weight") update="fruits" retrieve="select fruit, stock, price, weight from fruits")
detail(height=20) summary(height=20)
group(level=1 header.height=10 trailer.height=10 by=("fruit"))
group(level=2 header.height=0 trailer.height=0 by=("price"))
column(name=fruit band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10)
column(name=stock band=detail id=2 x="60" y="0" width="50" height="18" tabsequence=20)
column(name=price band=detail id=3 x="120" y="0" width="50" height="18" tabsequence=0 edit.required=yes)
compute(name=worth band=detail expression="stock * price" x="180" y="0" width="50" height="18")
compute(name=all_stock band=summary expression="sum(stock for all)" x="0" y="0" width="50" height="18")
compute(name=of_group band=detail expression="sum(stock for group 1)" x="240" y="0" width="50" height="18")
compute(name=so_far band=detail expression="cumulativesum(stock for group 2)" x="300" y="0" width="50" height="18")
compute(name=words band=detail expression="fruit + '!'" x="360" y="0" width="50" height="18")
)_";
// The nested report is loaded by the name same_rows, so the test must write that file before a
// Machine is created.
constexpr const char16_t* around =
    uR"_(release 10; orvex(units=1 processing=5) detail(height=100)
table(column=(type=char(9) name=x dbname="x") unbound="yes")
report(name=inner band=detail dataobject="same_rows" x="0" y="0" width="400" height="90"))_";
// It has the same four columns, and worth and all_stock keep the numbers 1001 and 1002. There are
// no groups and no items 1003 and 1004, so the comparisons of groups leave letters out.
constexpr const char16_t* letter =
    uR"_(release 10; orvex(units=1 processing=7)
table(column=(type=char(10) update=yes name=fruit dbname="fruit" initial="new")
 column=(type=long update=yes key=yes name=stock dbname="stock" initial="5")
 column=(type=decimal(2) update=yes name=price dbname="price") column=(type=number name=weight dbname="weight") update="fruits" retrieve="select fruit, stock, price, weight from fruits")
detail(text="{\rtf1 Dear {\field{\*\fldinst MERGEFIELD fruit}{\fldrslt x}}, {\field{\*\fldinst MERGEFIELD stock}{\fldrslt x}} {\field{\*\fldinst MERGEFIELD all_stock}{\fldrslt x}}}")
column(id=1 name=fruit tabsequence=10 width.autosize=yes)
column(id=2 name=stock tabsequence=20 width.autosize=yes)
column(id=3 name=price tabsequence=0 edit.required=yes)
compute(name=worth expression="stock * price" width.autosize=yes)
compute(name=all_stock expression="sum(stock for all)" width.autosize=yes)
)_";
// The numbers are those of the library, which counts columns from 1. Arrays indexed by them have
// an unused place 0.
enum Column { fruit = 1, stock, price, weight, lastColumn = weight };

using Item = std::optional<double>;  // in the column `fruit`, the index of a text in `fruits`
// The texts are in ascending order without regard to case, so that sorting can compare their
// indexes: "Ab" is 2, between "a" at 1 and "b" at 3. A new text must keep this order, and newFruit
// and the filter on fruit must then be adapted.
constexpr const char16_t* fruits[] = {u"", u"a", u"Ab", u"b", u"new", u"z"};
constexpr int newFruit = 4;

// One expected row. Its status in the library is isNew * 2 + modified, and the id identifies it
// wherever it moves.
struct Row {
    std::array<Item, lastColumn + 1> items;
    // Values before the first change, by column. In a row that is not new, a column counts as
    // modified exactly if it has an entry here.
    std::map<int, Item> originals;
    bool isNew = false, modified = false;
    int id = 0;
    // One flag for each report, because reports that share a row select it independently.
    std::array<bool, 3> selectedIn{};

    // try_emplace keeps the first original. If stock goes from 5 to 1 and back to 5, the entry
    // stays 5 and the column still counts as modified. A new row has no earlier values, so nothing
    // is kept for it.
    void edit(int column, Item value) {
        if (!isNew) originals.try_emplace(column, items[column]);
        items[column] = value;
        modified = true;
    }
};
using Rows = std::vector<Row>;

// The same order twice: as text for the library and as keys for the lists. Both must be changed
// together.
struct Sorting {
    const char16_t* text;
    std::vector<std::pair<int, bool>> keys;  // the column, and whether the order is descending
};
// The same condition twice: as text for the library and as a function for the lists. An empty
// function means that no row is hidden.
struct Filter {
    const char16_t* text;
    std::function<bool(const Row&)> stays;
};

// A number in a text names a column by its position, so 1D is fruit descending and 3D is price
// descending.
const Sorting sortings[] = {{u"", {}},
                            {u"stock A", {{stock, false}}},
                            {u"1D, stock A", {{fruit, true}, {stock, false}}},
                            {u"price D", {{price, true}}},
                            {u"fruit A, 3D, weight A", {{fruit, false}, {price, true}, {weight, false}}}};
// The 1 and 3 are the indexes of "a" and "b" in `fruits`. A null does not meet a comparison: an
// empty stock is not greater than 0, and a product with a null factor is left out.
const Filter filters[] = {
    {u"", {}},
    {u"stock > 0", [](const Row& row) { return row.items[stock] > 0; }},
    {u"fruit = 'a' or fruit = 'b'", [](const Row& row) { return row.items[fruit] == 1 || row.items[fruit] == 3; }},
    {u"isnull(price)", [](const Row& row) { return !row.items[price]; }},
    {u"stock * price > 1",
     [](const Row& row) { return row.items[stock] && row.items[price] && *row.items[stock] * *row.items[price] > 1; }}};

// The expected rows of a report, with its sorting and filter.
struct PlainReport {
    // The indexes are the buffer numbers of the library: 0 for shown rows, 1 for deleted ones, 2
    // for those hidden by the filter.
    Rows buffers[3];
    const Sorting* sorting = &sortings[0];
    const Filter* filter = &filters[0];
    // Set when a filter is given, even the same one again, and cleared when it is applied.
    bool filterChanged = false;

    Rows& shown() { return buffers[0]; }

    // Returns what vxOpSort is expected to answer: 0 if there are no keys or no rows, otherwise 1.
    int sort() {
        if (sorting->keys.empty() || shown().empty()) return 0;
        // The sorting must be stable, because the comparison is row by row and rows with equal
        // keys have to keep their order.
        std::ranges::stable_sort(shown(), [&](const Row& a, const Row& b) {
            for (const auto& [column, descends] : sorting->keys) {
                const Item x = a.items[column], y = b.items[column];
                if (x == y) continue;
                // An empty optional is less than a number, so x < y already puts null first. The
                // reversed comparison is used only when both have a value.
                return x && y && descends ? x > y : x < y;  // null comes first in either direction
            }
            return false;
        });
        return 1;
    }
    // Applies the filter and returns how many rows are hidden in total. Hidden rows come back only
    // after a new filter was set. If the filter is the same, a hidden row that was edited to meet
    // it stays hidden.
    int hide() {
        // This must be known before the hidden rows are moved back, because that empties the
        // buffer.
        const bool returns = filterChanged && !buffers[2].empty();
        if (filterChanged) {
            std::ranges::move(buffers[2], std::back_inserter(shown()));
            buffers[2].clear();
        }
        filterChanged = false;
        // Going backwards, an erased row does not shift those still to be examined. It also fixes
        // the order of the hidden rows: if rows 1 and 3 fail, row 3 is appended first and then row
        // 1.
        for (std::size_t row = shown().size(); filter->stays && row-- > 0;) {
            if (filter->stays(shown()[row])) continue;
            buffers[2].push_back(shown()[row]);
            shown().erase(shown().begin() + row);
        }
        // Rows that came back were appended at the end, so the sorting is applied again. If none
        // came back, the order is left alone, even if edits have disturbed it.
        if (returns) sort();
        return static_cast<int>(buffers[2].size());
    }
};

// Returns which group begins at a row: 0 for the outer group (fruit), 1 for the inner one (price), 2 for none.
int groupLevel(const Rows& rows, int row) {
    // Rows count from 0 here. The outer group is examined first, because a new fruit also begins a
    // new inner group even if the price stays the same.
    if (row == 0 || rows[row].items[fruit] != rows[row - 1].items[fruit]) return 0;
    return rows[row].items[price] != rows[row - 1].items[price] ? 1 : 2;
}

// Makes each random change both in a report and in plain lists, then compares them. Reports 0 and
// 2 belong to plain_[0] and report 1 to plain_[1]; report 2 takes part only if it shares the rows
// of report 0. Each choice is drawn from one generator, so a seed repeats a run only while the
// order of the draws is the same.
class Machine {
public:
    explicit Machine(unsigned seed) : random_(seed) {
        frame_ = vxMakeWindow(u"", 500, 300, vxDefaultProcedure);
        // Must be decided before the first call of open(), which depends on it.
        haveWindows_ = below(2);
        for (VX_HANDLE& report : reports_) {
            // Report 0, the owner when rows are shared, is not nested.
            const bool isWithin = &report != &reports_[0] && below(3) == 0;  // nested in another report
            isWithin_[&report - reports_] = isWithin;
            isLetter_[&report - reports_] = !isWithin && below(3) == 0;
            const VX_HANDLE outer = open(isWithin ? around : isLetter_[&report - reports_] ? letter : definition);
            // For a nested report the inner handle is tested, but the outer one is kept in
            // opened_, because the outer one is what has to be freed.
            report = isWithin ? vxOpGetChildWindow(outer, u"inner") : outer;
            EXPECT_NE(report, 0u);
            opened_.push_back(outer);
        }
        if (haveWindows_) vxShowWindow(frame_, 1);
        shares_ = below(2);
        if (shares_) { EXPECT_EQ(vxShareData(reports_[0], reports_[2]), 0); }
    }
    ~Machine() {
        for (const VX_HANDLE report : opened_) vxFree(report);
        vxDestroyWindow(frame_);
    }

    // Does one random action. The current rows are noted beforehand, so that compareSearches can
    // tell whether they stayed the same.
    void step() {
        const int which = below(shares_ ? 3 : 2);
        report_ = reports_[which];
        // The remainder sends reports 0 and 2 to the same lists.
        of_ = &plain_[which % 2];
        said.str("");
        said << "report " << which << ": ";
        for (int each = 0; each < 3; ++each) current_[each] = currentId(each);
        // currentId changes report_, so the report chosen for this step has to be set again.
        report_ = reports_[which];
        // An action that may lead to another current row sets this to false.
        staysCurrent_ = true;
        const int count = static_cast<int>(of_->shown().size());
        // From 0 to one past the last row, so that both ends outside the range are tried too.
        const int row = below(count + 2);
        switch (below(18)) {
            case 0:
            case 1:
            case 2:
                return insert(row);
            case 3:
            case 4:
            case 5:
            case 6:
                return set(row, 1 + below(lastColumn));
            case 7:
                return remove(row);
            case 8:
                return setFilter(filters[below(std::size(filters))]);
            case 9:
                staysCurrent_ = false;
                // The order in which the two arguments are evaluated does not matter, because one
                // works on the report and the other on the lists.
                return tell("filter", vxOpFilter(report_), of_->hide());
            case 10:
                return setSort(sortings[below(std::size(sortings))]);
            case 11:
                staysCurrent_ = false;
                return tell("sort", vxOpSort(report_), of_->sort());
            case 12:
                return move();
            case 13:
                return discard();
            case 14:
                return setStatus();
            case 15:
                return select(which, row);
            case 16:
                return go(which, row);
            default:
                return changeMode();
        }
    }

    // Looks at each report in use, not just the changed one. A change made through one report must
    // appear in the one that shares its rows and must not appear elsewhere.
    void compare() {
        for (int which = 0; which < (shares_ ? 3 : 2); ++which) {
            report_ = reports_[which];
            of_ = &plain_[which % 2];
            for (int buffer = 0; buffer < 3; ++buffer) compareRows(which, buffer);
            compareSearches(which);
        }
    }

    std::ostringstream said;

private:
    // With windows, the handle returned is that of the window, which the library's functions
    // accept in place of the report. Without them the report has to be prepared by vxInstanceInit.
    VX_HANDLE open(const char16_t* text) {
        const VX_HANDLE report = vxCompile(text, nullptr, nullptr, nullptr);
        const std::u16string folder(fromUtf8(testing::TempDir()).view());
        const char16_t* const folders[] = {folder.c_str()};
        vxSetLibrary(report, folders, 1);
        if (haveWindows_)
            return vxCreateWindow(nullptr, nullptr, 0x50300000, 0, 0, 300, 200, frame_, 1, nullptr, report);
        vxInstanceInit(report);
        return report;
    }
    // Returns a number from 0 to end - 1. `end` must not be 0, which is why callers add at least 1
    // to the size of a list.
    int below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }

    // The description is completed before the comparison, so that a failure message includes it. A
    // failure does not stop the step; the test notices it after compare().
    void tell(const char* what, intptr_t answer, intptr_t expected) {
        said << what;
        EXPECT_EQ(answer, expected) << said.str();
    }

    // Selects a row, or removes the selection. Each report has its own selected rows and its own current row, even if
    // it shares the rows with another report.
    void select(int which, int row) {
        const int isSelected = below(3) > 0;
        if (isInQueryMode()) return;
        Rows& rows = of_->shown();
        said << "select " << row << " " << isSelected << " ";
        // Nested reports and letters refuse with -5 before the row matters. In other reports row 0
        // selects or clears all rows, and a row past the end gives -1.
        const bool refused = isWithin_[which] || isLetter_[which];
        tell("", vxSelectRow(report_, row, isSelected), refused ? -5 : row > int(rows.size()) ? -1 : 0);
        if (refused) return;
        for (int each = 1; each <= int(rows.size()); ++each)
            if (row == 0 || row == each) rows[each - 1].selectedIn[which] = isSelected;
    }
    void go(int which, int row) {
        const int column = below(3);
        if (isLetter_[which]) return;
        said << "go to " << row << " " << column << " ";
        const bool exists = row >= 1 && row <= int(of_->shown().size());
        if (isInQueryMode()) return;
        tell("", vxSetCurrentRowCol(report_, row, column), isWithin_[which] ? -3 : exists ? 0 : -1);
        // staysCurrent_ remains true here, so compareSearches checks that the report really went
        // to this row, or stayed where it was after a refusal.
        if (exists && !isWithin_[which]) current_[which] = of_->shown()[row - 1].id;
    }
    // Returns the id of the current row, or 0 for none; ids begin at 1. An id is used because the
    // number of a row changes when others are inserted or moved. As a side effect, report_ becomes
    // the report asked about.
    int currentId(int which) {
        const Rows& rows = plain_[which % 2].shown();
        report_ = reports_[which];
        if (isInQueryMode()) return 0;
        const int row = vxOpGetRow(reports_[which]);
        return row >= 1 && row <= int(rows.size()) ? rows[row - 1].id : 0;
    }

    // The report can share the rows of another one, which owns them. Returns whether this owner is in query mode. If it
    // is, the functions of the library insert and delete rows of conditions instead of rows of data.
    bool ownerIsAsking() {
        // isInQueryMode asks report_, so the owner is put there for the question and the addressed
        // report is put back afterwards. Report 1 owns its rows and is asked itself.
        const VX_HANDLE addressed = std::exchange(report_, of_ == &plain_[0] ? reports_[0] : report_);
        const bool is = isInQueryMode();
        report_ = addressed;
        return is;
    }

    void insert(int row) {
        if (ownerIsAsking()) return;
        Rows& rows = of_->shown();
        // A row outside the list means the end. With two rows, 0 and 3 both give place 3, while 1
        // puts the new row before the first.
        const int count = static_cast<int>(rows.size()), place = row >= 1 && row <= count ? row : count + 1;
        said << "insert " << row << " ";
        const int inserted = vxOpInsertRow(report_, row, 0);
        // Place 0 is unused, then come the initial values "new" and 5; price and weight are null.
        // The row is new but not modified until it is edited, so its status is 2.
        rows.insert(rows.begin() + place - 1, Row{.items = {{Item(), newFruit, 5}}, .isNew = true, .id = ++lastId_});
        tell("", inserted, place);
        staysCurrent_ = false;
    }

    void set(int row, int column) {
        const bool exists = row >= 1 && row <= static_cast<int>(of_->shown().size());
        const double values[] = {-3, 0, 1, 2, 0.5, 1.25};
        // 0 to 5 choose a value and 6 means null.
        const int chosen = below(7);
        said << "set " << row << " " << column << " to " << chosen << " ";
        Item item;
        int answer;
        if (column == fruit) {
            if (chosen < 6) item = chosen;
            answer = vxSetItemString(report_, row, column, item ? fruits[chosen] : nullptr);
        } else {
            // The report is given the value with its fraction and is expected to cut it for the
            // long column: 1.25 becomes 1 and 0.5 becomes 0.
            if (chosen < 6) item = column == stock ? std::trunc(values[chosen]) : values[chosen];
            answer = vxSetItemDouble(report_, row, column, item ? &values[chosen] : nullptr);
        }
        tell("", answer, exists ? 0 : -1);
        if (exists) of_->shown()[row - 1].edit(column, item);
    }

    void remove(int row) {
        Rows& rows = of_->shown();
        if (row == 0 || ownerIsAsking()) return;  // row 0 means the current row
        const bool exists = row <= static_cast<int>(rows.size());
        said << "delete " << row << " ";
        tell("", vxOpDeleteRow(report_, row), exists ? 1 : -1);
        if (!exists) return;
        // A row that was never stored simply disappears when it is deleted. Others are kept in the
        // buffer of deleted rows.
        if (!rows[row - 1].isNew) of_->buffers[1].push_back(rows[row - 1]);
        rows.erase(rows.begin() + row - 1);
    }

    // Setting a filter does not move rows yet. That happens when step() applies it, and until then
    // the old arrangement must remain.
    void setFilter(const Filter& filter) {
        said << "filter " << toUtf8(filter.text) << " ";
        tell("", vxOpSetFilter(report_, filter.text), 0);
        of_->filter = &filter;
        of_->filterChanged = true;
    }
    // As with the filter, the order of the rows changes only when the sorting is applied. This
    // function answers 1 on success, while vxOpSetFilter answers 0.
    void setSort(const Sorting& sorting) {
        said << "sort " << toUtf8(sorting.text) << " ";
        tell("", vxOpSetSort(report_, sorting.text), 1);
        of_->sorting = &sorting;
    }

    void move() {
        const int to = below(shares_ ? 3 : 2), from = below(3), into = below(3);
        // Compares the lists and not the reports: from report 0 to report 2 is a move within the
        // same rows when they are shared.
        const bool copies = below(2), isSame = &plain_[to % 2] == of_;
        Rows& source = of_->buffers[from];
        Rows& target = plain_[to % 2].buffers[into];
        // `last` lies between first - 1 and first + 1, which gives an empty range, one row or two.
        // `before` can go past the end of the target.
        const int first = below(int(source.size()) + 2), last = first + below(3) - 1,
                  before = below(int(target.size()) + 3);
        said << (copies ? "copy " : "move ") << first << " to " << last << " of " << from << " before " << before
             << " of " << into << " of report " << to << " ";
        // A range that reaches past the end is shortened. The call is refused if nothing is left
        // of it or if `before` is 0.
        const int end = std::min(last, int(source.size()));
        const bool works = first >= 1 && first <= end && before >= 1;
        tell("", vxRowsMove(report_, first, last, from, reports_[to], before, into, copies ? 2 : 1), works ? 0 : -5);
        if (!works) return;
        int place = std::min(before - 1, int(target.size()));
        // Moving rows to where they already are changes nothing. For rows 2 to 3 this holds for
        // `before` 2, 3 and 4, which give the places 1 to 3.
        if (!copies && &source == &target && place >= first - 1 && place <= end) return;
        Rows moved(source.begin() + first - 1, source.begin() + end);
        // The next lines may give the moved rows new ids, but the search for the current row needs
        // the old ones.
        const Rows gone = moved;
        // Copies, and rows that go to another owner, arrive as new and modified, with no originals
        // and not selected. Rows moved between buffers of the same owner keep their state.
        if (copies || !isSame) {
            for (Row& row : moved) row = {.items = row.items, .isNew = true, .modified = true, .id = ++lastId_};
        }
        if (!copies) {  // a report whose current row is removed goes to another row
            for (const Row& row : gone) staysCurrent_ &= std::ranges::count(current_, row.id) == 0;
            source.erase(source.begin() + first - 1, source.begin() + end);
            // Erasing shifts what follows. Moving rows 1 to 2 of five before row 5 starts with
            // place 4, which becomes 2, and the order is then 3, 4, 1, 2, 5.
            if (&source == &target && place > first - 1) place -= int(moved.size());
        }
        target.insert(target.begin() + place, moved.begin(), moved.end());
    }

    // Discarded rows are gone: unlike in remove(), they do not reach the buffer of deleted rows.
    void discard() {
        const int buffer = below(3);
        Rows& rows = of_->buffers[buffer];
        const int first = below(int(rows.size()) + 2), last = first + below(3) - 1,
                  end = std::min(last, int(rows.size()));
        const bool works = first >= 1 && first <= end;
        said << "discard " << first << " to " << last << " of " << buffer << " ";
        tell("", vxRowsDiscard(report_, first, last, buffer), works ? 0 : -5);
        if (works) rows.erase(rows.begin() + first - 1, rows.begin() + end);
    }

    void setStatus() {
        // Column 0 stands for the whole row and takes a status from 0 to 3. A single column takes
        // 0 or 1.
        const int buffer = below(3), column = below(lastColumn + 1), status = below(column ? 2 : 4);
        Rows& rows = of_->buffers[buffer];
        const int number = 1 + below(int(rows.size()) + 1);
        const bool exists = number <= int(rows.size());
        said << "status " << status << " of " << number << " " << column << " in " << buffer << " ";
        tell("", vxSetItemStatus(report_, number, column, buffer, status), exists ? 0 : -1);
        if (!exists) return;
        Row& row = rows[number - 1];
        if (column == 0) {
            // Status 0 forgets the changes but leaves isNew alone, so a new row then has status 2.
            if (status == 0) {
                row.modified = false;
                row.originals.clear();
            }
            // The order of these two conditions matters: for status 3 the first one clears isNew
            // and the next sets it again.
            if (status & 1) {
                row.modified = true;
                row.isNew = false;
            }
            if (status & 2) row.isNew = true;
        } else if (status == 1) {
            // The present value becomes the original, unless an earlier one is already kept.
            row.originals.try_emplace(column, row.items[column]);
            row.modified = true;
        } else {
            row.originals.erase(column);
            // When the last changed column is reset, the row itself no longer counts as modified.
            if (row.originals.empty()) row.modified = false;
        }
    }

    // Changes the mode of the report, or a setting that does not affect its rows.
    void changeMode() {
        const char16_t* const statements[] = {u"orvex.querymode=yes",
                                              u"orvex.querymode=no",
                                              u"orvex.print.preview=yes",
                                              u"orvex.print.preview=no",
                                              u"orvex.zoom=50",
                                              u"fruit.x=\"3\"",
                                              u"orvex.table.data.storage=disk",
                                              u"orvex.table.data.storage=memory"};
        const char16_t* const statement = statements[below(std::size(statements))];
        said << toUtf8(statement);
        staysCurrent_ = false;
        // The answer is freed without being examined. What matters is that the rows compared
        // afterwards are still the same.
        vxStgFree(report_, vxModify(report_, statement));
    }

    // Reads a value from the report in the form used by the lists. With `original` 1 it is the
    // value before the change. For numbers, -6 means null, and another answer than 0 or -6 fails
    // the test.
    Item itemOf(int row, int column, int buffer, int original) {
        if (column != fruit) {
            double number = 0;
            const int answer = vxGetItemDouble(report_, row, column, &number, buffer, original);
            EXPECT_TRUE(answer == 0 || answer == -6) << answer << " for " << row << " " << column << " " << buffer;
            return answer == 0 ? Item(number) : Item();
        }
        char16_t text[9] = u"?";
        if (vxGetItemString(report_, row, column, text, 9, buffer, original) != 0) return {};
        // A text that is not in the list gives the index 6, which no expected row contains, so the
        // comparison fails.
        return std::ranges::find(fruits, std::u16string_view(text),
                                 [](auto each) { return std::u16string_view(each); }) -
               fruits;
    }

    void compareRows(int which, int buffer) {
        const Rows& rows = of_->buffers[buffer];
        const auto place = [&](int row, int column = 0) {
            return "report " + std::to_string(which) + ", buffer " + std::to_string(buffer) + ", row " +
                   std::to_string(row) + ", column " + std::to_string(column) + " after " + said.str();
        };
        double unknown;
        // The row after the last expected one must not exist. Together with the loop below, this
        // shows that the report has exactly as many rows as the list.
        ASSERT_EQ(vxGetItemDouble(report_, int(rows.size()) + 1, stock, &unknown, buffer, 0), -1) << place(0);
        int modified = 0;
        for (int number = 1; const Row& row : rows) {
            for (int column = 1; column <= lastColumn; ++column) {
                ASSERT_EQ(itemOf(number, column, buffer, 0), row.items[column]) << place(number, column);
                const auto before = row.originals.find(column);
                ASSERT_EQ(itemOf(number, column, buffer, 1),
                          before == row.originals.end() ? row.items[column] : before->second)
                    << place(number, column) << ", before";
                // In a modified new row, each column with a value counts as modified. If the price
                // of a fresh row is set to 1, fruit and stock count too because of their initial
                // values, but weight, still null, does not.
                const bool isModified = row.isNew ? row.modified && row.items[column] : before != row.originals.end();
                ASSERT_EQ(vxGetItemStatus(report_, number, column, buffer), int(isModified)) << place(number, column);
            }
            ASSERT_EQ(vxGetItemStatus(report_, number, 0, buffer), row.isNew * 2 + row.modified) << place(number);
            // The product is null if either factor is null. Exact comparison is possible because
            // the values used, such as 0.5 and 1.25, are exact in binary.
            const Item worth =
                row.items[stock] && row.items[price] ? Item(*row.items[stock] * *row.items[price]) : Item();
            ASSERT_EQ(itemOf(number, 1001, buffer, 0), worth) << place(number, 1001);
            if (row.modified && !modified) modified = number;
            ++number;
        }
        // `modified` is the first modified row of the buffer, or 0 if there is none.
        ASSERT_EQ(vxGetNextModifiedRow(report_, 0, buffer), isInQueryMode() ? -5 : modified) << place(0);
    }
    // Asks the report in report_, so callers must set that first. The answer is compared before
    // its memory is given back.
    bool isInQueryMode() {
        const char16_t* const answer = vxDescribe(report_, u"orvex.querymode");
        const bool is = answer && std::u16string_view(answer) == u"yes";
        vxStgFree(report_, answer);
        return is;
    }

    void compareSearches(int which) {
        const Rows& rows = of_->shown();
        const int count = int(rows.size());
        ASSERT_EQ(vxOpFilteredCount(report_), int(of_->buffers[2].size()));
        ASSERT_EQ(vxOpDeletedCount(report_), int(of_->buffers[1].size()));
        // The numbers of hidden and deleted rows hold in query mode too, but the remaining
        // questions are compared only outside it.
        if (isInQueryMode()) return;
        const std::string where = "report " + std::to_string(which) + " after " + said.str();
        ASSERT_EQ(vxOpRowCount(report_), count) << where;
        for (int row = 1; row <= count && !isWithin_[which]; ++row)
            ASSERT_EQ(vxOpIsSelected(report_, row), int(rows[row - 1].selectedIn[which]))
                << where << ", selected " << row;
        // If the row that was current has been deleted, hidden or moved away, nothing is expected
        // of the new current row here.
        const bool isThere = std::ranges::count(rows, current_[which], &Row::id) == 1;
        if (staysCurrent_ && isThere && !isLetter_[which]) { ASSERT_EQ(currentId(which), current_[which]) << where; }
        // With windows, a report that has rows must have a current one, except for nested reports.
        if (haveWindows_ && count && !isWithin_[which]) { ASSERT_NE(currentId(which), 0) << where; }
        double all = 0, ofGroup = 0, soFar = 0;
        for (int row = 0; row < count; ++row) all += rows[row].items[stock].value_or(0);
        for (int row = 0; row < count; ++row) {
            const int level = groupLevel(rows, row);
            if (level == 0) {
                ofGroup = 0;
                // The first row of a group has level 0 itself, so it is let through separately.
                // The sum then stays the same for the other rows of the group.
                for (int next = row; next == row || (next < count && groupLevel(rows, next) > 0); ++next)
                    ofGroup += rows[next].items[stock].value_or(0);
            }
            // The running sum begins again with each inner group. For the stocks 5, 1, 2 with the
            // levels 0, 2, 1 it is 5, 6, 2, while the sum of the group is 8 in each row.
            if (level <= 1) soFar = 0;
            soFar += rows[row].items[stock].value_or(0);
            ASSERT_EQ(itemOf(row + 1, 1002, 0, 0), all) << where << ", sum in row " << row + 1;
            if (isLetter_[which]) continue;
            ASSERT_EQ(itemOf(row + 1, 1003, 0, 0), ofGroup) << where << ", sum of group in row " << row + 1;
            ASSERT_EQ(itemOf(row + 1, 1004, 0, 0), soFar) << where << ", running sum in row " << row + 1;
        }
        for (int level = 1; level <= 2 && !isLetter_[which]; ++level) {
            const int start = below(count + 3);
            // The library counts group levels from 1 and groupLevel from 0, so a result below
            // `level` means that this group or an outer one begins. The starting row itself
            // counts, and 0 starts at row 1.
            int next = std::max(start, 1);
            while (next <= count && groupLevel(rows, next - 1) >= level) ++next;
            ASSERT_EQ(vxFindGroupChange(report_, start, level), next <= count ? next : 0)
                << where << ", from " << start;
        }
        // The first filter has an empty function that cannot be called, so the choice begins with
        // the second.
        const Filter& filter = filters[1 + below(std::size(filters) - 1)];
        const int start = below(count + 3), end = below(count + 3);
        int found = 0;
        if (count) {
            // Both ends are brought into the existing rows. If the end lies before the start, the
            // search goes backwards: from 3 to 1 it examines 3, 2, 1.
            const int to = std::clamp(end, 1, count);
            for (int row = std::clamp(start, 1, count);; row += to > row ? 1 : -1) {
                if (filter.stays(rows[row - 1])) found = row;
                if (found || row == to) break;
            }
        }
        ASSERT_EQ(vxFind(report_, filter.text, start, end), found) << where << ", " << toUtf8(filter.text);
        if (!isLetter_[which]) compareRequired(where);
    }

    void compareRequired(const std::string& where) {
        // Examines the shown or the hidden rows, not the deleted ones.
        const int buffer = 2 * below(2), onlyModified = below(2);
        const Rows& rows = of_->buffers[buffer];
        int row = below(int(rows.size()) + 2), column = below(lastColumn + 2);
        int nextRow = std::max(row, 1), nextColumn = std::max(column, 1), foundRow = 0, foundColumn = 0;
        // A column past the last one means the beginning of the next row.
        if (nextColumn > lastColumn) ++nextRow, nextColumn = 1;
        for (; nextRow <= int(rows.size()) && !foundRow; ++nextRow, nextColumn = 1) {
            if (onlyModified && !rows[nextRow - 1].modified) continue;
            // Price is the one required column. If the search starts after it, at weight, nothing
            // more is found in that row and the search goes on in the next.
            for (; nextColumn <= price && !foundRow; ++nextColumn)
                if (nextColumn == price && !rows[nextRow - 1].items[price])
                    foundRow = nextRow, foundColumn = nextColumn;
        }
        VX_NAME name;
        // `row` and `column` carry the start into the call and the place found out of it. Both are
        // 0 if no required value is missing.
        ASSERT_EQ(vxFindRequired(report_, buffer, &row, &column, &name, onlyModified), 0);
        ASSERT_EQ(std::pair(row, column), std::pair(foundRow, foundColumn)) << where << ", required in " << buffer;
    }

    std::mt19937 random_;
    VX_HANDLE frame_ = 0, reports_[3] = {}, report_ = 0;
    PlainReport plain_[2], *of_ = nullptr;
    std::vector<VX_HANDLE> opened_;
    // Counted up for each new row and not reused, so an id means the same row for the whole life
    // of the Machine.
    int lastId_ = 0, current_[3] = {};
    bool isWithin_[3] = {}, isLetter_[3] = {}, staysCurrent_ = true;
    bool shares_ = false, haveWindows_ = false;
};

}  // namespace

// Each Machine does 60 steps and then gives way to one with the next seed, so the default of 3000
// steps uses 50 seeds. The number of steps is rounded up to whole Machines.
TEST(SameRows, areInTheReportAndInTheExpectedListsAfterRandomCalls) {
    std::ofstream(testing::TempDir() + "same_rows.orvex") << toUtf8(definition);
    const unsigned steps = givenNumber("ORVEX_STEPS", 3000);
    unsigned seed = givenNumber("ORVEX_SEED", 1);
    for (unsigned done = 0; done < steps; ++seed) {
        Machine machine(seed);
        std::string story;
        for (int i = 0; i < 60; ++i, ++done) {
            machine.step();
            story += machine.said.str() + "\n";
            machine.compare();
            // A failed ASSERT leaves only the helper function in which it stands, so the test has
            // to ask here. The run can be repeated by giving the reported seed as ORVEX_SEED,
            // because a Machine depends on its seed and not on the ones before it.
            if (HasFailure()) FAIL() << "seed " << seed << "\n" << story;
        }
    }
}
