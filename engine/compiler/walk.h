// Every value of a report that may be an expression: of its objects, bands, groups, columns, keys and settings. Values
// that objects share are visited at each place.
#pragma once

#include "engine/model/instance.h"

#include <functional>

void forEachValue(VX_INSTANCE& instance, const std::function<void(Attr&)>& visit);
void forEachValue(VX_INSTANCE& instance, VX_GOB& object, const std::function<void(Attr&)>& visit);
void forEachValueBesideObjects(VX_INSTANCE& instance, const std::function<void(Attr&)>& visit);
