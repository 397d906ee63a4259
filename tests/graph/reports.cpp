// The charts of reports: how rows become series and items.
#include "engine/data/data.h"
#include "engine/graph/functions.h"
#include "engine/graph/report_graph.h"
#include "engine/model/evaluation_row.h"
#include "engine/notify/notify.h"
#include "engine/props/modify.h"
#include "tests/paint/report.h"

namespace {

// The letters come in the order b, a, c. The sums are 10 for b (1 + 3 + 6) and 6 for a (2 + 4), 16
// together, and c has nothing but a null. One row has no kind. Many expected texts below depend on
// these numbers.
constexpr const char* rows = R"(
data("b", "x", 1, "a", "y", 2, "b", "x", 3, "a", null, 4, "c", "y", null, "b", "y", 6))";

// Returns the definition of a report with a chart and the columns `letter`, `kind` and `amount`.
std::string definition(const std::string& graph, const std::string& data = rows, const std::string& more = "") {
    // `more` stands between the data and the chart, which is where the tests put their groups.
    // `graph` is added within the parentheses of the chart, so it consists of properties only.
    return "release 10;\norvex(units=1 processing=0)\nheader(height=200) summary(height=0) footer(height=0) "
           "detail(height=10)\ntable(column=(type=char(9) name=letter dbname=\"l\") "
           "column=(type=char(9) name=kind dbname=\"k\") column=(type=number name=amount dbname=\"a\"))\n" +
           data + more + "\ngraph(band=header name=chart x=\"0\" y=\"0\" width=\"300\" height=\"200\" " + graph + ")";
}

// Finds the object by its name each time, because a modification can put another object in its
// place. Do not keep the reference across `vxModifyInstance`.
const VX_GOB_GRAPH& graphIn(VX_INSTANCE& instance) { return *as<VX_GOB_GRAPH>(instance.objectNames.at(u"chart")); }

// Returns a line for each series, with its name and its items, such as "x: a=1 b=4".
std::string contentOf(VX_INSTANCE& instance) {
    const auto graph = vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    std::ostringstream out;
    // Series and items count from 1. A null item is left out, but its series still gets a line, so
    // a series without any numbers appears as "c:". A series without a name starts with the colon.
    for (int series = 1; series <= graph->seriesCount(); ++series) {
        out << toUtf8(BGR_GetSeriesName(*graph, series)) << ':';
        for (int item = 1; item <= BGR_GetItemCount(*graph, series); ++item)
            if (!BGR_ItemIsNull(*graph, series, item))
                out << ' ' << toUtf8(BGR_GetCategoryLabel(*graph, item)) << '='
                    << BGR_GetItemNumber(*graph, series, item, ItemPart::y);
        out << '\n';
    }
    return out.str();
}

// Counts the events for new charts, and lets the program act in each of them.
int heard = 0;
// This is a plain function pointer, so the lambdas given to `listen` cannot capture anything. They
// get the instance as an argument and can read `heard`.
void (*whenCreated)(VX_INSTANCE& instance) = nullptr;
// Starts counting at 0 again and asks for all events by setting every bit of both masks.
void listen(VX_INSTANCE& instance, void (*act)(VX_INSTANCE& instance)) {
    heard = 0;
    whenCreated = act;
    notifyState(instance) = {.masks = {~0u, ~0u},
                             .function = [](VX_HANDLE handle, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
                                 // The kind of event is in the bits above the lower 16. Other
                                 // events are neither counted nor passed on.
                                 if (event >> 16 != VX_EVENT_GRAPH_CREATED) return;
                                 // Counts before the program acts, so that the action sees 1 for
                                 // the first chart and 2 for the second.
                                 ++heard;
                                 whenCreated(*findInstance(handle));
                             }};
}

}  // namespace

