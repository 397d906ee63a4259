// Opens reports by their names, and makes live reports from compiled definitions.
#pragma once

#include "engine/model/instance.h"

#include <memory>

// Registers a compiled report, and connects the subsystems that work with it.
VX_INSTANCE& activateReport(std::unique_ptr<VX_INSTANCE> compiled);

// Starts a report without a window. Its rows are sorted, filtered and grouped. It shows no messages as long as it has
// no window.
void startWithoutWindow(VX_INSTANCE& instance);

// Makes `with` look for other reports in the same folders as `from`, if `from` has any.
void shareLibraries(VX_INSTANCE& from, VX_INSTANCE& with);
