// Statements of Modify that change what a report consists of:
//
//     create text(band=header text="Fruits" ...)      destroy title
//     create tablecolumn(type=long name=stock ...)    destroy column stock
//     table(column=(type=char(10) name=fruit ...) retrieve="..." ...)
#pragma once

#include "engine/props/modify_request.h"

// These functions are called after the first word of the statement has been read.
Outcome createStatement(ModifyRequest& change);
Outcome destroyStatement(ModifyRequest& change);
Outcome tableStatement(ModifyRequest& change);

// Removes an object from the report. The memory of the object is kept until no operation works with the report any
// more.
void destroyObject(ModifyRequest& change, VX_GOB& object);
