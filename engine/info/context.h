// A design tool's way through a report: band by band, object by object, column by column.
//
// The tool holds the place where it is (VX_INFO_CONTEXT, include/orvex/info.h). Between two steps the report may
// change: what is gone by then ends the way.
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
VX_GOB* objectIn(VX_INSTANCE& instance, const VX_GOB* object);  // null when the report has no such object

bool nextColumn(VX_INSTANCE& instance, VX_INFO_CONTEXT& context, VX_INFO_COLUMNDEF& record);
const InfoRecord& infoOfTableColumn();

// What all records of sort keys look like; null without keys.
const VX_INFO_SORT* infoOf(const VX_SORT_KEYS& sort, InfoArena& arena);
