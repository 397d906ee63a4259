// Where rows come from, as hosts say it in the numbers of orvex/import.h.
#pragma once

#include "engine/data/import/import.h"

Status readImportPlace(const char16_t* source, int format, ImportPlace& place);
