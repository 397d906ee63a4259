// Sorting, filtering and grouping.
#include "engine/data/delegates.h"
#include "engine/expr/row_compare.h"
#include "platform/values/decimal.h"
#include "tests/data/report.h"
#include "tests/given_number.h"

#include <gmock/gmock.h>

#include <random>

namespace {

std::string sorted(SmallReport& report, const char* sortText) {
    EXPECT_TRUE(sortBy(report.instance(), textOf(sortText)));
    vxSortRowsCommand(report.instance());
    return report.names();
}

// Returns the number of all rows that are hidden now, not only of those hidden by this call. The *
// needs a successful result, so tests that expect a refusal call vxApplyFilter themselves.
int filtered(SmallReport& report, const char* filter) {
    EXPECT_TRUE(vxSetFilterExpr(report.instance(), textOf(filter)));
    return *vxApplyFilter(report.instance());
}

// A window that can refuse the typed text, and counts its notifications.
struct TestWindow : DataEditDelegate {
    // If false, vxSortRowsCommand returns Status::editRefused and moves no row.
    bool accepts = true;
    bool isShown = true;
    int changes = 0;
    bool acceptEdit(VX_INSTANCE&) override { return accepts; }
    bool isSeen(VX_INSTANCE&) override { return isShown; }
    void rowsChanged(VX_INSTANCE&) override { ++changes; }
};

}  // namespace

TEST(Sort, keysCanBeColumnsNumbersOrExpressions) {
    const struct {
        const char *sortText, *names;
    } cases[] = {
        {"name A", "- _ ann Ann b B Zoë"},
        {"name D", "- Zoë B b Ann ann _"},      // nulls come first in both directions
        {"name AS", "- _ Ann B Zoë ann b"},     // by character codes
        {"2A, name D", "ann B Ann Zoë b - _"},  // rows with the same first key are sorted by the second one
        {"x D", "ann _ - b Zoë Ann B"},         // rows with the same keys keep their order
        {"len(name) A, x * -1 A", "- _ b B ann Zoë Ann"},
        {"name[1] A", "b Ann Zoë ann B _ -"},  // there is no next row while rows are sorted, so all keys are null
        {"day A", "Ann Zoë ann _ - B b"},
    };
    for (const auto& [sortText, names] : cases) {
        // Each case needs a new report: rows with equal keys keep their order, so an earlier sort
        // would show in the result. In "2A, name D", 2 is the number of column x. B and Ann both
        // have x = 1, so the second key puts B first.
        SmallReport report({"b 2 4", "Ann 1", "Zoë 2", "ann -", "B 1 3", "_ 3", "- 3"});
        EXPECT_EQ(sorted(report, sortText), names) << sortText;
    }
}

// The report sorts its rows by numbers that it makes from the values. The order must be the same as if the values of
// the rows were compared with each other.
TEST(Sort, ordersManyRowsAsIfComparedOneByOne) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto one = [&](std::initializer_list<const char*> of) {
        return std::string(of.begin()[random() % of.size()]);
    };
    SmallReport report;
    for (int row = 0; row < 3000; ++row) {
        // Customer, Customer1 and Customer12 begin alike, and 7.000000000000001 is read as the
        // double next to 7. Keys that kept only the start of a text or rounded a number would
        // treat such values as equal.
        const std::string name = one({"-", "_", "Customer", "Customer", "Österreich", "a"}) + one({"", "1", "12", "é"});
        const std::string line = (name == "-" || name == "_" ? name : "x" + name) + " " +
                                 one({"-", "0", "-1.5", "1e300", "-1e-300", "7", "7.000000000000001"}) + " " +
                                 one({"-", "1", "2"});
        report.add({line.c_str()});
    }
    for (const char* sortText : {"name A", "x D", "name DS, x A", "day D, name A", "x A, day D, name D"}) {
        sortBy(report.instance(), textOf(sortText));
        ASSERT_TRUE(vxResortRows(report.instance()));
        VX_EVAL_CONTEXT context(report.instance(), 0);
        for (int row = 1; row < report.rows().count(); ++row) {
            int order = 0;
            // The first key that tells two rows apart decides. It is enough to compare neighbours,
            // because the order is transitive.
            for (const auto& [key, direction] : report.instance().table->sort.keys) {
                bool hasNull = false;
                const bool byCode = direction >= SortOrder::ascendingByCode;
                order = vxCompareRowsByExpr(context, key, row - 1, row, &hasNull, byCode);
                const bool descends = direction == SortOrder::descending || direction == SortOrder::descendingByCode;
                // Reversing a comparison with a null would put the null last.
                if (descends && !hasNull) order = -order;
                if (order) break;
            }
            ASSERT_LE(order, 0) << sortText << ", row " << row;
        }
    }
}

