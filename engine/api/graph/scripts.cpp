// The methods of charts for script languages. Nearly all of them call an exported function that does the same.
#include "orvex/graph_scripts.h"

#include "engine/api/entry.h"
#include "engine/api/graph/color_kinds.h"
#include "engine/api/graph/shown.h"
#include "engine/dialogs/dialogs.h"
#include "engine/graph/life.h"
#include "engine/window/window.h"
#include "orvex/graph.h"
#include "orvex/save.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

// Carries no data, because run() only has to recognise the type when it catches it.
struct MissingValue {};

// Which objects a method accepts. `program`: a chart or its window. `anybody`: also a report, with the name of a chart
// in it. Methods that change the data do not accept reports.
enum class ChartOf { program, anybody };

// The result of a method.
struct Answer : VX_CALL_VALUE {
    // The constructors convert implicitly, so the expression of a method can be an int, a double
    // or a text. Both number types end up as a double.
    Answer(int code) : VX_CALL_VALUE{.kind = VX_CALL_NUMBER, .number = double(code)} {}
    Answer(double value) : VX_CALL_VALUE{.kind = VX_CALL_NUMBER, .number = value} {}
    // A null pointer becomes an empty text, which the script can tell from the null result of a
    // missing value. Only the pointer is stored, so the characters must outlive the call.
    Answer(const char16_t* given) : VX_CALL_VALUE{.kind = VX_CALL_TEXT, .text = given ? given : u""} {}
};

// Holds what one call works on. The constructor finds the chart, the readers fetch the script's
// values by position, and shown(), done() and tell() turn the code of an exported function into a
// repaint, a result or a changed variable.
class Script {
public:
    Script(VX_SCRIPT_CALL& call, int count, ChartOf kind) : call_(call), values_(call.values), count_(count) {
        // The object may be a chart or a window that has one. Only if both attempts fail is it
        // looked up as a report.
        chart = grFindGraph(call.object) ? call.object : chartInWindow(call.object);
        window_ = chart ? grFindGraph(chart)->window : 0;
        VX_INSTANCE* instance = chart ? nullptr : instanceBehind(call.object);
        // With ChartOf::program a report ends here, with `chart` still 0.
        if (!instance || kind == ChartOf::program) return;
        report = instance->handle;
        // Must be read before the values are shifted below. If the name is missing, text() throws
        // out of the constructor, which run() catches as well.
        object = text(0);
        window_ = windowOf(*instance);
        chart = chartInReport(*instance, object);
        // Hides the name of the chart. For a report and the values ("gr_1", 2, 5), the count falls
        // from 3 to 2, and number(0) is 2, just as for a chart.
        ++values_;
        --count_;
    }

    VX_HANDLE chart = 0;               // 0 if there is none; functions that take a chart fail then
    VX_HANDLE report = 0;              // the report in which the chart was looked for, if any
    const char16_t* object = nullptr;  // the name of the chart in this report

    // The following functions read the values that the script has passed to a chart method. `place` is the position of
    // a value, from 0. The name of a chart in a report is not counted. If a necessary value is missing, MissingValue is
    // thrown, and the script gets null as the result of the chart method. number() and text() also throw it if the
    // value has another type.
    bool has(int place) const { return place < count_; }
    // Returns the script's own variable and not a copy, because tell() and set() store their
    // answers in it. Its value may be null here; value() is stricter.
    VX_SCRIPT_VALUE& variable(int place) const {
        if (!has(place)) throw MissingValue();
        return values_[place];
    }
    const VX_CALL_VALUE* value(int place) const {
        const VX_CALL_VALUE& given = variable(place).value;
        if (given.kind == VX_CALL_NULL) throw MissingValue();
        return &given;
    }
    int number(int place) const {
        const double given = value(place)->number;
        // The limits are applied before the cast, since casting a double outside the range of int
        // is undefined. 3000000000 becomes 2147483647, and a fraction is cut off, so 2.7 becomes
        // 2.
        return value(place)->kind == VX_CALL_NUMBER ? static_cast<int>(std::clamp(given, -2147483648.0, 2147483647.0))
                                                    : throw MissingValue();
    }
    // `usual` replaces only a value that the script left out at the end. A null that was passed
    // still throws.
    int number(int place, int usual) const { return has(place) ? number(place) : usual; }
    std::uint32_t color(int place) const {
        const double given = value(place)->number;
        // Accepts a color as a signed or as an unsigned number: -1 and 4294967295 both give
        // 0xFFFFFFFF. The step through 64 bits is needed because a negative double must not be
        // cast directly to an unsigned type.
        return static_cast<std::uint32_t>(static_cast<std::int64_t>(std::clamp(given, -2147483648.0, 4294967295.0)));
    }
    const char16_t* text(int place) const {
        const VX_CALL_VALUE& given = *value(place);
        // An empty text is accepted. The result points to the characters of the script's value, so
        // it is valid no longer than that value.
        return given.kind == VX_CALL_TEXT && given.text ? given.text : throw MissingValue();
    }
    // Never throws. A missing value, a null and a value of another type count as empty, too.
    bool isEmpty(int place) const {
        const VX_CALL_VALUE* given = has(place) ? &variable(place).value : nullptr;
        return !given || given->kind != VX_CALL_TEXT || !given->text || !*given->text;
    }
    int series(int place) const { return BGR_GetSeriesByName(chart, text(place)); }

