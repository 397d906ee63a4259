// How requests and statements name what they read and change: `orvex.zoom`, `price.color`, `#2.coltype`.
//
// A name belongs to an object first, then to a column of the table. A column that is found by its own name is addressed
// without the object that shows it; one that is found by its number, with it.
#pragma once

#include "engine/compiler/attributes/schema.h"
#include "engine/model/column_object.h"
#include "platform/text/scanner.h"

#include <string>

std::u16string nameIn(const Token& token);                          // lower case, cut where names end
int columnCalled(VX_INSTANCE& instance, std::u16string_view name);  // its number, 0 for none
int takeColumn(Scanner& scanner, VX_INSTANCE& instance);  // by name or as #2: 0 when there is none, -1 for neither

struct TakenName {
    enum class Kind : std::uint8_t {
        nothing,  // there is no name
        wrong,    // nothing is called so
        word,     // without a period
        report,   // "orvex."
        object,
        column,
    };
    Kind kind = Kind::nothing;
    std::u16string attribute;  // lower case; or the word
    VX_GOB* object = nullptr;
    int column = 0;  // also of an object that shows one
};
TakenName takeName(Scanner& scanner, VX_INSTANCE& instance);

// The row of an object or column, and whose value it is: an object answers and changes the values of its column too.
struct FoundAttribute {
    Subject subject;
    const AttributeEntry* entry = nullptr;  // none: there is no such attribute
    int index = 0;                          // in parentheses behind the name
};
FoundAttribute findAttribute(VX_INSTANCE& instance, const TakenName& name);

// Finds an attribute of the report itself. Bands have more names than the others: `header.color` is the first one,
// `header[2].color` or `header.color[2]` the one of a level, `header.1.color` and `trailer.1.color` belong to groups.
FoundAttribute findReportAttribute(VX_INSTANCE& instance, Scanner& scanner, std::u16string_view name);

// The band that stands where another report has one, or null: a crosstab and its definition have the same.
VX_BAND* bandLike(VX_INSTANCE& instance, VX_INSTANCE& other, const VX_BAND& ofOther);

int columnShownBy(const VX_GOB& object);                          // also by the ones for large objects; 0 for none
VX_GOB_COLUMN* objectShowing(VX_INSTANCE& instance, int column);  // or null
int rowCountOf(const VX_INSTANCE& instance);
