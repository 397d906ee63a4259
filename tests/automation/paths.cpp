// Scripts read and change a report by paths, such as title.width. The tests write whole paths, and follow them step by
// step, as a script language does.
#include "orvex/automation.h"
#include "orvex/current_item.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/text/unicode.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

// Turns a value into text, so that a test can compare a number, a text, null or a block of rows
// with one string. A list calls the function again for each item and puts the results in brackets,
// so two rows of two columns become ((Plum null) (Fig 7)). Moments and decimals give a fixed word,
// which checks their kind but not their value. Objects are not handled here, so get looks for one
// first.
std::string shown(const VX_PATH_VALUE& value) {
    if (value.isList) {
        std::string all = "(";
        for (int i = 0; i < value.count; ++i) all += (i ? " " : "") + shown(value.items[i]);
        return all + ")";
    }
    std::ostringstream text;
    switch (value.value.kind) {
        case VX_CALL_NUMBER:
            text << value.value.number;
            return text.str();
        case VX_CALL_TEXT:
            return toUtf8(value.value.text);
        case VX_CALL_DATETIME:
            return "moment";
        case VX_CALL_DECIMAL:
            return "decimal";
        default:
            return "null";
    }
}

// The type is what the script declares. It is stored beside the kind of the value, so the two can
// disagree: number(1, VX_PATH_TEXT) is such a value, and canChangeRows expects 20537 for it.
VX_PATH_VALUE number(double given, int type = VX_PATH_NONE) {
    return {.type = type, .value = {.kind = VX_CALL_NUMBER, .number = given}};
}
// Keeps the pointer and copies nothing, so the characters must outlive the value, as literals do.
VX_PATH_VALUE text(const char16_t* given) { return {.value = {.kind = VX_CALL_TEXT, .text = given}}; }
// Points into the vector. A vector made inside a call, as in set(path, list({...})), lives until
// that full expression ends, but a list built from such a temporary must not be kept in a
// variable.
VX_PATH_VALUE list(const std::vector<VX_PATH_VALUE>& items) {
    return {.isList = 1, .count = static_cast<int>(items.size()), .items = items.data()};
}

// Owns the root storage, where every path starts, but not the report. Whoever opened the report
// must free it.
class Script {
public:
    explicit Script(VX_HANDLE ofReport) : report(ofReport) { root_ = vxCreateObjectStorage(report, nullptr, nullptr); }
    ~Script() { vxDestroyObjectStorage(root_); }
    // A copy would destroy the same root storage a second time.
    Script(const Script&) = delete;

    // Returns the value at a path as text, or "error" and its number, so that one table of strings
    // can hold both outcomes. The lambda and follow share result: the call in the lambda fills it,
    // and follow takes the next object from it.
    std::string get(const std::string& path) {
        VX_PATH_VALUE result{};
        const int error = follow(
            path,
            [&](VX_OBJECT_STORAGE* object, const Step& step, bool isLast) {
                const Text word = fromUtf8(step.word);
                return step.indexes.empty() ? vxGetProperty(object, word.c_str(), isLast, &result)
                                            : vxGetPropertyItem(object, word.c_str(), step.indexes.data(),
                                                                int(step.indexes.size()), isLast, &result);
            },
            result);
        if (error != 1) return "error " + std::to_string(error);
        if (!result.object) return shown(result);
        // follow releases the objects it passes through, but not the one that the last step
        // returns.
        vxDestroyObjectStorage(result.object);
        return "object";
    }

    // Returns 1 or the number of the error. The steps before the last one read, and the last one
    // writes. For orvex.header[1].height these are vxGetProperty for orvex, vxGetPropertyItem for
    // header and vxSetProperty for height.
    int set(const std::string& path, const VX_PATH_VALUE& value) {
        // Carries the object from one step to the next. The last step does not fill it, so it must
        // not be used once follow has returned.
        VX_PATH_VALUE result{};
        return follow(
            path,
            [&](VX_OBJECT_STORAGE* object, const Step& step, bool isLast) {
                const Text word = fromUtf8(step.word);
                const int count = int(step.indexes.size());
                if (isLast && count == 0) return vxSetProperty(object, word.c_str(), &value);
                if (isLast) return vxSetPropertyItem(object, word.c_str(), step.indexes.data(), count, &value);
                if (count == 0) return vxGetProperty(object, word.c_str(), 0, &result);
                return vxGetPropertyItem(object, word.c_str(), step.indexes.data(), count, 0, &result);
            },
            result);
    }

