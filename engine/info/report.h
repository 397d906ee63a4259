// Describes a whole report, and its table (VX_TABLE), for design tools. Each is described by one C record.
#pragma once

#include "engine/info/records.h"
#include "engine/model/instance.h"

void giveReport(VX_INSTANCE& instance, VX_INFO_ORVEX& record, InfoArena& arena);
void giveTable(VX_INSTANCE& instance, VX_INFO_TABLE& record, InfoArena& arena);
const InfoRecord& infoOfReport();
