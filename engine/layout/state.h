// The state that the layout keeps for each report. Only this folder includes this header.
#pragma once

#include "engine/layout/layout.h"
#include "engine/layout/nested.h"
#include "engine/layout/viewport.h"
#include "platform/draw/surface.h"

#include <optional>
#include <unordered_map>
#include <vector>

// The neighbours of one object in its band that matter when objects slide (see slide.cpp). `left` and `above` contain
// those that decide how far this object slides. `firstBelow` is the topmost of the objects that have this one in their
// `above`. All are indexes into the objects of the band.
struct Neighbours {
    std::vector<std::size_t> left, above;
    std::optional<std::size_t> firstBelow;
};
using SlidePlan = std::vector<Neighbours>;  // for each object of a band

struct Dependencies;        // dependencies.cpp
struct ExprLayoutDelegate;  // engine/expr

struct LayoutState {
    explicit LayoutState(VX_INSTANCE& instance);

    RowGeometry screen, preview;
    bool previewPageIsOld = true;
    // The geometry that replaces `screen` and `preview` as long as a print job, a picture, or a nested report within
    // its parent needs its own. Otherwise null.
    RowGeometry* apart = nullptr;
    std::uint64_t definitionChanges = 0;            // counts changes; nested reports are laid out again when it grows
    ColumnsOnPages::Placer placeOnPages = nullptr;  // only for grids and crosstabs, see nested.h

    // Computed when needed, and again after the definition has changed
    std::unordered_map<const VX_BAND*, std::shared_ptr<const SlidePlan>> slidePlans;
    std::unique_ptr<TabOrder> tabOrder;
    std::shared_ptr<Dependencies> dependencies;

    // Used to measure texts
    PixelSurface paper{{1, 1}};
    DeviceContext device{paper};
};

LayoutState& layoutState(VX_INSTANCE& instance);
void forgetPlaces(VX_INSTANCE& instance);  // clears slidePlans and tabOrder

ExprLayoutDelegate& exprLayoutDelegate();

// Finds the size and the margins of the preview's page, and its zoom if that follows the window.
void findPreviewPage(VX_INSTANCE& instance, LayoutTarget& target);
