// What the rest of the engine asks of trees and does with them.
#pragma once

#include "engine/expr/node.h"

#include <functional>
#include <span>
#include <vector>

struct VX_GOB_COMPUTE;
struct VX_INSTANCE;

// Look at it. The same nodes everywhere except for the places of aggregates; -0 and 0 are equal, other texts are not.
bool vxExprEqual(const ExprTree& a, const ExprTree& b);
std::size_t hashOf(const VX_EXPR_NODE& tree);  // equal trees have equal hashes
bool vxExprHasAggregate(const VX_EXPR_NODE* tree);

template <class Visit>  // every node, a parent before its operands
void forEachNode(const VX_EXPR_NODE* tree, Visit&& visit) {
    if (!tree) return;
    visit(*tree);
    for (const ExprTree& operand : tree->operands) forEachNode(operand.get(), visit);
}
// Whether something holds for all nodes of an expression and of the fields that it names. An unknown field can be
// anything, and so can fields that name each other.
using NodeTest = std::function<bool(const VX_EXPR_NODE&)>;
bool holdsWithFields(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, const NodeTest& holds, int depth = 0);
std::vector<const VX_EXPR_NODE*> vxExprCollectColumnRefs(const Attr& value);
std::vector<const VX_EXPR_NODE*> vxExprCollectComputeRefs(const Attr& value);
std::vector<const VX_EXPR_NODE*> vxExprCollectCrosstabFunctions(const Attr& value);
std::vector<Text> vxExprCollectGlobalFunctions(const Attr& value);  // "name.fun", as objects list what they use
const VX_GOB_COMPUTE* fieldNamedBy(const VX_EXPR_NODE& node, const VX_INSTANCE& instance);  // null: there is none

// Expressions know one type for days and moments, but which of them they give follows from what they are made of.
enum DatesGiven : unsigned { givesDays = 1, givesMoments = 2 };
unsigned datesGivenBy(const VX_INSTANCE& instance, const VX_EXPR_NODE* node, int depth = 0);  // 0: only null

// Change it: the same tree when nothing changes, else a new one that shares what stays.
using NodeChange = std::function<bool(VX_EXPR_NODE&)>;  // answers whether it changed the copy it was given
ExprTree changedTree(const ExprTree& tree, const NodeChange& change);

ExprTree vxExprSetRowOffset(const ExprTree& tree, int offset);  // of columns, GETROW and crosstab functions

// After columns moved: the new number of each old one (from 1, entry 0 unused), 0 for a column that is gone. A tree
// that names one of these is lost: the answer is null.
ExprTree withColumns(const ExprTree& tree, std::span<const int> newNumbers);

// A value of its own for another instance or object. With a text, each "@" and what follows it up to a blank is
// replaced by it in all text literals. Aggregates are not registered.
Attr vxExprCopy(const Attr& value, const Text* replacement = nullptr);
