// The texts of items: as a cell shows them, and as the user edits them.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/expr/delegates.h"
#include "engine/model/column_object.h"

// The text that a cell shows, or the value if the cell shows a check box or radio buttons. Rows count from 0. If there
// is no such row, the text is empty.
DisplayText shownText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// Returns the value of an item in the display format of `column`, or in query mode the condition. If the code table of
// the column contains the value, returns the text that this table shows for it. vxDropDownItemDisplayText() takes the
// text from the report that lists the choices instead. If only the number of a column is passed, the format is that of
// the first object that shows the column.
DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);
DisplayText vxItemDisplayText(VX_INSTANCE& instance, int row, int column);
DisplayText vxDropDownItemDisplayText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

// The value of an item as a text to edit, or in query mode the condition. This is the stored value, not the text that a
// code table or another list of choices shows for it. For check boxes and radio buttons, it is written as in their code
// table (CodeTable::Entry::stored). For null, the text is empty.
Text vxItemEditText(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

// The text of an item for other applications, such as spreadsheets. Dates are written as 2031-08-09, unless the edit
// style has a format of its own.
Text textToExchange(VX_INSTANCE& instance, int row, const VX_GOB_COLUMN& column);

Value itemValue(const VX_INSTANCE& instance, int row, int column);

// Returns the texts of items for expressions. engine/edit derives a class from this one, which also returns the text
// that the user is typing.
struct ItemTextDelegate : ExprEditDelegate {
    Text itemText(VX_INSTANCE& instance, int row, int column) override;
};
void startItems(VX_INSTANCE& instance);
