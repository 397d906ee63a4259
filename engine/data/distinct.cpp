/*
 * Tells an aggregate with DISTINCT whether the key of a row has already occurred since the last
 * startRange(). The constructor chooses the key expressions, and isRepeated() evaluates them for
 * the row of the context. Each test of a key that is not null also records it, so testing the same
 * row twice reports it as repeated. Single numbers and texts have sets of their own, while other
 * values and combined keys are written as bytes into key_. The test leaves its hash in lastKey_,
 * from which placeOfKey() computes its result.
 */
#include "engine/data/distinct.h"

#include "engine/expr/node.h"
#include "platform/values/amounts.h"
#include "platform/values/decimal.h"

#include <cmath>
#include <cstring>

namespace {

// Appends a value to a key. The length of a text comes before the text. Otherwise ("ab", "c") and ("a", "bc") would
// have the same key.
void append(std::string& key, const Value& value) {
    const auto bytes = [&](const void* from, std::size_t count) { key.append(static_cast<const char*>(from), count); };
    if (const Text* text = std::get_if<Text>(&value)) {
        const std::size_t length = text->size();
        bytes(&length, sizeof length);
        bytes(text->c_str(), length * sizeof(char16_t));
    } else if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value)) {
        bytes(moment, sizeof *moment);
    } else if (const bool* truth = std::get_if<bool>(&value)) {
        key += *truth ? '1' : '0';
    } else if (const double* number = std::get_if<double>(&value)) {
        const double key = *number + 0.0;  // so that -0 and 0 have the same key
        bytes(&key, sizeof key);
    } else if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) {
        char text[longestDecimal];
        bytes(text, static_cast<std::size_t>(writeDecimal(text, *decimal) - text));
        // Ends the digits, whose number varies. Without it, the decimals 1 and 23 would give the
        // same key as 12 and 3.
        key += '\0';
    }
}

}  // namespace

DistinctRows::DistinctRows(const VX_EXPR_NODE& aggregate) {
    for (std::size_t i = aggregate.argumentCount(); i < aggregate.operands.size(); ++i)
        keys_.push_back(aggregate.operand(i));
    if (!keys_.empty()) return;
    const bool isOrdered = formOf(aggregate.kind) == ExprForm::ordered;
    keys_.push_back(aggregate.operand(isOrdered ? 1 : 0));
    // For an ordered aggregate the key is operand 1, not the aggregated value, so callers must
    // pass the whole row.
    comparesValues_ = !isOrdered;
}

void DistinctRows::startRange() {
    numbers_.clear();
    texts_.clear();
    others_.clear();
}

bool DistinctRows::isRepeated(double value) { return isRepeatedNumber(keyOfAmount(value)); }

bool DistinctRows::isRepeatedNumber(double value) {
    lastKey_ = std::bit_cast<std::uint64_t>(value + 0.0);
    return !numbers_.insert(lastKey_);
}

bool DistinctRows::isRepeatedKey() {
    lastKey_ = std::hash<std::string>()(key_);
    return !others_.insert(key_).second;
}

bool DistinctRows::isRepeated(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return isRepeatedNumber(*number);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) {
        constexpr double alwaysExact = 1e15;  // decimals with up to 15 digits are still different as doubles
        const double number = toDouble(*decimal);
        // The product is the decimal without its point: 12.34 has scale 2 and gives 1234. Larger
        // ones are compared by their digits instead.
        if (std::abs(number) * std::pow(10, scaleOf(*decimal)) < alwaysExact) return isRepeatedNumber(number);
    }
    if (const Text* text = std::get_if<Text>(&value)) return isRepeated(*text);
    key_.clear();
    append(key_, value);
    return isRepeatedKey();
}

bool DistinctRows::isRepeated(VX_EVAL_CONTEXT& context) {
    // A null key returns before anything is hashed, so placeOfKey() then gives 0.
    lastKey_ = 0;
    if (keys_.size() == 1) {
        const Value value = evalKey(keys_[0], context);
        return !isNull(value) && isRepeated(value);
    }
    key_.clear();
    for (const VX_EXPR_NODE* key : keys_) {
        const Value value = evalKey(key, context);
        if (isNull(value)) return false;
        append(key_, value);
    }
    return isRepeatedKey();
}
