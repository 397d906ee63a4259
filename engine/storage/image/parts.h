// The parts of a report, each in both directions. A part that does not exist is block 0.
#pragma once

#include "engine/layout/dependencies.h"
#include "engine/storage/image/records.h"

struct VX_GOB_COLUMN;

// bands.cpp: bands and groups
BlockId copyBands(ReportWriter& out, std::span<VX_BAND* const> bands);  // one behind the other
BlockId copyGroups(ReportWriter& out);
void readBand(ReportReader& in, const InBlock& block, VX_BAND& band);
void readHeaders(ReportReader& in, const InBlock& first);
std::vector<InBlock> makeGroups(ReportReader& in, const InBlock& first);  // expressions may name any of them,
void readGroups(ReportReader& in, std::span<const InBlock> blocks);       // so their own come later

// objects.cpp
BlockId copyObjects(ReportWriter& out, std::span<const std::unique_ptr<VX_GOB>> objects);
std::vector<std::unique_ptr<VX_GOB>> readObjects(ReportReader& in, InBlock next);
BlockId copyDependents(ReportWriter& out,
                       std::vector<Dependent> dependents);  // whoever reads an image finds them again

// table.cpp
BlockId copyTable(ReportWriter& out);
void readColumns(ReportReader& in, const InBlock& table);  // what expressions and objects need of it
void readTable(ReportReader& in, const InBlock& table);    // the rest, once the objects are there

// exports.cpp
void fillExports(ReportWriter& out, const OutBlock& report);
void readExports(ReportReader& in, const InBlock& report);