// Shows how nulls and repeated rows appear. A null amount gives no item, but the sum over nothing
// but nulls is 0, hence "c=0". A null kind becomes a series without a name, while as a category it
// gives no item. Where b has two rows for x, 1 and 3, the later one is shown. The shares are 10 /
// 16 = 0.625 and 6 / 16 = 0.375.
TEST(ReportGraph, rowsBecomeItems) {
    const struct {
        const char *what, *graph, *content;
    } cases[] = {
        {"each row is an item", R"_(graphtype="7" category="letter" values="amount")_", ": b=1 a=2 b=3 a=4 b=6\n"},
        {"sums by category, in the order of the report",
         R"_(graphtype="7" category="letter" values="sum(amount for graph)")_", ": b=10 a=6 c=0\n"},
        {"the same, sorted", R"_(graphtype="7" category="letter" category.sort="1" values="sum(amount for graph)")_",
         ": a=6 b=10 c=0\n"},
        {"sums by series and category",
         R"_(graphtype="7" series="kind" series.sort="1" category="letter" category.sort="1" values="sum(amount for graph)")_",
         ": a=4\nx: b=4\ny: a=2 b=6 c=0\n"},
        {"a share of all rows",
         R"_(graphtype="7" category="letter" values="sum(amount for graph) / sum(amount for all)")_",
         ": b=0.625 a=0.375 c=0\n"},
        {"rows beside each other", R"_(graphtype="7" series="letter" category="kind" values="amount")_",
         "b: x=3 y=6\na: y=2\nc:\n"},
        {"several values", R"_(graphtype="7" series="'Sum', 'Count'" category="letter"
            values="sum(amount for graph), count(amount for graph)")_",
         "Sum: b=10 a=6 c=0\nCount: b=3 a=2 c=0\n"},
        {"points of a scatter chart", R"_(graphtype="14" category="amount" values="amount * 2")_",
         ": =2 =4 =6 =8 =12\n"},
        {"texts count as their place among points", R"_(graphtype="14" category="letter" values="amount")_",
         ": =1 =2 =3 =4 =6\n"},
        {"nothing without values", R"_(graphtype="7" category="letter")_", ""},
    };
    for (const auto& [what, graph, content] : cases) {
        CompiledFromText report(definition(graph));
        EXPECT_EQ(contentOf(report.instance()), content) << what;
    }
}

// The null of N in February still reserves the place of that month. If such rows were skipped, the
// categories would start with Jan and Mar, and the 6 of S would come after its 7.
TEST(ReportGraph, missingValuesDoNotChangeTheOrderOfCategories) {
    CompiledFromText report(definition(R"_(graphtype="12" series="kind" category="letter" values="amount")_", R"(
data("Jan", "N", 1, "Feb", "N", null, "Mar", "N", 3, "Apr", "N", null,
     "Jan", "S", 5, "Feb", "S", 6, "Mar", "S", 7, "Apr", "S", null))"));
    EXPECT_EQ(contentOf(report.instance()), "N: Jan=1 Mar=3\nS: Jan=5 Feb=6 Mar=7\n") << "nobody has anything in April";
}

// With `range=2`, the chart contains the rows of one group, and the current row decides which. The
// sums start again in the second group.
TEST(ReportGraph, eachGroupHasItsOwnChart) {
    CompiledFromText report(definition(R"_(range=2 graphtype="7" category="kind" values="sum(amount for graph)")_",
                                       R"(data("a", "x", 1, "a", "y", 2, "b", "x", 3))",
                                       "\ngroup(level=1 header.height=0 trailer.height=0 by=(\"letter\"))"));
    VX_INSTANCE& instance = report.instance();
    EXPECT_EQ(contentOf(instance), ": x=1 y=2\n");
    // Makes row 2, the only one of group b, the current row while this object exists. It must
    // therefore live until the chart has been built.
    const EvaluationRow last(instance, 2);
    EXPECT_EQ(contentOf(instance), ": x=3\n");
}

TEST(ReportGraph, chartFollowsChangesOfTheRows) {
    CompiledFromText report(definition(R"_(graphtype="13" category="letter" values="sum(amount for graph)")_"));
    VX_INSTANCE& instance = report.instance();
    // Keeping this pointer also keeps the chart alive, so a new chart could not get the same
    // address and pass the comparison below by chance.
    const auto first = vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    EXPECT_EQ(vxGraphGobBuildGraph(instance, graphIn(instance), {600, 400}), first) << "kept while nothing changes";
    // Rows count from 0 and columns from 1. The first amount of b changes from 1 to 100, so its
    // sum becomes 100 + 3 + 6 = 109.
    vxRowSetItemValue(instance, 0, 3, 100.0);
    EXPECT_EQ(contentOf(instance), ": b=109 a=6 c=0\n");
    vxResetRows(instance);
    EXPECT_EQ(contentOf(instance), "");
    // The sample data needs no rows: it appears although the rows have just been removed.
    setGraphSampleData(instance, true);
    EXPECT_EQ(contentOf(instance), "Series 1: A=250 B=150 C=200 D=130 E=100\n");
}

TEST(ReportGraph, aChartIsFreedWithItsObject) {
    CompiledFromText report(definition(R"_(graphtype="7" category="letter" values="amount")_"));
    VX_INSTANCE& instance = report.instance();
    // The weak pointer does not keep the chart alive. The shared pointer returned by the call is
    // gone after this line, so what remains is the ownership within the instance.
    const std::weak_ptr<CgrGraph> chart = vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    EXPECT_EQ(vxModifyInstance(instance, u"destroy chart"), u"");
    EXPECT_FALSE(instance.objectNames.contains(u"chart"));
    EXPECT_TRUE(chart.expired());
}

// The program is notified of each new chart. Meanwhile, it may change the chart or close the report.
TEST(ReportGraph, programMayChangeANewChartOrCloseTheReport) {
    CompiledFromText report(definition(R"_(graphtype="7" category="letter" values="amount")_"));
    VX_INSTANCE& instance = report.instance();
    // During the event, the new chart can already be reached through `graphOf`, but asking to
    // build it once more returns null instead of starting another event. The second event closes
    // the report, so nothing may use `shown` after that call.
    listen(instance, [](VX_INSTANCE& shown) {
        EXPECT_EQ(vxGraphGobBuildGraph(shown, graphIn(shown), {300, 200}), nullptr);
        BGR_SetTitle(*graphOf(shown, graphIn(shown)), u"From the host");
        if (heard == 2) vxFree(shown.handle);
    });
    const auto graph = vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    // Finds the chart that is kept, so there is no second event, and the report stays open for
    // now.
    vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(graph->title, u"From the host");
    // Drops the kept charts. The next call must build a new one, which brings the second event and
    // closes the report in the middle of building.
    vxFreeAllGraphGobGraphs(instance);
    // The caller learns of the closed report by an exception. `instance` must not be used after
    // this line, and the last check reads only the counter.
    EXPECT_THROW(vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200}), InstanceGone);
    EXPECT_EQ(heard, 2);
}

