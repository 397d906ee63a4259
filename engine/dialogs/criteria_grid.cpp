#include "engine/dialogs/criteria_grid.h"

#include "engine/compiler/write.h"
#include "engine/data/database/connection.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/report_library.h"
#include "engine/edit/edit.h"
#include "engine/expr/attr_value.h"
#include "engine/layout/objects.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/model/shapes.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"

#include <algorithm>
#include <tuple>

namespace {

// Writes texts and numbers one after the other, to form a part of the definition of the grid.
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

// Returns the heading of a column in the report, or its name if it has no heading.
Text headingOf(VX_INSTANCE& instance, int column) {
    const VX_COLUMN_DESC& described = instance.table->column(column);
    const Text nameOfHeading(std::u16string(described.name.view()) + u"_t");
    const auto* text = as<VX_GOB_TEXT>(objectNamed(instance, nameOfHeading));
    const Text shown = text ? vxEvalStringAttr(instance, text->text) : Text();
    if (shown.empty()) return described.name;
    std::u16string plain(shown.view());  // in a definition, the text after a tab would be an expression
    std::ranges::replace(plain, u'\t', u' ');
    return Text(plain);
}

// Converts the edit style that a column has in the report to its edit style in the grid, in the notation of
// definitions. Drop-down lists, check boxes, radio buttons and text fields with a code table become drop-down lists
// that also accept other texts. All other styles become a plain text field.
struct EditorFor {
    const VX_COLUMN_DESC& column;

    std::u16string operator()(const DropDownOrvex& style) const {
        std::u16string text =
            u" ddvx.limit=0 ddvx.allowedit=yes ddvx.case=any ddvx.autohscroll=yes ddvx.useasborder=no"
            u" ddvx.autoretrieve=yes ddvx.name=";
        text += wordOrQuoted(style.name);
        if (!style.dataColumn.empty()) (text += u" ddvx.datacolumn=") += wordOrQuoted(style.dataColumn);
        if (!style.displayColumn.empty()) (text += u" ddvx.displaycolumn=") += wordOrQuoted(style.displayColumn);
        if (style.vScrollBar) text += u" ddvx.vscrollbar=yes";
        if (style.hScrollBar) text += u" ddvx.hscrollbar=yes";
        if (style.hSplitScroll) text += u" ddvx.hsplitscroll=yes";
        return text += written({u" ddvx.percentwidth=", style.percentWidth});
    }
    std::u16string operator()(const DropDownList& style) const { return list(style.sorted); }
    std::u16string operator()(const MarkEdit&) const { return list(false); }
    std::u16string operator()(const EditField& style) const { return style.codeTable ? list(false) : typed(); }
    std::u16string operator()(const TypedEdit&) const { return typed(); }

