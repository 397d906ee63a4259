// The objects of a dynamic crosstab, each copied from the one that the definition has for it.
#pragma once

#include "engine/crosstab/cells.h"
#include "engine/crosstab/page_columns.h"
#include "engine/props/modify_request.h"

#include <string>
#include <string_view>

// The table has its columns by now, and the bands are there.
void copyObjects(ModifyRequest& change, VX_INSTANCE& definition, const DefinedPage& page, const CrosstabCells& cells);

std::u16string withNumber(std::u16string_view name, int number);  // of a further copy
