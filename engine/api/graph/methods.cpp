// The table of functions by which programs use the charts of a report (orvex/graph_methods.h). Most of them call the
// exported function for charts that does the same.
#include "orvex/graph_methods.h"

#include "engine/api/entry.h"
#include "engine/api/graph/color_kinds.h"
#include "engine/api/graph/shown.h"
#include "engine/window/window.h"
#include "orvex/graph.h"

#include <optional>

namespace {

using Methods = VX_GRAPH_METHODS*;
// These codes are stored through `result`. The return value of a method is separate: it is 0 or 1
// and tells whether there was a report.
constexpr int noReport = codeOf(Status::noInstance), noGraph = codeOf(Status::noGraph);

// How the code that a function returns becomes the result of a method.
enum class Told {
    asItIs,
    done,            // 1 for success, otherwise -1
    changed,         // as `done`; after success, the report is painted again
    onlyWhenChanged  // as `changed`, but there is no result after a failure
};

// Turns the code of a function into the result of a method, where every code from 0 up counts as
// success. With `done`, a code of 0 or 5 becomes 1. With `asItIs`, both are stored unchanged, and
// so are negative codes.
template <class Result>
void answer(VX_INSTANCE& instance, int code, Told told, Result* result) {
    const bool isChange = told == Told::changed || told == Told::onlyWhenChanged;
    // A failed change leaves the picture as it is, so the report is painted again only after a
    // success.
    if (isChange && code >= 0) paintAgain(windowOf(instance));
    if (told == Told::asItIs)
        tell(result, code);
    else if (code >= 0 || told != Told::onlyWhenChanged)
        tell(result, code < 0 ? codeOf(Status::failed) : 1);
}

// Runs the work with a chart of the report. If there is none, `result` receives the reason.
template <class Result, class Work>
int withChart(VX_HANDLE report, const char16_t* graph, Result* result, Work work) {
    // Returns 0 only if the handle leads to no report. A missing chart still returns 1, so callers
    // must look at `result` to see that the work was not done.
    VX_INSTANCE* instance = instanceBehind(report);
    if (!instance) {
        tell(result, noReport);
        return 0;
    }
    // The work runs before this function returns, so it may capture the arguments of its caller by
    // reference.
    if (const VX_HANDLE chart = chartInReport(*instance, graph))
        work(*instance, chart);
    else
        tell(result, noGraph);
    return 1;
}

// Only declared, so that a function with another signature than the one below is an error when
// compiling.
template <auto function, Told told>
struct Method;
// Takes the parameters of the method from the type of `function`. For `setItemColor` the pack is
// series, item, kind and color, and `run` gets these four between the name of the chart and
// `result`. A new table entry therefore needs no wrapper if its function takes a chart handle
// first and returns an int.
template <class... Arguments, int (*function)(VX_HANDLE, Arguments...), Told told>
struct Method<function, told> {
    // The first parameter is the object through which the program calls the method. It has no name
    // because the methods keep nothing in it.
    static int run(Methods, VX_HANDLE report, const char16_t* graph, Arguments... arguments, std::intptr_t* result) {
        return withChart(report, graph, result, [&](VX_INSTANCE& instance, VX_HANDLE chart) {
            answer(instance, function(chart, arguments...), told, result);
        });
    }
};

// Makes a method that takes the name of a series. If there is no such series, the result is `noSeries`.
template <auto function, Told told, int noSeries = codeOf(Status::failed)>
struct SeriesMethod;
// Here the pack starts after the chart and the series. For `changeSeriesColor` it holds kind and
// color, and the program passes a name where that function expects a number.
template <class... Arguments, int (*function)(VX_HANDLE, int, Arguments...), Told told, int noSeries>
struct SeriesMethod<function, told, noSeries> {
    static int run(Methods, VX_HANDLE report, const char16_t* graph, const char16_t* name, Arguments... arguments,
                   std::intptr_t* result) {
        return withChart(report, graph, result, [&](VX_INSTANCE& instance, VX_HANDLE chart) {
            const int series = BGR_GetSeriesByName(chart, name);
            // Series numbers start at 1, so 0 and negative codes mean that the name was not found.
            // `noSeries` is stored directly, past the rules of Told: even an `onlyWhenChanged`
            // method gives a result in this case, and nothing is painted.
            if (series < 1)
                tell(result, noSeries);
            else
                answer(instance, function(chart, series, arguments...), told, result);
        });
    }
};

// Runs a method that returns a text. The text is empty if the report has no such chart.
template <const char16_t* (*function)(VX_HANDLE, int)>
int textOf(Methods, VX_HANDLE report, const char16_t* graph, int number, const char16_t** text) {
    // Does not use `withChart`, because a text pointer cannot hold its error codes. Without a
    // report, `text` is left as it was.
    VX_INSTANCE* instance = instanceBehind(report);
    if (!instance) return 0;
    const VX_HANDLE chart = chartInReport(*instance, graph);
    // The chart lends this text, so the program must copy it before it asks the same chart for
    // another one. A null from `function` is passed on as null, unlike the empty text for a
    // missing chart.
    tell(text, chart ? function(chart, number) : u"");
    return 1;
}

int categoryCount(Methods, VX_HANDLE report, const char16_t* graph, std::intptr_t* result) {
    // Tested ahead of `withChart`, which would store noReport. This method leaves `result`
    // untouched if there is no report.
    if (!instanceBehind(report)) return 0;
    return withChart(report, graph, result,
                     [&](VX_INSTANCE&, VX_HANDLE chart) { tell(result, BGR_GetCategoryCount(chart)); });
}
int itemCount(Methods, VX_HANDLE report, const char16_t* graph, const char16_t* name, std::intptr_t* result) {
    return withChart(report, graph, result, [&](VX_INSTANCE&, VX_HANDLE chart) {
        const int series = BGR_GetSeriesByName(chart, name);
        // An unknown series leaves `result` as it was, although the method returns 1.
        if (series > 0) tell(result, BGR_GetItemCount(chart, series));
    });
}

// Shared by the three searches. The value may be a temporary of the caller, since the search ends
// before this function returns.
int find(VX_HANDLE report, const char16_t* graph, const VX_CALL_VALUE& value, std::intptr_t* result) {
    return withChart(report, graph, result,
                     [&](VX_INSTANCE&, VX_HANDLE chart) { tell(result, BGR_FindCategoryObData(chart, &value)); });
}
int findMoment(Methods, VX_HANDLE report, const char16_t* graph, const VX_DATETIME* moment, std::intptr_t* result) {
    VX_CALL_VALUE value{};
    if (moment) value = {.kind = VX_CALL_DATETIME, .datetime = *moment};
    const int handled = find(report, graph, value, result);
    if (!handled) tell(result, noGraph);  // without a report, this method reports noGraph instead of noReport
    return handled;
}
// A null text is not caught here. The exported function refuses it while converting the value, and
// its code becomes the result.
int findText(Methods, VX_HANDLE report, const char16_t* graph, const char16_t* text, std::intptr_t* result) {
    return find(report, graph, {.kind = VX_CALL_TEXT, .text = text}, result);
}
int findNumber(Methods, VX_HANDLE report, const char16_t* graph, double number, std::intptr_t* result) {
    return find(report, graph, {.kind = VX_CALL_NUMBER, .number = number}, result);
}

// The number itself is the result, so the codes for a missing report or chart arrive as doubles in
// the same place. `tellItemNumber` keeps the number and the code apart.
int itemNumber(Methods, VX_HANDLE report, const char16_t* graph, int series, int item, int part, double* result) {
    return withChart(report, graph, result, [&](VX_INSTANCE&, VX_HANDLE chart) {
        tell(result, BGR_GetItemNumber(chart, series, item, part));
    });
}
int tellItemNumber(VX_HANDLE chart, int series, int item, int part, double* number) {
    tell(number, BGR_GetItemNumber(chart, series, item, part));
    // The code is 1 whatever number was read, so `done` reports success whenever the chart exists.
    return 1;
}
int tellItemString(VX_HANDLE chart, int series, int item, int part, const char16_t** text) {
    const char16_t* found = BGR_GetItemString(chart, series, item, part);
    tell(text, found);
    // A null text is stored as well, but the code then tells the program that there is none.
    return found ? 1 : codeOf(Status::failed);
}

int changeSeriesColor(VX_HANDLE chart, int series, int kind, std::uint32_t color) {
    // `setSeriesColor` would take each unknown kind as the line colour, so a kind of 7 is stopped
    // here. The method for items has no such test and changes the line colour.
    return kind >= 0 && kind <= 3 ? setSeriesColor(chart, series, kind, color) : codeOf(Status::failed);
}
int saveAs(VX_HANDLE chart, const char16_t* fileName, int format, int headings, int encoding) {
    // BGR_SaveAs takes the headings as a number and writes them if it is negative. Format 3 is
    // passed as 3 and -3 with headings, and as 3 and 3 without.
    return BGR_SaveAs(chart, fileName, format, headings ? -format : format, encoding);
}

int atPointer(Methods, VX_HANDLE report, const char16_t* graph, int* series, int* item, std::intptr_t* element) {
    // As in `categoryCount`, a missing report leaves the result untouched.
    if (!instanceBehind(report)) return 0;
    return withChart(report, graph, element, [&](VX_INSTANCE& instance, VX_HANDLE) {
        // Starts at 0 because the code that BGR_GetClickedObject returns is not used. If it stores
        // nothing, the program gets 0.
        int found = 0;
        // The handle from `withChart` only proves that the report has such a chart. The one used
        // here comes from the position of the mouse. If the mouse is over no such chart, `series`
        // and `item` keep their values and the result is a failure.
        const std::optional<PointedChart> pointed = chartUnderMouse(instance, graph);
        if (pointed) BGR_GetClickedObject(pointed->chart, pointed->at.x, pointed->at.y, &found, series, item);
        tell(element, pointed ? found : codeOf(Status::failed));
    });
}
int seriesCount(Methods, VX_HANDLE report, const char16_t* graph, std::intptr_t* result) {
    const int handled = withChart(report, graph, result,
                                  [&](VX_INSTANCE&, VX_HANDLE chart) { tell(result, BGR_GetSeriesCount(chart)); });
    // This method reports a missing chart as a general failure, so the code from `withChart` is
    // replaced afterwards. Without a report `handled` is 0, and noReport stays.
    if (handled && result && *result == noGraph) *result = codeOf(Status::failed);
    return handled;
}

// Frees nothing, because all callers share one static object that must outlast each of them.
int release(Methods) { return 1; }

// The entries must follow the order in which the members are declared, as C++ demands for named
// initialisers. The second argument decides what the program sees and whether the report is
// painted again, so a method that changes the chart needs `changed` or `onlyWhenChanged`. The
// methods that set something for a series report an unknown name as noGraph, while those that read
// use the default, failed.
constexpr VX_GRAPH_METHOD_TABLE table = {
    .Release = release,
    .GetCategoryCount = categoryCount,
    .GetCategoryLabel = textOf<BGR_GetCategoryLabel>,
    .Clipboard = Method<BGR_Clipboard, Told::asItIs>::run,
    .GetItemCount = itemCount,
    .FindCategoryDateTime = findMoment,
    .FindCategoryString = findText,
    .FindCategoryNumber = findNumber,
    .GetSeriesNumber = Method<BGR_GetSeriesByName, Told::asItIs>::run,
    .GetItemNumberValue = itemNumber,
    .GetPieExplode = Method<BGR_GetItemPieExplodePercent, Told::asItIs>::run,
    .GetItemColor = Method<itemColor, Told::done>::run,
    .GetItemLineStyle = Method<BGR_GetItemLineTypeEx, Told::done>::run,
    .GetItemFill = Method<BGR_GetItemFill, Told::done>::run,
    .GetItemSymbol = Method<BGR_GetItemBitmapEnum, Told::done>::run,
    .GetItemDateTime = Method<BGR_GetItemDateTime, Told::done>::run,
    .GetItemString = Method<tellItemString, Told::done>::run,
    .GetItemNumber = Method<tellItemNumber, Told::done>::run,
    .GetSeriesColor = SeriesMethod<seriesColor, Told::done>::run,
    .GetSeriesLineStyle = SeriesMethod<BGR_GetSeriesLineTypeEx, Told::done>::run,
    .GetSeriesFill = SeriesMethod<BGR_GetSeriesFill, Told::done>::run,
    .GetSeriesSymbol = SeriesMethod<BGR_GetSeriesBitmapEnum, Told::done>::run,
    .GetSeriesOverlay = SeriesMethod<BGR_GetSeriesOverlay, Told::done>::run,
    .ObjectAtPointer = atPointer,
    .Reset = Method<BGR_Reset, Told::onlyWhenChanged>::run,
    .ResetItemColors = Method<BGR_ResetItemColors, Told::changed>::run,
    .SaveAs = Method<saveAs, Told::done>::run,
    .GetSeriesCount = seriesCount,
    .GetSeriesName = textOf<BGR_GetSeriesName>,
    .SetPieExplode = Method<BGR_SetItemPieExplodePercent, Told::changed>::run,
    .SetItemColor = Method<setItemColor, Told::changed>::run,
    .SetItemLineStyle = Method<BGR_SetItemLineTypeEx, Told::changed>::run,
    .SetItemFill = Method<BGR_SetItemFill, Told::changed>::run,
    .SetItemSymbol = Method<BGR_SetItemBitmapEnum, Told::changed>::run,
    .SetSeriesColor = SeriesMethod<changeSeriesColor, Told::onlyWhenChanged, noGraph>::run,
    .SetSeriesLineStyle = SeriesMethod<BGR_SetSeriesLineTypeEx, Told::changed, noGraph>::run,
    .SetSeriesFill = SeriesMethod<BGR_SetSeriesFill, Told::onlyWhenChanged, noGraph>::run,
    .SetSeriesSymbol = SeriesMethod<BGR_SetSeriesBitmapEnum, Told::onlyWhenChanged, noGraph>::run,
    .SetSeriesOverlay = SeriesMethod<BGR_SetSeriesOverlay, Told::onlyWhenChanged, noGraph>::run,
};

}  // namespace

// Returns the table of methods. It has no state, so all callers get the same one.
VX_GRAPH_METHODS* CreateGraphFunctions() {
    // Programs receive this object and reach the methods through its pointer to the table. Being
    // static, it stays valid after the return, and callers must not delete it.
    static VX_GRAPH_METHODS methods{&table};
    return &methods;
}
