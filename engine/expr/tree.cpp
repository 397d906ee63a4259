/*
 * Compares, hashes, searches and changes expression trees. Trees are shared between values, so a
 * change never touches a node in place: changedTree() copies the nodes on the way to a change and
 * returns the old pointer if there was none. The functions for row offsets, column numbers and
 * copies are built on it. Most searches stay within one tree, but holdsWithFields() and
 * datesGivenBy() also follow computed fields into their expressions, and limit the depth because
 * fields can form a circle.
 */
#include "engine/expr/tree.h"

#include "engine/model/column_object.h"
#include "engine/model/instance.h"
#include "engine/model/names.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <functional>

namespace {

bool sameMoment(const VX_DATETIME& a, const VX_DATETIME& b) {
    return a.microsecond == b.microsecond && a.year == b.year && a.month == b.month && a.day == b.day &&
           a.hour == b.hour && a.minute == b.minute && a.second == b.second;
}

bool sameNode(const VX_EXPR_NODE& a, const VX_EXPR_NODE& b) {
    // Only the number of operands is compared here, and vxExprEqual() compares the operands
    // themselves. A field left out of this list would let two different expressions pass as equal.
    return a.kind == b.kind && a.original == b.original && a.distinct == b.distinct && a.range == b.range &&
           a.column == b.column && a.rowOffset == b.rowOffset && a.keyLevel == b.keyLevel && a.number == b.number &&
           sameMoment(a.datetime, b.datetime) && a.text == b.text && a.operands.size() == b.operands.size();
}

std::size_t mixed(std::size_t hash, std::size_t more) {
    // The result depends on the order in which parts are mixed in, so a - b and b - a normally get
    // different hashes.
    return (std::rotl(hash, 5) ^ more) * std::size_t{0x9E3779B97F4A7C15};
}

template <class Visit>  // visits the nodes of a value, or of all items if it is a list
void forEachNodeOf(const Attr& value, Visit visit) {
    if (!value) return;
    forEachNode(value->tree.get(), visit);
    // The items are visited one level deep, without items of their own.
    for (const Attr& item : value->items) forEachNode(item->tree.get(), visit);
}

std::vector<const VX_EXPR_NODE*> nodesOf(const Attr& value, bool (*wanted)(ExprForm)) {
    // The pointers lead into the trees of `value` and are valid only as long as those trees exist.
    // A node that is used twice in an expression is found twice.
    std::vector<const VX_EXPR_NODE*> found;
    forEachNodeOf(value, [&](const VX_EXPR_NODE& node) {
        if (wanted(formOf(node.kind))) found.push_back(&node);
    });
    return found;
}

// Replaces each "@" in a text, together with the characters up to the next space, by `replacement`.
Text withReplacement(const Text& text, const Text& replacement) {
    std::u16string replaced;
    std::u16string_view rest = text;
    for (std::size_t at; (at = rest.find(u'@')) != rest.npos;) {
        replaced.append(rest.substr(0, at)).append(replacement.view());
        // The rest begins with the space, which is therefore kept: "Sales @x total" with "May"
        // becomes "Sales May total". Without a space, the rest is empty. The replacement itself is
        // not searched, so an "@" in it does no harm.
        rest = rest.substr(std::min(rest.find(u' ', at), rest.size()));
    }
    return Text(replaced.append(rest));
}

}  // namespace

// Functions that only read trees

bool vxExprEqual(const ExprTree& a, const ExprTree& b) {
    // This also covers two null trees, and saves the walk through trees that are shared.
    if (a == b) return true;
    return a && b && sameNode(*a, *b) && std::ranges::equal(a->operands, b->operands, vxExprEqual);
}

std::size_t hashOf(const VX_EXPR_NODE& tree) {
    std::size_t hash = static_cast<std::size_t>(tree.kind);
    // The shift is done before the XOR. Fields that are not hashed, such as the row offset, cost
    // only collisions, because vxExprEqual() still tells the trees apart.
    hash = mixed(hash, static_cast<std::size_t>(tree.column) ^ static_cast<std::size_t>(tree.range) << 32);
    hash = mixed(hash, std::hash<double>()(tree.number));
    if (tree.text.given()) hash = mixed(hash, std::hash<Text>()(tree.text));
    for (const ExprTree& operand : tree.operands) hash = mixed(hash, hashOf(*operand));
    return hash;
}

