// Moves objects to another band, in front of other objects, or behind them.
#include "engine/model/column_object.h"
#include "engine/model/life.h"
#include "engine/model/names.h"
#include "engine/props/delegates.h"
#include "engine/props/modify.h"
#include "engine/props/modify_request.h"
#include "platform/text/unicode.h"

#include <algorithm>

bool vxPositionObject(VX_INSTANCE& instance, std::u16string_view name, std::u16string_view band, bool toFront) {
    VX_GOB* const named = objectNamed(instance, lowerCase(Text(name)));
    if (!named || !named->band) return false;
    VX_GOB& object = *named;
    VX_BAND& from = *object.band;
    ModifyRequest change(instance, instance, band);
    VX_BAND* const wanted = readBand(change.compile);
    VX_BAND& to = wanted ? *wanted : from;

    const auto place = std::ranges::find(from.objects, &object, &std::unique_ptr<VX_GOB>::get);
    std::unique_ptr<VX_GOB> moved = std::move(*place);
    from.objects.erase(place);
    to.objects.insert(toFront ? to.objects.end() : to.objects.begin(), std::move(moved));
    object.band = &to;
    viewOf(instance).objectChanged(instance, object);
    auto* const column = as<VX_GOB_COLUMN>(&object);
    // The Tab key reaches only columns in the detail band, because only these can be edited. So the tab order may
    // change if a column moves to another band.
    if (column && &to != &from) viewOf(instance).tabOrderChanged(instance, *column);
    checkPinned();
    change.relayoutRows = &to != &from;
    change.rebuildGrid = &to != &from && instance.isTabular();
    change.act();
    return true;
}
