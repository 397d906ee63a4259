/*
 * Converts objects of a report between memory and the blocks of its image. Both directions go
 * through the same layouts: first the attributes that all kinds have, then those of the kind, then
 * what needs code of its own, such as edit styles and arguments. On reading, the object is made
 * first, then filled, and checked and completed last. Writing needs the blocks of the bands, and
 * copyDependents() finds objects by the blocks noted in `known`, so it has to run after
 * copyObjects().
 */
#include "engine/expr/node.h"
#include "engine/model/embedded.h"
#include "engine/storage/image/parts.h"

#include <algorithm>
#include <functional>

namespace {

void fillEditStyle(ReportWriter& out, const OutBlock& block, VX_GOB_COLUMN& column) {
    const auto styles = editStyleLayouts();
    // The result of the search is used without a check, so editStyleLayouts() must have an entry
    // for each alternative of AnyEditStyle that a column can have here.
    const EditStyleLayout& style = *std::ranges::find(styles, column.edit.index(), &EditStyleLayout::index);
    block.set(92, style.bit);
    out.fill(block, style.options, static_cast<VX_GOB*>(&column));
    if (style.size > 0) {
        const OutBlock record = newBlock(out.image, static_cast<std::size_t>(style.size));
        out.fill(record, style.record, static_cast<VX_GOB*>(&column));
        block.set(116, record.id);
    }
    if (!column.ink) return;
    // With InkEdit the ink settings get a block of their own, linked at 149. With another style
    // they go to the appendix. readEditStyle() makes the same choice from the style it has found,
    // so both functions must change together.
    if (!as<InkEdit>(column.edit)) return out.fill(block, inkBehindLayout(), static_cast<VX_GOB*>(&column));
    const OutBlock ink = newBlock(out.image, inkSize);
    out.fill(ink, inkLayout(), static_cast<VX_GOB*>(&column));
    block.set(149, ink.id);
}

void readEditStyle(ReportReader& in, const InBlock& block, VX_GOB_COLUMN& column) {
    const auto styles = editStyleLayouts();
    const std::uint32_t word = block.get<std::uint32_t>(92);
    const auto style = std::ranges::find_if(styles, [&](const auto& each) { return (word & each.bit) != 0; });
    mustHold(style != styles.end());
    // The style must exist before its fields are read, because the layouts store into the settings
    // of this style.
    column.edit = style->make();
    in.read(block, style->options, static_cast<VX_GOB*>(&column));
    if (const InBlock record = style->size > 0 ? block.block(116, static_cast<std::size_t>(style->size)) : InBlock())
        in.read(record, style->record, static_cast<VX_GOB*>(&column));
    if (!as<InkEdit>(column.edit))
        in.read(block, inkBehindLayout(), static_cast<VX_GOB*>(&column));
    else if (const InBlock ink = block.block(149, inkSize)) {
        // Ink settings exist from here on only if the image has a block for them. They must be
        // made before the layout can store into them.
        column.ink.make();
        in.read(ink, inkLayout(), static_cast<VX_GOB*>(&column));
    }
}

void fillObject(ReportWriter& out, const OutBlock& block, VX_GOB& object) {
    block.set(32, static_cast<std::uint16_t>(object.kind));
    // The band must already have its block, because at() fails for a band that is not in `known`.
    if (object.band) block.set(16, out.image.known.at(object.band));
    out.fill(block, objectLayout(), &object);
    const ObjectLayout& layout = objectLayout(object.kind);
    out.fill(block, layout.layout, &object);
    if (const int at = layout.aggregateRun) {
        // The run is stored as two numbers, `first` at the offset from the layout and `end` four
        // bytes later.
        const auto [first, end] = out.aggregateRuns[&object];
        block.set(at, first);
        block.set(at + 4, end);
    }
    if (auto* column = as<VX_GOB_COLUMN>(&object)) fillEditStyle(out, block, *column);
    if (const auto* report = as<VX_GOB_REPORT>(&object); report && report->hasArguments)
        block.set(68, out.copyValues(report->arguments));
    if (const auto* ole = as<VX_GOB_OLE>(&object); ole && ole->type == 1) block.set(120, newBlock(out.image, 16).id);
}

// Adds the default formats that the engine expects, and throws BytesMissing if the object is not valid.
void complete(ReportReader& in, VX_GOB& object) {
    const VX_TABLE& table = *in.instance.table;
    // Fills in a default format only where none was stored, but gives the type to the format in
    // both cases.
    const auto giveFormat = [&](Attr& format, ColumnType type) {
        if (!format) format = defaultFormat(in.context, type);
        typeFormat(in.context, format, type);
    };
    if (auto* column = as<VX_GOB_COLUMN>(&object)) {
        // Must come before the column is looked up in the table, since the number comes from the
        // image.
        mustHold(table.hasColumn(column->column));
        const ColumnType type = table.column(column->column).type;
        giveFormat(column->format, type);
        if (auto* edit = as<EditField>(column->edit)) typeFormat(in.context, edit->format, type);
    }
    if (auto* field = as<VX_GOB_COMPUTE>(&object)) {
        mustHold(static_cast<bool>(field->expression));
        giveFormat(field->format, columnTypeOf(field->expression));
    }
    if (const BlobSource* source = blobSourceOf(&object)) mustHold(isBlobColumn(table, source->column));
    noteObjectKinds(in.instance, object);
}

std::unique_ptr<VX_GOB> readObject(ReportReader& in, const InBlock& block) {
    const std::uint16_t kind = block.get<std::uint16_t>(32);
    // The number is checked before it becomes an ObjectKind, because newObject() and
    // objectLayout() rely on a valid kind.
    mustHold(kind < kindCount<ObjectKind>);
    std::unique_ptr<VX_GOB> object = newObject(static_cast<ObjectKind>(kind));
    const ObjectLayout& layout = objectLayout(object->kind);
    // A block may be larger than the layout needs, but not smaller, so that the fields of the kind
    // are inside it.
    mustHold(block.bytes.size() >= static_cast<std::size_t>(layout.size));
    in.read(block, objectLayout(), object.get());
    in.read(block, layout.layout, object.get());
    if (auto* column = as<VX_GOB_COLUMN>(object.get())) readEditStyle(in, block, *column);
    if (auto* report = as<VX_GOB_REPORT>(object.get()))
        if (const InBlock arguments = block.block(68)) {
            report->arguments = in.valuesAt(arguments, 4, in.countOf(arguments, 4));
            report->hasArguments = true;
        }
    // Comes last because the checks need the column, the expression and the edit style that were
    // read above.
    complete(in, *object);
    return object;
}

}  // namespace