TEST(ReportGraph, programMayChangeEachNewChartAndTheObjectThatShowsIt) {
    CompiledFromText report(definition(R"_(range=2 graphtype="7" category="kind" values="amount")_",
                                       R"(data("a", "x", 1, "a", "y", 2, "b", "x", 3))",
                                       "\ngroup(level=1 header.height=0 trailer.height=0 by=(\"letter\"))"));
    VX_INSTANCE& instance = report.instance();
    // The modification happens while the chart is being built, and it replaces the object the
    // chart was built for. The title is set first, and it must survive this.
    listen(instance, [](VX_INSTANCE& shown) {
        BGR_SetTitle(*graphOf(shown, graphIn(shown)), u"From the host");
        EXPECT_EQ(vxModifyInstance(shown, u"chart.legend='1'"), u"");
    });
    // The row must stay current until the chart is built, so the scope and the call are in one
    // function. The title is returned as a copy.
    const auto titleAt = [&](int row) {
        const EvaluationRow scope(instance, row);
        return vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200})->title;
    };
    // Rows 0 and 2 belong to different groups and so have different charts. The second visit to
    // each must find the chart kept from the first. A chart lost along with its replaced object
    // would be built again and raise the count above 2.
    for (const int row : {0, 0, 2, 2}) EXPECT_EQ(titleAt(row), u"From the host") << row;
    EXPECT_EQ(heard, 2) << "once for each chart, though its object is another one since then";
}

// Within an expression, `title` and `category` stand for the plain texts, and `sumforgraph` is the
// 16 of all rows. The text "no expression" cannot be evaluated and is painted as it is. The tildes
// bring a quotation mark through the nested quotes, so the category a becomes A".
TEST(ReportGraph, textsComeFromExpressions) {
    CompiledFromText report(definition(R"_(graphtype="7" title="Letters" category="letter" category.label="By letter"
        values="sum(amount for graph)" title.dispattr.displayexpression="title + ' of ' + string(sumforgraph, '0')"
        category.labeldispattr.displayexpression="no expression" category.dispattr.displayexpression="upper(category) + '~~~"'"
        values.dispattr.format="0.0")_"));
    const std::string painted = report.painted({400, 300});
    // The space in front and the line break behind make sure that a text ends its line, so that
    // "110.0" would not pass for "10.0". Their order is not checked.
    for (const char* text : {" Letters of 16\n", " no expression\n", " A\"\n", " B\"\n", " 10.0\n"})
        EXPECT_NE(painted.find(text), painted.npos) << text << painted;
}

// The color of the chart reaches the axis but not the title. The legend has a text color of its
// own, which applies to it alone.
TEST(ReportGraph, textsDoNotGetTheColorOfLines) {
    CompiledFromText report(definition(
        R"_(graphtype="7" category="letter" values="amount" color="15000000" legend.dispattr.textcolor="255")_"));
    VX_INSTANCE& instance = report.instance();
    const auto graph = vxGraphGobBuildGraph(instance, graphIn(instance), {300, 200});
    EXPECT_EQ(graph->axis(GraphAxis::value).colors.foreground, 15000000u);
    EXPECT_EQ(graph->titleText.colors.foreground, 0u) << "it stays readable";
    EXPECT_EQ(graph->legend.text.colors.foreground, 255u);
}
