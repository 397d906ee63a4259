/*
 * Converts the bands and groups of a report into linked blocks of an image and back. For writing,
 * copyGroups() uses copyBands() for the header and trailer of each group. For reading,
 * makeGroups() has to run first, because readGroups() finds the group for each block by its
 * position. Both directions use the same fixed offsets, so a change on one side needs the same
 * change on the other.
 */
#include "engine/expr/node.h"
#include "engine/storage/image/parts.h"

#include <algorithm>

namespace {

constexpr int bandSize = 64, groupHead = 40;

void fillBand(ReportWriter& out, const OutBlock& block, VX_BAND& band) {
    const VX_INSTANCE& instance = out.instance;
    // Bands are told apart by their address, so the band has to be the one inside the instance and
    // not a copy of it.
    const auto isIn = [&](const auto& group) { return &band == &group->header || &band == &group->trailer; };
    const bool repeats = &band == &instance.detail || &band == &instance.summary;
    block.set(16, copyObjects(out, band.objects));
    // copyObjects() has to come first: at() throws if the last object is not yet known by its
    // address.
    if (!band.objects.empty()) block.set(20, out.image.known.at(band.objects.back().get()));
    out.fill(block, bandLayout(), &band);
    block.set(44, static_cast<std::int16_t>(band.level));
    block.set(46, std::uint16_t{repeats});
    // This is 1 for a band outside all groups, and also if there are no groups at all.
    block.set(48, std::uint16_t{std::ranges::none_of(instance.groups, isIn)});
}

}  // namespace

BlockId copyBands(ReportWriter& out, std::span<VX_BAND* const> bands) {
    std::vector<OutBlock> blocks;
    for (VX_BAND* band : bands) {
        if (!band) continue;
        blocks.push_back(vxSerialRefId(out.image, band, bandSize).block);
        fillBand(out, blocks.back(), *band);
    }
    return chained(blocks);
}

void readBand(ReportReader& in, const InBlock& block, VX_BAND& band) {
    if (!block) return;
    in.read(block, bandLayout(), &band);
    band.height = std::max(band.height, 0);
    band.level = block.get<std::int16_t>(44);
    // One band with a pointer is enough. Later bands cannot clear the flag.
    in.instance.hasPointers |= static_cast<bool>(band.pointer);
    for (auto& object : readObjects(in, block.block(16))) vxRegisterObject(in.context, band, std::move(object));
}

void readHeaders(ReportReader& in, const InBlock& first) {
    if (!first) return;
    readBand(in, first, in.instance.header);
    int level = 0;
    for (InBlock next = first.block(0); next; next = next.block(0)) {
        in.image.countParts(1);
        VX_BAND& header = *in.instance.furtherHeaders.emplace_back(std::make_unique<VX_BAND>());
        readBand(in, next, header);
        // The levels have to rise strictly from at least 1: 1, 2, 5 passes, but 1, 2, 2 does not.
        // This also stops a chain that runs in a circle.
        mustHold(header.level > std::exchange(level, header.level));
    }
}

// Groups

BlockId copyGroups(ReportWriter& out) {
    std::vector<OutBlock> blocks;
    for (const auto& group : out.instance.groups) {
        // With three keys the block has 40 + 4 * 3 = 52 bytes, and the keys are at 40, 44 and 48.
        const OutBlock block = newBlock(out.image, groupHead + 4 * group->keys.size());
        blocks.push_back(block);
        block.set(8, copyBands(out, std::array{&group->header}));
        block.set(12, copyBands(out, std::array{&group->trailer}));
        block.set(16, out.copySortKeys(group->sort));
        for (std::size_t i = 0; i < group->keys.size(); ++i)
            block.set(groupHead + 4 * static_cast<int>(i), out.expressions.vxSerialCopyExprNode(group->keys[i]));
        block.set(20, out.copyAggregates(group->level));
        block.set(28, static_cast<std::int16_t>(group->level));
        block.set(30, static_cast<std::int16_t>(group->keys.size()));
        block.set(32, std::uint8_t{group->newPage});
        block.set(33, std::uint8_t{group->resetPageCount});
    }
    return chained(blocks);
}

std::vector<InBlock> makeGroups(ReportReader& in, const InBlock& first) {
    std::vector<InBlock> blocks;
    for (InBlock next = first; next; next = next.block(0)) {
        in.image.countParts(1);
        const auto level = static_cast<int>(blocks.size());
        // The third group has to store level 2. A chain that runs in a circle fails here, because
        // the level of a block fits only one position.
        mustHold(next.get<std::int16_t>(28) == level);
        if (const InBlock aggregates = next.block(20)) in.expressions.aggregates[level] = aggregates;
        in.instance.groups.push_back(std::make_unique<VX_GROUP>());
        blocks.push_back(next);
    }
    return blocks;
}

void readGroups(ReportReader& in, std::span<const InBlock> blocks) {
    for (std::size_t level = 0; level < blocks.size(); ++level) {
        const InBlock& block = blocks[level];
        VX_GROUP& group = *in.instance.groups[level];
        group.level = static_cast<int>(level);
        group.keys = in.valuesAt(block, groupHead, block.get<std::int16_t>(30));
        mustHold(!group.keys.empty());
        in.readSortKeys(block, 16, group.sort);
        readBand(in, block.block(8), group.header);
        readBand(in, block.block(12), group.trailer);
        group.newPage = block.plain<std::uint8_t>(32) != 0;
        group.resetPageCount = block.plain<std::uint8_t>(33) != 0;
    }
}