    const VX_HANDLE report;

private:
    struct Step {
        std::string word;
        std::vector<std::uint32_t> indexes;
    };

    // Follows a path. Each object except the first is released when the next one exists.
    template <class Take>
    int follow(const std::string& path, Take take, VX_PATH_VALUE& result) {
        std::istringstream steps(path);
        VX_OBJECT_STORAGE* object = root_;
        int answer = 1;
        // Stops at the first step that does not answer 1, so the caller gets the number of that
        // error.
        for (std::string part; answer == 1 && std::getline(steps, part, '.');) {
            Step step{part.substr(0, part.find('[')), {}};
            // For data[3,1] the word is "data" and the rest is "3,1]". Splitting at the comma
            // gives "3" and "1]", and std::stoul stops at the bracket, so the indexes are 3 and 1.
            // Text that does not start with a number would throw.
            if (step.word.size() < part.size()) {
                std::istringstream indexes(part.substr(step.word.size() + 1));
                for (std::string index; std::getline(indexes, index, ',');) step.indexes.push_back(std::stoul(index));
            }
            // getline has already taken the dot, so peek sees either the start of the next step or
            // the end of the path.
            answer = take(object, step, steps.peek() == EOF);
            // The call above still needs the object, so it can't be released earlier. The root is
            // kept for the next path and belongs to the destructor.
            if (object != root_) vxDestroyObjectStorage(object);
            object = result.object;
        }
        return answer;
    }

    VX_OBJECT_STORAGE* root_;
};

// googletest builds a new fixture for each test, so a test can change rows without an effect on
// the others.
class Paths : public testing::Test {
protected:
    Paths() : script(open()) {}
    // This body runs before the member script is destroyed, so the report goes first and its root
    // storage afterwards. A storage must therefore outlast its report, which the test of errors
    // below also relies on.
    ~Paths() override { vxFree(script.report); }

    // The stock of Plum is null, so the tests can see how null passes through lists and through
    // the field twice. The initial value of fruit shows up in rows that a test appends.
    static VX_HANDLE open() {
        char16_t error[256];
        const VX_HANDLE report = vxCompile(
            u"release 10; orvex(units=1) detail(height=30)"
            uR"(table(column=(type=char(10) name=fruit dbname="fruit" initial="new") column=(type=long name=stock )"
            uR"(dbname="stock"))"
            uR"( column=(type=decimal(2) name=price dbname="price")))"
            uR"(data("Apple", 30, 1.25, "Plum", null, 2, "Fig", 7, 3))"
            uR"(column(name=fruit band=detail id=1 x="5" y="2" width="30" height="4"))"
            uR"(compute(name=twice band=detail expression="stock * 2" x="1" y="1" width="9" height="9"))"
            uR"(compute(name=label band=detail expression="fruit + '!'" x="1" y="1" width="9" height="9"))"
            uR"(text(name=title band=header text="a" x="1" y="1" width="9" height="9"))",
            error, nullptr, nullptr);
        // An ASSERT macro can't be used here, because it returns without a value and this function
        // returns a handle.
        EXPECT_EQ(vxInstanceInit(report), 1) << toUtf8(error);
        return report;
    }

    Script script;
};

