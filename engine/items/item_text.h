// Items as people see them in a cell, and as they type them.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/expr/delegates.h"
#include "engine/model/column_object.h"

// Rows count from 0. A row that is not there shows nothing.
DisplayText shownText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);  // by its edit style

// With the format of the object, or of the first one that shows the column, and through its code table or the report
// that lists its choices.
DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);
DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, int column);
DisplayText vxDropDownItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

// What an edit holds while nobody typed; of check boxes and radio buttons the code, as it is written. Null is an empty
// text.
Text vxItemEditText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

// The same for other programs, with dates that are read alike in every region.
Text textToExchange(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

Value itemValue(const VX_INSTANCE& instance, int row, int column);

// Lets the expressions of an instance ask for what its items show. A window knows more.
struct ItemTextDelegate : ExprEditDelegate {
    Text itemText(VX_INSTANCE& instance, int row, int column) override;
};
void startItems(VX_INSTANCE& instance);
