// What people choose from in a column: the texts of its code table, or the rows of another report, where one column is
// shown and another one is stored.
//
// The room that has the lists keeps these reports; until then a column shows what it stores.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"

#include <memory>
#include <optional>

class DropDownSource {
public:
    struct Entry {
        Text shown, stored;  // not given for null
    };
    virtual ~DropDownSource() = default;

    // The list, from 0
    virtual int count() const = 0;
    virtual Entry entry(int number) const = 0;

    // From what is stored to what is shown, and back. What no entry has stands for itself.
    virtual Text shownFor(const Text& stored) const = 0;
    virtual Text storedFor(const Text& shown) const = 0;
};

// For a cell; rows count from 0. Null: what is typed there is what is stored. It is made for one question or a few.
std::unique_ptr<DropDownSource> choicesOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// The reports behind columns. One that lacks the column to show is chosen from by what is stored, and the other way
// round.

VX_INSTANCE* listReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);  // opened when first asked for; or null

enum class DropDownColumn : std::uint8_t { shown, stored };

bool hasDropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which);

// Rows that a filter of the list hides cannot be chosen, but the items that hold their values go on to show them.
struct ListedRow {
    int row = -1;  // from 0 in its buffer; -1 for none
    bool isHidden = false;
    bool exists() const { return row >= 0; }
};
// The first row whose column holds what the text says, of those that can be chosen if there is one.
ListedRow listedRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which, std::u16string_view text);
// The first such row among those that can be chosen; -1 for none.
int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text);

// Forgets which rows hold which texts. Call when the column is removed or gets another list.
void forgetListedRows(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// The text of a row in the drop-down report. Not given for null.
Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, ListedRow row);

// Its value, where that is of this type; nothing otherwise.
std::optional<Value> dropDownValue(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which,
                                   ListedRow row, ColumnType type);

// What has to be stored for a text that is shown. A text that no row shows stands for itself.
Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