    // Returns the data for an item, which is one value, or a category and a value.
    std::vector<VX_CALL_VALUE> dataFrom(int place) const {
        // The first value is required. The second may be left out, but if it is passed as null,
        // value() throws.
        std::vector<VX_CALL_VALUE> data = {*value(place)};
        if (has(place + 1)) data.push_back(*value(place + 1));
        // The exported functions get the category first. If the script passes (12, "May") and the
        // value comes first, the result is ("May", 12). A single value stays as it is.
        if (call_.valueComesFirst) std::ranges::reverse(data);
        return data;
    }

    // Reduces a code to success or failure: 0 and above become 1, and all negative codes become
    // the same one.
    static int done(int code) { return code < 0 ? codeOf(Status::failed) : 1; }
    // Returns the code unchanged, so a method can still pass on the number of a new item. After a
    // failure nothing is painted.
    int shown(int code) const {  // called after a change; paints the chart again
        if (code >= 0) paintAgain(window_);
        return code;
    }
    int changed(int code) const { return done(shown(code)); }

    // Stores the answer only after success, so a failure leaves the script's variable alone. If
    // the variable itself is missing, this throws after a success, but returns the failure
    // otherwise.
    int tell(int place, int code, double answer) const {
        if (code >= 0) set(variable(place), Answer(answer));
        return done(code);
    }
    static void set(VX_SCRIPT_VALUE& variable, const VX_CALL_VALUE& value) {
        variable.value = value;
        variable.isSet = 1;
    }

    WindowHandle window() const { return window_; }
    // Relative to the client area of the window, which suits a chart that has its own window. In a
    // report the place of the object must be subtracted; chartUnderMouse() does that.
    Point mouse() const { return toClient(window_, cursorPosition()); }

private:
    const VX_SCRIPT_CALL& call_;
    // For a report, this and the count start behind the name of the chart.
    VX_SCRIPT_VALUE* values_;
    int count_;
    WindowHandle window_ = 0;
};

// Runs one method and stores its answer in the call. The return value only says whether the call
// could be handled: it is 1 even if the method failed or a value was missing, because that is told
// by `call->result`.
int run(const char* name, VX_SCRIPT_CALL* call, int count, ChartOf kind, Answer (*method)(const Script& script)) {
    // A call without values may have a null pointer for them.
    if (!call || (count > 0 && !call->values)) return 0;
    return guarded<int>(name, [&] {
        // Cleared first, so nothing from an earlier call remains if the method throws.
        call->result = {};
        try {
            // The Script is made inside the try block because its constructor can throw
            // MissingValue, too.
            call->result = method(Script(*call, count, kind));
        } catch (const MissingValue&) {}  // the result stays null
        return 1;
    });
}

// Methods that read styles. The script passes variables as arguments, and the method stores the styles in them. The
// result of the method only says whether it has succeeded.

template <class Get>
int tellItem(const Script& s, int place, Get get) {
    // The script passes the series and the item as numbers, and then the variable at `place`. Both
    // numbers are read before `get` is called, so a missing one prevents the call.
    int value = 0;
    const int code = get(s.chart, s.number(0), s.number(1), &value);
    return s.tell(place, code, value);
}
template <class Get>
int tellSeries(const Script& s, int place, Get get) {
    // Here the series is given by its name and there is no item, so the variable comes one place
    // earlier than in tellItem().
    int value = 0;
    const int code = get(s.chart, s.series(0), &value);
    return s.tell(place, code, value);
}

