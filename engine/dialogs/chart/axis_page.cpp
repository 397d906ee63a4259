// The page of the chart dialog for an axis: its data type, scale, divisions and lines.
#include "engine/dialogs/chart/page.h"
#include "engine/dialogs/chart/samples.h"
#include "engine/graph/data.h"
#include "engine/graph/settings.h"
#include "engine/messages/messages.h"

#include <algorithm>

namespace {

// Each page edits one axis, `kind_`, of the graph that graph() returns. The tables of Setting
// connect controls with functions that read and change the axis, so show() can fill the controls
// in loops and listChosen() and takeField() can find the function for an id. Changes go into that
// graph as soon as a list, box or field reports them, and tellChanged() announces them.
// enableControls() decides which controls make sense for the kind of axis and chart. At the end
// store() takes the fields once more and names the first wrong one, and apply() copies the axis to
// the graph of the sheet.
enum Control {
    label = 1710,
    autoScale = 1712,
    scaleType = 1713,
    maximum = 1715,
    minimum = 1716,
    roundTo = 1717,
    majorDivisions = 1721,
    majorTick = 1722,
    dropLines = 1723,
    majorGrid = 1724,
    minorDivisions = 1731,
    minorTick = 1732,
    minorGrid = 1734,
    primaryLine = 1741,
    secondaryLine = 1742,
    frame = 1743,
    originLine = 1744,
    shadeBackEdge = 1745,
    roundToUnit = 1795,
    dataType = 1796,
    labelEvery = 1797
};

constexpr std::uint32_t stop = styleTabStop, field = stop | styleBorder | editScrollAcross | editTellsLeft;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"&Label:", -1, 7, 9, 50, 9},
    {u"edit", u"", label, 70, 7, 112, 13, field},
    {u"button", u"Scale", -1, 7, 24, 182, 120, buttonGroupBox},
    {u"button", u"A&utoscale", autoScale, 14, 35, 80, 11, buttonCheckBox | stop},
    {u"static", u"Data &Type:", -1, 14, 52, 55, 9},
    {u"combobox", u"", dataType, 100, 50, 82, 13, stop},
    {u"static", u"&Round Maximum To:", -1, 14, 67, 84, 9},
    {u"edit", u"", roundTo, 100, 65, 82, 13, field},
    {u"combobox", u"", roundToUnit, 100, 80, 82, 13, stop},
    {u"static", u"Mi&nimum:", -1, 14, 97, 55, 9},
    {u"edit", u"", minimum, 100, 95, 82, 13, field},
    {u"static", u"Ma&ximum:", -1, 14, 112, 55, 9},
    {u"edit", u"", maximum, 100, 110, 82, 13, field},
    {u"static", u"&Scale:", -1, 14, 127, 55, 9},
    {u"combobox", u"", scaleType, 100, 125, 82, 13, stop},
    {u"button", u"Major Divisions", -1, 196, 3, 171, 92, buttonGroupBox},
    {u"static", u"Nu&mber:", -1, 203, 17, 57, 9},
    {u"edit", u"", majorDivisions, 266, 15, 94, 13, field},
    {u"static", u"Tic&ks:", -1, 203, 32, 57, 9},
    {u"combobox", u"", majorTick, 266, 30, 94, 13, stop},
    {u"static", u"&Grid:", -1, 203, 47, 57, 9},
    {u"combobox", u"", majorGrid, 266, 45, 94, 13, stop},
    {u"static", u"&Drop Lines:", -1, 203, 62, 57, 9},
    {u"combobox", u"", dropLines, 266, 60, 94, 13, stop},
    {u"static", u"Label E&very:", -1, 203, 77, 57, 9},
    {u"edit", u"", labelEvery, 266, 75, 94, 13, field},
    {u"button", u"Minor Divisions", -1, 196, 98, 171, 62, buttonGroupBox},
    {u"static", u"Num&ber:", -1, 203, 112, 57, 9},
    {u"edit", u"", minorDivisions, 266, 110, 94, 13, field},
    {u"static", u"Ti&cks:", -1, 203, 127, 57, 9},
    {u"combobox", u"", minorTick, 266, 125, 94, 13, stop},
    {u"static", u"Gr&id:", -1, 203, 142, 57, 9},
    {u"combobox", u"", minorGrid, 266, 140, 94, 13, stop},
    {u"button", u"Shade Back &Edge", shadeBackEdge, 203, 166, 100, 11, buttonCheckBox | stop},
    {u"button", u"Line Style", -1, 7, 147, 182, 72, buttonGroupBox},
    {u"static", u"&Primary:", -1, 14, 160, 50, 9},
    {u"combobox", u"", primaryLine, 70, 158, 112, 13, stop},
    {u"static", u"Secondar&y:", -1, 14, 175, 50, 9},
    {u"combobox", u"", secondaryLine, 70, 173, 112, 13, stop},
    {u"static", u"&Origin:", -1, 14, 190, 50, 9},
    {u"combobox", u"", originLine, 70, 188, 112, 13, stop},
    {u"static", u"&Frame:", -1, 14, 205, 50, 9},
    {u"combobox", u"", frame, 70, 203, 112, 13, stop}};