TEST(Sort, comparesAllDigitsOfDecimals) {
    SmallReport report;
    report.instance().table->columns[1].type = ColumnType::decimal;
    vxBuildColumnNameTable(report.instance());
    startRows(report.instance());
    // The first and the last number differ only in their last digit. Doubles of this size are
    // about 0.0002 apart, so both would become the same double.
    for (const char* digits : {"1234567890123.000000000000000002", "-5", "1234567890123.000000000000000001"})
        report.rows().store(report.rows().append(), 2, *parseDecimal(digits, keepScale));
    sortBy(report.instance(), u"x D");
    vxResortRows(report.instance());
    // These are row ids. append counts them from 1, and they stay with their rows when the order
    // changes.
    EXPECT_THAT(report.rows().rows(), testing::ElementsAre(1, 3, 2));
}

TEST(Sort, doesNothingIfTheTextInTheEditedFieldIsRefused) {
    SmallReport report({"b", "a"});
    EXPECT_EQ(vxSortRowsCommand(report.instance()), 0);
    TestWindow window;
    window.accepts = false;
    report.instance().data->edit = &window;
    sortBy(report.instance(), u"1A");
    EXPECT_EQ(vxSortRowsCommand(report.instance()), Status::editRefused);
    EXPECT_EQ(vxApplyFilter(report.instance(), PendingEdit::accept), Status::editRefused);
    EXPECT_EQ(report.names(), "b a");
    // A text that can't be used leaves the former keys in place, so the next sort still goes by
    // 1A. vxResortRows sorts although the window refuses, and it is the only call here that counts
    // as a change.
    EXPECT_FALSE(sortBy(report.instance(), u"no such column"));
    EXPECT_TRUE(vxResortRows(report.instance()));
    EXPECT_EQ(report.names(), "a b");
    EXPECT_EQ(window.changes, 1);
}

TEST(Sort, continuesUnlessItsOwnReportIsDestroyed) {
    struct Closing : DataEditDelegate {
        VX_INSTANCE* closed = nullptr;
        bool acceptEdit(VX_INSTANCE& asked) override {
            const Operation operation(asked);
            destroyInstance(*closed);
            checkPinned();
            return true;
        }
    } program;
    for (const bool isOwner : {false, true}) {
        SmallReport owner({"b", "a"}), asked, next;
        for (const SmallReport* view : {&asked, &next})
            EXPECT_EQ(vxShareDataStart(owner.instance(), view->instance()), Status::ok);
        sortBy(owner.instance(), u"1A");
        // The sort is started in owner, but it also asks the window of this view, which shares its
        // rows. That window destroys either the view, and next still shows the sorted rows, or
        // owner, and the rows are gone from next too.
        asked.instance().data->edit = &program;
        program.closed = isOwner ? &owner.instance() : &asked.instance();
        EXPECT_EQ(recover(false, [&] { return *vxSortRowsCommand(owner.instance()); }), !isOwner);
        EXPECT_EQ(next.names(), isOwner ? "" : "a b");
    }
}