int tellLine(const Script& s, int place, int code, int style, int width) {
    // The variable for the width is optional, the one for the style is not. With (series, item,
    // style) the place is 2, has(3) is false, and only the style is stored.
    if (code >= 0 && s.has(place + 1)) s.tell(place + 1, code, width);
    return s.tell(place, code, style);
}
int itemLine(const Script& s) {
    int style = 0, width = 0;
    const int code = BGR_GetItemLineTypeEx(s.chart, s.number(0), s.number(1), &style, &width);
    return tellLine(s, 2, code, style, width);
}
int seriesLine(const Script& s) {
    int style = 0, width = 0;
    const int code = BGR_GetSeriesLineTypeEx(s.chart, s.series(0), &style, &width);
    return tellLine(s, 1, code, style, width);
}
// The values are the series, the item, the kind of color and the variable for the answer.
int itemColorOf(const Script& s) {
    std::uint32_t color = 0;
    const int code = itemColor(s.chart, s.number(0), s.number(1), s.number(2), &color);
    // The color is stored as an unsigned number, so 0xFFFFFFFF is told as 4294967295.
    // Script::color() reads it back without loss.
    return s.tell(3, code, color);
}
int seriesColorOf(const Script& s) {
    std::uint32_t color = 0;
    const int code = seriesColor(s.chart, s.series(0), s.number(1), &color);
    return s.tell(2, code, color);
}

// Changing styles. The type of a value says which kind of style it is.

int setItemStyle(const Script& s) {
    const int series = s.number(0), item = s.number(1), style = s.number(2);
    // The declared type of the third value selects the function, while its number is the style
    // itself. A color type needs the color as a fourth value. For a line, the fourth value is the
    // optional width.
    switch (s.variable(2).type) {
        case VX_SCRIPT_FILL:
            return BGR_SetItemFill(s.chart, series, item, style);
        case VX_SCRIPT_COLOR_TYPE:
            return setItemColor(s.chart, series, item, style, s.color(3));
        case VX_SCRIPT_SYMBOL:
            return BGR_SetItemBitmapEnum(s.chart, series, item, style);
        default:
            return s.has(3) ? BGR_SetItemLineTypeEx(s.chart, series, item, style, s.number(3))
                            : BGR_SetItemLineType(s.chart, series, item, style);
    }
}
int setSeriesStyle(const Script& s) {
    // The series is a name and there is no item, so each place is one lower than in
    // setItemStyle(). number() also applies to a boolean, which must therefore arrive as a number.
    const int series = s.series(0), style = s.number(1);
    switch (s.variable(1).type) {
        case VX_SCRIPT_FILL:
            return BGR_SetSeriesFill(s.chart, series, style);
        case VX_SCRIPT_COLOR_TYPE:
            return setSeriesColor(s.chart, series, style, s.color(2));
        case VX_SCRIPT_SYMBOL:
            return BGR_SetSeriesBitmapEnum(s.chart, series, style);
        case VX_SCRIPT_BOOLEAN:
            return BGR_SetSeriesOverlay(s.chart, series, style);
        default:
            return s.has(2) ? BGR_SetSeriesLineTypeEx(s.chart, series, style, s.number(2))
                            : BGR_SetSeriesLineType(s.chart, series, style);
    }
}

// Data

int putData(const Script& s, decltype(&BGR_InsertItemObData) put, int position, int firstValue) {
    // This copy must exist until `put` returns, because `put` gets a pointer into it. For
    // fngrAddData the data starts at place 1; the other methods have the position there, and their
    // data starts at 2.
    const std::vector<VX_CALL_VALUE> data = s.dataFrom(firstValue);
    // Passes on the raw code. The methods that add data raise codes below -1 to -1, and
    // fngrModifyData reduces them with done().
    return s.shown(put(s.chart, s.number(0), position, data.data(), static_cast<int>(data.size())));
}

double numberOf(const Script& s) {
    // The values are read before the chart is checked. So a missing value gives null, and a
    // missing chart gives -1.
    const int series = s.number(0), item = s.number(1), part = s.number(2, 1);
    return s.chart ? BGR_GetItemNumber(s.chart, series, item, part) : -1.0;
}

