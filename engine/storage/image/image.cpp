/*
 * Turns a compiled report into numbered blocks of bytes and back. Writing collects the registered
 * aggregates, makes the block of the report, links the blocks of bands, groups, table, settings
 * and exports to it, and ends with the appendix. Reading starts at block 1 and follows the links
 * at the same offsets. Plain members go through record layouts that both directions share, while
 * links, counts and sums are set here by hand. The aggregates must be collected before any tree is
 * written, because trees refer to them by position.
 */
#include "engine/storage/image/image.h"

#include "engine/compiler/compile.h"
#include "engine/compiler/walk.h"
#include "engine/expr/node.h"
#include "engine/expr/symbols.h"
#include "engine/model/rich_text.h"
#include "engine/storage/image/parts.h"

#include <stdexcept>

namespace {

constexpr int reportSize = 998, richTextSize = 58;
constexpr int tableAt = 28, headerAt = 32, footerAt = 36, detailAt = 40, summaryAt = 44, backgroundAt = 48,
              foregroundAt = 52, groupsAt = 56, richTextAt = 744;
constexpr int objectAggregatesAt = 308, pageAggregatesAt = 316, resultsBehind = 4;

// Writing

void collectAggregates(ReportWriter& out) {
    ImageAggregates& aggregates = out.expressions.aggregates;
    const auto add = [&](Attr& value) { aggregates.add(value); };
    const auto count = [&] { return static_cast<std::uint32_t>(aggregates.of(objectRows).size()); };
    forEachObject(out.instance, [&](VX_GOB& object) {
        // The aggregates of one object form an unbroken run in the list, so its length is taken
        // before and after the values of the object are added. If it grows from 3 to 5, the run is
        // {3, 5}: the first position and the one behind the last. An object that adds none gets no
        // entry.
        const std::uint32_t first = count();
        forEachValue(out.instance, object, add);
        if (count() > first) out.aggregateRuns[&object] = {first, count()};
    });
    forEachValue(out.instance, add);
}

BlockId copyRichText(ReportWriter& out) {
    if (!out.instance.richText) return 0;
    // This has to come before out.fill(), which takes the detail, header and footer texts from the
    // settings and not from the view.
    if (out.instance.richTextView) out.instance.richTextView->storeTexts();
    const RichTextSettings& text = *out.instance.richText;
    const OutBlock block = newBlock(out.image, richTextSize);
    out.fill(block, richTextLayout(), &out.instance);
    block.set(32, copyObjects(out, text.computes));
    block.set(36, copyObjects(out, text.columns));
    // The layout has no entry for offset 48, so the number is set by hand.
    block.set(48, std::uint16_t(out.instance.units == DisplayUnits::thousandthsOfInch ? 1000 : 2540));
    return block.id;
}

void fillBands(ReportWriter& out, const OutBlock& report) {
    VX_INSTANCE& instance = out.instance;
    std::vector<VX_BAND*> headers = {&instance.header};
    for (const auto& header : instance.furtherHeaders) headers.push_back(header.get());
    // The background and the foreground are optional, so these pointers can be null, unlike those
    // of the other bands, which are members of the report.
    report.set(backgroundAt, copyBands(out, std::array{instance.background.get()}));
    report.set(foregroundAt, copyBands(out, std::array{instance.foreground.get()}));
    report.set(headerAt, copyBands(out, headers));
    report.set(footerAt, copyBands(out, std::array{&instance.footer}));
    report.set(detailAt, copyBands(out, std::array{&instance.detail}));
    report.set(summaryAt, copyBands(out, std::array{&instance.summary}));
}

void fillSettings(ReportWriter& out, const OutBlock& report) {
    for (const SettingsLayout& settings : settingsLayouts()) {
        // If reach() finds no such group, no block is made, and readSettings() skips the group in
        // turn.
        void* owner = settings.group->place.reach(&out.instance, Purpose::look);
        if (!owner) continue;
        const OutBlock block = newBlock(out.image, static_cast<std::size_t>(settings.size));
        out.fill(block, settings.layout, owner);
        report.set(settings.offset, block.id);
    }
}

void fillReport(ReportWriter& out) {
    VX_INSTANCE& instance = out.instance;
    // The reader expects the report in block 1, so this block is made before any helper makes
    // another.
    const OutBlock report = newBlock(out.image, reportSize);
    report.set(0, std::array<char, 4>{'k', 'v', 'x', 0});
    fillBands(out, report);
    report.set(groupsAt, copyGroups(out));
    report.set(richTextAt, copyRichText(out));
    report.set(tableAt, copyTable(out));
    fillSettings(out, report);
    fillExports(out, report);
    // The room for the results is linked 4 bytes behind each list: lists at 316 and 308, results
    // at 320 and 312.
    for (const auto& [offset, range] : {std::pair{pageAggregatesAt, pageRows}, {objectAggregatesAt, objectRows}}) {
        report.set(offset, out.copyAggregates(range));
        report.set(offset + resultsBehind, out.copyRoomForResults(range));
    }
    for (const auto& [offset, change] :
         {std::pair{328, Change::rowsShown}, {332, Change::time}, {748, Change::currentRow}})
        report.set(offset, copyDependents(out, dependentsOf(instance, change)));
    out.fill(report, reportLayout(), &instance);

    int headerHeight = 0;
    for (const auto& group : instance.groups) headerHeight += group->header.height;
    report.set(60, headerHeight);
    report.set(148, static_cast<std::int16_t>(instance.groups.size()));
    report.set(268, std::int16_t{-1});  // no column is edited
    // The count has 16 bits with a sign, so it stops at 32767. Without the limit, 40000 names
    // would be stored as -25536.
    report.set(384, static_cast<std::int16_t>(std::min<std::size_t>(instance.objectNames.size(), INT16_MAX)));
}

// Reading

void readRichText(ReportReader& in, const InBlock& block) {
    if (!block) return;
    RichTextSettings& text = in.instance.richText.make();
    // This layout reaches the settings through VX_INSTANCE::richText, so the owner to pass is the
    // whole report.
    in.read(block, richTextLayout(), &in.instance);
    for (const int chain : {32, 36})
        for (auto& object : readObjects(in, block.block(chain))) {
            // The kind of an object decides where it goes, not the list in which it was stored.
            mustHold(object->kind == ObjectKind::column || object->kind == ObjectKind::compute);
            // The name is registered before the object is moved away in the next statement. If two
            // objects share a name, the first one keeps it.
            if (!object->name.empty()) in.instance.objectNames.try_emplace(object->name, object.get());
            (object->kind == ObjectKind::column ? text.columns : text.computes).push_back(std::move(object));
        }
}

void readBands(ReportReader& in, const InBlock& report) {
    VX_INSTANCE& instance = in.instance;
    readHeaders(in, report.block(headerAt));
    readBand(in, report.block(footerAt), instance.footer);
    readBand(in, report.block(detailAt), instance.detail);
    readBand(in, report.block(summaryAt), instance.summary);
    // Without a block the pointer stays null, so a report that was stored without this band is
    // read without it.
    const auto readPlane = [&](int offset, std::unique_ptr<VX_BAND>& band) {
        const InBlock block = report.block(offset);
        if (!block) return;
        band = std::make_unique<VX_BAND>();
        readBand(in, block, *band);
    };
    readPlane(backgroundAt, instance.background);
    readPlane(foregroundAt, instance.foreground);
}

void readSettings(ReportReader& in, const InBlock& report) {
    for (const SettingsLayout& settings : settingsLayouts()) {
        const InBlock block = report.block(settings.offset, static_cast<std::size_t>(settings.size));
        // The block was requested with the size from the layout. Unlike the writer, this asks for
        // the owner in order to change it.
        if (block) in.read(block, settings.layout, settings.group->place.reach(&in.instance, Purpose::change));
    }
}

void vxLoaderRelocateInstance(ReportReader& in) {
    const InBlock report = vxLoaderResolveRef(in.image, 1, reportSize), table = report.block(tableAt);
    mustHold(static_cast<bool>(table));
    readColumns(in, table);
    const std::vector<InBlock> groups = makeGroups(in, report.block(groupsAt));
    // The lists are set before the report, its groups and its bands are read, since trees there
    // can refer to aggregates by their position. A range without a list gets no entry.
    for (const auto& [range, list] : {std::pair<int, InBlock>{allRows, table.block(156)},
                                      {pageRows, report.block(pageAggregatesAt)},
                                      {objectRows, report.block(objectAggregatesAt)}})
        if (list) in.expressions.aggregates[range] = list;
    in.read(report, reportLayout(), &in.instance);
    in.instance.print.copies = std::max(in.instance.print.copies, 1);
    // The layout has just read a stored edge, so the reset must stand after in.read() and before
    // the groups and bands bring their objects.
    in.instance.rightmostEdge = 0;  // computed again when the objects are added
    readGroups(in, groups);
    readBands(in, report);
    readRichText(in, report.block(richTextAt, richTextSize));
    readTable(in, table);
    readSettings(in, report);
    readExports(in, report);
    in.expressions.knowConditions();
}

}  // namespace