// clang-format on

// A control for one number of the axis, with the functions that read and change the number
struct Setting {
    int id;
    int (*get)(const CgrGraph&, GraphAxis);
    int (*set)(CgrGraph&, GraphAxis, int);
};
// Has the signature of `get`, so that this plain member fits into the table `counts`.
int labelEveryN(const CgrGraph& graph, GraphAxis axis) { return graph.axis(axis).labelEveryN; }
// Gives the last two members of a Setting: AXIS_SETTING(Frame) becomes BGR_GetAxisFrame,
// BGR_SetAxisFrame.
#define AXIS_SETTING(name) BGR_GetAxis##name, BGR_SetAxis##name
// All of these offer the same choices, the line styles, which begin() fills in once.
constexpr Setting lineStyles[] = {
    {dropLines, AXIS_SETTING(DropLines)},         {majorGrid, AXIS_SETTING(MajorGridLine)},
    {minorGrid, AXIS_SETTING(MinorGridLine)},     {primaryLine, AXIS_SETTING(PrimaryLine)},
    {secondaryLine, AXIS_SETTING(SecondaryLine)}, {frame, AXIS_SETTING(Frame)},
    {originLine, AXIS_SETTING(OriginLine)}};
constexpr Setting lists[] = {
    {scaleType, AXIS_SETTING(ScaleType)}, {majorTick, AXIS_SETTING(MajorTic)}, {minorTick, AXIS_SETTING(MinorTic)}};
// takeField() looks up here every id that it does not handle itself. A new field needs an entry
// here or a branch there.
constexpr Setting counts[] = {{majorDivisions, AXIS_SETTING(MajorDivs)},
                              {minorDivisions, AXIS_SETTING(MinorDivs)},
                              {labelEvery, labelEveryN, BGR_SetAxisLabelEveryN}};

// Returns null for an id that is not in the table. listChosen() uses this to try one table after
// the other.
template <std::size_t count>
const Setting* settingOf(const Setting (&settings)[count], int id) {
    const auto found = std::ranges::find(settings, id, &Setting::id);
    return found == std::end(settings) ? nullptr : found;
}

class AxisPage final : public GraphPage {
public:
    AxisPage(GraphSheet& sheet, GraphAxis kind) : GraphPage(sheet, u"KRBGRAPHAX", 174), kind_(kind) {}

private:
    // This is a reference into the graph, so an assignment through it changes the graph, even
    // though the method is const.
    CgrAxis& axis() const { return graph().axis(kind_); }
    bool isPie() const { return graph().base == GraphBase::pie; }
    bool isScatter() const { return graph().base == GraphBase::scatter; }
    bool hasEnds() const {
        // Only these axes have a scale with a minimum and a maximum.
        return kind_ == GraphAxis::value || (kind_ == GraphAxis::category && isScatter());
    }

    // Fills only the lists whose choices are the same for every chart. Those that depend on the
    // chart or the axis are filled in show().
    void begin() override {
        // The choices and the samples are both made from this list, so that each sample belongs to
        // the style with the same place in the list.
        const std::vector<GraphLine> styles = {GraphLine::none, GraphLine::solid,   GraphLine::dash,
                                               GraphLine::dot,  GraphLine::dashDot, GraphLine::dashDotDot};
        std::vector<Choice> choices;
        for (const GraphLine style : styles)
            choices.push_back({int(style), vxFormatMessage(MessageName::lineStyles + static_cast<int>(style))});
        for (const Setting& each : lineStyles) {
            offer(each.id, choices);
            grShowLineSamples(item(each.id), styles);
        }
        for (const int list : {majorTick, minorTick}) offer(list, GraphNames::tick, grChoices(GraphNames::tick));
    }

