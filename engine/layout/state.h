// What the layout room keeps with an instance.
#pragma once

#include "engine/layout/layout.h"
#include "engine/layout/nested.h"
#include "engine/layout/viewport.h"
#include "platform/draw/surface.h"

#include <optional>
#include <unordered_map>
#include <vector>

// Which objects of a band make others slide, by their place in the band.
struct Neighbours {
    std::vector<std::size_t> left, above;
    std::optional<std::size_t> firstBelow;  // of those that slide up after it
};
using SlidePlan = std::vector<Neighbours>;  // for each object

struct Dependencies;        // dependencies.cpp
struct ExprLayoutDelegate;  // engine/expr

struct LayoutState {
    explicit LayoutState(VX_INSTANCE& instance);

    RowGeometry screen, preview;
    bool previewPageIsOld = true;
    RowGeometry* apart = nullptr;                   // of a print job, a picture, or a nested report within its parent
    std::uint64_t definitionChanges = 0;            // that children have to know
    ColumnsOnPages::Placer placeOnPages = nullptr;  // of a grid

    // Made when asked for, and again after the definition changed
    std::unordered_map<const VX_BAND*, std::shared_ptr<const SlidePlan>> slidePlans;
    std::unique_ptr<TabOrder> tabOrder;
    std::shared_ptr<Dependencies> dependencies;

    // Texts are measured here
    PixelSurface paper{{1, 1}};
    DeviceContext device{paper};
};

LayoutState& layoutState(VX_INSTANCE& instance);
void forgetPlaces(VX_INSTANCE& instance);  // of objects among each other

ExprLayoutDelegate& exprLayoutDelegate();

void findPreviewPage(VX_INSTANCE& instance, LayoutTarget& target);  // and the zoom, when it follows the window
