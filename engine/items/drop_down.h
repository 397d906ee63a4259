// What people choose from in a column: the texts of its code table, or the rows of another report, where one column is
// shown and another one is stored.
//
// The room that has the lists keeps these reports; until then a column shows what it stores.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/life.h"

#include <memory>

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

// The reports behind columns

enum class DropDownColumn : std::uint8_t { shown, stored };

// The number of the column in the drop-down report; 0 when it has none of this name.
int dropDownColumn(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which);

// The first row whose column holds what the text says; -1 for none.
int vxFindDropDownRow(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, DropDownColumn which,
                      std::u16string_view text);

// The text of a row in the drop-down report. Not given for null.
Text dropDownText(VX_INSTANCE& report, const VX_GOB_COLUMN& column, DropDownColumn which, int row);

// What has to be stored for a text that is shown. A text that no row shows stands for itself.
Text vxDropDownDataOfText(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Text& text);