    void show() override {
        setText(label, axis().label);
        std::vector<int> types = grChoices(GraphNames::dataType);
        // A scale with a minimum and a maximum cannot be made from text, so these axes do not
        // offer it.
        if (hasEnds()) std::erase(types, static_cast<int>(GraphData::text));
        offer(dataType, GraphNames::dataType, types);
        choose(dataType, axis().dataType);
        offer(scaleType, GraphNames::scale,
              isPie() ? std::vector{static_cast<int>(GraphScale::linear)} : grChoices(GraphNames::scale));
        for (const Setting& each : lineStyles) choose(each.id, each.get(graph(), kind_));
        for (const Setting& each : lists) choose(each.id, each.get(graph(), kind_));
        for (const Setting& each : counts) setNumber(each.id, each.get(graph(), kind_));
        setChecked(item(autoScale), axis().autoScale);
        setChecked(item(shadeBackEdge), axis().shadeBackEdge);
        setText(roundTo, grFormatted(CgrText(), axis().roundTo));
        // This has to come before enableControls(), which empties the minimum and maximum again if
        // the scale is automatic, and remembers what was in them.
        showRange();
        enableControls();
    }

    // `ends_` keeps the texts as they are shown, so that store() can tell whether the user has
    // changed them.
    void showEnds() {
        ends_ = {BGR_GetAxisMinValString(graph(), kind_), BGR_GetAxisMaxValString(graph(), kind_)};
        setText(minimum, ends_.low);
        setText(maximum, ends_.high);
    }

    void showRange() {
        const std::vector<GraphUnit> units = grUnitChoices(axis().dataType);
        offer(roundToUnit, GraphNames::unit, units);
        // The last unit is chosen in advance, and it remains for category axes without a scale,
        // which return below. This needs at least one unit in the list.
        choose(roundToUnit, units.back());
        if (kind_ == GraphAxis::category && !isScatter()) {
            setText(minimum, u"");
            setText(maximum, u"");
            return;
        }
        showEnds();
        const GraphUnit unit = axis().roundToUnit;
        // After a change of the data type, the old unit may be missing from the new list. Then the
        // axis gets the last unit, so that the list and the graph agree.
        if (std::ranges::find(units, unit) != units.end())
            choose(roundToUnit, unit);
        else
            BGR_SetAxisRoundToUnit(graph(), kind_, static_cast<int>(units.back()));
    }

    // First all controls are switched together, then the lines below correct those with narrower
    // rules, so the order matters. For example, the category axis of a flat chart that is not a
    // pie, area, line or scatter chart keeps its label, major ticks, major grid, label interval,
    // primary and secondary lines, and its data type if types may change.
    void enableControls() {
        // A pie has no axes, and the series axis exists only in 3D. ChartPage::tellAxes() uses the
        // same rule for the pages, so the two must change together.
        const bool isUsed = !isPie() && (kind_ != GraphAxis::series || graph().is3D);
        for (const WindowHandle control : childrenOf(window()))
            if (classOf(control) != u"static") enableWindow(control, isUsed);
        if (!isUsed) return;

        const bool isAutomatic = axis().autoScale, mayChange = graph().typesMayChange;
        if (hasEnds()) isAutomatic ? hideEnds() : showEndsAgain();
        // Rounding applies to an automatic scale and typed ends to a manual one, so one pair is
        // always disabled, and both are if the axis has no ends.
        for (const int id : {int{roundTo}, int{roundToUnit}}) enable(id, hasEnds() && isAutomatic);
        for (const int id : {int{minimum}, int{maximum}}) enable(id, hasEnds() && !isAutomatic);
        enable(dataType,
               mayChange && (kind_ == GraphAxis::category || (kind_ == GraphAxis::value && !graph().isStacked)));
        for (const int id : {int{majorDivisions}, int{minorDivisions}, int{minorTick}, int{minorGrid}})
            enable(id, kind_ == GraphAxis::value || isScatter());
        // A value axis keeps these three as the first loop has left them.
        if (kind_ != GraphAxis::value)
            for (const int id : {int{autoScale}, int{scaleType}, int{originLine}}) enable(id, isScatter());
        const GraphBase base = graph().base;
        enable(dropLines, kind_ != GraphAxis::series &&
                              (base == GraphBase::area || base == GraphBase::line || base == GraphBase::scatter));
        for (const int id : {int{frame}, int{shadeBackEdge}}) enable(id, graph().is3D);
    }

    // An automatic scale has no minimum and maximum that the user could change, so these fields are emptied. Their
    // values are remembered in case the user switches back to a manual scale at once.
    void hideEnds() {
        // enableControls() can run several times while the scale is automatic. Without this check,
        // the second run would replace the remembered values with empty ones.
        if (text(minimum).empty() && text(maximum).empty()) return;
        remembered_ = {text(minimum), text(maximum)};
        setText(minimum, u"");
        setText(maximum, u"");
    }
    void showEndsAgain() {
        // If 0 and 50 were in the fields when the scale became automatic, they are set again here.
        // After the first show() nothing is remembered, and the graph keeps its own values.
        if (!remembered_.low.empty() && !remembered_.high.empty())
            BGR_SetAxisMinMaxValString(graph(), kind_, remembered_.low, remembered_.high);
        // Cleared so that a later call does not put old values over newer ones.
        remembered_ = {};
        showEnds();
    }