TEST(Filter, keepsRowsHiddenUntilItIsChanged) {
    SmallReport report({"a 1", "b 2", "c -", "d 4", "e 5"});
    EXPECT_EQ(filtered(report, "x > 1"), 2);  // null is not true
    EXPECT_EQ(report.names(), "b d e");
    EXPECT_EQ(report.names(RowBuffer::filtered), "c a");

    // Stores directly into b, the first shown row. The filter then hides b as well, so the hidden
    // rows are c, a and b: 3.
    report.rows().store(report.rows().rows()[0], 2, 0.0);
    EXPECT_EQ(vxApplyFilter(report.instance()), 3) << "only what is shown is tested again";
    EXPECT_EQ(report.names(), "d e");

    // A new filter also tests the rows that were hidden. They come back after d and e, then e with
    // its 5 and c with its null fail, and d, a and b remain.
    EXPECT_EQ(filtered(report, "x < 5"), 2);
    EXPECT_EQ(report.names(), "d a b");
    EXPECT_FALSE(vxSetFilterExpr(report.instance(), u"x <"));
    EXPECT_EQ(vxApplyFilter(report.instance()), 2) << "the old filter stays";
    // This only sets the key. The rows are sorted when the empty filter brings the hidden ones
    // back.
    sortBy(report.instance(), u"1A");
    EXPECT_EQ(filtered(report, " "), 0);
    EXPECT_EQ(report.names(), "a b c d e") << "rows that come back are sorted in";
}

// Rows are tested from the last one to the first. If the filter uses other rows, such as x[1], it does not find those
// that it has already hidden. But aggregates still include them.
TEST(Filter, doesNotSeeRowsThatItHasHidden) {
    const struct {
        const char *filter, *names;
    } cases[] = {
        {"isnull(x[1]) or x[1] > x", "d e"}, {"rowcount() > 3", "a b c d e"},
        {"rowcount() < 5", "a b c d"},       {"x[-1] = 3", "b"},
        {"x = max(x for all)", "c e"},       {"getrow() <= 2", "a b"},
    };
    for (const auto& [filter, names] : cases) {
        // In the first case, e has no next row and stays, d stays because 4 > 1, and c goes
        // because 1 < 4. The next row of b is now d and not c, so b goes too, although the 4 of c
        // is larger than its 2. With rowcount() < 5, only e goes, as four rows are left after it.
        SmallReport report({"a 3", "b 2", "c 4", "d 1", "e 4"});
        filtered(report, filter);
        EXPECT_EQ(report.names(), names) << filter;
    }
}

TEST(Groups, beginWhereAKeyChanges) {
    SmallReport report({"Ann 1", "Ann 1", "Ann 2", "Bob 2", "- 2", "- -"});
    report.groupBy({"name", "x"});
    VX_INSTANCE& instance = report.instance();
    // Row 3 has the same x as row 2, but a new name begins and with it a new group of x. Nulls
    // count as equal, so rows 4 and 5 share one group by name.
    EXPECT_EQ(groupsOf(instance).firstRows, (std::vector<std::vector<int>>{{0, 3, 4}, {0, 2, 3, 4, 5}}));
    // Each number is the outermost level, counted from 0, that starts or ends in the row, and -1
    // means none. Row 2 starts only a group of x, but it ends the group of Ann as well.
    const int starting[] = {0, -1, 1, 0, 0, 1}, ending[] = {-1, 1, 0, 0, 1, 0};
    for (int row = 0; row < 6; ++row) {
        EXPECT_EQ(groupStartingAt(instance, row), starting[row]) << row;
        EXPECT_EQ(groupEndingAt(instance, row), ending[row]) << row;
    }
    vxRowSetItemValue(instance, 1, 1, Text(u"Bob"));
    EXPECT_EQ(groupsOf(instance).firstRows[0], (std::vector{0, 1, 2, 3, 4}));

    // A boolean key never begins a new group.
    SmallReport odd({"Ann 1", "Bob 2"});
    odd.groupBy({"x > 1"});
    EXPECT_EQ(groupsOf(odd.instance()).firstRows[0], std::vector{0});
}

