/*
 * Turns attribute values and their expression trees into linked blocks of a binary image, where a
 * block refers to another by its id and 0 stands for no block. ImageAggregates must have collected
 * the aggregates first: it gives each new one a position within its range, and ExpressionWriter
 * then writes a short reference to that position. An aggregate that has no position yet is written
 * out in full instead. Writing descends from a value to its root node and then to the operands,
 * each operand being written before its id is put into the block above it.
 */
#include "engine/expr/tree.h"
#include "engine/storage/image/expressions.h"

#include <algorithm>

namespace {

// Row offsets and column numbers are stored in 16 bits.
std::int16_t shortNumber(int number) { return static_cast<std::int16_t>(std::clamp(number, -INT16_MAX, INT16_MAX)); }

// Stores the constant result of a value. The offsets depend on the kind of root: texts are linked
// at 20, whole numbers are kept at 20 with their units at 24, and floating-point numbers and dates
// go to 28.
void fillLiteral(const OutBlock& block, const VX_ATTR_EXPR& value) {
    const auto isShared = static_cast<std::uint16_t>(value.uses.value > 1);
    switch (value.root) {
        case Root::boolean: {
            // A value that doesn't hold a bool is stored as false.
            const bool* flag = std::get_if<bool>(&value.literal);
            block.set(14, std::uint16_t{flag && *flag});
            return block.set(16, std::uint16_t{flag && *flag});
        }
        case Root::number:
            return block.set(28, numberIn(value.literal));
        case Root::whole: {
            const double number = numberIn(value.literal);
            block.set(14, isShared);
            // The null number becomes 0, and the cast drops decimals, so 2.7 is stored as 2.
            block.set(20, number == nullNumber ? 0 : static_cast<std::int32_t>(number));
            return block.set(24, static_cast<std::uint16_t>(value.units));
        }
        case Root::text:
        case Root::format:
        case Root::pointer:
            block.set(14, isShared);
            if (value.root == Root::format) block.set(24, static_cast<std::uint8_t>(value.valueType));
            return block.set(20, vxSerialCopyString(*block.image, textIn(value.literal)));
        case Root::date:
        case Root::time:
        case Root::datetime:
            return block.set(28, dateTimeIn(value.literal));
        default:
            return;
    }
}

}  // namespace

// Registers the aggregates of list items before those of the value itself. Neither the value nor
// an item may be null, because both are dereferenced here.
void ImageAggregates::add(const Attr& value) {
    for (const Attr& item : value->items) add(item);
    add(value->aggregates);
}

void ImageAggregates::add(const AggregatePlaces& places) {
    for (const auto& entry : places) {
        if (!entry || places_.contains(entry.get())) continue;
        // Inner aggregates are registered first, so within the same range they precede the
        // aggregate that uses them: the inner one gets position 0, the outer one 1. Null entries
        // and those that already have a position are skipped above.
        add(entry->inner);
        std::vector<const AggregateEntry*>& range = ranges_[entry->aggregate->range];
        places_.emplace(entry.get(), static_cast<int>(range.size()));
        range.push_back(entry.get());
    }
}

// Returns a pointer so that position 0 can be told apart from an entry that was never added, which
// gives null.
const int* ImageAggregates::placeOf(const AggregateEntry& entry) const {
    const auto found = places_.find(&entry);
    return found == places_.end() ? nullptr : &found->second;
}

// Values

BlockId ExpressionWriter::vxSerialCopyExprNode(const Attr& value) {
    if (!value) return 0;
    const int size = vxExprNodeSize(static_cast<int>(value->root), static_cast<int>(value->items.size()));
    const auto [block, isNew] = vxSerialRefId(image_, value.get(), static_cast<std::size_t>(size));
    // A value that was met before keeps its block and is not filled again; only its id is
    // returned.
    if (isNew) fillValue(block, *value);
    return block.id;
}

void ExpressionWriter::fillValue(const OutBlock& block, const VX_ATTR_EXPR& value) {
    block.set(0, static_cast<std::int16_t>(value.root));
    if (value.pending) block.set(2, waits);
    block.set(4, vxSerialCopyString(image_, value.source));
    if (value.root == Root::plainText) return;
    if (value.root == Root::list) {
        block.set(8, storedCount(value.items.size()));
        // Links take 4 bytes each and start at 12, so the item with index 2 is at 20.
        for (std::size_t i = 0; i < value.items.size(); ++i)
            block.set(12 + static_cast<int>(i) * 4, vxSerialCopyExprNode(value.items[i]));
        return;
    }
    // The node's place is an index into the aggregates of this value, so the scope has to be made
    // anew for each value.
    block.set(8, copyNode(value.tree.get(), {value.aggregates, vxExprHasAggregate(value.tree.get())}));
    if (value.root != Root::picture) block.set(12, std::uint16_t{1});  // to be evaluated
    fillLiteral(block, value);
}

