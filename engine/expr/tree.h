// Functions that compare, search and change expression trees.
#pragma once

#include "engine/expr/node.h"

#include <functional>
#include <span>
#include <vector>

struct VX_GOB_COMPUTE;
struct VX_INSTANCE;

// Compares two trees. They are equal if all their nodes are. VX_EXPR_NODE::place, the position of an aggregate among
// those of its expression, does not count. -0 equals 0, and texts must have the same characters.
bool vxExprEqual(const ExprTree& a, const ExprTree& b);
std::size_t hashOf(const VX_EXPR_NODE& tree);  // equal trees have equal hashes
bool vxExprHasAggregate(const VX_EXPR_NODE* tree);

template <class Visit>  // visits every node, a parent before its operands
void forEachNode(const VX_EXPR_NODE* tree, Visit&& visit) {
    if (!tree) return;
    visit(*tree);
    for (const ExprTree& operand : tree->operands) forEachNode(operand.get(), visit);
}
// Whether a condition is true for all nodes of an expression. A node that names a computed field is not tested itself,
// but the nodes of the field's expression are. Returns false if a field does not exist, or if the fields are nested too
// deeply, for example because they use each other in a circle.
using NodeTest = std::function<bool(const VX_EXPR_NODE&)>;
bool holdsWithFields(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, const NodeTest& holds, int depth = 0);
std::vector<const VX_EXPR_NODE*> vxExprCollectColumnRefs(const Attr& value);
std::vector<const VX_EXPR_NODE*> vxExprCollectComputeRefs(const Attr& value);
std::vector<const VX_EXPR_NODE*> vxExprCollectCrosstabFunctions(const Attr& value);
// Returns the functions of the program that an expression calls, in the form "name.fun".
std::vector<Text> vxExprCollectGlobalFunctions(const Attr& value);
// Returns the computed field that a node of the form ExprForm::field names, or null if there is none.
const VX_GOB_COMPUTE* fieldNamedBy(const VX_EXPR_NODE& node, const VX_INSTANCE& instance);

// Expressions have one type for both dates and datetimes. datesGivenBy() finds out which of them an expression can
// return.
enum DatesGiven : unsigned { givesDays = 1, givesMoments = 2 };
unsigned datesGivenBy(const VX_INSTANCE& instance, const VX_EXPR_NODE* node, int depth = 0);  // 0 if it returns neither

// Functions that change a tree. They return the same tree if there is nothing to change. Otherwise they return a new
// one, which shares all unchanged parts.
using NodeChange = std::function<bool(VX_EXPR_NODE&)>;  // changes the copy of a node, and returns whether it did
ExprTree changedTree(const ExprTree& tree, const NodeChange& change);

// Sets the row offset of all columns, and of GETROW and crosstab functions.
ExprTree vxExprSetRowOffset(const ExprTree& tree, int offset);

// Changes column numbers, after columns were moved or removed. `newNumbers` has the new number for each old one (from
// 1; element 0 is not used), or 0 if the column is gone. Returns null if the tree uses such a column.
ExprTree withColumns(const ExprTree& tree, std::span<const int> newNumbers);

// Copies a value for another instance or object. The aggregates of the copy are not registered yet, so call
// vxExprRegisterAggregates() for it. If there is a `replacement`, it replaces each "@" in text literals, together with
// the characters up to the next space.
Attr vxExprCopy(const Attr& value, const Text* replacement = nullptr);
