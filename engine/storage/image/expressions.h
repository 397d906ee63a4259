// Writes and reads the expressions in the image of a report, which is its stored binary form (blocks.h). Each value has
// a block, and so has each node of its tree. The layout of a block depends on the kind of the value or node.
//
// Registered aggregates (engine/expr/aggregates.h) are stored in a list for each range of rows. Trees refer to them by
// their position in this list.
#pragma once

#include "engine/expr/aggregates.h"
#include "engine/expr/compile.h"
#include "engine/expr/node.h"
#include "engine/storage/image/blocks.h"

#include <map>
#include <unordered_map>
#include <vector>

// These kinds of nodes exist only in the stored binary form of a report. They refer to a registered aggregate.
constexpr std::int16_t registeredAggregate = 91, registeredRunningSum = 170;
constexpr std::uint16_t waits = 0x8000;  // flag for VX_ATTR_EXPR::pending: the text could not be compiled yet

// Reads a date and time. Throws BytesMissing if it is not valid.
VX_DATETIME momentAt(const InBlock& block, int offset);

// The registered aggregates of a report, in a list for each range of rows. They have the order in which they were
// added.
class ImageAggregates {
public:
    void add(const Attr& value);
    const std::vector<const AggregateEntry*>& of(int range) { return ranges_[range]; }
    const int* placeOf(const AggregateEntry& entry) const;  // null if it was not added

private:
    void add(const AggregatePlaces& places);

    std::map<int, std::vector<const AggregateEntry*>> ranges_;
    std::unordered_map<const AggregateEntry*, int> places_;
};

class ExpressionWriter {
public:
    explicit ExpressionWriter(VX_SERIAL_CONTEXT& image) : image_(image) {}

    ImageAggregates aggregates;

    BlockId vxSerialCopyExprNode(const Attr& value);  // 0 for none
    BlockId copyAggregate(const AggregateEntry& entry);

private:
    struct Scope {  // the expression to which a node belongs
        const AggregatePlaces& places;
        bool hasAggregates;
    };
    void fillValue(const OutBlock& block, const VX_ATTR_EXPR& value);
    BlockId copyNode(const VX_EXPR_NODE* node, const Scope& scope);
    BlockId copyWhole(const VX_EXPR_NODE& node, const Scope& scope);
    BlockId copyItems(std::span<const ExprTree> items, const Scope& scope);
    BlockId copyDistinctKeys(const VX_EXPR_NODE& node, const Scope& scope);
    void fillNode(const OutBlock& block, const VX_EXPR_NODE& node, const Scope& scope);
    void fillChain(OutBlock block, const VX_EXPR_NODE& node, const Scope& scope);
    void fillChoice(const OutBlock& block, const VX_EXPR_NODE& node, const Scope& scope);
    void fillLinks(const OutBlock& block, int offset, std::span<const ExprTree> operands, const Scope& scope);

    VX_SERIAL_CONTEXT& image_;
};

class ExpressionReader {
public:
    ExpressionReader(VX_LOADER_CONTEXT& image, VX_INSTANCE& instance) : image_(image), instance_(instance) {}

    std::map<int, InBlock> aggregates;  // the list of aggregates for each range of rows

    // Reads the value whose block number is at this offset of a record. Returns null if there is none.
    Attr vxLoaderFixExprNode(const InBlock& record, int offset, Written written);

    // Corrects the type of references to boolean fields, which are stored like references to number fields. Call this
    // when all fields have been read.
    void knowConditions();

private:
    using Operands = std::vector<ExprTree>;

    Attr readValue(const InBlock& block, Written written);
    ExprTree readNode(const InBlock& block, int depth);
    ExprTree readRegistered(const InBlock& reference, int depth);
    Operands readOperands(ExprKind kind, const InBlock& block, int depth);
    void readLinks(Operands& operands, const InBlock& block, int offset, int count, int depth);
    void readChain(Operands& operands, const InBlock& block, int depth);
    void readClauses(Operands& operands, const InBlock& block, int depth);
    void readDistinctKeys(Operands& operands, const InBlock& block, int depth);
    void readMembers(VX_EXPR_NODE& node, const InBlock& block);
    void findLongNumbers(const VX_ATTR_EXPR& value);

    VX_LOADER_CONTEXT& image_;
    VX_INSTANCE& instance_;
    std::unordered_map<BlockId, Attr> values_;
    std::vector<std::shared_ptr<VX_EXPR_NODE>> numberFields_;
    std::vector<VX_EXPR_NODE*> numbers_;  // the numbers written in the expression that is being read, in their order
    std::uint32_t nextPlace_ = 0;         // VX_EXPR_NODE::place of the next aggregate in this expression
    // Whether this expression refers to an aggregate in the lists of `aggregates`. If so, its aggregates are registered
    // with the report after it has been read (vxExprRegisterAggregates()).
    bool isRegistered_ = false;
};