int valueOf(const Script& s) {
    const int series = s.number(0), item = s.number(1), part = s.number(3, 1);
    // Uses variable() and not value(), because a variable that is still null may receive an
    // answer. Its declared type decides which function reads the item.
    VX_SCRIPT_VALUE& variable = s.variable(2);
    VX_CALL_VALUE moment{.kind = VX_CALL_DATETIME};
    if (!s.chart) return codeOf(Status::failed);
    switch (variable.type) {
        case VX_SCRIPT_NUMBER:
            Script::set(variable, Answer(BGR_GetItemNumber(s.chart, series, item, part)));
            return 1;
        case VX_SCRIPT_TEXT:
            if (const char16_t* text = BGR_GetItemString(s.chart, series, item, part))
                Script::set(variable, Answer(text));
            return variable.isSet ? 1 : codeOf(Status::failed);
        case VX_SCRIPT_DATE:
        case VX_SCRIPT_TIME:
        case VX_SCRIPT_DATETIME:
            // Only 0 counts as success here, whereas done() also accepts positive codes.
            if (BGR_GetItemDateTime(s.chart, series, item, part, &moment.datetime) != 0) return codeOf(Status::failed);
            Script::set(variable, moment);
            return 1;
        default:
            return codeOf(Status::failed);
    }
}

int elementAtMouse(const Script& s) {
    // Both variables are required, and a missing one throws before the chart is looked for.
    VX_SCRIPT_VALUE &series = s.variable(0), &item = s.variable(1);
    // Looked up again by its handle. The constructor of Script may have made the chart again, and
    // in the event for this the program can destroy the report.
    VX_INSTANCE* instance = findInstance(s.report);
    const std::optional<PointedChart> pointed =
        instance ? chartUnderMouse(*instance, s.object) : std::optional(PointedChart{s.chart, s.mouse()});
    int element = 0, seriesNumber = 0, itemNumber = 0;
    // If nothing can be found, the result is 0 and both variables keep their values.
    if (!pointed ||
        BGR_GetClickedObject(pointed->chart, pointed->at.x, pointed->at.y, &element, &seriesNumber, &itemNumber) < 0)
        return 0;
    Script::set(series, Answer(seriesNumber));
    Script::set(item, Answer(itemNumber));
    return element;
}

// Files

int saveAs(const Script& s) {
    // The script's number of a format is an index in this table. 17 gives 14, which is `pdf`, and
    // 1 gives 2, which is `text`.
    static constexpr int formats[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 2, 2, 2, 11, 12, 2, 14, 13};
    static constexpr int encodings[] = {VX_ENCODING_CODE_PAGE, VX_ENCODING_UTF16_LITTLE_ENDIAN, VX_ENCODING_UTF8,
                                        VX_ENCODING_UTF16_BIG_ENDIAN};
    constexpr int text = 2, pdf = 14;
    const auto oneOf = [](const auto& numbers, int place, int usual) {
        // A number outside the table gives the usual value instead of reading beyond the array.
        return place >= 0 && place < static_cast<int>(std::size(numbers)) ? numbers[place] : usual;
    };
    // With fewer than two values, the file gets no name here, the format is text, and headings are
    // included. Otherwise the third value is required, too, because number(2) throws without it.
    const bool isTold = s.has(1);
    const char16_t* const fileName = isTold ? s.text(0) : nullptr;
    const int format = oneOf(formats, isTold ? s.number(1) : 1, text);
    const bool withHeadings = !isTold || s.number(2) != 0;
    // A PDF is made from a report and the name of its object, so a chart outside a report fails.
    if (format == pdf)
        return s.report ? Script::done(vxGraphSaveAsPdf(s.report, s.object, fileName)) : codeOf(Status::failed);
    // The sign of the fourth argument tells whether headings are wanted: for text it is -2 with
    // headings and 2 without.
    return Script::done(BGR_SaveAs(s.chart, fileName, format, withHeadings ? -format : format,
                                   oneOf(encodings, s.number(3, 0), VX_ENCODING_CODE_PAGE)));
}

int importChosenFile(const Script& s) {
    // Checked before the dialog opens, so the user does not choose a file in vain.
    if (!s.chart) return codeOf(Status::failed);
    const std::optional<Text> chosen = grImportFileDialog(s.window());
    if (!chosen) return codeOf(Status::noFileChosen);
    // The request points to the characters of `chosen`, which must exist until BGR_Import()
    // returns.
    const VX_GRAPH_IMPORT request{.source = chosen->c_str(), .format = VX_IMPORT_BY_ENDING};
    return BGR_Import(s.chart, &request);
}

