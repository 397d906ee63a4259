// Values that programs pass to scripts and reports
#pragma once

#include "engine/automation/path.h"
#include "orvex/automation.h"

// Copies a value with its text or its list. Throws PathMistake if the value is not valid, for example if its kind does
// not fit its type.
PathValue fromProgram(const VX_PATH_VALUE& given, int depth = 0);