TEST(Groups, areSortedByTheirTotalsWithoutMixingTheirRows) {
    SmallReport report({"Ann 1", "Ann 2", "Bob 9", "Bob 4", "Cid 5"});
    report.groupBy({"name"});
    VX_INSTANCE& instance = report.instance();
    // The totals are Ann 3, Bob 13 and Cid 5. The key is set directly in the group, and
    // bringRowsUpToDate then applies it.
    instance.groups[0]->sort.keys = {{report.compile("sum(x for group 1)"), SortOrder::descending}};
    bringRowsUpToDate(instance);
    EXPECT_EQ(report.names(), "Bob Bob Cid Ann Ann");
    EXPECT_EQ(report.evaluate("x", 0), "9") << "rows keep their order inside a group";
    EXPECT_EQ(groupsOf(instance).firstRows[0], (std::vector{0, 2, 3}));

    vxRowSetItemValue(instance, 4, 2, 20.0);
    EXPECT_EQ(report.names(), "Ann Ann Bob Bob Cid") << "before anybody names a row again";
    // The new row has a null name and forms a group of its own. Its sum is 0, the smallest, so it
    // moves from place 0 to place 5.
    vxMakeInitialRow(instance, 0);
    EXPECT_EQ(placeInsertedRow(instance, 0), 5);
    EXPECT_EQ(report.names(), "Ann Ann Bob Bob Cid -") << "also a new one";
}

// After a change, only the group of the changed row is moved. The order must be the same as if all groups were sorted
// again.
TEST(Groups, staySortedWhenFewValuesChange) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    SmallReport quick, thorough;
    SmallReport* const reports[] = {&quick, &thorough};
    for (SmallReport* report : reports) {
        report->groupBy({"name", "day"});
        const auto& groups = report->instance().groups;
        groups[0]->sort.keys = {{report->compile("sum(x for group 1)"), SortOrder::descending}};
        groups[1]->sort.keys = {{report->compile("max(x for group 2)"), SortOrder::ascending},
                                {report->compile("day"), SortOrder::descending}};
    }
    for (int i = 0; i < 300; ++i) {
        // Ten names have 30 rows each, and within a name each of six days has 5 rows.
        const std::string row =
            std::string(1, char('a' + i / 30)) + " " + std::to_string(below(9)) + " " + std::to_string(1 + i / 5 % 6);
        for (SmallReport* report : reports) report->add({row.c_str()});
    }
    for (SmallReport* report : reports) bringRowsUpToDate(report->instance());
    for (int step = 0; step < 3000; ++step) {
        // The numbers are drawn once and used for both reports. Kind 0 allows values up to 899,
        // which can move a group far. Kind 1 changes a group key, and kind 2 stores a null.
        const int row = below(300), kind = below(60);
        const double value = kind ? below(9) : below(900);
        for (SmallReport* report : reports) {
            // This report computes its totals anew around each change, while quick can build on
            // its earlier ones.
            if (report == &thorough) vxRecalcAllAggregates(report->instance());
            if (kind == 1)
                vxRowSetItemValue(report->instance(), row, 1, Text(u"b"));
            else
                vxRowSetItemValue(report->instance(), row, 2, kind == 2 ? Value() : Value(value));
        }
        ASSERT_TRUE(std::ranges::equal(quick.rows().rows(), thorough.rows().rows())) << "after step " << step;
    }
}

// Groups that are sorted by their totals keep their order while the report is not visible. Otherwise a program that
// changes all rows one by one would miss some.
TEST(Groups, keepTheirOrderWhileTheReportIsHidden) {
    SmallReport report({"Ann 1", "Bob 2", "Cid 3"});
    TestWindow window;
    report.groupBy({"name"});
    VX_INSTANCE& instance = report.instance();
    instance.groups[0]->sort.keys = {{report.compile("sum(x for group 1)"), SortOrder::descending}};
    DataEditDelegate* const before = std::exchange(instance.data->edit, &window);
    window.isShown = false;
    for (int row = 0; row < 3; ++row) {
        // This moves nothing while the window is hidden, so rows 0, 1 and 2 remain Ann, Bob and
        // Cid and get 10, 11 and 12.
        bringPlacesUpToDate(instance);
        vxRowSetItemValue(instance, row, 2, 10.0 + row);
    }
    // The new row stays at 0, although its sum would put it last. Totals are still up to date:
    // Cid, now in row 3, has 12.
    EXPECT_EQ(vxInsertRow(instance, 0), 0);
    EXPECT_EQ(report.names(), "- Ann Bob Cid");
    EXPECT_EQ(report.evaluate("sum(x for group 1)", 3), "12");
    window.isShown = true;
    bringPlacesUpToDate(instance);
    EXPECT_EQ(report.names(), "Cid Bob Ann -");
    window.isShown = false;
    vxRowSetItemValue(instance, 2, 2, 50.0);
    // Unlike bringPlacesUpToDate, this sorts the groups of a hidden report too, so Ann comes first
    // with 50.
    bringRowsUpToDate(instance);
    EXPECT_EQ(report.names(), "Ann Cid Bob -") << "as whoever saves the report wants them";
    // window is destroyed before report, which must not keep a pointer to it.
    instance.data->edit = before;
}