    void command(int id, int notice) override {
        // The label is taken over with each change of the text. The other fields wait until the
        // user leaves them, because a half-typed number may not be valid yet.
        if (notice == noticeChanged && id == label) {
            BGR_SetAxisLabel(graph(), kind_, text(label));
            tellChanged();
        } else if (notice == noticeLeft)
            fieldLeft(id);
        else if (notice == noticeClicked)
            boxClicked(id);
        else if (notice == noticeChosen)
            listChosen(id);
    }

    void boxClicked(int id) {
        const bool isOn = isChecked(item(id));
        if (id == autoScale) {
            // Must be set before enableControls(), which reads it.
            axis().autoScale = isOn;
            enableControls();
        }
        if (id == shadeBackEdge) axis().shadeBackEdge = isOn;
        // Both boxes write to the axis directly, without a function of the graph, so the change is
        // marked here.
        graph().changed = true;
        tellChanged();
    }

    void listChosen(int id) {
        const int code = chosen(id);
        if (id == dataType) {
            // A negative result means that the type was refused. Then the units and ends stay as
            // they are, and no change is announced.
            if (BGR_SetDataType(graph(), kind_, GraphData{code}) < 0) return;
            showRange();
            enableControls();
        } else if (id == roundToUnit) {
            BGR_SetAxisRoundToUnit(graph(), kind_, code);
        } else {
            const Setting* setting = settingOf(lineStyles, id);
            if (!setting) setting = settingOf(lists, id);
            if (!setting) return;
            setting->set(graph(), kind_, code);
        }
        tellChanged();
    }

    void fieldLeft(int id) {
        // A field that was not edited is not read again, so moving through the page with Tab
        // cannot cause an error message.
        if (id == label || !isEdited(id)) return;
        // The mark goes even if the text turns out to be wrong. The user is told once and can
        // leave the field, and store() checks it again.
        forgetEdited(id);
        takeField(id) ? tellChanged() : refuse(id);
    }
    // Moves the text of one field into the graph. Returns false if the text was not accepted, so
    // that the caller can refuse it.
    bool takeField(int id) {
        if (id == roundTo) return grSetAxisRoundToText(graph(), kind_, text(id)) >= 0;
        if (id == minimum || id == maximum)
            return grSetAxisEnd(graph(), kind_, id == minimum ? ScaleEnd::minimum : ScaleEnd::maximum, text(id)) >= 0;
        const std::optional<int> typed = number(id);
        if (typed) settingOf(counts, id)->set(graph(), kind_, *typed);
        return typed.has_value();
    }

    // Returns 0, or the id of the first control whose value is wrong. What was stored before that
    // one stays in the graph.
    int store() override {
        // Only the first loop of enableControls() switches the label, so a disabled label means
        // that the chart does not use this axis.
        if (!isEnabled(item(label))) return 0;
        BGR_SetAxisLabel(graph(), kind_, text(label));
        if (!takeField(roundTo)) return roundTo;
        if (BGR_SetAxisRoundToUnit(graph(), kind_, chosen(roundToUnit)) < 0) return roundToUnit;
        // Store the minimum and the maximum only if the user has changed one of them. An unchanged text may be in a
        // format that cannot be parsed.
        const Ends typed = {text(minimum), text(maximum)};
        // `ends_` does not change when fieldLeft() takes a single end. So edited ends are set
        // again here, this time as a pair.
        if (hasEnds() && !axis().autoScale && !(typed == ends_) &&
            BGR_SetAxisMinMaxValString(graph(), kind_, typed.low, typed.high) < 0)
            return minimum;
        for (const Setting& each : counts)
            if (!takeField(each.id)) return each.id;
        return 0;
    }

    void apply() override { grCopyAxis(graph(), *sheet_->graph, kind_); }

    // Holds texts and not numbers, because store() asks whether the user has changed what was
    // shown, not whether the value differs.
    struct Ends {
        Text low, high;
        bool operator==(const Ends&) const = default;
    };
    const GraphAxis kind_;
    // `ends_` is what showEnds() wrote last, `remembered_` what hideEnds() took out of the fields.
    Ends ends_, remembered_;
};

}  // namespace

// The pages of all axes use this one form. They differ only in the axis that they get below.
const DialogTemplate axisPageForm = {u"Axis", graphPageWidth, graphPageHeight, items};

std::shared_ptr<GraphPage> grMakeAxisPage(GraphSheet& sheet, GraphAxis axis) {
    return std::make_shared<AxisPage>(sheet, axis);
}