// The numbers are also bits of the format in the request, where import() combines them with a
// type. They must not overlap with the bits of the types, which start at 0x80.
enum class ImportFrom { clipboard = 1, string = 2, file = 8 };
// Imports data into a chart. The script can name the type of the data, unless the user chooses the file. Without a
// type, the extension of a file decides, and other data is read as text with tabs.
int import(const Script& s, ImportFrom from) {
    static constexpr struct {
        int type, format;
    } types[] = {{1, 0x100}, {2, 0x800}, {7, 0x200}, {8, 0x200}, {15, 0x400}};
    constexpr int byEnding = 4, none = 0x80, asText = 0x100, tables = 0x200;

    // The place of the next value to read. It moves on only for values that are present in this
    // form of the call, so the same code serves calls with and without a type.
    int next = 0;
    const int source = static_cast<int>(from);
    // Without a type, the clipboard gives 0x101, a string 0x102, and a file just 4.
    VX_GRAPH_IMPORT request{.format = from == ImportFrom::file ? byEnding : asText | source};
    // Only the declared type shows that the first value is a file type. Otherwise it is already
    // the source or a row.
    if (s.has(0) && s.variable(0).type == VX_SCRIPT_FILE_TYPE) {
        const auto found = std::ranges::find(types, s.number(next++), [](const auto& each) { return each.type; });
        // Tables can only come from a file. Type 2 from a string gives 0x802, but type 8 from the
        // clipboard gives 0x80, as an unknown type does.
        const bool isKnown = found != std::end(types) && (found->format != tables || from == ImportFrom::file);
        request.format = isKnown ? found->format | source : none;
    }
    // An empty name opens the dialog. The type and the numbers of rows and columns are not used
    // then.
    if (from == ImportFrom::file && s.isEmpty(next)) return importChosenFile(s);
    if (from != ImportFrom::clipboard) request.source = s.text(next++);
    // For a string with a type, `next` is 2 here, so the first row is at place 2. For the
    // clipboard without a type it is at place 0.
    request.firstRow = s.number(next, 1);
    request.lastRow = s.number(next + 1, -1);
    request.firstColumn = s.number(next + 2, -1);
    return BGR_Import(s.chart, &request);
}
int importAndShow(const Script& s, ImportFrom from) {
    const int count = import(s, from);
    // A count of 0 is returned without painting, whereas shown() alone would paint for it.
    return count > 0 ? s.shown(count) : count;
}

// Reports an error to the script, because the program does not allow access to files.
int refuse(VX_SCRIPT_CALL& call) {
    // The error is stored in the call itself, and the result 0 differs from the 1 that run()
    // returns for a method that merely failed.
    call.error = 20569;
    return 0;
}

}  // namespace

