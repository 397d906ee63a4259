/*
 * Rebuilds the expressions of a report from the blocks of its image. vxLoaderFixExprNode() returns
 * one shared value for each block and lets readValue() make it at the first reference. readValue()
 * reads a list, or a tree and a literal; readNode() builds the tree from the bottom up, operands
 * before the node that has them. The place counter, the list of number literals and the mark for
 * registered aggregates belong to the value being read and are reset for each tree. Number fields
 * are collected across all values until knowConditions() is called. `aggregates` must be filled
 * before a tree that refers to it is read.
 */
#include "engine/expr/functions.h"
#include "engine/expr/node.h"
#include "engine/expr/parser.h"
#include "engine/model/column_object.h"
#include "engine/model/names.h"
#include "engine/storage/image/expressions.h"
#include "platform/values/date_time.h"
#include "platform/values/number_digits.h"

#include <algorithm>
#include <array>

namespace {

// Returns how many operands a node must at least have, if its form has one to four operands. Further operands may be
// missing. The result 4 means that no operand may be missing, even if the form has fewer than 4.
std::size_t requiredOperands(ExprKind kind) {
    // Built once, at the first call. Kinds that no plain function with arguments describes keep 4,
    // which is at least the number of links in every form, so that readOperands() drops none of
    // them.
    static const std::array<std::uint8_t, exprKindCount> required = [] {
        std::array<std::uint8_t, exprKindCount> counts;
        counts.fill(4);
        for (const ExprFunction& function : exprFunctions()) {
            if (function.form != CallForm::plain || function.arguments[0] == Argument::none) continue;
            for (const ExprKind each : function.kinds.all())
                counts[static_cast<std::size_t>(each)] = static_cast<std::uint8_t>(function.required);
        }
        counts[static_cast<std::size_t>(ExprKind::like)] = 2;          // without ESCAPE
        counts[static_cast<std::size_t>(ExprKind::makeDatetime)] = 1;  // without a time
        return counts;
    }();
    return required[static_cast<std::size_t>(kind)];
}

// Used for the forms with one to four operands; the default therefore stands for ExprForm::four.
int linksOf(ExprForm form) {
    switch (form) {
        case ExprForm::one:
            return 1;
        case ExprForm::two:
            return 2;
        case ExprForm::three:
            return 3;
        default:
            return 4;
    }
}

// Accepts the range from boolean to pointer and the two values outside it, list and plainText. Any
// other number is rejected before it becomes a Root.
Root rootOf(const InBlock& block) {
    const int kind = block.get<std::int16_t>(0);
    const bool isRoot = (kind >= static_cast<int>(Root::boolean) && kind <= static_cast<int>(Root::pointer)) ||
                        kind == static_cast<int>(Root::list) || kind == static_cast<int>(Root::plainText);
    mustHold(isRoot);
    return static_cast<Root>(kind);
}

Value literalOf(const InBlock& block, Root root) {
    switch (root) {
        case Root::boolean:
            return block.get<std::uint16_t>(16) != 0;
        case Root::number: {
            const double number = block.get<double>(28);
            // A null number is stored as the special value nullNumber, because a double in the
            // block has no other mark for null.
            return number == nullNumber ? Value() : Value(number);
        }
        case Root::whole:
            return static_cast<double>(block.get<std::int32_t>(20));
        case Root::text:
        case Root::format:
        case Root::pointer: {
            const Text text = block.text(20);
            return text.given() ? Value(text) : Value();
        }
        case Root::date:
        case Root::time:
        case Root::datetime: {
            const VX_DATETIME moment = momentAt(block, 28);
            // Null needs both marks. A moment that lacks just the date or just the time is still a
            // value.
            const bool isNull = moment.year == ORVEX_NO_DATE && moment.hour == ORVEX_NO_TIME;
            return isNull ? Value() : Value(moment);
        }
        default:
            return {};
    }
}

}  // namespace

VX_DATETIME momentAt(const InBlock& block, int offset) {
    // plain() does not swap bytes, so the members with several bytes are read again with get(),
    // which follows the byte order of the image. The check has to wait until both are corrected.
    VX_DATETIME moment = block.plain<VX_DATETIME>(offset);
    moment.microsecond = block.get<std::uint32_t>(offset);
    moment.year = block.get<std::int16_t>(offset + 4);
    mustHold(isValid(moment));
    return moment;
}

// Values

Attr ExpressionReader::vxLoaderFixExprNode(const InBlock& record, int offset, Written written) {
    // A link of 0 means that the attribute has no value, and the result is empty.
    const InBlock block = record.block(offset);
    if (!block) return {};
    const auto known = values_.find(block.id);
    // All references to a block share one value, so `written` counts only at the first of them.
    // The length of the source is counted again for each further reference.
    if (known != values_.end()) {
        image_.countCharacters(known->second->source.size());
        return known->second;
    }
    // The right side is evaluated first, so a value enters the map only when it is complete. If
    // readValue() throws, no empty entry stays behind.
    return values_[block.id] = readValue(block, written);
}

