// Writes and reads the parts of a report in its image (blocks.h): bands, objects, the table and the settings for
// exports. Functions whose names begin with "copy" return the number of the first block that they have written, or 0 if
// there is nothing to write.
#pragma once

#include "engine/layout/dependencies.h"
#include "engine/storage/image/records.h"

struct VX_GOB_COLUMN;

// bands.cpp: bands and groups
BlockId copyBands(ReportWriter& out, std::span<VX_BAND* const> bands);  // as a chain of blocks, see chained()
BlockId copyGroups(ReportWriter& out);
void readBand(ReportReader& in, const InBlock& block, VX_BAND& band);
void readHeaders(ReportReader& in, const InBlock& first);
// Makes all groups before any of them is read, because expressions may refer to any group.
std::vector<InBlock> makeGroups(ReportReader& in, const InBlock& first);
void readGroups(ReportReader& in, std::span<const InBlock> blocks);

// objects.cpp
BlockId copyObjects(ReportWriter& out, std::span<const std::unique_ptr<VX_GOB>> objects);
std::vector<std::unique_ptr<VX_GOB>> readObjects(ReportReader& in, InBlock next);
// Writes which objects have to be repainted after a change.
BlockId copyDependents(ReportWriter& out,
                       std::vector<Dependent> dependents);  // for other programs; we compute them again after loading

// table.cpp
BlockId copyTable(ReportWriter& out);
// Reads the types of the columns, which expressions and objects need.
void readColumns(ReportReader& in, const InBlock& table);
// Reads the rest of the table. Call this after the objects were read.
void readTable(ReportReader& in, const InBlock& table);

// exports.cpp
void fillExports(ReportWriter& out, const OutBlock& report);
void readExports(ReportReader& in, const InBlock& report);