// Nodes

BlockId ExpressionWriter::copyAggregate(const AggregateEntry& entry) {
    // Calls copyWhole() directly, because copyNode() would look for this aggregate in the list of
    // its own inner aggregates.
    return copyWhole(*entry.aggregate, {entry.inner, true});
}

BlockId ExpressionWriter::copyNode(const VX_EXPR_NODE* node, const Scope& scope) {
    if (!node) return 0;
    if (!isAggregate(node->kind)) return copyWhole(*node, scope);
    // Without an entry at this place, or without a registered position for it, the aggregate is
    // written in full.
    const AggregateEntry* entry = node->place < scope.places.size() ? scope.places[node->place].get() : nullptr;
    const int* place = entry ? aggregates.placeOf(*entry) : nullptr;
    if (!place) return copyWhole(*node, scope);
    const OutBlock reference = newBlock(image_, 8);
    reference.set(0, node->kind == ExprKind::cumulativeSum ? registeredRunningSum : registeredAggregate);
    reference.set(4, node->range);
    reference.set(6, static_cast<std::int16_t>(*place));
    return reference.id;
}

// Writes a node with its operands. A node that belongs to several expressions is written only once, but not if the
// expressions contain aggregates, because how an aggregate is stored depends on the whole expression.
BlockId ExpressionWriter::copyWhole(const VX_EXPR_NODE& node, const Scope& scope) {
    // The operands of a choice are the tested value, then pairs, then perhaps an else. Both 5 and
    // 6 operands give 2 pairs. There must be at least one operand, or the unsigned subtraction
    // would wrap around.
    const bool isChoice = formOf(node.kind) == ExprForm::choice;
    const std::size_t count = isChoice ? (node.operands.size() - 1) / 2 : node.operands.size();
    const auto size = static_cast<std::size_t>(vxExprNodeSize(static_cast<int>(node.kind), static_cast<int>(count)));
    // The flag describes the whole expression, so even a column without an aggregate below it gets
    // a new block here.
    const auto [block, isNew] =
        scope.hasAggregates ? SharedBlock{newBlock(image_, size), true} : vxSerialRefId(image_, &node, size);
    if (isNew) fillNode(block, node, scope);
    return block.id;
}

void ExpressionWriter::fillNode(const OutBlock& block, const VX_EXPR_NODE& node, const Scope& scope) {
    const std::span<const ExprTree> operands = node.operands;
    block.set(0, static_cast<std::int16_t>(node.kind));
    switch (formOf(node.kind)) {
        case ExprForm::none:
            return;
        case ExprForm::one:
        case ExprForm::two:
        case ExprForm::three:
        case ExprForm::four:
            return fillLinks(block, 4, operands, scope);
        case ExprForm::chain:
            return fillChain(block, node, scope);
        case ExprForm::in:
            // The first operand is the one being looked for; the others go to a separate list
            // block.
            fillLinks(block, 4, operands.first(1), scope);
            return block.set(8, copyItems(operands.subspan(1), scope));
        case ExprForm::choice:
            return fillChoice(block, node, scope);
        case ExprForm::items:
            block.set(4, storedCount(operands.size()));
            block.set(6, static_cast<std::uint16_t>(node.result));
            return fillLinks(block, 8, operands, scope);
        case ExprForm::number:
            return block.set(4, node.number);
        case ExprForm::text: {
            const std::size_t size = node.text.size() * sizeof(char16_t);
            // Holds the count, the text and one more character: "ab" needs 4 + 4 + 2 = 10 bytes.
            const OutBlock text = newBlock(image_, sizeof(std::uint32_t) + size + sizeof(char16_t));
            text.set(0, std::uint32_t{1});  // reference count
            // The address is computed from the offset only after newBlock(), so it is right even
            // if adding the block has moved the bytes.
            std::memcpy(image_.bytes.data() + text.begin + sizeof(std::uint32_t), node.text.c_str(), size);
            return block.set(4, text.id);
        }
        case ExprForm::datetime:
            return block.set(4, node.datetime);
        case ExprForm::column:
            // Numbers beyond 16 bits are limited, not wrapped: 40000 is stored as 32767.
            block.set(4, shortNumber(node.column));
            block.set(6, std::uint16_t{node.original});
            return block.set(8, shortNumber(node.rowOffset));
        case ExprForm::rowNumber:
            return block.set(4, shortNumber(node.rowOffset));
        case ExprForm::field:
            return block.set(4, vxSerialCopyString(image_, node.text));
        case ExprForm::argument:
            return block.set(4, shortNumber(node.column));
        case ExprForm::crosstab:
            block.set(4, shortNumber(node.column));
            return block.set(6, shortNumber(node.rowOffset));
        case ExprForm::crosstabOfKey:
            block.set(4, shortNumber(node.column));
            block.set(6, shortNumber(node.keyLevel));
            block.set(8, vxSerialCopyString(image_, node.text));
            return block.set(12, shortNumber(node.rowOffset));
        case ExprForm::call:
            block.set(4, vxSerialCopyString(image_, node.text));
            block.set(8, storedCount(operands.size()));
            return fillLinks(block, 12, operands, scope);
        case ExprForm::aggregate:
        case ExprForm::ordered:
            // Distinct keys follow the arguments among the operands. With 2 arguments and 5
            // operands, operand 0 is linked at 4, operand 1 at 16, and operands 2 to 4 go to
            // copyDistinctKeys(). The argument count must be at least 1.
            fillLinks(block, 4, operands.first(1), scope);
            block.set(8, copyDistinctKeys(node, scope));
            block.set(12, node.range);
            return fillLinks(block, 16, operands.subspan(1, node.argumentCount() - 1), scope);
    }
}

