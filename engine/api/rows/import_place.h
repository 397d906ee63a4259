// Converts the numbers by which programs say where imported rows come from (orvex/import.h).
#pragma once

#include "engine/data/import/import.h"

Status readImportPlace(const char16_t* source, int format, ImportPlace& place);
