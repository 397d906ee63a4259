// Makes the objects by which programs read and change how a report is exported and imported
// (include/orvex/templates.h).
#pragma once

#include "engine/model/instance.h"
#include "orvex/templates.h"

#include <memory>

std::shared_ptr<IVX_DataTemplateList> exportListsOf(VX_INSTANCE& instance);
std::shared_ptr<IVX_DataTemplateList> importListOf(VX_INSTANCE& instance, IVX_DataTemplateList& exports);
