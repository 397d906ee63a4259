// Finds what requests and statements name, such as `orvex.zoom`, `price.color` or `#2.coltype`.
//
// A name means the object with this name. If there is none, it means a column of the table. There is one exception: if
// a computed field and a column have the same name, `.id` returns the number of the column.
//
// If a column is found by its number, TakenName::object is the VX_GOB_COLUMN that shows it. If a column is found by its
// name, TakenName::object is null.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/column_object.h"
#include "platform/text/scanner.h"

#include <string>

std::u16string nameIn(const Token& token);                          // in lower case, and cut off after 127 characters
int columnCalled(VX_INSTANCE& instance, std::u16string_view name);  // returns its number, or 0 if there is none
// Reads a name, or a number such as "#2", which can be that of a removed column. Returns 0 if there is no such column,
// and -1 if there is neither a name nor a number.
int takeColumn(Scanner& scanner, VX_INSTANCE& instance);

struct TakenName {
    enum class Kind : std::uint8_t {
        nothing,  // there is no name
        wrong,    // nothing has this name, or it is incomplete
        word,     // a word without a period
        report,   // "orvex."
        object,
        column,
    };
    Kind kind = Kind::nothing;
    std::u16string attribute;  // in lower case; contains the word itself if `kind` is `word`
    VX_GOB* object = nullptr;
    int column = 0;  // also set if `object` is a VX_GOB_COLUMN
};
TakenName takeName(Scanner& scanner, VX_INSTANCE& instance);

// An attribute that was found, and the owner of its value. A VX_GOB_COLUMN also has the attributes of the column that
// it shows. The owner of these attributes is the column, and not the object.
struct FoundAttribute {
    Subject subject;
    const AttributeEntry* entry = nullptr;  // null if there is no such attribute
    int index = 0;                          // the number in parentheses after the name
};
FoundAttribute findAttribute(VX_INSTANCE& instance, const TakenName& name);

// Finds an attribute of the report itself. A report can have several headers, and groups have headers and trailers of
// their own. `header.color` is for the first header of the report. `header[2].color` and `header.color[2]` are for its
// second header. `header.1.color` and `trailer.1.color` are for the header and the trailer of the first group.
FoundAttribute findReportAttribute(VX_INSTANCE& instance, Scanner& scanner, std::u16string_view name);

// The band in the same position as a band of another report. Null if there is none. A crosstab and its definition
// usually have the same bands.
VX_BAND* bandLike(VX_INSTANCE& instance, VX_INSTANCE& other, const VX_BAND& ofOther);

// The column that an object shows, also if it is a column of large objects. 0 if there is none.
int columnShownBy(const VX_GOB& object);
VX_GOB_COLUMN* objectShowing(VX_INSTANCE& instance, int column);  // null if there is none
int rowCountOf(const VX_INSTANCE& instance);
