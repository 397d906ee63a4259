// Visits the values of a report that can be expressions, except for those in the settings for exports. A value that
// several objects share is visited for each of them.
#pragma once

#include "engine/model/instance.h"

#include <functional>

void forEachValue(VX_INSTANCE& instance, const std::function<void(Attr&)>& visit);
void forEachValue(VX_INSTANCE& instance, VX_GOB& object, const std::function<void(Attr&)>& visit);
void forEachValueBesideObjects(VX_INSTANCE& instance, const std::function<void(Attr&)>& visit);
