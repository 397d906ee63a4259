// Values that programs give to scripts and reports.
#pragma once

#include "engine/automation/path.h"
#include "orvex/automation.h"

// A PathMistake when its parts do not suit each other. What it points to is copied.
PathValue fromProgram(const VX_PATH_VALUE& given, int depth = 0);
