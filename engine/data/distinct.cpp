#include "engine/data/distinct.h"

#include "engine/expr/node.h"

#include <cmath>
#include <cstring>

namespace {

// People see numbers with 15 digits, and what looks equal to them is no second value.
double asSeen(double number) {
    constexpr double digits15 = 1e15;
    const bool isShort = std::abs(number) < digits15 && number == std::trunc(number);
    if (isShort || !std::isfinite(number)) return number + 0.0;
    const double scale = std::pow(10, 14 - std::floor(std::log10(std::abs(number))));
    return std::isfinite(scale) && scale != 0 ? std::round(number * scale) / scale : number;
}

// Texts have their length before them, so that ("ab", "c") is another key than ("a", "bc").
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
        const double seen = asSeen(*number);
        bytes(&seen, sizeof seen);
    }
}

}  // namespace

DistinctRows::DistinctRows(const VX_EXPR_NODE& aggregate) {
    for (std::size_t i = aggregate.argumentCount(); i < aggregate.operands.size(); ++i)
        keys_.push_back(aggregate.operand(i));
    if (!keys_.empty()) return;
    const bool isOrdered = formOf(aggregate.kind) == ExprForm::ordered;
    keys_.push_back(aggregate.operand(isOrdered ? 1 : 0));
    comparesValues_ = !isOrdered;
}

void DistinctRows::startRange() {
    numbers_.clear();
    texts_.clear();
    others_.clear();
}

bool DistinctRows::isRepeated(double value) {
    lastKey_ = std::bit_cast<std::uint64_t>(asSeen(value));
    return !numbers_.insert(lastKey_);
}

bool DistinctRows::isRepeatedKey() {
    lastKey_ = std::hash<std::string>()(key_);
    return !others_.insert(key_).second;
}

bool DistinctRows::isRepeated(const Value& value) {
    if (const double* number = std::get_if<double>(&value)) return isRepeated(*number);
    if (const Text* text = std::get_if<Text>(&value)) return isRepeated(*text);
    key_.clear();
    append(key_, value);
    return isRepeatedKey();
}

bool DistinctRows::isRepeated(VX_EVAL_CONTEXT& context) {
    lastKey_ = 0;
    if (keys_.size() == 1) {
        const Value value = evalValue(keys_[0], context);
        return !isNull(value) && isRepeated(value);
    }
    key_.clear();
    for (const VX_EXPR_NODE* key : keys_) {
        const Value value = evalValue(key, context);
        if (isNull(value)) return false;
        append(key_, value);
    }
    return isRepeatedKey();
}
