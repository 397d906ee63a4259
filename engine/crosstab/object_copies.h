// Makes the objects of a dynamic crosstab. Each is a copy of an object in the definition.
#pragma once

#include "engine/crosstab/cells.h"
#include "engine/crosstab/page_columns.h"
#include "engine/props/modify_request.h"

#include <string>
#include <string_view>

// Copies the objects of the definition into the crosstab. Call this when the crosstab has its bands, and its table has
// all columns.
void copyObjects(ModifyRequest& change, VX_INSTANCE& definition, const DefinedPage& page, const CrosstabCells& cells);

// Returns the name for a further copy of an object or a table column: `name` with the number at its end, such as
// price_2.
std::u16string withNumber(std::u16string_view name, int number);
