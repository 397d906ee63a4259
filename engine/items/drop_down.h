// The choices of a column: the texts of its code table, or the rows of another report, which has a column to show and
// one to store.
//
// engine/edit opens these reports. Without it, a column shows what it stores.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"

#include <memory>
#include <optional>

class DropDownSource {
public:
    struct Entry {
        Text shown, stored;  // not given() for null
    };
    virtual ~DropDownSource() = default;

    // Entries count from 0.
    virtual int count() const = 0;
    virtual Entry entry(int number) const = 0;

    // Convert stored texts to those that are shown, and back. A text without an entry stays the same.
    virtual Text shownFor(const Text& stored) const = 0;
    virtual Text storedFor(const Text& shown) const = 0;
};

// The choices of a cell. Rows count from 0. Null if typed texts are stored as they are. Do not keep the object, because
// the choices may change.
std::unique_ptr<DropDownSource> choicesOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// Reports that list the choices of a column. If a report lacks the column to show, it shows the one to store, and the
// other way round.

// The report that lists the choices of a column. It is opened when first needed. Null if there is none.
VX_INSTANCE* listReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

enum class DropDownColumn : std::uint8_t { shown, stored };

bool hasDropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which);

// A row of a list. If a filter of the list hides the row, it cannot be chosen. But items that have its value still show
// its text.
struct ListedRow {
    int row = -1;  // from 0 in its buffer; -1 for none
    bool isHidden = false;
    bool exists() const { return row >= 0; }
};
// Finds the first row with this value. Hidden rows are only found if no other row has it.
ListedRow listedRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which, std::u16string_view text);
// The same, but never finds hidden rows. Returns -1 if there is none.
int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text);

// Forgets which rows hold which texts. Call when the column is removed or gets another list.
void forgetListedRows(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// The text of a row in the list. Not given() for null.
Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, ListedRow row);

// The value of a row if it has this type, otherwise std::nullopt.
std::optional<Value> dropDownValue(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which,
                                   ListedRow row, ColumnType type);

// The text to store for one that the list shows. A text that no row shows stays the same.
Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
