// Values that programs pass to scripts and reports
#pragma once

#include "engine/automation/path.h"
#include "orvex/automation.h"

// Copies a value with everything to which it points. Throws PathMistake if its parts do not fit together.
PathValue fromProgram(const VX_PATH_VALUE& given, int depth = 0);
