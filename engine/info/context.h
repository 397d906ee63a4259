// Lets a design tool go through a report: band by band, object by object, column by column.
//
// The tool keeps its position in a VX_INFO_CONTEXT (include/orvex/info.h). The report may change between two steps. If
// the current band or object no longer exists by then, there is no next object.
#pragma once

#include "engine/info/records.h"
#include "engine/model/instance.h"

void beginInfo(VX_INSTANCE& instance, VX_INFO_CONTEXT& context);
void endInfo(VX_INFO_CONTEXT& context);
InfoArena& arenaIn(VX_INFO_CONTEXT& context);

bool nextRegion(VX_INFO_CONTEXT& context, VX_INFO_REGION& region);
bool firstRegion(VX_INFO_CONTEXT& context, VX_INFO_REGION& region);

VX_GOB* firstObject(VX_INSTANCE& instance, VX_INFO_CONTEXT& context);
VX_GOB* nextObject(VX_INSTANCE& instance, VX_INFO_CONTEXT& context);
VX_GOB* objectIn(VX_INSTANCE& instance, const VX_GOB* object);  // null if the report has no such object

bool nextColumn(VX_INSTANCE& instance, VX_INFO_CONTEXT& context, VX_INFO_COLUMNDEF& record);
const InfoRecord& infoOfTableColumn();

// Returns a record with the sort keys, or null if there are none.
const VX_INFO_SORT* infoOf(const VX_SORT_KEYS& sort, InfoArena& arena);
