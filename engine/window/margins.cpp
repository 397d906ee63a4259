#include "engine/window/margins.h"

#include "engine/layout/bands.h"
#include "engine/layout/paper.h"
#include "engine/model/units.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "engine/window/state.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

bool isAcross(MarginSide side) { return side == MarginSide::left || side == MarginSide::right; }

// The attribute and the opposite margin, by MarginSide
constexpr struct {
    std::u16string_view attribute;
    int PrintSettings::*opposite;
} settings[] = {{u"", nullptr},
                {u"orvex.print.margin.left", &PrintSettings::marginRight},
                {u"orvex.print.margin.right", &PrintSettings::marginLeft},
                {u"orvex.print.margin.top", &PrintSettings::marginBottom},
                {u"orvex.print.margin.bottom", &PrintSettings::marginTop}};

// The page in one direction, horizontal or vertical, in pixels of the preview
struct Direction {
    // The whole length, the ruler at each end, and the two margins including their rulers.
    int page, ruler, before, behind;
};

Direction directionOf(VX_INSTANCE& instance, bool across) {
    const LayoutTarget& target = targetOf(instance);
    const Size ruler = rulerSize(instance);
    return across ? Direction{target.page.width, ruler.width, target.margins.left, target.margins.right}
                  : Direction{target.page.height, ruler.height, target.margins.top, target.margins.bottom};
}

Point pointOnPage(const LayoutTarget& target, Point at) {
    return {at.x - paneOffset(target, paneAt(target, at.x)), at.y + target.scroll.pageTop};
}

int unitsFor(VX_INSTANCE& instance, int pixels, bool across) {
    const double zoom = instance.previewZoom ? instance.previewZoom / 100.0 : 1;
    const int dotsPerInch = across ? instance.devicePixelsPerInchAcross : instance.devicePixelsPerInchDown;
    const double inches = pixels / zoom / dotsPerInch;
    constexpr int many = 10000;
    const double inchesOfMany = across ? unitsToInchesX(instance, many) : unitsToInchesY(instance, many);
    return static_cast<int>(std::lround(inches * many / inchesOfMany));
}

}  // namespace

MarginSide marginAt(VX_INSTANCE& instance, Point point) {
    if (!instance.print.preview || rulerSize(instance).width == 0) return MarginSide::none;
    const Point onPage = pointOnPage(targetOf(instance), point);
    const auto find = [&](bool across, int along, int beside) {
        const Direction way = directionOf(instance, across), other = directionOf(instance, !across);
        const bool isOnRuler =
            (beside >= 0 && beside <= other.ruler) || (beside >= other.page - other.ruler && beside <= other.page);
        constexpr int reach = 2;
        if (!isOnRuler) return 0;
        if (std::abs(along - way.before) <= reach) return 1;
        return std::abs(along - (way.page - way.behind)) <= reach ? 2 : 0;
    };
    if (const int side = find(true, onPage.x, onPage.y)) return side == 1 ? MarginSide::left : MarginSide::right;
    if (const int side = find(false, onPage.y, onPage.x)) return side == 1 ? MarginSide::top : MarginSide::bottom;
    return MarginSide::none;
}

void showMarginTrack(VX_INSTANCE& instance, MarginSide side, Point at) {
    const Size client = targetOf(instance).client;
    const WindowHandle window = windowOf(instance);
    if (side == MarginSide::none) return setOverlay(window, {});
    setOverlay(window,
               {isAcross(side) ? Rect{at.x, 0, at.x + 1, client.height} : Rect{0, at.y, client.width, at.y + 1}});
}

// Sets the margin that was dragged to this point. It is limited by the opposite margin.
void vxApplyMarginDrag(VX_INSTANCE& instance, MarginSide side, Point at) {
    if (side == MarginSide::none) return;
    const bool across = isAcross(side), isFirst = side == MarginSide::left || side == MarginSide::top;
    const Direction way = directionOf(instance, across);
    const Point point = pointOnPage(targetOf(instance), at);
    const int onPage = across ? point.x : point.y;
    const int room = way.page - 2 * way.ruler - ((isFirst ? way.behind : way.before) - way.ruler);
    const int wanted = isFirst ? onPage - way.ruler : way.page - way.ruler - onPage;
    const int margin = unitsFor(instance, std::clamp(wanted, 0, std::max(0, room - 1)), across);
    // The new margin already leaves space for the opposite margin that is shown. This can differ from the opposite
    // margin in the settings: if the margins in the settings leave no space, the page is shown with other margins. So
    // limit the new margin by the opposite one in the settings, too.
    const auto& [attribute, opposite] = settings[static_cast<std::size_t>(side)];
    const int most = unitsFor(instance, way.page - 2 * way.ruler - 1, across) - instance.print.*opposite;
    windowState(instance).properties->assign(instance, attribute, std::min(margin, std::max(0, most)));
    vxNotifyHost(instance, VX_EVENT_PRINT_MARGINS_ADJUSTED);
}