// If texts repeat often, rows with the same text share one sort key. Otherwise each row has its own. In both cases, the
// order must be that of the texts.
TEST(Sort, ordersTextsCorrectlyWhetherOrNotTheyRepeat) {
    SmallReport few, many;
    for (int i = 0; i < 9000; ++i) {
        // i and the number from 0 to 39 are both odd or both even, so few has 40 different texts,
        // each about 220 times. In many, the added number makes each text unique. Both reports
        // have 180 nulls.
        const std::string name = i % 50 == 0 ? "-" : (i % 2 ? "n" : "N") + std::to_string(i * 7919 % 40);
        few.add({name.c_str()});
        many.add({(name == "-" ? name : name + "x" + std::to_string(10000 + i)).c_str()});
    }
    for (const SortOrder order : {SortOrder::ascending, SortOrder::descending, SortOrder::ascendingByCode}) {
        for (SmallReport* report : {&few, &many}) {
            const Attr name = report->compile("name");
            VX_EVAL_CONTEXT context(report->instance(), 0);
            std::vector<RowKeys> keys;
            keys.emplace_back(name, order, context, 0, 9000);
            const std::vector<int> rows = orderOf(keys, 9000);
            for (std::size_t i = 1; i < rows.size(); ++i) {
                const bool isDescending = order == SortOrder::descending, isNull = keys[0].isNull(rows[i - 1]);
                int found = vxCompareRowsByExpr(context, name, rows[i - 1], rows[i], nullptr,
                                                order == SortOrder::ascendingByCode);
                if (isDescending && !isNull) found = -found;
                ASSERT_LE(found, 0) << i;
                // The keys must agree with the texts in each single comparison, also for equal
                // rows, and not just in the final order.
                ASSERT_EQ(keys[0].compare(rows[i - 1], rows[i]), found);
                ASSERT_TRUE(found < 0 || rows[i - 1] < rows[i]) << "equal ones keep their order";
            }
        }
    }
}

