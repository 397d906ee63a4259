// Evaluates expressions that return a text or a picture. Functions whose names end in A, such as LEFTA, work with bytes
// in the code page of the engine. The others count UTF-16 code units.
#include "engine/expr/display_text.h"
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "platform/settings/settings.h"
#include "platform/text/encoding.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <algorithm>

namespace {

using Node = const VX_EXPR_NODE&;
using Context = VX_EVAL_CONTEXT&;
using Rule = Text (*)(Node, Context);

// These limits are checked before any memory is reserved. The one for bytes is twice the one for
// code units.
constexpr double maxFilled = 32000, maxFilledBytes = 64000;
constexpr double maxSpaces = 10'000'000;  // a greater number gives null, because it would only use up the memory

// NaN fails both comparisons, so it is refused too. After this check the count can be cast to
// std::size_t.
bool isCount(double number, double most) { return number >= 0 && number <= most; }

// The function is a template argument, so each instance is an ordinary function whose address fits
// in a Rule. A null text gives null without a call of the function.
template <auto function>
Text ofText(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    return text.given() ? function(text) : Text();
}

// Functions of a text and a number. Those that count bytes encode the text and decode the result. If the code page
// lacks a character of the text, the result is empty.
template <auto function>
Text ofTextAndNumber(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double number = numberOf(node, 1, context);
    return text.given() && number != nullNumber ? Text(function(text.view(), number)) : Text();
}

// The function may return a view into `encoded.bytes`, so its result is decoded here, while
// `encoded` still exists. A text that can't be encoded completely gives an empty text, which
// callers keep apart from null.
std::u16string ofBytes(std::u16string_view text, auto function) {
    const EncodedText encoded = encodeText(text);
    return encoded.complete ? decodeText(function(std::string_view(encoded.bytes))).text : std::u16string();
}

// Null operands are sorted out before ofBytes, because ofBytes can only return a text, perhaps an
// empty one, and never null.
template <auto function>
Text ofBytesAndNumber(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double number = numberOf(node, 1, context);
    if (!text.given() || number == nullNumber) return {};
    return Text(ofBytes(text, [&](std::string_view bytes) { return function(bytes, number); }));
}

// The code of LEFT, RIGHT, FILL, MID and REPLACE. It counts UTF-16 code units, or bytes for the functions whose names
// end in A.

constexpr auto left = [](auto text, double count) {
    // A count below 1 gives an empty text, even 0.6, which would otherwise be rounded to 1. From 1
    // on the count is rounded, so 2.7 takes three. A count beyond the end is harmless, since
    // substr stops there.
    return withoutSplitPairs(text.substr(0, count < 1 ? 0 : static_cast<std::size_t>(nearestInt32(count))));
};

// Returns the last characters of a text, or the whole text if the count is negative.
constexpr auto right = [](auto text, double count) {
    // The cast to unsigned turns -1 into 4294967295, which std::min then cuts to the size of the
    // text, so a negative count returns everything. For "hello" and 2, the part begins at 5 - 2 =
    // 3 and is "lo".
    const auto wanted = static_cast<std::uint32_t>(nearestInt32(count));
    return withoutSplitPairs(text.substr(text.size() - std::min<std::size_t>(wanted, text.size())));
};

// Repeats the text until the result has `count` units, and cuts the last copy. "abc" and 7 grow to
// "abcabcabc" and are cut to "abcabca". The count must have passed isCount. Its fraction is
// dropped, not rounded as in `left`.
constexpr auto filled = [](auto text, double count) {
    std::basic_string<typename decltype(text)::value_type> result;
    // An empty text would never make the result longer, so the loop below would not end.
    if (text.empty()) return result;
    const auto size = static_cast<std::size_t>(count);
    // The last copy can go past the wanted size by less than one text, so this reserve covers the
    // whole loop.
    result.reserve(size + text.size());
    while (result.size() < size) result += text;
    result.resize(size);
    // The cut can fall inside a surrogate pair, so the result can be shorter than the count asked
    // for.
    result.resize(withoutSplitPairs(decltype(text)(result)).size());
    return result;
};

// Turns a position that counts from 1 into the number of units before it: 3 gives 2, while 1, 0
// and negative positions give 0. The result can lie beyond the text, so callers limit it to the
// size.
std::size_t skipped(double start) { return start > 1 ? static_cast<std::size_t>(nearestInt32(start)) - 1 : 0; }
std::size_t counted(double count) { return count > 0 ? static_cast<std::size_t>(nearestInt32(count)) : 0; }

// For "abcdef", start 3 and count 2, two units are skipped and "cd" is returned. The start is
// limited to the size because substr throws if it begins beyond the end. A start after the text
// thus gives an empty text.
auto middle(auto text, double start, double count) {
    return withoutSplitPairs(text.substr(std::min(skipped(start), text.size()), counted(count)));
}

// Joins what stands before the start, the new text, and what follows the replaced units. With
// "abcdef", start 3, count 2 and "X", `prefix` is 2 and `rest` is 4, which gives "abXef". A start
// beyond the end appends the new text, and a count of 0 or less only inserts it.
auto replaced(auto text, double start, double count, auto by) {
    const std::size_t prefix = std::min(skipped(start), text.size());
    const std::size_t rest = std::min(prefix + counted(count), text.size());
    // The two kept parts are checked for split pairs separately, because either edge of the
    // replaced range can cut through one.
    std::basic_string<typename decltype(text)::value_type> result(withoutSplitPairs(text.substr(0, prefix)));
    result += by;
    result += withoutSplitPairs(text.substr(rest));
    return result;
}

// Unlike LEFT, a negative count gives null here, and so does one above the limit.
Text fill(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double count = numberOf(node, 1, context);
    if (!text.given() || !isCount(count, maxFilled)) return {};
    return Text(filled(text.view(), count));
}

// The limit and the count apply to encoded bytes, so the decoded text can have fewer code units
// than the count.
Text fillA(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double count = numberOf(node, 1, context);
    if (!text.given() || !isCount(count, maxFilledBytes)) return {};
    return Text(ofBytes(text, [&](std::string_view bytes) { return filled(bytes, count); }));
}

// The third operand is optional. Without it the count is twice the number of code units, which
// reaches the end of the text, and also the end of its bytes if no unit takes more than two.
template <bool inBytes>
Text mid(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double start = numberOf(node, 1, context);
    const double count = node.operand(2) ? numberOf(node, 2, context) : 2.0 * static_cast<double>(text.size());
    if (!text.given() || start == nullNumber || count == nullNumber) return {};
    if constexpr (!inBytes) return Text(middle(text.view(), start, count));
    return Text(ofBytes(text, [&](std::string_view bytes) { return middle(bytes, start, count); }));
}

// Any null operand gives null. The byte form encodes both texts, and if either can't be encoded
// completely, the result is empty instead of null.
template <bool inBytes>
Text replace(Node node, Context context) {
    const Text text = textOf(node, 0, context);
    const double start = numberOf(node, 1, context), count = numberOf(node, 2, context);
    const Text by = textOf(node, 3, context);
    if (!text.given() || !by.given() || start == nullNumber || count == nullNumber) return {};
    if constexpr (!inBytes) return Text(replaced(text.view(), start, count, by.view()));
    // `byBytes` has to outlive the call of ofBytes below, because the lambda passes on a view of
    // its bytes.
    const EncodedText byBytes = encodeText(by);
    if (!byBytes.complete) return Text(u"");
    return Text(
        ofBytes(text, [&](std::string_view b) { return replaced(b, start, count, std::string_view(byBytes.bytes)); }));
}

// Only a space begins a new word, and the rest of each word becomes lower case: "hELLO o'NEIL"
// gives "Hello O'neil". Each unit is replaced in place, so the length stays the same.
Text wordCap(const Text& text) {
    std::u16string result(text.view());
    bool isFirst = true;
    for (char16_t& unit : result) {
        if (unit != u' ') unit = isFirst ? upperCase(unit) : lowerCase(unit);
        isFirst = unit == u' ';
    }
    return Text(result);
}

// Codes from 0x10000 to 0x10FFFF become a surrogate pair. Any other code, even a negative or
// greater one, keeps only its low 16 bits, so 0x110041 gives the same as 0x41. If these bits are
// 0, the text is empty.
Text character(Node node, Context context) {
    const double number = numberOf(node, 0, context);
    if (number == nullNumber) return {};
    const std::int32_t code = lowInt32(number);
    const auto unit = static_cast<char16_t>(code);
    if (code < 0x10000 || code > 0x10FFFF) return unit ? Text(std::u16string_view(&unit, 1)) : Text(u"");
    // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 that UTF-16 subtracts before it
    // splits a code. For 0x1F600, the halves are 0xD7C0 + 0x7D = 0xD83D and 0xDC00 | 0x200 =
    // 0xDE00.
    const char16_t halves[] = {static_cast<char16_t>(0xD7C0 + (code >> 10)),
                               static_cast<char16_t>(0xDC00 | (code & 0x3FF))};
    return Text(std::u16string_view(halves, 2));
}

// Only the low byte of the number counts, so 321 gives the same as 65. A zero byte, or one that
// isn't a complete character by itself, gives an empty text.
Text characterA(Node node, Context context) {
    const double number = numberOf(node, 0, context);
    if (number == nullNumber) return {};
    const char byte = static_cast<char>(lowInt32(number));
    const DecodedText decoded = decodeText(std::string_view(&byte, 1));
    return byte && decoded.complete ? Text(decoded.text) : Text(u"");
}

Text space(Node node, Context context) {
    const double count = numberOf(node, 0, context);
    if (!isCount(count, maxSpaces)) return {};
    // A count below 1 still gives one space, and a fraction is dropped: 0 gives one space and 2.9
    // gives two.
    return Text(std::u16string(std::max<std::size_t>(static_cast<std::size_t>(count), 1), u' '));
}

// Functions that need other subsystems

Text describe(Node node, Context context) {
    constexpr int deepest = 8;  // levels; the request can contain an expression with another DESCRIBE
    // The request is evaluated before the depth grows, so a DESCRIBE inside this operand has
    // already ended and doesn't count as a level.
    const Text request = textOf(node, 0, context);
    ExprState& state = exprState(context.instance);
    if (!request.given() || state.requestDepth >= deepest) return {};
    // The depth is shared by all evaluations of the instance. The destructor lowers it again on
    // every way out, also after an exception. The object needs a name, since a temporary would be
    // destroyed before the call below.
    struct Depth {
        int& depth;
        explicit Depth(int& of) : depth(of) { ++depth; }
        ~Depth() { --depth; }
    } const depth(state.requestDepth);
    return state.describe->describe(context.instance, request);
}

// The operand is not evaluated. It only tells which column to look up and how far its row is from
// the current one, and a row that rowAt doesn't find gives null.
Text lookupDisplay(Node node, Context context) {
    const VX_EXPR_NODE* column = node.operand(0);
    if (!column || !rowAt(context, column->rowOffset)) return {};
    return exprState(context.instance)
        .edit->itemText(context.instance, context.row + column->rowOffset, column->column);
}

// A null in any operand gives null, even in the default, and then the profile isn't read.
Text profileString(Node node, Context context) {
    const Text file = textOf(node, 0, context), section = textOf(node, 1, context), key = textOf(node, 2, context),
               otherwise = textOf(node, 3, context);
    if (!file.given() || !section.given() || !key.given() || !otherwise.given()) return {};
    return profileText(file, section, key, otherwise);
}

Text dayName(Node node, Context context) {
    const VX_DATETIME date = dateTimeOf(node, 0, context);
    return hasDate(date) ? Text(weekdayName(weekday(date))) : Text();
}

// Returns the value of a retrieval argument as a text. A list becomes a text with its values, separated by spaces. In a
// list, texts, dates and times are in quotes.
Text argument(Node node, Context context) {
    const std::vector<Value>* values = argumentValues(node, context);
    if (!values || values->empty()) return {};
    const auto& definition = context.instance.table->arguments;
    const auto index = static_cast<std::size_t>(node.column);
    // An argument that has no definition or isn't a list gives only its first value, without
    // quotes.
    if (index >= definition.size() || !definition[index].isList) return textIn(values->front());
    std::u16string list;
    for (const Value& value : *values) {
        if (!list.empty()) list += u' ';
        appendListItem(list, value, definition[index].type);
    }
    return Text(list);
}

// The entries for CASE and IF first choose a branch and then evaluate just that one with
// vxEvalString, so the other branches are not run. The lambdas capture nothing, which lets them
// convert to the function pointer Rule.
constexpr RuleRow<Rule> rows[] = {
    {ExprKind::textColumn, [](Node node, Context context) { return columnText(node, context); }},
    {ExprKind::textLiteral, [](Node node, Context) { return node.text; }},
    {ExprKind::textField, [](Node node, Context context) { return textIn(fieldValue(node, context)); }},
    {ExprKind::textArgument, argument},
    {ExprKind::callText, [](Node node, Context context) { return textIn(vxCallGlobalFunction(node, context)); }},
    {ExprKind::caseText, [](Node node, Context c) { return vxEvalString(chosenCase(node, c), c); }},
    {ExprKind::ifText, [](Node node, Context c) { return vxEvalString(chosenBranch(node, c), c); }},
    {ExprKind::ifPicture, [](Node node, Context c) { return vxEvalString(chosenBranch(node, c), c); }},
    {ExprKind::bitmap, [](Node node, Context context) { return textOf(node, 0, context); }},
    {ExprKind::concatenate, evalConcatenation},
    {ExprKind::numberToText, evalStringOfNumber},
    {ExprKind::dateToText, evalStringOfDate},
    {ExprKind::timeToText, evalStringOfDate},
    {ExprKind::textToText, evalStringOfText},

    {ExprKind::upper, ofText<[](const Text& text) { return upperCase(text); }>},
    {ExprKind::lower, ofText<[](const Text& text) { return lowerCase(text); }>},
    {ExprKind::wordCap, ofText<wordCap>},
    {ExprKind::trim, ofText<[](const Text& text) { return Text(trimmed(text)); }>},
    {ExprKind::leftTrim, ofText<[](const Text& text) { return Text(withoutLeading(text)); }>},
    {ExprKind::rightTrim, ofText<[](const Text& text) { return Text(withoutTrailing(text)); }>},
    {ExprKind::left, ofTextAndNumber<left>},
    {ExprKind::leftA, ofBytesAndNumber<left>},
    {ExprKind::right, ofTextAndNumber<right>},
    {ExprKind::rightA, ofBytesAndNumber<right>},
    {ExprKind::mid, mid<false>},
    {ExprKind::midA, mid<true>},
    {ExprKind::replace, replace<false>},
    {ExprKind::replaceA, replace<true>},
    {ExprKind::fill, fill},
    {ExprKind::fillA, fillA},
    {ExprKind::character, character},
    {ExprKind::characterA, characterA},
    {ExprKind::space, space},

    {ExprKind::dayName, dayName},
    {ExprKind::getText,
     [](Node, Context context) { return exprState(context.instance).edit->textInEdit(context.instance); }},
    {ExprKind::describe, describe},
    {ExprKind::lookupDisplay, lookupDisplay},
    {ExprKind::profileString, profileString},
};
// Built at compile time and indexed by the number of the kind. A kind without a rule has a null
// entry, which vxEvalString checks.
constexpr auto rules = rulesByKind<rows, ResultType::text, ResultType::picture>();

}  // namespace

// Rules reach their operands through this function again, so a tree is evaluated by recursion. A
// missing node gives null. Aggregates have no rule here: their value is fetched, not computed from
// the operands.
Text vxEvalString(const VX_EXPR_NODE* node, VX_EVAL_CONTEXT& context) {
    if (!node) return {};
    if (const Rule rule = rules[static_cast<std::size_t>(node->kind)]) return rule(*node, context);
    return isAggregate(node->kind) ? textIn(aggregateValue(*node, context)) : Text();
}

Text vxEvalString(const Attr& value, VX_EVAL_CONTEXT& context) {
    if (!value) return {};
    // The scope must stay alive until the tree has been evaluated, because the tree can need its
    // aggregates. If it can't be entered, the result is null and the literal isn't used.
    const ExpressionScope scope(context, value);
    if (!scope.canEnter()) return {};
    const Text text = vxEvalString(value->tree.get(), context);
    // The literal stands in when there is no tree and also when the tree gives null. An empty text
    // from the tree is not null and is returned as it is.
    return text.given() ? text : textIn(value->literal);
}
