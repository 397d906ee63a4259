// The records of objects. For each kind there is a table of members, and a function for members without an attribute.
#pragma once

#include "engine/info/records.h"
#include "engine/model/object.h"

struct InfoOfKind {
    InfoRecord record;
    // Sets the members without an attribute. Null if the record has none.
    void (*finish)(void* record, VX_INSTANCE& instance, const VX_GOB& object, InfoArena& arena);
};
const InfoOfKind& infoOf(ObjectKind kind);

int infoTypeOf(const Attr& expression);  // the type of its result: 1 text, 2 number, 3 date or datetime, 5 time
