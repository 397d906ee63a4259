// Statements of Modify that change what a report consists of:
//
//     create text(band=header text="Fruits" ...)      destroy title
//     create tablecolumn(type=long name=stock ...)    destroy column stock
//     table(column=(type=char(10) name=fruit ...) retrieve="..." ...)
#pragma once

#include "engine/props/modify_request.h"

// From behind the word on.
Outcome createStatement(ModifyRequest& change);
Outcome destroyStatement(ModifyRequest& change);
Outcome tableStatement(ModifyRequest& change);

// Removes an object, and what others know of it.
void destroyObject(ModifyRequest& change, VX_GOB& object);