// Defines a method. `kind` is a ChartOf. The last argument is an expression for the result, in which `s` is the Script.
#define GRAPH_METHOD(name, kind, ...)                                                                         \
    int name(VX_SCRIPT_CALL* call, int count) {                                                               \
        return run(#name, call, count, ChartOf::kind, [](const Script& s) -> Answer { return __VA_ARGS__; }); \
    }
// The check comes before run(), so a refused call reads no values, makes no chart and opens no
// dialog. A null call goes on to run(), which returns 0.
#define GRAPH_FILE_METHOD(name, kind, ...)                                                                    \
    int name(VX_SCRIPT_CALL* call, int count) {                                                               \
        if (call && call->refusesFiles) return refuse(*call);                                                 \
        return run(#name, call, count, ChartOf::kind, [](const Script& s) -> Answer { return __VA_ARGS__; }); \
    }

// Categories and series
GRAPH_METHOD(fngrAddCategory, program, s.shown(BGR_InsertCategoryObData(s.chart, 0, s.value(0))))
GRAPH_METHOD(fngrInsertCategory, program, s.shown(BGR_InsertCategoryObData(s.chart, s.number(1), s.value(0))))
GRAPH_METHOD(fngrDeleteCategory, program, s.changed(BGR_DeleteCategoryObData(s.chart, s.value(0))))
GRAPH_METHOD(fngrFindCategory, anybody, BGR_FindCategoryObData(s.chart, s.value(0)))
GRAPH_METHOD(fngrCategoryCount, anybody, BGR_GetCategoryCount(s.chart))
GRAPH_METHOD(fngrCategoryName, anybody, BGR_GetCategoryLabel(s.chart, s.number(0)))
GRAPH_METHOD(fngrAddSeries, program, s.shown(BGR_CreateSeries(s.chart, s.text(0), 0)))
GRAPH_METHOD(fngrInsertSeries, program, s.shown(BGR_CreateSeries(s.chart, s.text(0), s.number(1))))
GRAPH_METHOD(fngrDeleteSeries, program, s.changed(BGR_DestroySeries(s.chart, s.series(0))))
GRAPH_METHOD(fngrFindSeries, anybody, s.series(0))
GRAPH_METHOD(fngrSeriesCount, anybody, BGR_GetSeriesCount(s.chart))
GRAPH_METHOD(fngrSeriesName, anybody, BGR_GetSeriesName(s.chart, s.number(0)))

// Data
GRAPH_METHOD(fngrAddData, program, std::max(-1, putData(s, BGR_InsertItemObData, 0, 1)))
GRAPH_METHOD(fngrInsertData, program, std::max(-1, putData(s, BGR_InsertItemObData, s.number(1), 2)))
GRAPH_METHOD(fngrModifyData, program, Script::done(putData(s, BGR_SetItemObData, s.number(1), 2)))
GRAPH_METHOD(fngrDeleteData, program, s.changed(BGR_DeleteItem(s.chart, s.number(0), s.number(1))))
GRAPH_METHOD(fngrDataCount, anybody, BGR_GetItemCount(s.chart, s.series(0)))
GRAPH_METHOD(fngrGetData, anybody, numberOf(s))
GRAPH_METHOD(fngrGetDataValue, anybody, valueOf(s))
GRAPH_METHOD(fngrReset, program, s.changed(BGR_Reset(s.chart, s.number(0))))

// Styles
GRAPH_METHOD(fngrDataStyleColor, anybody, itemColorOf(s))
GRAPH_METHOD(fngrDataStyleFillPat, anybody, tellItem(s, 2, BGR_GetItemFill))
GRAPH_METHOD(fngrDataStyleLine, anybody, itemLine(s))
GRAPH_METHOD(fngrDataStyleSymType, anybody, tellItem(s, 2, BGR_GetItemBitmapEnum))
GRAPH_METHOD(fngrGetDataPieExplode, anybody, tellItem(s, 2, BGR_GetItemPieExplodePercent))
GRAPH_METHOD(fngrSeriesStyleBool, anybody, tellSeries(s, 1, BGR_GetSeriesOverlay))
GRAPH_METHOD(fngrSeriesStyleColor, anybody, seriesColorOf(s))
GRAPH_METHOD(fngrSeriesStyleFillPat, anybody, tellSeries(s, 1, BGR_GetSeriesFill))
GRAPH_METHOD(fngrSeriesStyleLine, anybody, seriesLine(s))
GRAPH_METHOD(fngrSeriesStyleSymType, anybody, tellSeries(s, 1, BGR_GetSeriesBitmapEnum))
GRAPH_METHOD(fngrSetDataStyle, anybody, s.changed(setItemStyle(s)))
GRAPH_METHOD(fngrSetDataPieExplode, anybody,
             s.changed(BGR_SetItemPieExplodePercent(s.chart, s.number(0), s.number(1), s.number(2))))
GRAPH_METHOD(fngrResetDataColors, anybody, s.changed(BGR_ResetItemColors(s.chart, s.number(0), s.number(1))))
GRAPH_METHOD(fngrSetSeriesStyle, anybody, s.changed(setSeriesStyle(s)))

// The mouse, pictures and files
GRAPH_METHOD(fngrObjectAtPointer, anybody, elementAtMouse(s))
GRAPH_METHOD(fngrClipboard, anybody, Script::done(BGR_Clipboard(s.chart)))
GRAPH_METHOD(fngrImportString, program, importAndShow(s, ImportFrom::string))
GRAPH_METHOD(fngrImportClipboard, program, importAndShow(s, ImportFrom::clipboard))
GRAPH_FILE_METHOD(fngrImportFile, program, importAndShow(s, ImportFrom::file))
GRAPH_FILE_METHOD(fngrSaveAs, anybody, saveAs(s))
