#include "engine/graph/life.h"

#include <mutex>
#include <unordered_map>

namespace {

struct Known {
    std::weak_ptr<CgrGraph> graph;
    std::shared_ptr<CgrGraph> kept;
};

// Each thread can work with its own charts. All threads share this list of handles.
struct Registry {
    std::mutex lock;
    GraphHandle last = 0, lastMade = 0;
    std::unordered_map<GraphHandle, Known> alive;
};

Registry& registry() {
    static Registry* const only = new Registry;  // never destroyed, because programs may destroy charts while they exit
    return *only;
}

// Far above the handles of windows and reports, so that they cannot be confused
constexpr GraphHandle handleBase = GraphHandle{1} << 41;

GraphHandle add(Registry& all, const std::shared_ptr<CgrGraph>& graph) {
    if (graph->outside.handle == 0) graph->outside.handle = handleBase + ++all.last;
    all.alive.try_emplace(graph->outside.handle, Known{graph, nullptr});
    return graph->outside.handle;
}

}  // namespace

CgrOutside::~CgrOutside() {
    if (handle == 0) return;
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    all.alive.erase(handle);
}

GraphHandle grKeepGraph(std::shared_ptr<CgrGraph> graph) {
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    all.lastMade = add(all, graph);
    all.alive.at(all.lastMade).kept = std::move(graph);
    return all.lastMade;
}

GraphHandle grHandleOf(const std::shared_ptr<CgrGraph>& graph) {
    if (!graph) return 0;
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    return add(all, graph);
}

void grNoteMade(const std::shared_ptr<CgrGraph>& graph) {
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    all.lastMade = add(all, graph);
}

std::shared_ptr<CgrGraph> grFindGraph(GraphHandle handle) {
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    const auto found = all.alive.find(handle);
    return found == all.alive.end() ? nullptr : found->second.graph.lock();
}

bool grDestroyGraph(GraphHandle handle) {
    std::shared_ptr<CgrGraph> graph;  // destroyed after the lock was released
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    const auto found = all.alive.find(handle);
    if (found == all.alive.end() || !found->second.kept) return false;
    graph = std::move(found->second.kept);
    all.alive.erase(found);
    return true;
}

GraphHandle grLastGraph() {
    Registry& all = registry();
    const std::lock_guard guard(all.lock);
    return all.lastMade;
}
