#include "engine/expr/node.h"

#include "engine/expr/context.h"
#include "platform/values/amounts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <span>

namespace {

constexpr auto factsByNumber = [] {
    std::array<const ExprKindFacts*, exprKindCount> facts{};
    for (const ExprKindFacts& row : exprKinds) facts[static_cast<std::size_t>(row.kind)] = &row;
    return facts;
}();

// The format of stored definitions also has these kinds of nodes, with the given sizes in bytes. Expressions in memory
// (VX_EXPR_NODE) use only two of them: 198 (crosstabMax) and 235 (crosstabMaxOfKey).
constexpr struct {
    int first, last, size;
} storedOnly[] = {
    {91, 91, 8},     // a registered aggregate
    {170, 170, 8},   // a registered running sum
    {195, 201, 8},   // crosstab functions, most of them for texts, dates and times
    {232, 238, 16},  // the same functions, limited to the columns of the crosstab that have a certain key
    {155, 155, 8},  {167, 167, 10},
};

ResultType resultOf(const VX_EXPR_NODE& node) {
    if (const ResultType result = formOf(node.kind) == ExprForm::items ? ResultType::none : factsOf(node.kind)->result;
        result != ResultType::none)
        return result;
    // All other nodes are items after WHEN, or a list of them. They have the type of their first operand.
    return vxExprResultType(node.operand(0));
}

}  // namespace

const ExprKindFacts* factsOf(ExprKind kind) {
    const auto number = static_cast<std::size_t>(kind);
    return number < exprKindCount ? factsByNumber[number] : nullptr;
}

std::size_t VX_EXPR_NODE::argumentCount() const { return formOf(kind) == ExprForm::ordered ? 3 : 1; }

std::shared_ptr<VX_EXPR_NODE> vxNewExprNode(ExprKind kind, std::vector<ExprTree> operands) {
    auto node = std::make_shared<VX_EXPR_NODE>();
    node->kind = kind;
    node->operands = std::move(operands);
    node->result = resultOf(*node);
    for (const ExprTree& operand : node->operands)
        node->depth = std::max<std::uint16_t>(node->depth, static_cast<std::uint16_t>(operand->depth + 1));
    listItems(*node);
    return node;
}

namespace {

// Returns the number in a literal. Returns std::nullopt for other nodes, and for numbers with more than 15 digits,
// which may be keys and are compared with all their digits.
std::optional<double> plainNumber(const VX_EXPR_NODE& item) {
    constexpr double minLong = 1e15;
    const bool isNegative = item.kind == ExprKind::negative;
    const VX_EXPR_NODE& literal = isNegative ? *item.operand(0) : item;
    const double number = literal.number;
    const bool isPlain = literal.kind == ExprKind::numberLiteral && !literal.text.given() &&
                         std::abs(number) < minLong && keyOfAmount(number) == number;
    return isPlain ? std::optional(isNegative ? -number : number) : std::nullopt;
}

}  // namespace

void listItems(VX_EXPR_NODE& node) {
    constexpr std::size_t few = 2;  // operands, including the tested value
    node.listed.reset();
    const bool isNumbers = node.kind == ExprKind::inNumbers;
    if (node.operands.size() <= few || (!isNumbers && node.kind != ExprKind::inTexts)) return;
    ListedItems listed;
    for (const ExprTree& item : std::span(node.operands).subspan(1)) {
        const std::optional<double> number = isNumbers ? plainNumber(*item) : std::nullopt;
        if (number)
            listed.numbers.push_back(*number);
        else if (!isNumbers && item->kind == ExprKind::textLiteral)
            listed.texts.push_back(item->text);
        else
            return;
    }
    std::ranges::sort(listed.numbers);
    std::ranges::sort(listed.texts, {}, &Text::view);
    node.listed = std::make_shared<const ListedItems>(std::move(listed));
}

void countAsNumber(VX_EXPR_NODE* node) {
    if (node && node->kind == ExprKind::numberField) node->result = ResultType::number;
}

bool isColumnUnlikeText(const VX_EXPR_NODE& node) {
    if (node.kind != ExprKind::textNotEqual) return false;
    const ExprKind a = node.operand(0)->kind, b = node.operand(1)->kind;
    return (a == ExprKind::textColumn && b == ExprKind::textLiteral) ||
           (a == ExprKind::textLiteral && b == ExprKind::textColumn);
}

ResultType vxExprResultType(const VX_EXPR_NODE* node) { return node ? node->result : ResultType::none; }

ResultType vxExprResultType(const VX_ATTR_EXPR* value) {
    if (!value) return ResultType::none;
    switch (value->root) {
        case Root::boolean:
            return ResultType::boolean;
        case Root::number:
            return ResultType::number;
        case Root::text:
        case Root::pointer:
            return ResultType::text;
        case Root::date:
        case Root::datetime:
            return ResultType::date;
        case Root::time:
            return ResultType::time;
        case Root::picture:
            return ResultType::picture;
        case Root::list:
            return value->items.empty() ? ResultType::none : vxExprResultType(value->items[0].get());
        default:
            return ResultType::none;
    }
}

int vxExprNodeSize(int kind, int count) {
    switch (kind > 255 ? Root{} : static_cast<Root>(kind)) {
        case Root::boolean:
            return 20;
        case Root::text:
            return 24;
        case Root::whole:
        case Root::format:
        case Root::pointer:
            return 28;
        case Root::number:
            return 36;
        case Root::picture:
        case Root::plainText:
            return 16;
        case Root::list:
            return (count + 3) * 4;
        default:
            break;
    }
    for (const auto& [first, last, size] : storedOnly)
        if (kind >= first && kind <= last) return size;
    const ExprKindFacts* facts = factsOf(static_cast<ExprKind>(kind));
    if (!facts) return 40;
    switch (facts->form) {
        case ExprForm::none:
            return 4;
        case ExprForm::argument:
        case ExprForm::rowNumber:
            return 6;
        case ExprForm::one:
        case ExprForm::text:
        case ExprForm::crosstab:
            return 8;
        case ExprForm::column:
            return 10;
        case ExprForm::two:
        case ExprForm::chain:
        case ExprForm::in:
        case ExprForm::number:
        case ExprForm::field:
            return 12;
        case ExprForm::three:
        case ExprForm::datetime:
        case ExprForm::aggregate:
        case ExprForm::crosstabOfKey:
            return 16;
        case ExprForm::four:
            return 20;
        case ExprForm::ordered:
            return 24;
        case ExprForm::call:
            return (count + 3) * 4;
        case ExprForm::items:
            return (count + 2) * 4;
        case ExprForm::choice:
            return (count + 2) * 8;
    }
    return 40;
}

int levelsOf(const VX_EXPR_NODE* tree) { return tree ? tree->depth : 0; }
