// The first page of the chart dialog: the type of the chart, its view, title, sort order and legend, and the shape of
// its bars.
#include "engine/dialogs/chart/gallery.h"
#include "engine/dialogs/chart/page.h"
#include "engine/graph/paint.h"
#include "engine/graph/settings.h"
#include "platform/windows/queue.h"

#include <algorithm>

namespace {

// This page changes the working graph at once and shows the result in a preview. Lists and fields
// arrive in command(), the arrow buttons and the bars for the 3D view in scroll(), and the tables
// `percentages` and `viewBars` tell which function changes what. Each accepted change ends in
// showChange(), which repaints the preview. A new chart type also runs show() again, because it
// decides which controls are enabled and which axis pages the sheet offers. store() takes over
// what is still in the controls, and apply() copies the working graph to the graph of the sheet.
enum Control {
    legend = 1517,
    overlap = 1527,
    gap = 1528,
    title = 1529,
    preview = 1547,
    seriesSort = 1554,
    categorySort = 1555,
    gallery = 1557,
    overlapSpin = 1558,
    gapSpin = 1559,
    legendName = 1560,
    elevation = 1614,
    rotation = 1615,
    perspective = 1616,
    depth = 1619,
    depthSpin = 1622
};

// `upright` is the style bit of vertical scroll bars. setBar() reads it back from the window to
// find the direction.
constexpr std::uint32_t stop = styleTabStop, upright = 1, field = stop | styleBorder | editScrollAcross | editTellsLeft;
// clang-format off
constexpr DialogItem items[] = {
    {u"static", u"Graph T&ype", -1, 7, 5, 80, 9},
    {galleryClass, u"", gallery, 7, 15, 162, 118, stop | styleBorder | styleVerticalScroll},
    {u"static", u"", preview, 175, 15, 108, 98},
    {u"static", u"&Elevation", -1, 287, 5, 38, 9},
    {u"scrollbar", u"", elevation, 299, 15, 11, 98, stop | upright},
    {u"static", u"&Perspective", -1, 326, 5, 46, 9},
    {u"scrollbar", u"", perspective, 342, 15, 11, 98, stop | upright},
    {u"static", u"&Rotation", -1, 175, 119, 32, 9},
    {u"scrollbar", u"", rotation, 213, 118, 70, 11, stop},
    {u"static", u"&Title:", -1, 7, 143, 68, 9},
    {u"edit", u"", title, 77, 141, 92, 13, field},
    {u"static", u"&Series Sort:", -1, 7, 161, 68, 9},
    {u"combobox", u"", seriesSort, 77, 159, 92, 13, stop},
    {u"static", u"&Category Sort:", -1, 7, 179, 68, 9},
    {u"combobox", u"", categorySort, 77, 177, 92, 13, stop},
    {u"static", u"&Legend Location:", legendName, 7, 197, 68, 9},
    {u"combobox", u"", legend, 77, 195, 92, 13, stop},
    {u"static", u"&Overlap (% of width):", -1, 184, 143, 90, 9},
    {u"edit", u"", overlap, 276, 141, 34, 13, field},
    {u"scrollbar", u"", overlapSpin, 311, 141, 11, 13, upright},
    {u"static", u"Spacin&g (% of width):", -1, 184, 161, 90, 9},
    {u"edit", u"", gap, 276, 159, 34, 13, field},
    {u"scrollbar", u"", gapSpin, 311, 159, 11, 13, upright},
    {u"static", u"&Depth (% width):", -1, 184, 179, 90, 9},
    {u"edit", u"", depth, 276, 177, 34, 13, field},
    {u"scrollbar", u"", depthSpin, 311, 177, 11, 13, upright}};
// clang-format on

// A percentage that the user types into a field, or changes in steps with arrow buttons
struct Percentage {
    int field, spin;
    // These limit only the bar. Whether a typed number is valid is decided by `set`.
    int least, most;
    int (*get)(const CgrGraph&);
    // 0 means that the value was accepted, a negative result that it was refused.
    int (*set)(CgrGraph&, int);
};
constexpr Percentage percentages[] = {{overlap, overlapSpin, 0, 100, BGR_GetOverlap, BGR_SetOverlap},
                                      {gap, gapSpin, 0, 999, BGR_GetGap, BGR_SetGap},
                                      {depth, depthSpin, 10, 500, BGR_GetDepth, BGR_SetDepth}};

// A scroll bar for the view of a 3D chart
struct ViewBar {
    int bar;
    int least, most;
    // Values are read through this pointer but changed through `set`, which can refuse them.
    int CgrGraph::*setting;
    int (*set)(CgrGraph&, int);
    // How much is added to the value for one step and for one page, if the user scrolls down or to the right.
    int line, page;
    // If true, the highest value is at the top.
    bool isUpsideDown = false;
    // Converts a value to a position of the bar, and back.
    int place(int value) const { return isUpsideDown ? most - value : value; }
};
// The perspective is upside down: the value 30 is at position 100 - 30 = 70. Its steps are
// negative for the same reason, so scrolling down by a line gives 29, at position 71.
constexpr ViewBar viewBars[] = {{elevation, -90, 90, &CgrGraph::elevation, BGR_SetElevation, 5, 10},
                                {rotation, -90, 90, &CgrGraph::rotation, BGR_SetRotation, 5, 10},
                                {perspective, 1, 100, &CgrGraph::perspective, BGR_SetPerspective, -1, -10, true}};

// With a page of 1, the bar can reach `most` itself.
void setBar(WindowHandle bar, int least, int most, int position) {
    const ScrollDirection direction = styleOf(bar) & upright ? ScrollDirection::vertical : ScrollDirection::horizontal;
    setScrollBar(bar, direction, {least, most, 1, position});
}

class ChartPage final : public GraphPage {
public:
    explicit ChartPage(GraphSheet& sheet) : GraphPage(sheet, u"KRBGRAPHDEF", 171) {}

private:
    // Sets up what does not depend on the chart type. The rest is in show(), which also runs after
    // each change of the type.
    void begin() override {
        BGR_SetBorder(graph(), true);
        usePainter(preview, [this](WindowHandle control) {
            // This copy of the pointer keeps the graph alive until the painting is done, even if
            // the sheet gets another working graph in the meantime.
            const std::shared_ptr<CgrGraph> shown = sheet_->working;
            const Size size = clientRect(control).size();
            grUpdateGraph(*shown, size);
            // The page can be closed when grUpdateGraph() returns, so the window is not painted
            // before this check.
            if (!isOpen()) return;
            WindowPaint paint(control);
            grShowGraph(*shown, paint.device, rectAt({}, size));
        });
        for (const int list : {seriesSort, categorySort}) offer(list, GraphNames::sort, grChoices(GraphNames::sort));
        offer(legend, GraphNames::legend, grChoices(GraphNames::legend));
        setText(title, graph().title);
        setEditLimit(item(depth), 3);
        for (const Percentage& each : percentages) showPercentage(each);
        for (const ViewBar& each : viewBars) showView(each);
        chooseInGallery(item(gallery), graph().type);
    }