TEST_F(Paths, canReadAttributesAndRows) {
    vxSelectRow(script.report, 2, 1);
    vxSelectRow(script.report, 3, 1);
    // The new stock of row 1 is 31, while its original value stays 30. This tells data from
    // data.original, and twice[1] becomes 62.
    const int thirty = 31;
    vxSetItemLong(script.report, 1, 2, &thirty);
    // Indexes of data are a row, then a column, so data[3,1] is Fig. Four indexes are two corners,
    // in either order: data[5,1,2,2] spans rows 2 to 5 and columns 1 to 2, and gives rows 2 and 3
    // because there are no more. Three indexes give 20538. One row of data is still a list of
    // rows, but stock[1] is a single value, and #2 is the second column.
    const struct {
        const char *path, *value;
    } cases[] = {
        {"title.width", "9"},
        {"fruit.width", "30"},
        {"title.font", "error 20539"},
        {"orvex.units", "1"},
        {"title", "object"},
        {"nothing", "error 20536"},
        {"title.width x", "error 20536"},
        {"data", "((Apple 31 decimal) (Plum null decimal) (Fig 7 decimal))"},
        {"data.original", "((Apple 30 decimal) (Plum null decimal) (Fig 7 decimal))"},
        {"data.selected", "((Plum null decimal) (Fig 7 decimal))"},
        {"data.delete", "error 20539"},
        {"data[2]", "((Plum null decimal))"},
        {"data[3,1]", "Fig"},
        {"data[5,1,2,2]", "((Plum null) (Fig 7))"},
        {"data[4]", "error 20560"},
        {"data[1,9]", "error 20559"},
        {"data[1,1,1]", "error 20538"},
        {"data[0]", "error 20560"},
        {"stock[1]", "31"},
        {"stock.original[1]", "30"},
        {"stock[9]", "error 20506"},
        {"#2[3]", "7"},
        {"stock[3,2]", "(null 7)"},
        {"stock.current", "(31 null 7)"},
        {"stock.selected", "(null 7)"},
        {"twice[1]", "62"},
        {"twice.primary", "(62 null 14)"},
        {"label[2,3]", "(Plum! Fig!)"},
        {"twice.filter", "error 20539"},
        {"data.delete.original", "error 20539"},  // there are no deleted rows
        {"data.original.delete", "error 20539"},
        {"title[1]", "error 20539"},
    };
    for (const auto& each : cases) EXPECT_EQ(script.get(each.path), each.value) << each.path;
}

TEST_F(Paths, canChangeAttributes) {
    EXPECT_EQ(script.set("title.width", number(25, VX_PATH_LONG)), 1);
    EXPECT_EQ(script.get("title.width"), "25");
    // The quotes and the words between them must be stored as plain text and not be read as part
    // of a definition. A text that is quoted as a whole loses its outer quotes, as the next case
    // shows.
    EXPECT_EQ(script.set("title.text", text(u"a\" destroy title b=\"")), 1);
    EXPECT_EQ(script.get("title.text"), "a\" destroy title b=\"");
    EXPECT_EQ(script.set("title.text", text(u"\"quoted\"")), 1);
    EXPECT_EQ(script.get("title.text"), "quoted");
    // The attribute takes a text or a boolean. The second call writes 0, which reads back as "no".
    EXPECT_EQ(script.set("orvex.selected.mouse", text(u"yes")), 1);
    EXPECT_EQ(script.set("orvex.selected.mouse", number(0, VX_PATH_BOOLEAN)), 1);
    EXPECT_EQ(script.get("orvex.selected.mouse"), "no");
    EXPECT_EQ(script.set("orvex.header[1].height", number(40, VX_PATH_LONG)), 1);
    EXPECT_EQ(script.get("orvex.header[1].height"), "40");
    EXPECT_EQ(script.set("title.width", number(2.5)), 20537);
    EXPECT_EQ(script.set("title.nothing", text(u"a")), 20539);
    EXPECT_EQ(script.set("title", text(u"a")), 20539);
}

