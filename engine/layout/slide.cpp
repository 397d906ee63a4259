// Objects that slide to the left or up, into the space that other objects leave.
//
// The definition fixes which neighbours can make an object slide. How far the object slides is computed for each row,
// from the neighbour whose content reaches farthest to the right or down. For example, if the text of this neighbour
// ends 10 pixels to the left of the neighbour's designed right edge, the object slides 10 pixels to the left, too. If
// this neighbour is drawn farther to the right or down than designed, the object moves in that direction instead. If a
// neighbour above is empty, the object can move up to the top of this neighbour (see Hole).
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

// Returns the plan of a band: which objects make others slide. Keep the returned pointer as long as the plan is used.
// Expressions may run code that changes the definition, and so discards the plan.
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

// The farthest edge of an object's neighbours, and how far this edge is from its designed position. The distance is 0
// if there are no neighbours.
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
    if (place >= plan->size()) return designed;  // the program has just destroyed objects
    for (const std::size_t other : (*plan)[place].left) {
        if (!isVisible(other)) continue;
        const EvaluationRow scope(instance_, rowOf(other));
        const int left = vxGetObjectX(instance_, object(other)), width = vxGetObjectWidth(instance_, object(other));
        const int content = vxGetObjectAutoWidth(instance_, object(other), rowOf(other));
        const bool isDrawnWhole = object(other).kind == ObjectKind::text;  // text can also be drawn beyond its box
        edge.meet(x(other) + (isDrawnWhole ? content : std::min(content, width)), left + width);
    }
    return designed + edge.moved();
}

// The gap that an empty object leaves. The first sliding object below the gap moves up to `top`, and those further down
// move by the same distance. An object moves less if it would otherwise come closer to the objects above it than in the
// definition.
struct Hole {
    int top, designedBelow;  // `designedBelow` is the designed top of the first sliding object below.
    auto operator<=>(const Hole&) const = default;
};

// Whether an object has no content and leaves a gap. For labels, the result of isVisible() is ignored: it is false for
// every empty object, because no part of the object is within the label.
bool ObjectBoxes::isEmpty(std::size_t place) {
    if (place >= boxes_.size() || !object(place).heightAutosize) return false;
    if (!isVisible(place) && !isLabelReport(instance_)) return false;
    const EvaluationRow scope(instance_, rowOf(place));
    return height(place) == 0 && vxGetObjectHeight(instance_, object(place)) > 0 && isShown(instance_, object(place));
}

int ObjectBoxes::slidUp(std::size_t place, int designed) {
    FarthestEdge edge;
    std::optional<Hole> lowest;
    int nearest = 0;  // designed bottom of the nearest object above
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
