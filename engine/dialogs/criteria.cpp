// Asks a person which rows to retrieve, in a grid with the columns of the report.
#include "engine/compiler/write.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/report_library.h"
#include "engine/data/retrieve_state.h"
#include "engine/dialogs/dialog.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/edit.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/objects.h"
#include "engine/model/shapes.h"
#include "engine/notify/notify.h"
#include "engine/props/modify.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

enum Control { place = 110, grid, help };
constexpr int takesNoCriteria = 37, mustBeEqual = 33;

// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"", place, 7, 7, 300, 132, styleBorder},
    {u"button", u"OK", answerOk, 315, 7, 46, 14, styleTabStop | buttonDefault},
    {u"button", u"Cancel", answerCancel, 315, 25, 46, 14, styleTabStop},
    {u"button", u"&Help", help, 315, 43, 46, 14, styleTabStop}};
// clang-format on

// A text of a definition, from pieces and numbers.
std::u16string written(std::initializer_list<std::variant<std::u16string_view, int>> pieces) {
    std::u16string text;
    for (const auto& piece : pieces) {
        if (const auto* words = std::get_if<std::u16string_view>(&piece))
            text += *words;
        else
            appendNumber(text, std::get<int>(piece));
    }
    return text;
}

// What people know a column by: the heading that the report gives it.
Text headingOf(VX_INSTANCE& instance, int column) {
    const VX_COLUMN_DESC& described = instance.table->column(column);
    const auto heading = instance.objectNames.find(Text(std::u16string(described.name.view()) + u"_t"));
    const auto* text = heading == instance.objectNames.end() ? nullptr : as<VX_GOB_TEXT>(heading->second);
    const Text shown = text ? vxEvalStringAttr(instance, text->text) : Text();
    return shown.empty() ? described.name : shown;
}

// Where somebody else's choices can be typed over: a list that takes other texts too. All others are typed.
struct EditorFor {
    const VX_COLUMN_DESC& column;

    std::u16string operator()(const DropDownOrvex& style) const {
        std::u16string text =
            u" ddvx.limit=0 ddvx.allowedit=yes ddvx.case=any ddvx.autohscroll=yes ddvx.useasborder=no"
            u" ddvx.autoretrieve=yes ddvx.vscrollbar=yes ddvx.name=";
        text += wordOrQuoted(style.name);
        if (!style.dataColumn.empty()) (text += u" ddvx.datacolumn=") += wordOrQuoted(style.dataColumn);
        if (!style.displayColumn.empty()) (text += u" ddvx.displaycolumn=") += wordOrQuoted(style.displayColumn);
        return text += written({u" ddvx.percentwidth=", style.percentWidth});
    }
    std::u16string operator()(const DropDownList& style) const { return list(style.sorted); }
    std::u16string operator()(const RadioButtons&) const { return list(false); }
    std::u16string operator()(const CheckBox&) const { return list(false); }
    std::u16string operator()(const EditField& style) const { return style.codeTable ? list(false) : typed(); }
    std::u16string operator()(const auto&) const { return typed(); }

    static std::u16string typed() { return u" criteria.override_edit=yes"; }
    static std::u16string list(bool isSorted) {
        return std::u16string(u" ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes") +
               u" ddlb.useasborder=no ddlb.vscrollbar=yes" + (isSorted ? u" ddlb.sorted=yes" : u"");
    }
};

// The choices of a column. Those of a check box are the values that it stores.
std::u16string valuesOf(const VX_COLUMN_DESC& column) {
    const auto* shown = as<VX_GOB_COLUMN>(column.shownBy);
    const auto* box = shown ? std::get_if<CheckBox>(&shown->edit) : nullptr;
    if (!box) return std::u16string(column.values.view());
    std::u16string values;
    for (const Text& value : {box->on, box->off, box->other})
        if (value.given()) ((((values += value.view()) += u'\t') += value.view()) += u'/');
    return values;
}

// The columns keep their numbers, so criteria mean the same in both reports.
class GridDefinition {
public:
    GridDefinition(VX_INSTANCE& instance, bool showsAll) : instance_(instance) {
        const VX_TABLE& table = *instance.table;
        for (int number = 1; number <= table.columnCount(); ++number) {
            const VX_COLUMN_DESC& column = table.column(number);
            addToTable(column, number);
            const bool isThere = !column.isDestroyed && !column.compute && !column.databaseName.empty() &&
                                 column.type != ColumnType::blob && column.type != ColumnType::inkBlob;
            if (isThere && (showsAll || column.hasCriteriaDialog)) addObjects(column, number);
        }
    }

    std::u16string text() const {
        return u"release 10; orvex(units=2 processing=1 color=1073741824 grid.lines=0) header(height=200 "
               u"color=\"67108864\")"
               u" detail(height=200) summary(height=0) footer(height=0) table(" +
               columns_ + u" retrieve=\"select 1\")" + objects_;
    }

private:
    void addToTable(const VX_COLUMN_DESC& column, int number) {
        const std::u16string type = columnTypeText(column);
        columns_ += written({u" column=(type=", type.empty() ? u"char(1)" : std::u16string_view(type), u" name=column_",
                             number, u" dbname=\"\""});
        if (const std::u16string values = valuesOf(column); !values.empty())
            (columns_ += u" values=") += quotedText(values);
        columns_ += u')';
    }