TEST_F(Paths, canChangeRows) {
    EXPECT_EQ(script.set("data[1,1]", text(u"Pear")), 1);
    // The report has three rows, so writing to row 5 appends rows 4 and 5. Both get the initial
    // value "new" for fruit, and the stock of row 4 stays null.
    EXPECT_EQ(script.set("stock[5]", number(9)), 1);
    EXPECT_EQ(script.get("data"),
              "((Pear 30 decimal) (Plum null decimal) (Fig 7 decimal) (new null null) (new 9 null))");
    EXPECT_EQ(vxGetItemStatus(script.report, 1, 0, 0), 1);
    EXPECT_EQ(vxGetItemStatus(script.report, 4, 0, 0), 2);
    EXPECT_EQ(script.get("data.original[1,1]"), "Apple");

    // From here to the last 20537, refused values must leave the rows alone. The read of
    // stock[1,3] confirms it for row 1, which still has 30.
    EXPECT_EQ(script.set("data[1,1]", number(5)), 20537);
    EXPECT_EQ(script.set("stock[1]", number(3e9)), 20537);  // too large for the column
    EXPECT_EQ(script.set("price[1]", number(1e300)), 20537);
    EXPECT_EQ(script.set("data[1]", number(5)), 20539);
    EXPECT_EQ(script.set("data[1]", list({text(u"a"), number(1)})), 20559);
    EXPECT_EQ(script.set("stock[1,3]", list({})), 20560);
    // A value without a kind stores null, so row 3 loses its 7.
    EXPECT_EQ(script.set("stock[2,3]", list({number(1), VX_PATH_VALUE{}})), 1);
    EXPECT_EQ(script.get("stock[1,3]"), "(30 1 null)");
    EXPECT_EQ(script.set("twice[1]", number(1)), 20539);
    EXPECT_EQ(script.set("fruit[1]", number(1, VX_PATH_TEXT)), 20537);

    // The old rows are only removed if all new rows can be stored.
    const std::string before = script.get("data");
    // A flat list is one row. Two values are too few for three columns, and in the next call the
    // text "b" does not fit the number column stock.
    EXPECT_EQ(script.set("data", list({text(u"a"), number(1)})), 20559);
    EXPECT_EQ(script.set("data", list({text(u"a"), text(u"b"), number(1)})), 20537);
    EXPECT_EQ(script.get("data"), before);

    const std::vector<VX_PATH_VALUE> first{text(u"a"), number(1), number(0.5)},
        second{text(u"b"), number(2), number(1)};
    EXPECT_EQ(script.set("data", list({list(first), list(second)})), 1);
    EXPECT_EQ(script.get("data"), "((a 1 decimal) (b 2 decimal))");
    // Tests one bit, so a status of 2 or 3 passes.
    EXPECT_EQ(vxGetItemStatus(script.report, 2, 0, 0) & 2, 2);
    // No deleted rows exist yet, so this makes two. Unlike new rows in data, they do not get the
    // initial value of fruit, and the number of normal rows stays 2. The rows replaced above are
    // not among the deleted ones.
    EXPECT_EQ(script.set("data.delete[2,1]", text(u"gone")), 1);
    EXPECT_EQ(script.get("data.delete"), "((null null null) (gone null null))");
    EXPECT_EQ(vxOpRowCount(script.report), 2);
}

// The rows are common to both reports, but the selection is not. Kiwi, written through view to row
// 2, appears in script, whose own selection is still row 1.
TEST_F(Paths, reachOnlyTheSelectionOfTheirOwnReportIfRowsAreShared) {
    Script view(open());
    EXPECT_EQ(vxShareData(script.report, view.report), 0);
    vxSelectRow(script.report, 1, 1);
    vxSelectRow(view.report, 2, 1);
    EXPECT_EQ(view.get("fruit.selected"), "(Plum)");
    EXPECT_EQ(view.set("fruit.selected", text(u"Kiwi")), 1);
    EXPECT_EQ(script.get("fruit.current"), "(Apple Kiwi Fig)");
    EXPECT_EQ(script.get("fruit.selected"), "(Apple)");
    vxSelectRow(script.report, 3, 1);
    // Rows 1 and 3 are selected now, and the values go to them in order. The list of rows below
    // replaces both again, and row 2 keeps Kiwi.
    EXPECT_EQ(script.set("stock.selected", list({number(1), number(2)})), 1);
    const std::vector<VX_PATH_VALUE> first{text(u"a"), number(4), number(1)}, second{text(u"b"), number(5), number(1)};
    EXPECT_EQ(script.set("data.selected", list({list(first), list(second)})), 1);
    EXPECT_EQ(script.get("data.current"), "((a 4 decimal) (Kiwi null decimal) (b 5 decimal))");
    // The fixture frees its own report but knows nothing of this one.
    vxFree(view.report);
}