    static std::u16string typed() { return u" criteria.override_edit=yes"; }
    static std::u16string list(bool isSorted) {
        return std::u16string(u" ddlb.limit=0 ddlb.allowedit=yes ddlb.case=any ddlb.autohscroll=yes") +
               u" ddlb.useasborder=no ddlb.vscrollbar=yes" + (isSorted ? u" ddlb.sorted=yes" : u"");
    }
};

// Returns the choices for a column. For a check box, these are the values that it stores.
std::u16string valuesOf(const VX_COLUMN_DESC& column) {
    const auto* shown = as<VX_GOB_COLUMN>(column.shownBy);
    const auto* box = shown ? as<CheckBox>(shown->edit) : nullptr;
    if (!box) return std::u16string(column.values.view());
    std::u16string values;
    for (const Text& value : {box->on, box->off, box->other})
        if (value.given()) ((((values += value.view()) += u'\t') += value.view()) += u'/');
    return values;
}

// Writes the definition of the criteria grid: a report into which the user types criteria for the columns of another
// report. The columns of both have the same numbers, because criteria are stored by the number of their column.
class GridDefinition {
public:
    GridDefinition(VX_INSTANCE& instance, CriteriaColumns columns) : instance_(instance) {
        const VX_TABLE& table = *instance.table;
        for (int number = 1; number <= table.columnCount(); ++number) {
            const VX_COLUMN_DESC& column = table.column(number);
            addToTable(column, number);
            const bool isThere = !column.isDestroyed && !column.compute && !isLargeObject(column.type);
            const bool isWanted =
                columns == CriteriaColumns::all || (column.hasCriteriaDialog && !column.databaseName.empty());
            if (isThere && isWanted) addObjects(column, number);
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
        constexpr int least = 1000, most = 3000, gap = 20, signWidth = 140;
        const auto* shown = as<VX_GOB_COLUMN>(column.shownBy);
        const EvaluationRow first(instance_, 0);
        const int pixels = shown ? vxGetObjectWidth(instance_, *shown) : 0;
        const int width = std::clamp(pixels * 1000 / std::max(1, instance_.devicePixelsPerInchAcross), least, most);
        const bool isRequired = shown && shown->criteriaRequired;
        const std::u16string title = quotedText(headingOf(instance_, number));
        const std::u16string_view look = u" font.face=\"Tahoma\" font.height=\"-8\" color=\"33554432\"";
        const std::u16string editor =
            !shown || shown->criteriaOverridesEdit ? EditorFor::typed() : byStyle(shown->edit, EditorFor{column});
        const bool hasList = editor != EditorFor::typed();
        objects_ += written({u" text(band=header name=column_", number, u"_t text=", title, u" x=\"", x_,
                             u"\" y=\"20\" width=\"", hasList ? width - signWidth : width,
                             u"\" height=\"160\" border=\"0\"", look, isRequired ? u" font.underline=\"1\")" : u")"});
        if (hasList)
            objects_ += written({u" text(band=header text=\"\u25BE\" alignment=\"1\" x=\"", x_ + width - signWidth,
                                 u"\" y=\"20\" width=\"", signWidth, u"\" height=\"160\" border=\"0\"", look, u")"});
        objects_ += written({u" column(band=detail id=", number, u" x=\"", x_, u"\" y=\"10\" width=\"", width,
                             u"\" height=\"180\" tabsequence=", ++stops_ * 10, look,
                             isRequired ? u" criteria.required=yes" : u"", editor, u")"});
        x_ += width + gap;
    }

    VX_INSTANCE& instance_;
    std::u16string columns_, objects_;
    int x_ = 20, stops_ = 0;
};

}  // namespace

void CriteriaGrid::show(VX_INSTANCE& asking, CriteriaColumns columns, WindowHandle around, const Rect& area,
                        const std::optional<std::vector<Text>>& references) {
    if (VX_INSTANCE* const before = report()) vxFree(before->handle);
    report_ = vxCompile(GridDefinition(asking, columns).text().c_str(), nullptr, asking.hostContext, nullptr);
    if (!report_) return;
    VX_INSTANCE& grid = *report();
    // If the window around the grid belongs to the program, the calls below can send events to the program, and it can
    // destroy the grid while it handles them. The Operation lets checkPinned() notice that.
    const Operation operation(grid);
    shareReportLibrary(asking, grid);
    connectionOf(grid) = connectionOf(asking);
    queryState(grid).references = references;

    constexpr std::uint32_t style = std::uint32_t{styleChild} | styleVisible | styleBorder | styleTabStop |
                                    styleVerticalScroll | styleHorizontalScroll | VX_SPLITS | VX_SCROLLS_AT_ONCE;
    vxCreateWindow(nullptr, nullptr, style, area.left, area.top, area.width(), area.height(), around, id, nullptr,
                   report_);
    checkPinned();
    vxToggleQueryMode(grid);
    checkPinned();
    if (const Criteria asked = queryState(asking).asked) showCriteria(grid, *asked);
    checkPinned();
}

bool CriteriaGrid::take(VX_INSTANCE& asking) const {
    VX_INSTANCE* const grid = report();
    if (!grid) return true;
    const Operation operation(*grid);
    if (!vxAcceptText(*grid)) return false;
    if (const RequiredItem missing = vxQueryFindRequiredCriteria(*grid, 1); missing.column > 0) {
        showMessageBox({.caption = captionOf(asking),
                        .text = vxFormatMessage(MessageName::mustBeEqual, {headingOf(asking, missing.column)}),
                        .owner = parentOf(windowOf(*grid))});
        checkPinned();
        std::ignore = vxSetCurrentCell(*grid, missing.row, missing.column);
        setFocus(windowOf(*grid));
        return false;
    }
    queryState(asking).asked = criteriaShown(*grid);
    return true;
}