    // Writes the field and its bar from the graph, so both show what the graph really holds if
    // `set` has adjusted the value.
    void showPercentage(const Percentage& each) const {
        setNumber(each.field, each.get(graph()));
        setBar(item(each.spin), each.least, each.most, each.get(graph()));
    }
    void showView(const ViewBar& each) const {
        const int value = graph().*each.setting;
        // Positions of an upside-down bar start at 0. For the perspective, the values 100 to 1
        // become the positions 0 to 99.
        setBar(item(each.bar), each.isUpsideDown ? 0 : each.least, each.isUpsideDown ? each.most - 1 : each.most,
               each.place(value));
    }

    void show() override {
        choose(seriesSort, graph().seriesSort);
        choose(categorySort, graph().categorySort);
        choose(legend, graph().legend.place);
        // With a single series there is nothing to tell apart, except in a pie.
        const bool hasLegend = graph().base == GraphBase::pie || graph().seriesCount() > 1;
        for (const int id : {int{legend}, int{legendName}}) enable(id, hasLegend);
        setNumber(overlap, BGR_GetOverlap(graph()));
        setNumber(gap, BGR_GetGap(graph()));

        const GraphType type = graph().type;
        const bool hasGap =
            type != GraphType::area && type != GraphType::line && type != GraphType::pie && type != GraphType::scatter;
        for (const int id : {int{gap}, int{gapSpin}}) enable(id, hasGap);
        for (const int id : {int{overlap}, int{overlapSpin}}) enable(id, graph().barsMayOverlap());
        for (const int id : {int{rotation}, int{elevation}, int{perspective}, int{depth}, int{depthSpin}})
            enable(id, graph().is3D);
        tellAxes();
    }