TEST(Script, continuesAfterAnErrorIfTheProgramWantsIt) {
    // The handler has to be a plain function, so the lambda can't capture. Static variables can be
    // used without a capture.
    static std::string heard;
    static int action;
    const VX_HANDLE report =
        vxCompile(uR"(release 10; table(column=(type=long name=a dbname="a")))", nullptr, nullptr, nullptr);
    VX_OBJECT_STORAGE* const root = vxCreateObjectStorage(
        report,
        [](void*, VX_HANDLE, VX_PATH_ERROR* error) {
            heard += std::to_string(error->number) + toUtf8(error->text) + " ";
            error->action = action;
            error->value = text(u"instead");
        },
        nullptr);
    VX_PATH_VALUE result{};
    // With action still 0, the error comes back as it is. Action 1 turns it into success with
    // null, and action 3 into success with the handler's value.
    EXPECT_EQ(vxGetProperty(root, u"b", 1, &result), 20536);
    action = 1;
    EXPECT_EQ(vxGetProperty(root, u"b", 1, &result), 1);
    EXPECT_EQ(shown(result), "null");
    action = 3;
    EXPECT_EQ(vxInvokeMethod(root, u"run", nullptr, 0, &result), 1);
    EXPECT_EQ(shown(result), "instead");
    // Action 3 does not help a write: the handler hears of the error, and the call still fails.
    EXPECT_EQ(vxSetProperty(root, u"b", &result), 20539);
    EXPECT_EQ(heard, "20536b 20536b 20539run 20539b ");

    vxFree(report);
    // The storage still answers after its report is gone, but with an error, and it still has to
    // be destroyed.
    EXPECT_EQ(vxGetProperty(root, u"data", 1, &result), 20539);
    EXPECT_EQ(vxCreateObjectStorage(report, nullptr, nullptr), nullptr);
    vxDestroyObjectStorage(root);
}

TEST(Script, readsAndChangesNestedReports) {
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_paths";
    std::filesystem::create_directories(folder);
    // The temporary stream closes the file at the end of this statement, so the text is complete
    // before the report looks for it.
    std::ofstream(folder / "inner.orvex")
        << R"(release 10; orvex(units=1) detail(height=9) table(column=(type=long name=n dbname="n"))"
           R"( arguments=(("who", string))) data(1, 2) column(name=n band=detail id=1 x="1" y="1" width="44" )"
           R"(height="4"))";
    const VX_HANDLE report = vxCompile(
        uR"(release 10; orvex(units=1) detail(height=30) table(column=(type=char(9) name=a dbname="a")) data("x", )"
        u"\"y\")"
        uR"(report(name=list band=detail dataobject="inner" nest_arguments=(("a")) x="0" y="0" width="100" )"
        uR"(height="50"))"
        uR"(column(name=a band=detail id=1 x="1" y="1" width="9" height="4" ddvx.name=inner ddvx.displaycolumn=n )"
        u"ddvx.datacolumn=n)",
        nullptr, nullptr, nullptr);
    const Text library = fromUtf8(folder.string());
    const char16_t* const names[] = {library.c_str()};
    vxSetLibrary(report, names, 1);
    vxInstanceInit(report);
    Script script(report);
    EXPECT_EQ(script.get("list.object.n.width"), "44");
    EXPECT_EQ(script.get("list[2].object.data"), "((1) (2))");
    // Each row of the outer report has a nested report of its own, so the change in row 2 must not
    // appear in row 1, nor in the list that belongs to column a.
    EXPECT_EQ(script.set("list[2].object.n[1]", number(7)), 1);
    EXPECT_EQ(script.get("list[2].object.n[1]"), "7");
    EXPECT_EQ(script.get("list[1].object.n[1]"), "1");
    EXPECT_EQ(script.get("list[3].object.n[1]"), "error 20539");
    EXPECT_EQ(script.get("list[0].object"), "error 20538");
    EXPECT_EQ(script.get("a.object.data"), "((1) (2))");
    EXPECT_EQ(script.get("data"), "((x) (y))");
    vxFree(report);
    std::filesystem::remove_all(folder);
}

}  // namespace