bool vxExprHasAggregate(const VX_EXPR_NODE* tree) {
    // Computed fields are not followed, so an aggregate inside the expression of a field is not
    // found here.
    return tree && (isAggregate(tree->kind) || std::ranges::any_of(tree->operands, [](const ExprTree& operand) {
                        return vxExprHasAggregate(operand.get());
                    }));
}

std::vector<const VX_EXPR_NODE*> vxExprCollectColumnRefs(const Attr& value) {
    return nodesOf(value, [](ExprForm form) { return form == ExprForm::column; });
}

std::vector<const VX_EXPR_NODE*> vxExprCollectComputeRefs(const Attr& value) {
    return nodesOf(value, [](ExprForm form) { return form == ExprForm::field; });
}

std::vector<const VX_EXPR_NODE*> vxExprCollectCrosstabFunctions(const Attr& value) {
    return nodesOf(value, [](ExprForm form) { return form == ExprForm::crosstab || form == ExprForm::crosstabOfKey; });
}

std::vector<Text> vxExprCollectGlobalFunctions(const Attr& value) {
    std::vector<Text> names;
    for (const VX_EXPR_NODE* call : nodesOf(value, [](ExprForm form) { return form == ExprForm::call; }))
        names.push_back(Text(std::u16string(call->text.view()) + u".fun"));
    return names;
}

const VX_GOB_COMPUTE* fieldNamedBy(const VX_EXPR_NODE& node, const VX_INSTANCE& instance) {
    return as<VX_GOB_COMPUTE>(objectNamed(instance, node.text));
}

bool holdsWithFields(const VX_INSTANCE& instance, const VX_EXPR_NODE* tree, const NodeTest& holds, int depth) {
    constexpr int deepest = 8;
    if (!tree) return true;
    // `depth` counts the fields that were entered, not the levels of the tree. Fields that refer
    // to each other in a circle end here, and the answer is then false.
    if (depth == deepest) return false;
    const bool isField = formOf(tree->kind) == ExprForm::field;
    const VX_GOB_COMPUTE* const field = isField ? fieldNamedBy(*tree, instance) : nullptr;
    const VX_EXPR_NODE* const named = field && field->expression ? field->expression->tree.get() : nullptr;
    // A field is judged by its expression, and `holds` is not called for the field node itself. A
    // field that does not exist gives false, but one without an expression counts as true.
    return (isField ? field && holdsWithFields(instance, named, holds, depth + 1) : holds(*tree)) &&
           std::ranges::all_of(tree->operands, [&](const ExprTree& operand) {
               return holdsWithFields(instance, operand.get(), holds, depth);
           });
}

unsigned datesGivenBy(const VX_INSTANCE& instance, const VX_EXPR_NODE* node, int depth) {
    constexpr int deepest = 8;  // levels; computed fields can refer to each other in a circle
    // Fields in a circle add nothing to the result. The depth grows only where a field is entered,
    // so deeply nested operands are not cut off.
    if (!node || depth > deepest) return 0;
    const auto ofOperand = [&](std::size_t number) { return datesGivenBy(instance, node->operand(number), depth); };
    using enum ExprKind;
    switch (node->kind) {
        case dateColumn:
        case dateLiteral:
        case textToDate:
        case datePart:
        case makeDate:
            return givesDays;
        case relativeDate:
        case firstDate:
        case lastDate:
        case maxDate:
        case minDate:
        case largeDate:
        case smallDate:
            // These functions return one of the values of their first operand or a value derived
            // from it, so they give what that operand gives.
            return ofOperand(0);
        case ifDate:
            // Operand 0 is the condition and does not affect the result. If one branch gives days
            // and the other moments, the result contains both flags.
            return ofOperand(1) | ofOperand(2);
        case caseDate: {  // the operands after the selector; only the values count, not the items of WHEN
            unsigned given = 0;
            for (std::size_t i = 1; i < node->operands.size(); ++i)
                if (node->operand(i) && node->operand(i)->kind != whenItems) given |= ofOperand(i);
            return given;
        }
        case dateArgument: {
            const auto& arguments = instance.table->arguments;
            const auto number = static_cast<std::size_t>(node->column);
            // Arguments are indexed from 0, unlike columns. A number outside the list counts as a
            // datetime.
            return number < arguments.size() && arguments[number].type == ColumnType::date ? givesDays : givesMoments;
        }
        case dateField: {
            const VX_GOB_COMPUTE* const field = fieldNamedBy(*node, instance);
            return field && field->expression ? datesGivenBy(instance, field->expression->tree.get(), depth + 1) : 0;
        }
        default:
            // An expression whose result is not a date, such as a text, is null if it is read as a date. So it returns
            // neither dates nor datetimes, and the result is 0.
            return vxExprResultType(node) == ResultType::date ? unsigned{givesMoments} : 0;
    }
}