Attr ExpressionReader::readValue(const InBlock& block, Written written) {
    image_.countParts(1);
    Attr value = Attr::make();
    value->root = rootOf(block);
    value->pending = (block.get<std::uint16_t>(2) & waits) != 0;
    value->source = block.text(4);
    value->needsEvaluation = value->root != Root::boolean && value->root != Root::picture;
    value->readAsText = written == Written::value;
    // Plain text consists of its source alone. It has neither a tree nor a literal to read.
    if (value->root == Root::plainText) return value;
    if (value->root == Root::list) {
        value->readAsText = false;
        const int count = block.get<std::uint16_t>(8);
        for (int i = 0; i < count; ++i) {
            const InBlock item = block.block(12 + i * 4, 2);
            // A list in a list is rejected, so the call below goes at most one level deep.
            mustHold(item && rootOf(item) != Root::list);
            value->items.push_back(vxLoaderFixExprNode(block, 12 + i * 4, Written::expression));
        }
        return value;
    }
    // The state of the previous tree must be cleared here. `numbers_` has plain pointers to nodes
    // of that tree, and places of aggregates count from 0 in each value.
    nextPlace_ = 0;
    isRegistered_ = false;
    numbers_.clear();
    if (const InBlock tree = block.block(8)) value->tree = readNode(tree, 0);
    findLongNumbers(*value);
    // Older versions stored a wrong type for an expression that is only a column of type time: datetime instead of
    // time.
    if (value->root == Root::datetime && value->tree && value->tree->kind == ExprKind::timeColumn)
        value->root = Root::time;
    // Numbers above 2 are reduced to 2, so a stored 7 becomes the same unit as a stored 2.
    if (value->root == Root::whole) value->units = static_cast<Units>(std::min<int>(block.get<std::uint16_t>(24), 2));
    if (value->root == Root::format) value->valueType = static_cast<ColumnType>(block.plain<std::uint8_t>(24));
    // The literal is skipped just for a boolean that is neither read as text nor pending.
    if (value->root != Root::boolean || value->readAsText || value->pending)
        value->literal = literalOf(block, value->root);
    // Some texts, such as messages, can be written as a literal or as an expression. If there is a tree but no literal,
    // the text was written as an expression, so `readAsText` has to be false.
    if (value->root == Root::text && value->tree && isNull(value->literal)) value->readAsText = false;
    // Comes after `readAsText` has its final value. The mark belongs to the whole report, so one
    // such value is enough to set it.
    instance_.hasRowDependentAttributes |= value->tree && value->readAsText;
    // Waits until the value is complete, since readRegistered() only notes that the tree contains
    // a registered aggregate.
    if (isRegistered_) vxExprRegisterAggregates(instance_, value);
    return value;
}

// Restores the digits of long numbers in an expression. Nodes are stored with their numbers as double, which cannot
// hold all digits of a long number, such as a long key in `id = 12345678901234567890`. The text of the expression still
// contains them.
void ExpressionReader::findLongNumbers(const VX_ATTR_EXPR& value) {
    const std::u16string_view source = value.source;
    // A source that is no longer than doubleDigits has no room for a number with more digits, so
    // scanning it is pointless.
    if (numbers_.empty() || source.size() <= doubleDigits) return;
    // What stands before the first tab is not part of the expression. Without a tab, find()
    // returns npos, and npos + 1 is 0, so the whole source is scanned.
    Scanner scanner(value.readAsText ? source.substr(source.find(u'\t') + 1) : source);
    for (auto next = numbers_.begin(); !scanner.atEnd();) {
        const Token token = scanner.next();
        if (!hasLongNumber(token)) continue;
        // Searches forward from the last match, because different long numbers can be the same
        // double. In `a = 12345678901234567890 or b = 12345678901234567891` both are equal as
        // double, so the first text goes to the first node and the second to the next one. A token
        // without a matching node leaves the position unchanged.
        const auto found = std::ranges::find(next, numbers_.end(), numberOf(token), &VX_EXPR_NODE::number);
        if (found == numbers_.end()) continue;
        (*found)->text = Text(token.content);
        next = found + 1;
    }
}

// Corrects fields that were taken for numbers but name a computed object with a boolean result.
// Call this after the objects were read, because it looks them up by name and needs their
// expressions.
void ExpressionReader::knowConditions() {
    for (const auto& node : numberFields_) {
        const auto* field = as<VX_GOB_COMPUTE>(objectNamed(instance_, node->text));
        if (field && vxExprResultType(field->expression.get()) == ResultType::boolean)
            node->result = ResultType::boolean;
    }
}