    // Notifies the property sheet of the axes that the chart has. The property sheet is the window that contains this
    // dialog page.
    void tellAxes() const {
        const WindowHandle sheet = parentOf(window());
        // This is added to the kind of the page to get its number in the sheet. There is one more
        // page in front if the types may change. If pages are added or moved, these numbers must
        // follow.
        const unsigned before = graph().typesMayChange ? 4 : 3;
        const bool isPie = graph().base == GraphBase::pie;
        const auto tell = [&](GraphPageKind page, bool isUsed) {
            sendMessage(sheet, isUsed ? VX_SHEET_PAGE_ON : VX_SHEET_PAGE_OFF, before + static_cast<unsigned>(page));
        };
        sendMessage(sheet, VX_SHEET_CHART, 0, static_cast<std::intptr_t>(window()));
        tell(GraphPageKind::seriesAxis, graph().is3D && !isPie);
        tell(GraphPageKind::categoryAxis, !isPie);
        tell(GraphPageKind::valueAxis, !isPie);
    }

    // invalidate() only marks the preview. updateWindow() paints it at once, before other messages
    // are handled, so it keeps up with an arrow that is held down.
    void showChange() const {
        invalidate(item(preview));
        updateWindow(item(preview));
        tellChanged();
    }

    void command(int id, int notice) override {
        if (notice == noticeLeft) return fieldLeft(id);
        if (notice != noticeChosen) return;
        if (id == gallery) return chooseType();
        const int code = chosen(id);
        // The legend is the last case without a check of its own, so a new list on this page needs
        // its own branch before it.
        const int answer = id == seriesSort     ? BGR_SetSeriesSort(graph(), code)
                           : id == categorySort ? BGR_SetCategorySort(graph(), code)
                                                : BGR_SetLegend(graph(), code);
        if (answer >= 0) showChange();
    }

    // If the type is refused, the page stays as it is. Otherwise show() comes first, so that the
    // controls fit the new type when the preview is painted.
    void chooseType() {
        const std::optional<GraphType> type = typeInGallery(item(gallery));
        if (!type || BGR_SetGraphType(graph(), *type) != 0) return;
        show();
        showChange();
    }

    void fieldLeft(int id) {
        if (!isEdited(id)) return;
        // store() does not check the depth. So the depth stays marked as edited until it is valid, and a wrong depth is
        // reported each time the user leaves the field.
        if (id != depth) forgetEdited(id);
        if (id == title) {
            BGR_SetTitle(graph(), text(title));
            return showChange();
        }
        // If the overlap is too large, the largest valid one is used. For the other fields, a value that is out of
        // range is a mistake.
        const auto percentage = std::ranges::find(percentages, id, &Percentage::field);
        const std::optional<int> typed = number(id);
        const int answer = typed ? percentage->set(graph(), *typed) : -1;
        // Text that is not a number counts as -1 and is refused for all three fields. A positive
        // answer is accepted only for the overlap.
        if (answer != 0 && (id != overlap || answer < 0)) return refuse(id);
        // For the depth, this is the place where the mark goes, now that the value is valid.
        forgetEdited(id);
        setBar(item(percentage->spin), percentage->least, percentage->most, percentage->get(graph()));
        showChange();
    }