// Functions that change trees

ExprTree changedTree(const ExprTree& tree, const NodeChange& change) {
    if (!tree) return nullptr;
    // The copy still shares its operands with the old node. `change` may write to it freely,
    // because the copy is dropped if nothing has changed.
    auto copy = std::make_shared<VX_EXPR_NODE>(*tree);
    bool isChanged = change(*copy);
    for (ExprTree& operand : copy->operands) {
        ExprTree changed = changedTree(operand, change);
        // Comparing pointers is enough, because an unchanged operand comes back as the same
        // pointer. If only `price` changes in x + price, the sum and `price` are new, and x is
        // shared.
        isChanged |= changed != operand;
        operand = std::move(changed);
    }
    // Must follow the loop, so that listItems() sees the new operands.
    if (isChanged && copy->listed) listItems(*copy);
    return isChanged ? ExprTree(std::move(copy)) : tree;
}

ExprTree vxExprSetRowOffset(const ExprTree& tree, int offset) {
    return changedTree(tree, [offset](VX_EXPR_NODE& node) {
        const ExprForm form = formOf(node.kind);
        const bool hasOffset = form == ExprForm::column || form == ExprForm::rowNumber || form == ExprForm::crosstab ||
                               form == ExprForm::crosstabOfKey;
        // std::exchange returns the old offset, so a node that already has the new one does not
        // count as changed.
        return hasOffset && std::exchange(node.rowOffset, offset) != offset;
    });
}

ExprTree withColumns(const ExprTree& tree, std::span<const int> newNumbers) {
    bool isLost = false;
    ExprTree changed = changedTree(tree, [&](VX_EXPR_NODE& node) {
        if (formOf(node.kind) != ExprForm::column) return false;
        const auto old = static_cast<std::size_t>(node.column);
        // The list is indexed by the old number, so element 0 belongs to no column. With {0, 2, 0,
        // 1}, column 1 becomes 2, column 3 becomes 1, and an expression that uses column 2 is
        // lost. Numbers beyond the list are lost too.
        const int number = old < newNumbers.size() ? newNumbers[old] : 0;
        isLost |= number == 0;
        return std::exchange(node.column, number) != number;
    });
    // One lost column makes the whole expression unusable, so the partly changed tree is dropped.
    return isLost ? nullptr : changed;
}

Attr vxExprCopy(const Attr& value, const Text* replacement) {
    if (!value) return {};
    Attr copy = Attr::make(*value);
    // The copy does not take over the aggregates, and if it has a tree, it is marked for
    // evaluation. A mark that was already set stays.
    copy->aggregates.clear();
    copy->needsEvaluation |= copy->tree != nullptr;
    // Until here, the copy holds the same items as the original. They are copied too, so that
    // replacing text in them leaves the original as it was.
    for (Attr& item : copy->items) item = vxExprCopy(item, replacement);
    if (!replacement) return copy;

    copy->tree = changedTree(copy->tree, [&](VX_EXPR_NODE& node) {
        // Literals without "@" are reported as unchanged, so a tree that has none to replace stays
        // shared with the original.
        if (node.kind != ExprKind::textLiteral || node.text.view().find(u'@') == std::u16string_view::npos)
            return false;
        node.text = withReplacement(node.text, *replacement);
        return true;
    });
    if (copy->root == Root::text)
        for (Value* text : {&copy->literal, &copy->cached})
            if (const Text* old = std::get_if<Text>(text)) *text = withReplacement(*old, *replacement);
    return copy;
}