// Returns a compiled report as bytes, from which vxLoaderReadImage() can make the report again. Returns no bytes if the
// report has no table, or if a list is too long to be stored.
std::vector<std::byte> vxSerialWriteInstance(const VX_INSTANCE& instance) {
    // The functions that find attributes are the same for reading and changing, so they need a report that is not
    // const.
    ReportWriter out(const_cast<VX_INSTANCE&>(instance));
    if (!instance.table) return {};
    try {
        // This fixes the positions of the aggregates that fillReport() writes into the trees.
        collectAggregates(out);
        fillReport(out);
        out.writeAppendix();
    } catch (const std::length_error&) { return {}; }
    return vxSerialWriteImage(std::move(out.image));
}

// If bytes are missing or not valid at any point, the partly filled report is destroyed and null
// is returned. Other exceptions pass through. The two steps after the try block therefore see only
// a report that was read to its end.
std::unique_ptr<VX_INSTANCE> vxLoaderReadImage(std::span<const std::byte> bytes) {
    auto instance = std::make_unique<VX_INSTANCE>();
    try {
        VX_LOADER_CONTEXT image = loaderReadBlocks(bytes);
        ReportReader in(*instance, image);
        vxLoaderRelocateInstance(in);
    } catch (const BytesMissing&) { return nullptr; }
    measureScreen(*instance);
    vxBuildColumnNameTable(*instance);
    return instance;
}