// If there are more rows than fit into memory, they are read in the order in which they are stored. The results must be
// the same.
TEST(Rows, giveTheSameResultsOnDiskAsInMemory) {
    const auto arranged = [](bool onDisk) {
        SmallReport report;
        for (int i = 0; i < 70'000; ++i) {
            const RowId row = report.rows().append();
            if (i % 11) report.rows().store(row, 1, textOf("n" + std::to_string(i % 97)));
            if (i % 13) report.rows().store(row, 2, double(i * 7919LL % 10'007));
        }
        vxSetStorageMode(report.instance(), onDisk);
        // If the mode had not changed, both runs would use the same storage and their comparison
        // would prove nothing.
        EXPECT_EQ(report.rows().isOnDisk(), onDisk);
        std::string found;
        // Records the order of the rows by their ids, then totals at row 300, where the running
        // sum depends on that order.
        const auto look = [&] {
            for (const RowId row : report.rows().rows()) found += std::to_string(row) + ' ';
            for (const char* total : {"sum(x)", "count(name for all distinct)", "max(name)", "median(x)",
                                      "large(name, x, 5)", "cumulativesum(x)"})
                found += report.evaluate(total, 300) + '\n';
        };
        for (const char* sort : {"x A", "name D, x A"}) {
            sorted(report, sort);
            look();
        }
        EXPECT_GT(filtered(report, "x[1] > x and name <> 'n7' or x < 50"), 0);
        look();
        return found;
    };
    // EXPECT_EQ would print both texts on a failure, and each has more than 140,000 ids.
    EXPECT_TRUE(arranged(true) == arranged(false));
}

TEST(RepeatedValues, areNotShownAgain) {
    SmallReport report({"Ann 1 5", "Ann 1 5", "Ann 2 5", "Bob 2 5", "Bob 2 5", "- - -", "- - -"});
    VX_INSTANCE& instance = report.instance();
    std::vector<std::unique_ptr<VX_GOB_COLUMN>> objects;
    for (const int column : {1, 2}) {
        objects.push_back(std::make_unique<VX_GOB_COLUMN>());
        objects.back()->column = column;
        objects.back()->name = instance.table->column(column).name;
        instance.table->column(column).shownBy = objects.back().get();
    }
    instance.objectNames[u"name"] = objects[0].get();
    report.addField(u"twice", "x * 2");
    // Name finds the object although its case differs, 2 means column 2, which is x, and entries
    // that match nothing, such as 9, are passed over.
    instance.sparseNames = u"Name\t2\tnothing\t9\ttwice";

    const auto blankIn = [&](int row) {
        std::string names;
        for (const VX_GOB* object : vxSuppressRepeatingValues(instance, row)) names += toUtf8(object->name) + " ";
        return names;
    };
    // Values are compared in the order of the names until one differs. Row 3 has the same x as row
    // 2 but shows it, because its name is new. Row 6 repeats nulls, which count as equal.
    const char* const expected[] = {"", "name x twice ", "name ", "", "name x twice ", "", "name x twice "};
    for (int row = 0; row < 7; ++row) EXPECT_EQ(blankIn(row), expected[row]) << row;

    report.groupBy({"x"});
    vxRecalcAllAggregates(instance);
    EXPECT_EQ(blankIn(2), "") << "a group shows all values in its first row";
    EXPECT_EQ(blankIn(4), "name x twice ");
}

// An expression is evaluated for all rows, and a function of the program may run meanwhile. It can change values, but
// not remove rows.
TEST(Rows, cannotBeRemovedWhileTheyAreEvaluated) {
    SmallReport report({"a 1", "b 2"});
    const Attr total = report.compile("sum(x)");
    EXPECT_EQ(report.evaluate(total), "3");
    {
        // While walk exists, deleting a row throws and the total keeps its earlier result. The new
        // 5 is counted only after the block, as 5 + 2 = 7.
        const RowWalk walk(report.instance());
        EXPECT_THROW(vxRowDelete(report.instance(), 0), RowsBusy);
        vxRowSetItemValue(report.instance(), 0, 2, 5.0);
        EXPECT_EQ(report.evaluate(total), "3");
    }
    EXPECT_EQ(report.evaluate(total), "7");
}

// A function of the program is called while the rows are sorted and filtered. It can change the sort order, but it
// can't make two reports share their rows.
TEST(Rows, cannotBeSharedWhileTheyAreEvaluated) {
    struct Changing : ExprHostDelegate {
        Signature find(std::u16string_view, std::span<const ResultType>) override {
            return {Found::yes, ResultType::boolean};
        }
        Value call(VX_INSTANCE& instance, std::u16string_view, std::span<const Value>) override {
            EXPECT_EQ(vxShareDataStart(*other, instance), Status::refused);
            EXPECT_EQ(vxShareDataStart(instance, *other), Status::refused);
            // Replaces the keys while a sort may be using them. The result is the same with both:
            // f() is true for each row, so the first key is 1 everywhere and name D decides.
            EXPECT_TRUE(sortBy(instance, u"name D"));
            return true;
        }
        VX_INSTANCE* other = nullptr;
    } changing;
    SmallReport report({"a 1", "b 2", "c 3"}), other({"x 1"});
    changing.other = &other.instance();
    exprState(report.instance()).hostFunctions = &changing;
    vxBuildColumnNameTable(report.instance());
    EXPECT_TRUE(sortBy(report.instance(), u"if(f(), 1, 2) A, name D, x A"));
    EXPECT_TRUE(vxResortRows(report.instance()));
    EXPECT_EQ(report.names(), "c b a");
    EXPECT_TRUE(vxSetFilterExpr(report.instance(), u"f()"));
    EXPECT_EQ(vxApplyFilter(report.instance()), 0);
    EXPECT_EQ(report.names(), "c b a");
}

TEST(Rows, areNotUsedAfterTheProgramHasDestroyedTheReport) {
    struct Closing : ExprHostDelegate {
        Signature find(std::u16string_view, std::span<const ResultType>) override {
            return {Found::yes, ResultType::boolean};
        }
        Value call(VX_INSTANCE& instance, std::u16string_view, std::span<const Value>) override {
            destroyInstance(instance);
            checkPinned();
            return true;
        }
    } closing;
    // Filtering and sorting each call close() for a row. The + turns the lambdas into function
    // pointers, so that the list has a single type.
    for (const auto& walk : {+[](SmallReport& report) { return bool(vxApplyFilter(report.instance())); },
                             +[](SmallReport& report) { return vxResortRows(report.instance()); }}) {
        SmallReport report({"a 1", "b 2"});
        exprState(report.instance()).hostFunctions = &closing;
        vxBuildColumnNameTable(report.instance());
        EXPECT_TRUE(vxSetFilterExpr(report.instance(), u"close()"));
        EXPECT_TRUE(sortBy(report.instance(), u"if(close(), 1, 2) A"));
        // After close() the rows are gone, so neither walk may report success.
        EXPECT_FALSE(recover(false, [&] { return walk(report); }));
    }
}

// After a change, only the groups around the changed rows are updated. They must be the same as if all groups were made
// again.
TEST(Groups, areUpdatedWhenTheirRowsChange) {
    std::mt19937 random(givenNumber("ORVEX_SEED", 1));
    const auto below = [&](int end) { return static_cast<int>(random() % static_cast<unsigned>(end)); };
    SmallReport report;
    report.groupBy({"x", "name"});
    VX_INSTANCE& instance = report.instance();
    RowSet& rows = report.rows();
    const auto fill = [&](RowId row) {
        // Only six different rows are possible, so neighbours often match, and groups join and
        // split.
        rows.store(row, 1, textOf(below(2) ? "a" : "b"));
        rows.store(row, 2, double(below(3)));
    };
    for (int step = 0; step < 5000; ++step) {
        for (int changes = below(4); changes >= 0; --changes) {
            // below(0) would divide by zero, so an empty report uses row 0. many is limited so
            // that the range ends at the last row or before it.
            const int count = rows.count(), row = count ? below(count) : 0, many = std::min(count - row, 1 + below(4));
            // Under 40 rows, none are discarded or hidden, so the report grows again.
            const int kind = below(count < 40 ? 5 : 8);
            if (kind < 3) {
                fill(rows.insert(RowBuffer::primary, below(count + 1)));
            } else if (count > 0) {
                if (kind == 3) fill(rows.rows()[row]);
                // The new place is counted without the moved rows: if 3 of 10 rows are moved, 7
                // are left and the places 0 to 7 are possible.
                if (kind == 4) rows.move(RowBuffer::primary, row, many, RowBuffer::primary, below(count + 1 - many));
                if (kind == 5) rows.discard(RowBuffer::primary, row, many);
                if (kind == 6) rows.move(RowBuffer::primary, row, many, RowBuffer::filtered, 0);
                if (kind == 7)
                    rows.move(RowBuffer::filtered, 0, rows.count(RowBuffer::filtered), RowBuffer::primary, row);
            }
        }
        // This must be a copy, because the groups of the instance are made again in the next line.
        const auto changed = groupsOf(instance).firstRows;
        vxRecalcAllAggregates(instance);
        ASSERT_EQ(changed, groupsOf(instance).firstRows) << "after step " << step;
    }
}
