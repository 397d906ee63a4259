// The choices of a column: the texts of its code table, or the rows of another report, which has a column to show and
// one to store. In query mode, the choices can also be the ways to sort by the column.
//
// engine/edit opens the reports that list choices. If a column needs such a report but there is none, the column shows
// the values that it stores.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"

#include <memory>
#include <optional>

class DropDownSource {
public:
    struct Entry {
        Text shown, stored;  // `stored` is usually not given() if the value is null
    };
    virtual ~DropDownSource() = default;

    // Entries count from 0.
    virtual int count() const = 0;
    virtual Entry entry(int number) const = 0;

    // Convert stored texts to those that are shown, and back. A text without an entry usually stays the same.
    virtual Text shownFor(const Text& stored) const = 0;
    virtual Text storedFor(const Text& shown) const = 0;
};

// Returns the choices of a cell as a list, which may be empty. Returns null if the cell has no list. Rows count from 0.
// Do not keep the object, because the choices may change.
std::unique_ptr<DropDownSource> choicesOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);

// The following functions are for reports that list the choices of a column. Such a report has a column with the texts
// to show, and one with the values to store. If it lacks one of these columns, the functions use the other one instead.
// But hasDropDownColumn() returns false for the missing one.

// The report that lists the choices of a column. It is opened when first needed. Null if there is none.
VX_INSTANCE* listReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

enum class DropDownColumn : std::uint8_t { shown, stored };

bool hasDropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which);

// A row of a list. If a filter of the list hides the row, it cannot be chosen. But items that have its value still show
// its text.
struct ListedRow {
    // The index among the rows that the filter shows or, if `isHidden` is true, among those that it hides. -1 for no
    // row.
    int row = -1;
    bool isHidden = false;
    bool exists() const { return row >= 0; }
};
// Converts a text to the type of the column `which` of the list, and finds the first row with this value. Rows that the
// filter of the list hides are only found if no other row has the value.
ListedRow listedRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which, std::u16string_view text);
// Does the same as listedRow(), but never finds hidden rows. Returns -1 if there is none.
int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text);

// Forgets which rows hold which texts. Call when the column is removed, or no longer gets its choices from a report.
void forgetListedRows(VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// Returns the text that a row has in the column `which` of the list. It is not given() if the value is null, except in
// a computed field.
Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, ListedRow row);

// Returns the value that a row has in the column `which` of the list. Returns std::nullopt if this column of the list
// is a computed field or has another type than `type`, or if there is no such row.
std::optional<Value> dropDownValue(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which,
                                   ListedRow row, ColumnType type);

// Converts a text that the list shows to the text to store. A text that the list does not show stays the same.
Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
