// The records of objects. For each kind there is a table of members. Some kinds also have a function, which sets
// members without an attribute.
#pragma once

#include "engine/info/records.h"
#include "engine/model/object.h"

struct InfoOfKind {
    InfoRecord record;
    // Sets members without an attribute. Null if there is nothing to set.
    void (*finish)(void* record, VX_INSTANCE& instance, const VX_GOB& object, InfoArena& arena);
};
const InfoOfKind& infoOf(ObjectKind kind);

int infoTypeOf(const Attr& expression);  // the type of the result: 1 text, 2 number, 3 date or datetime, 5 time