    void addObjects(const VX_COLUMN_DESC& column, int number) {
        constexpr int least = 1000, most = 3000, gap = 20;
        const auto* shown = as<VX_GOB_COLUMN>(column.shownBy);
        const int pixels = shown ? vxGetObjectWidth(instance_, *shown) : 0;
        const int width = std::clamp(pixels * 1000 / std::max(1, instance_.pixelsPerInchAcross), least, most);
        const bool isRequired = shown && shown->criteriaRequired;
        const std::u16string title = quotedText(headingOf(instance_, number));
        const std::u16string_view look = u" font.face=\"Tahoma\" font.height=\"-8\" color=\"33554432\"";
        objects_ += written({u" text(band=header name=column_", number, u"_t text=", title, u" x=\"", x_,
                             u"\" y=\"20\" width=\"", width, u"\" height=\"160\" border=\"0\"", look,
                             isRequired ? u" font.underline=\"1\")" : u")"});
        const std::u16string editor =
            !shown || shown->criteriaOverridesEdit ? EditorFor::typed() : std::visit(EditorFor{column}, shown->edit);
        objects_ += written({u" column(band=detail id=", number, u" x=\"", x_, u"\" y=\"10\" width=\"", width,
                             u"\" height=\"180\" tabsequence=", ++stops_ * 10, look,
                             isRequired ? u" criteria.required=yes" : u"", editor, u")"});
        x_ += width + gap;
    }

    VX_INSTANCE& instance_;
    std::u16string columns_, objects_;
    int x_ = 20, stops_ = 0;
};

class QueryDialog final : public ReportDialog {
public:
    QueryDialog(VX_INSTANCE& instance, bool showsAll) : ReportDialog(instance, u"PQRYDLG"), showsAll_(showsAll) {}

private:
    void begin() override {
        offerHelp(help, instance_.help.retrieveCriteria);
        const VX_HANDLE made =
            vxCompile(GridDefinition(instance_, showsAll_).text().c_str(), nullptr, instance_.hostContext, nullptr);
        if (!made) return;
        grid_ = made;
        shareReportLibrary(instance_, report());
        RetrieveState& state = retrieveState(report());
        state.transaction = retrieveState(instance_).transaction;
        state.parameters = retrieveState(instance_).parameters;

        const Rect area = windowRect(item(place));
        const Point corner = toClient(window(), {area.left, area.top});
        constexpr std::uint32_t style = std::uint32_t{styleChild} | styleVisible | styleBorder | styleTabStop |
                                        styleVerticalScroll | styleHorizontalScroll | VX_SPLITS | VX_SCROLLS_AT_ONCE;
        showWindow(item(place), false);
        vxCreateWindow(nullptr, nullptr, style, corner.x, corner.y, area.width(), area.height(), window(), grid,
                       nullptr, made);
        vxToggleQueryMode(report());
        if (const Criteria asked = queryState(instance_).asked) showCriteria(report(), *asked);
        for (const WindowHandle control : childrenOf(window()))  // the grid is the first that Tab comes to
            if (control != windowOf(report())) raiseWindow(control);
    }

    void command(int id, int notice) override {
        if (id != grid) return;
        if (notice == VX_EVENT_TAB_OUT) setFocus(item(answerOk));
        if (notice == VX_EVENT_BACK_TAB_OUT) setFocus(item(answerCancel));
        if (notice != VX_EVENT_ENTER_KEY) return;
        press(answerOk);
        if (findInstance(grid_)) notifyState(report()).answer = 1;
    }

    bool accept() override {
        if (!findInstance(grid_)) return true;
        if (!vxAcceptText(report())) return false;
        if (const RequiredItem missing = vxQueryFindRequiredCriteria(report(), 1); missing.column > 0) {
            tell(vxFormatMessage(mustBeEqual, {headingOf(instance_, missing.column)}));
            vxSetCurrentRowCol(grid_, missing.row, missing.column);
            setFocus(windowOf(report()));
            return false;
        }
        queryState(instance_).asked = criteriaShown(report());
        return true;
    }

    VX_INSTANCE& report() const { return *findInstance(grid_); }

    const bool showsAll_;
    InstanceHandle grid_ = 0;  // ends with the dialog's window
};

}  // namespace

CriteriaAnswer vxRunQueryDialog(VX_INSTANCE& instance, CriteriaColumns columns) {
    if (!canAsk(instance)) return CriteriaAnswer::refused;
    if (!takesCriteria(instance)) {
        showMessageBox({.caption = instance.title.empty() ? vxFormatMessage(158) : instance.title,
                        .text = vxFormatMessage(takesNoCriteria)});
        return CriteriaAnswer::refused;
    }
    const bool isAnswered =
        QueryDialog(instance, columns == CriteriaColumns::all).run({u"Specify Retrieval Criteria", 368, 146, items});
    return isAnswered ? CriteriaAnswer::given : CriteriaAnswer::cancelled;
}