    // Handles two kinds of bars: the arrow buttons beside the percentages, and the bars for the 3D
    // view. Ids in neither table are ignored.
    void scroll(int id, int code, int position) override {
        constexpr int step = 5;
        const auto percentage = std::ranges::find(percentages, id, &Percentage::spin);
        if (percentage != std::end(percentages)) {
            if (code != scrollLineUp && code != scrollLineDown) return;
            // The upper arrow makes the number larger, although scrolling up normally means a
            // smaller position. An overlap of 20 becomes 25.
            const int by = code == scrollLineUp ? step : -step;
            if (percentage->set(graph(), percentage->get(graph()) + by) < 0) return;
            showPercentage(*percentage);
            return showChange();
        }
        const auto bar = std::ranges::find(viewBars, id, &ViewBar::bar);
        if (bar == std::end(viewBars)) return;
        const int now = graph().*bar->setting;
        // For an elevation of 40, a line down asks for 45 and a page down for 50. A dragged bar
        // gives a position, which place() turns back into a value. Other codes, such as those sent
        // during the drag, give nothing and end below.
        const std::optional<int> wanted = code == scrollLineUp     ? std::optional(now - bar->line)
                                          : code == scrollLineDown ? std::optional(now + bar->line)
                                          : code == scrollPageUp   ? std::optional(now - bar->page)
                                          : code == scrollPageDown ? std::optional(now + bar->page)
                                          : code == scrollThumb    ? std::optional(bar->place(position))
                                                                   : std::nullopt;
        if (!wanted || bar->set(graph(), *wanted) < 0) return;
        // A Windows scroll bar does not move its thumb by itself, so it is set from the graph
        // after each accepted step.
        showView(*bar);
        showChange();
    }

    // Returns 0, or the id of the field that has no valid number. Settings stored before that
    // field stay in the working graph.
    int store() override {
        BGR_SetSeriesSort(graph(), chosen(seriesSort));
        BGR_SetCategorySort(graph(), chosen(categorySort));
        BGR_SetLegend(graph(), chosen(legend));
        const std::optional<int> spacing = number(gap), overlapping = number(overlap);
        if (!spacing) return gap;
        BGR_SetGap(graph(), *spacing);
        const bool hasOverlap = graph().barsMayOverlap();
        // The field is disabled if the bars cannot overlap. Its text must not stop the user then,
        // so it is checked only for charts that use it.
        if (hasOverlap && !overlapping) return overlap;
        if (hasOverlap) BGR_SetOverlap(graph(), *overlapping);
        // Set again here, because the user may confirm the dialog while the focus is still in the
        // title.
        BGR_SetTitle(graph(), text(title));
        return 0;
    }

    // Copies all axes, too, so the graph of the sheet gets them as they are in the working graph,
    // even if their own pages were never opened.
    void apply() override {
        grCopyMainSettings(graph(), *sheet_->graph);
        grCopyView(graph(), *sheet_->graph);
        for (const GraphAxis axis : allKinds<GraphAxis>) grCopyAxis(graph(), *sheet_->graph, axis);
    }
};

}  // namespace

const DialogTemplate chartPageForm = {u"Graph", graphPageWidth, graphPageHeight, items};

std::shared_ptr<GraphPage> grMakeChartPage(GraphSheet& sheet) {
    // The form contains a control of the class `galleryClass`. Windows cannot create a control
    // whose class is not registered, so this has to happen before the page is opened.
    registerGallery();
    return std::make_shared<ChartPage>(sheet);
}
