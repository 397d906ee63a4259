// Describes the objects of a report for design tools, with a C record for each object. For each kind of object there is
// a table of the members that its record has. Most members are copied from the attribute with the same name. Some kinds
// also have a function that sets the other members.
#pragma once

#include "engine/info/records.h"
#include "engine/model/object.h"

struct InfoOfKind {
    InfoRecord record;
    // Sets the members that are not copied from an attribute. Null if there is nothing to set.
    void (*finish)(void* record, VX_INSTANCE& instance, const VX_GOB& object, InfoArena& arena);
};
const InfoOfKind& infoOf(ObjectKind kind);

int infoTypeOf(const Attr& expression);  // the type of the result: 2 number, 3 date or datetime, 5 time, otherwise 1
