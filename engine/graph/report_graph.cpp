#include "engine/graph/report_graph.h"

#include "engine/compiler/walk.h"
#include "engine/data/nest.h"
#include "engine/data/shown_rows.h"
#include "engine/graph/data.h"
#include "engine/graph/report_rows.h"
#include "engine/graph/report_settings.h"
#include "engine/notify/notify.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

struct GraphState {
    struct Kept {
        std::shared_ptr<CgrGraph> graph;
        std::vector<Attr> madeOf;  // the values of the object
        std::weak_ptr<RowSet> rows;
        StateOfRows stateOfRows;
        double fontScale = 0;  // of the target that the fonts were made for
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

bool sameValues(const std::vector<Attr>& a, const std::vector<Attr>& b) {
    return std::ranges::equal(a, b, {}, &Attr::get, &Attr::get);
}

// The child of a nested report has other rows for each row of its parent.
bool canBeKept(const VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    return object.range == 0 && !isNestedChild(instance);
}

bool showsSampleData(VX_INSTANCE& instance) {
    const VX_INSTANCE* asked = &instance;
    if (isNestedChild(instance)) {
        if (instance.rows.set->count() > 0) return false;
        asked = instance.nest->parent;
    }
    return asked->graphs && asked->graphs->showsSampleData;
}

// The host may paint the report while it hears of a chart.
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
    GraphState::Kept& kept = state.charts[&object];
    const double fontScale = fontScaleOf(instance);
    std::vector<Attr> values = valuesOf(instance, object);
    const bool isSame = kept.graph && kept.rows.lock() == instance.rows.set &&
                        kept.stateOfRows == stateOfRows(instance) && sameValues(kept.madeOf, values);
    if (isSame && canBeKept(instance, object)) {
        if (kept.fontScale != fontScale) applyFontHeights(instance, object, *kept.graph);
        kept.fontScale = fontScale;
        return kept.graph;
    }
    auto graph = std::make_shared<CgrGraph>(size, instance.hostContext);
    build(instance, object, *graph);
    state.charts[&object] = {graph, std::move(values), instance.rows.set, stateOfRows(instance), fontScale};
    if (!isSame) vxNotifyHost(instance, VX_EVENT_GRAPH_CREATED, {object.name});
    return graph;
}

std::shared_ptr<CgrGraph> vxGraphOf(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    if (!instance.graphs) return nullptr;
    const auto found = instance.graphs->charts.find(&object);
    return found == instance.graphs->charts.end() ? nullptr : found->second.graph;
}

std::shared_ptr<CgrGraph> vxGraphByName(VX_INSTANCE& instance, const char16_t* name) {
    constexpr std::size_t longestName = 49;
    if (!name || isNestedChild(instance)) return nullptr;
    const Text key = lowerCase(Text(std::u16string_view(name).substr(0, longestName)));
    const auto found = instance.objectNames.find(key);
    const auto* object = found == instance.objectNames.end() ? nullptr : as<VX_GOB_GRAPH>(found->second);
    return object ? vxGraphOf(instance, *object) : nullptr;
}

void vxGraphGobFreeGraphs(VX_INSTANCE& instance, const VX_GOB_GRAPH& object) {
    if (instance.graphs) instance.graphs->charts.erase(&object);
}

void vxFreeAllGraphGobGraphs(VX_INSTANCE& instance) {
    if (instance.graphs) instance.graphs->charts.clear();
}

void vxSetGraphSampleData(VX_INSTANCE& instance, bool isShown) {
    graphState(instance).showsSampleData = isShown;
    vxFreeAllGraphGobGraphs(instance);
}