void ExpressionWriter::fillLinks(const OutBlock& block, int offset, std::span<const ExprTree> operands,
                                 const Scope& scope) {
    for (const ExprTree& operand : operands) {
        block.set(offset, copyNode(operand.get(), scope));
        offset += 4;
    }
}

// Writes a chain of operations, such as a + b + c. In a stored report, an addition has two operands, so this chain is
// stored as (a + b) + c.
void ExpressionWriter::fillChain(OutBlock block, const VX_EXPR_NODE& node, const Scope& scope) {
    std::vector<OutBlock> blocks = {block};  // the outermost operation comes first
    // Makes one block fewer than there are operands, each new one becoming the left side of the
    // block before it.
    while (blocks.size() + 1 < node.operands.size()) {
        const OutBlock left = newBlock(image_, static_cast<std::size_t>(vxExprNodeSize(static_cast<int>(node.kind))));
        left.set(0, static_cast<std::int16_t>(node.kind));
        blocks.back().set(4, left.id);
        blocks.push_back(left);
    }
    // The innermost block is last, so operands fill the blocks from the back. For a + b + c, a and
    // b go to blocks[1], and c goes to the right side of blocks[0].
    blocks.back().set(4, copyNode(node.operand(0), scope));
    for (std::size_t i = 1; i < node.operands.size(); ++i)
        blocks[blocks.size() - i].set(8, copyNode(node.operand(i), scope));
}

void ExpressionWriter::fillChoice(const OutBlock& block, const VX_EXPR_NODE& node, const Scope& scope) {
    const std::size_t count = (node.operands.size() - 1) / 2;
    // An even number of operands means that one is left over after the tested value and the pairs:
    // the else.
    const bool hasElse = node.operands.size() % 2 == 0;
    block.set(4, copyNode(node.operand(0), scope));
    block.set(8, hasElse ? copyNode(node.operands.back().get(), scope) : 0);
    block.set(12, storedCount(count));
    block.set(14, static_cast<std::uint16_t>(vxExprResultType(node.operand(0))));
    fillLinks(block, 16, std::span(node.operands).subspan(1, count * 2), scope);
}

BlockId ExpressionWriter::copyItems(std::span<const ExprTree> items, const Scope& scope) {
    // A header of 8 bytes and 4 for each item, so 3 items need 20.
    const OutBlock list = newBlock(image_, (items.size() + 2) * 4);
    list.set(0, static_cast<std::int16_t>(ExprKind::whenItems));
    list.set(4, storedCount(items.size()));
    // The type is taken from the first item alone.
    list.set(6, static_cast<std::uint16_t>(items.empty() ? ResultType::none : vxExprResultType(items[0].get())));
    fillLinks(list, 8, items, scope);
    return list.id;
}

BlockId ExpressionWriter::copyDistinctKeys(const VX_EXPR_NODE& node, const Scope& scope) {
    if (!node.distinct) return 0;
    const auto keys = std::span(node.operands).subspan(node.argumentCount());
    // Each key takes 8 bytes, its link and then its result type. Two keys need 20 bytes, and the
    // second starts at 12.
    const OutBlock list = newBlock(image_, 4 + 8 * keys.size());
    list.set(0, storedCount(keys.size()));
    int offset = 4;
    for (const ExprTree& key : keys) {
        list.set(offset, copyNode(key.get(), scope));
        list.set(offset + 4, static_cast<std::uint16_t>(vxExprResultType(key.get())));
        offset += 8;
    }
    return list.id;
}