// Nodes

ExprTree ExpressionReader::readNode(const InBlock& block, int depth) {
    image_.countParts(1);
    // Checked on the way down, before any operand is read, so that blocks which link back to
    // themselves cannot recurse without end.
    mustHold(depth < ExprParser::maxDepth);
    const std::int16_t number = block.get<std::int16_t>(0);
    // These two numbers stand for references and not for an ExprKind, so they are handled before
    // the conversion.
    if (number == registeredAggregate || number == registeredRunningSum) return readRegistered(block, depth);
    const auto kind = static_cast<ExprKind>(number);
    // A number without facts is not a known kind. The code below looks up the form of the kind and
    // relies on this check.
    mustHold(factsOf(kind) != nullptr);
    const auto node = vxNewExprNode(kind, readOperands(kind, block, depth));
    mustHold(node->depth <= ExprParser::maxDepth);
    const bool readsColumn = kind == ExprKind::lookupDisplay || kind == ExprKind::columnIsText;
    // These two kinds work on the column that their first operand names, so another kind of
    // operand is rejected.
    mustHold(!readsColumn || formOf(node->operand(0)->kind) == ExprForm::column);
    readMembers(*node, block);
    if (kind == ExprKind::numberLiteral) numbers_.push_back(node.get());
    // Keeps the node itself and not a plain pointer as in `numbers_`, because knowConditions()
    // uses it long after this value was read.
    if (kind == ExprKind::numberField) numberFields_.push_back(node);
    return node;
}

// Follows a reference to an aggregate that is stored in a separate list: the number of the list is
// at 4, the place in it at 6. The links of the list begin at 4, so place 2 is found at 4 + 2 * 4 =
// 12.
ExprTree ExpressionReader::readRegistered(const InBlock& reference, int depth) {
    const auto list = aggregates.find(reference.get<std::int16_t>(4));
    const int place = reference.get<std::int16_t>(6);
    mustHold(list != aggregates.end() && place >= 0 && place < list->second.get<std::uint16_t>(0));
    isRegistered_ = true;
    const InBlock aggregate = list->second.block(4 + place * 4, 4);
    // The target has to be an aggregate with a known kind. The facts are checked first, since the
    // number may be unknown.
    mustHold(aggregate && factsOf(aggregate.get<ExprKind>(0)) && isAggregate(aggregate.get<ExprKind>(0)));
    return readNode(aggregate, depth + 1);
}

ExpressionReader::Operands ExpressionReader::readOperands(ExprKind kind, const InBlock& block, int depth) {
    Operands operands;
    switch (const ExprForm form = formOf(kind)) {
        case ExprForm::one:
        case ExprForm::two:
        case ExprForm::three:
        case ExprForm::four: {
            // Missing operands at the end have the link 0 and are dropped down to the required
            // number. With three links and two required, a 0 at offset 12 leaves two operands. A 0
            // among the remaining ones makes readLinks() fail.
            int count = linksOf(form);
            const auto required = static_cast<int>(requiredOperands(kind));
            while (count > required && block.get<BlockId>(count * 4) == 0) --count;
            readLinks(operands, block, 4, count, depth);
            break;
        }
        case ExprForm::chain:
            readChain(operands, block, depth);
            break;
        // The list on the right is a block of its own, but gets no node. Its items become operands
        // directly, so `x in (1, 2, 3)` has four operands: x, 1, 2 and 3.
        case ExprForm::in: {
            readLinks(operands, block, 4, 1, depth);
            const InBlock items = block.block(8, 8);
            mustHold(items && items.get<ExprKind>(0) == ExprKind::whenItems);
            readLinks(operands, items, 8, items.get<std::uint16_t>(4), depth);
            break;
        }
        case ExprForm::choice:
            readClauses(operands, block, depth);
            break;
        case ExprForm::items:
            readLinks(operands, block, 8, block.get<std::uint16_t>(4), depth);
            break;
        case ExprForm::call:
            readLinks(operands, block, 12, block.get<std::uint16_t>(8), depth);
            break;
        // The order of the operands is fixed: the argument, then the two further links of an
        // ordered aggregate, then the keys of DISTINCT.
        case ExprForm::aggregate:
        case ExprForm::ordered:
            readLinks(operands, block, 4, 1, depth);
            if (form == ExprForm::ordered) readLinks(operands, block, 16, 2, depth);
            readDistinctKeys(operands, block, depth);
            break;
        default:
            break;
    }
    return operands;
}

// Appends `count` operands from links that are four bytes apart. A link of 0 is an error here, so
// callers must first leave out operands that may be missing.
void ExpressionReader::readLinks(Operands& operands, const InBlock& block, int offset, int count, int depth) {
    for (int i = 0; i < count; ++i) {
        const InBlock operand = block.block(offset + i * 4);
        mustHold(static_cast<bool>(operand));
        operands.push_back(readNode(operand, depth + 1));
    }
}

