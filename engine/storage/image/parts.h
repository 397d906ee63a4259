// Writes and reads the parts of a report. The number 0 stands for a part that does not exist.
#pragma once

#include "engine/layout/dependencies.h"
#include "engine/storage/image/records.h"

struct VX_GOB_COLUMN;

// bands.cpp: bands and groups
BlockId copyBands(ReportWriter& out, std::span<VX_BAND* const> bands);  // as a chain
BlockId copyGroups(ReportWriter& out);
void readBand(ReportReader& in, const InBlock& block, VX_BAND& band);
void readHeaders(ReportReader& in, const InBlock& first);
// Makes all groups before any of them is read, because expressions may refer to any group.
std::vector<InBlock> makeGroups(ReportReader& in, const InBlock& first);
void readGroups(ReportReader& in, std::span<const InBlock> blocks);

// objects.cpp
BlockId copyObjects(ReportWriter& out, std::span<const std::unique_ptr<VX_GOB>> objects);
std::vector<std::unique_ptr<VX_GOB>> readObjects(ReportReader& in, InBlock next);
BlockId copyDependents(ReportWriter& out,
                       std::vector<Dependent> dependents);  // for other readers; ours does not need them

// table.cpp
BlockId copyTable(ReportWriter& out);
void readColumns(ReportReader& in, const InBlock& table);  // reads the columns, which expressions and objects need
// Reads everything else; call this after the objects were read.
void readTable(ReportReader& in, const InBlock& table);

// exports.cpp
void fillExports(ReportWriter& out, const OutBlock& report);
void readExports(ReportReader& in, const InBlock& report);
