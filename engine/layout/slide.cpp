// Objects that slide into the room that others leave, to the left or up.
//
// Which neighbours an object follows is fixed by the definition. How far it slides is found for each row: as far as
// the neighbour that reaches farthest stays behind its designed edge.
#include "engine/layout/autosize.h"
#include "engine/layout/labels.h"
#include "engine/layout/state.h"
#include "engine/model/evaluation_row.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

namespace {

Neighbours neighboursOf(const VX_BAND& band, const VX_GOB& sliding) {
    Neighbours found;
    const Rect own = designedRect(sliding);
    bool someGrow = false;
    for (std::size_t i = 0; i < band.objects.size(); ++i) {
        const VX_GOB& other = *band.objects[i];
        if (&other == &sliding || other.sizeToDisplay) continue;
        const Rect box = designedRect(other);
        const bool isBeside = box.bottom >= own.top && box.top <= own.bottom;
        if (sliding.slideLeft && isBeside && box.right >= 0 && box.right <= own.left) found.left.push_back(i);

        const bool isDirectlyAbove = box.right > own.left && box.left < own.right;
        const bool counts = sliding.slideUp == SlideUp::allAbove || isDirectlyAbove;
        if (sliding.slideUp == SlideUp::no || !counts || box.bottom < 0 || box.bottom > own.top) continue;
        found.above.push_back(i);
        someGrow |= other.heightAutosize;
    }
    if (!someGrow) found.above.clear();
    return found;
}

// Keep the answer: expressions may run code that changes the definition.
std::shared_ptr<const SlidePlan> slidePlanOf(VX_INSTANCE& instance, const VX_BAND& band) {
    std::shared_ptr<const SlidePlan>& known = layoutState(instance).slidePlans[&band];
    if (!known) {
        SlidePlan plan;
        for (const auto& object : band.objects) plan.push_back(neighboursOf(band, *object));
        const auto topOf = [&](std::size_t place) { return designedRect(*band.objects[place]).top; };
        for (std::size_t i = 0; i < plan.size(); ++i)
            for (const std::size_t other : plan[i].above)
                if (auto& first = plan[other].firstBelow; !first || topOf(i) < topOf(*first)) first = i;
        known = std::make_shared<const SlidePlan>(std::move(plan));
    }
    return known;
}

// How far the farthest edge lies from where it was designed; nothing when nobody is there.
class FarthestEdge {
public:
    void meet(int edge, int designed) {
        if (edge > farthest_) farthest_ = edge, moved_ = edge - designed;
    }
    int farthest() const { return farthest_; }
    int moved() const { return moved_; }

private:
    int farthest_ = std::numeric_limits<int>::min(), moved_ = 0;
};

}  // namespace

int ObjectBoxes::slidLeft(std::size_t place, int designed) {
    FarthestEdge edge;
    const auto plan = slidePlanOf(instance_, band_);
    if (place >= plan->size()) return designed;  // the host has just destroyed objects
    for (const std::size_t other : (*plan)[place].left) {
        if (!isVisible(other)) continue;
        const EvaluationRow scope(instance_, rowOf(other));
        const int left = vxGetObjectX(instance_, object(other)), width = vxGetObjectWidth(instance_, object(other));
        const int content = vxGetObjectAutoWidth(instance_, object(other), rowOf(other));
        const bool isDrawnWhole = object(other).kind == ObjectKind::text;  // also beyond its box
        edge.meet(x(other) + (isDrawnWhole ? content : std::min(content, width)), left + width);
    }
    return designed + edge.moved();
}

// What an empty object leaves. The first one below takes its place, or keeps the distance that was designed; the others
// come along.
struct Hole {
    int top, designedBelow;  // where the first one below was designed
    auto operator<=>(const Hole&) const = default;
};

// In a label that isn't visible, as nothing of it lies within the edges.
bool ObjectBoxes::isEmpty(std::size_t place) {
    if (place >= boxes_.size() || !object(place).heightAutosize) return false;
    if (!isVisible(place) && !isLabelReport(instance_)) return false;
    const EvaluationRow scope(instance_, rowOf(place));
    return height(place) == 0 && vxGetObjectHeight(instance_, object(place)) > 0 && isShown(instance_, object(place));
}

int ObjectBoxes::slidUp(std::size_t place, int designed) {
    FarthestEdge edge;
    std::optional<Hole> lowest;
    int nearest = 0;  // end above, as designed
    const auto plan = slidePlanOf(instance_, band_);
    if (place >= plan->size()) return designed;
    for (const std::size_t other : (*plan)[place].above) {
        const bool isEmpty = this->isEmpty(other);
        if (!isEmpty && !isVisible(other)) continue;
        const EvaluationRow scope(instance_, rowOf(other));
        const int end = vxGetObjectY(instance_, object(other)) + vxGetObjectHeight(instance_, object(other));
        nearest = std::max(nearest, end);
        const std::size_t below = *(*plan)[other].firstBelow;
        if (isEmpty && below < boxes_.size())
            lowest = std::max(lowest, {{y(other), vxGetObjectY(instance_, object(below))}});
        else
            edge.meet(y(other) + height(other), end);
    }
    if (!lowest) return designed + edge.moved();
    int end = edge.farthest();
    if (lowest->top > end) end = std::max(end, lowest->top - (lowest->designedBelow - nearest));
    return designed + end - nearest;
}