// Makes one list of operands from nodes of the same kind that are nested on the left. For `a + b +
// c`, stored as (a + b) + c, it collects the outer and the inner block, then reads a from the
// inner one, b from the inner one and c from the outer one. The loop keeps a long chain from using
// up the allowed depth.
void ExpressionReader::readChain(Operands& operands, const InBlock& block, int depth) {
    std::vector<InBlock> links = {block};
    for (InBlock left = block.block(4, 2); left && left.get<std::int16_t>(0) == block.get<std::int16_t>(0);
         left = left.block(4, 2)) {
        // These inner blocks do not pass through readNode(), so they are counted here.
        image_.countParts(1);
        links.push_back(left);
    }
    readLinks(operands, links.back(), 4, 1, depth);
    for (; !links.empty(); links.pop_back()) readLinks(operands, links.back(), 8, 1, depth);
}

// Puts the operands in the order value, then a pair for each clause, then the optional ELSE. Two
// clauses give five operands, or six with ELSE, so an even number shows that there is an ELSE.
void ExpressionReader::readClauses(Operands& operands, const InBlock& block, int depth) {
    const int count = block.get<std::uint16_t>(12);
    readLinks(operands, block, 4, 1, depth);
    readLinks(operands, block, 16, count * 2, depth);
    // The first operand of each pair is at an odd index. The check must run before ELSE is added,
    // because ELSE would also get an odd index, such as 5 after two clauses.
    for (std::size_t clause = 1; clause < operands.size(); clause += 2)
        mustHold(operands[clause]->kind == ExprKind::whenItems);
    if (block.get<BlockId>(8) != 0) readLinks(operands, block, 8, 1, depth);
}

// Entries are eight bytes apart, and the link is in the first four, so the third key is at 4 + 2 *
// 8 = 20. Without a block of keys, nothing is added.
void ExpressionReader::readDistinctKeys(Operands& operands, const InBlock& block, int depth) {
    const InBlock keys = block.block(8, 2);
    const int count = keys ? keys.get<std::uint16_t>(0) : 0;
    for (int i = 0; i < count; ++i) readLinks(operands, keys, 4 + i * 8, 1, depth);
}

// Reads what a node has besides its operands. Offsets depend on the form: the row offset is at 8
// for a column, at 6 for a crosstab and at 12 for a crosstab with a key.
void ExpressionReader::readMembers(VX_EXPR_NODE& node, const InBlock& block) {
    const auto number = [&](int offset) -> int { return block.get<std::int16_t>(offset); };
    switch (formOf(node.kind)) {
        case ExprForm::number:
            node.number = block.get<double>(4);
            return;
        case ExprForm::text: {
            const InBlock counted = block.block(4, sizeof(std::uint32_t));
            // A text literal must have its block, which begins with a 32-bit count; the characters
            // follow it.
            mustHold(static_cast<bool>(counted));
            node.text = counted.characters(sizeof(std::uint32_t));
            return;
        }
        case ExprForm::datetime:
            node.datetime = momentAt(block, 4);
            return;
        case ExprForm::column:
            node.column = number(4);
            node.original = number(6) != 0;
            node.rowOffset = number(8);
            // Column numbers are checked here, so the columns of the table must have been read
            // before any expression that uses them.
            mustHold(instance_.table && instance_.table->hasColumn(node.column));
            return;
        case ExprForm::rowNumber:
            node.rowOffset = block.plain<std::int16_t>(4);
            return;
        case ExprForm::field:
            node.text = block.text(4);
            return;
        case ExprForm::argument:
            node.column = number(4);
            mustHold(node.column >= 0);
            return;
        case ExprForm::crosstab:
            node.column = number(4);
            node.rowOffset = number(6);
            return;
        case ExprForm::crosstabOfKey:
            node.column = number(4);
            node.keyLevel = number(6);
            node.text = block.text(8);
            node.rowOffset = number(12);
            return;
        case ExprForm::call:
            node.text = block.text(4);
            return;
        case ExprForm::aggregate:
        case ExprForm::ordered:
            // The link to the keys is itself the mark for DISTINCT, even if its block contains no
            // keys.
            node.distinct = block.get<BlockId>(8) != 0;
            node.range = block.get<std::int16_t>(12);
            // Operands are read before their node, so an aggregate inside another one gets the
            // lower place.
            node.place = nextPlace_++;
            // A range is either one of the special values from objectRows on or the index of a
            // group. With two groups, 1 is the highest valid range, so all groups must exist
            // before expressions are read.
            mustHold(node.range >= objectRows && node.range < static_cast<int>(instance_.groups.size()));
            return;
        default:
            return;
    }
}
