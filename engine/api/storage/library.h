// Definitions by name, and how a definition becomes a report that lives.
#pragma once

#include "engine/model/instance.h"

#include <memory>

// Takes the compiled report into the registry and joins its rooms.
VX_INSTANCE& activateReport(std::unique_ptr<VX_INSTANCE> compiled);

// What a report without a window needs before it can hold rows, compute and print.
void startWithoutWindow(VX_INSTANCE& instance);

void shareLibraries(VX_INSTANCE& from, VX_INSTANCE& with);  // the folders of one report, for another one too
