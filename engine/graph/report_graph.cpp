#include "engine/graph/report_graph.h"

#include "engine/compiler/walk.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/data/shown_rows.h"
#include "engine/graph/data.h"
#include "engine/graph/life.h"
#include "engine/graph/report_rows.h"
#include "engine/graph/report_settings.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/notify/notify.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

// What a chart was made from, to find out whether it has to be made again. `rows` and `row` are only set if the report
// is nested, or if showsAllRows() returns false.
struct ChartSource {
    std::vector<Attr> values;  // the attributes of the object
    std::weak_ptr<RowSet> set;
    StateOfRows state;
    RowRange rows;
    int row = 0;
};

struct GraphState {
    struct Kept {
        std::shared_ptr<CgrGraph> graph;
        ChartSource source;
        double fontScale = 0;  // the result of fontScaleOf() when the fonts were made
    };
    std::unordered_map<const VX_GOB*, Kept> charts;
    std::vector<const VX_GOB*> beingMade;
    bool showsSampleData = false;
};

namespace {

GraphState& graphState(VX_INSTANCE& instance) { return instance.graphs ? *instance.graphs : instance.graphs.make(); }

std::vector<Attr> valuesOf(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    std::vector<Attr> values;
    forEachValue(instance, const_cast<VX_GOB_GRAPH&>(object), [&](Attr& value) { values.push_back(value); });
    return values;
}

// Whether the chart of an object is the same for every row for which expressions are evaluated. This is always so if
// the `range` of the object is 0. A `range` above 0 stands for all rows or for a group (see rowsInRange()). The
// function then returns true if these are all rows at the moment, and no attribute is an expression except those for
// the data.
bool showsAllRows(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, const std::vector<Attr>& values) {
    if (object.range == 0) return true;
    const Attr* const ofRows[] = {&object.category.data, &object.series.data, &object.values.data};
    const auto asksForRow = [&](const Attr& value) {
        return value && value->tree && std::ranges::none_of(ofRows, [&](const Attr* data) { return *data == value; });
    };
    return object.range > 0 && rowsInRange(instance, object.range) == RowRange{0, instance.rows.set->count()} &&
           std::ranges::none_of(values, asksForRow);
}

ChartSource sourceOf(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    ChartSource source = {valuesOf(instance, object), instance.rows.set, stateOfRows(instance), {}, 0};
    if (!isNestedChild(instance) && showsAllRows(instance, object, source.values)) return source;
    source.rows = rowsInRange(instance, std::max(object.range, -1));
    source.row = instance.evaluationRow();
    return source;
}

bool isSame(const ChartSource& a, const ChartSource& b) {
    return a.set.lock() == b.set.lock() && a.state == b.state && a.rows == b.rows && a.row == b.row &&
           std::ranges::equal(a.values, b.values, {}, &Attr::get, &Attr::get);
}

bool showsSampleData(VX_INSTANCE& instance) {
    const VX_INSTANCE* asked = &instance;
    if (isNestedChild(instance)) {
        if (instance.rows.set->count() > 0) return false;
        asked = instance.nest->parent;
    }
    return asked->graphs && asked->graphs->showsSampleData;
}

// Marks a chart as being made. The program is notified of a new chart, and can have the report painted while it handles
// this event. Painting the report must not make the same chart again.
class Making {
public:
    Making(GraphState& state, const VX_GOB& object) : state_(state) { state.beingMade.push_back(&object); }
    ~Making() { state_.beingMade.pop_back(); }
    Making(const Making&) = delete;
    Making& operator=(const Making&) = delete;

private:
    GraphState& state_;
};

void build(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, CgrGraph& graph) {
    applySettings(instance, object, graph);
    if (showsSampleData(instance)) {
        const bool hasSeries = object.series.data && !object.series.data->items.empty();
        grCreateSampleData(graph, hasSeries ? SampleData::threeSeries : SampleData::oneSeries);
    } else {
        addRows(instance, object, graph);
    }
}

}  // namespace

std::shared_ptr<CgrGraph> vxGraphGobBuildGraph(VX_INSTANCE& instance, const VX_GOB_GRAPH& object, Size size) {
    GraphState& state = graphState(instance);
    if (std::ranges::find(state.beingMade, &object) != state.beingMade.end()) return nullptr;
    const Operation operation(instance);
    const Making making(state, object);
    const double fontScale = fontScaleOf(instance);
    ChartSource source = sourceOf(instance, object);
    GraphState::Kept& kept = state.charts[&object];
    if (kept.graph && isSame(kept.source, source)) {
        if (kept.fontScale != fontScale) {
            applyFontHeights(instance, object, *kept.graph);
            kept.graph->changed.printed = true;
        }
        kept.fontScale = fontScale;
        return kept.graph;
    }
    auto graph = std::make_shared<CgrGraph>(size, instance.hostContext);
    grNoteMade(graph);
    build(instance, object, *graph);
    state.charts[&object] = {graph, std::move(source), fontScale};
    vxNotifyHost(instance, VX_EVENT_GRAPH_CREATED, {object.name});
    // The program may have changed the object in this event. Such changes take effect in the next chart. They must not
    // make this chart outdated, because then it would be made again, and the program notified again.
    const auto found = state.charts.find(&object);
    if (found != state.charts.end() && found->second.graph == graph)
        found->second.source.values = valuesOf(instance, object);
    return graph;
}

std::shared_ptr<CgrGraph> graphOf(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    if (!instance.graphs) return nullptr;
    const auto found = instance.graphs->charts.find(&object);
    return found == instance.graphs->charts.end() ? nullptr : found->second.graph;
}

std::shared_ptr<CgrGraph> vxGraphByName(VX_INSTANCE& instance, const char16_t* name) {
    constexpr std::size_t longestName = 49;
    if (!name || isNestedChild(instance)) return nullptr;
    const Text key = lowerCase(Text(std::u16string_view(name).substr(0, longestName)));
    const auto* object = as<VX_GOB_GRAPH>(objectNamed(instance, key));
    const std::shared_ptr<CgrGraph> shown = object ? graphOf(instance, *object) : nullptr;
    if (!shown) return nullptr;
    const int lastRow = std::max(0, instance.rows.set->count() - 1);
    const EvaluationRow same(instance, std::clamp(instance.graphs->charts.at(object).source.row, 0, lastRow));
    const std::shared_ptr<CgrGraph> now = vxGraphGobBuildGraph(instance, *object, shown->size);
    return now ? now : shown;  // `now` is null while the chart is being made, for example during the event about it
}

void vxGraphGobFreeGraphs(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    if (instance.graphs) instance.graphs->charts.erase(&object);
}

void vxFreeAllGraphGobGraphs(VX_INSTANCE& instance) {
    if (instance.graphs) instance.graphs->charts.clear();
}

void setGraphSampleData(VX_INSTANCE& instance, bool isShown) {
    graphState(instance).showsSampleData = isShown;
    vxFreeAllGraphGobGraphs(instance);
}