BlockId copyObjects(ReportWriter& out, std::span<const std::unique_ptr<VX_GOB>> objects) {
    std::vector<OutBlock> blocks;
    for (const auto& object : objects) {
        const auto size = static_cast<std::size_t>(objectLayout(object->kind).size);
        blocks.push_back(vxSerialRefId(out.image, object.get(), size).block);
        fillObject(out, blocks.back(), *object);
    }
    return chained(blocks);
}

// Reads a chain of objects. Ends at an object that has already been read.
std::vector<std::unique_ptr<VX_GOB>> readObjects(ReportReader& in, InBlock next) {
    std::vector<std::unique_ptr<VX_GOB>> objects;
    // Blocks are linked at offset 0. If a chain goes from A to B and back to A, the loop ends with
    // two objects, since A is then in `in.objects`.
    for (; next && !in.objects.contains(next.id); next = next.block(0)) {
        in.image.countParts(1);
        objects.push_back(readObject(in, next));
        // The plain pointer stays valid when the vector grows, because growing moves the
        // unique_ptr and not the object.
        in.objects.emplace(next.id, objects.back().get());
    }
    return objects;
}

BlockId copyDependents(ReportWriter& out, std::vector<Dependent> dependents) {
    constexpr std::uint16_t otherRows = 0x8000;
    std::map<BlockId, bool, std::greater<>> usesOtherRows;  // the object that was written last comes first
    // Objects without a block are left out, and several entries for one object become one. If
    // block 5 comes with false and later with true, and block 9 with false, the result is 9
    // without the flag, then 5 with it.
    for (const Dependent& each : dependents)
        if (const auto object = out.image.known.find(each.object); object != out.image.known.end())
            usesOtherRows[object->second] |= each.usesOtherRows;
    std::vector<OutBlock> blocks;
    for (const auto& [object, others] : usesOtherRows) {
        blocks.push_back(newBlock(out.image, 16));
        blocks.back().set(8, object);
        blocks.back().set(14, others ? otherRows : std::uint16_t{0});
    }
    return chained(blocks);
}
