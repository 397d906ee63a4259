// DISTINCT in aggregates: of all rows with the same combination of key values, only the first one counts, or the last
// one for LAST. Rows in which a key is null are never left out as repeated.
#pragma once

#include "engine/expr/eval.h"
#include "engine/expr/row_compare.h"

#include <bit>
#include <cstdint>
#include <string>
#include <unordered_set>
#include <utility>
#include <vector>

// Multiply a hash by this number, so that a difference in its lower bits usually changes the upper bits, too.
inline constexpr std::uint64_t scatters = 0x9E3779B97F4A7C15;

// A set of values in one block of memory. With a million values this is much faster than std::unordered_set.
template <class Type>
class SeenValues {
public:
    // `none` marks free slots. Whether this value itself is in the set is stored separately.
    explicit SeenValues(Type none) : none_(std::move(none)), places_(fewest, none_) {}

    bool insert(const Type& value) {  // false if it was already there
        if (value == none_) return !std::exchange(hasNone_, true);
        if (count_ * 2 >= places_.size()) grow();
        const bool isNew = put(value);
        count_ += isNew;
        return isNew;
    }
    void clear() {
        hasNone_ = false;
        if (std::exchange(count_, 0) > 0) places_.assign(fewest, none_);
    }

private:
    static constexpr std::size_t fewest = 16;  // a power of two, like all sizes

    bool put(const Type& value) {
        std::size_t place = std::hash<Type>()(value) * scatters >> (64 - std::countr_zero(places_.size()));
        for (; !(places_[place] == none_); place = (place + 1) & (places_.size() - 1))
            if (places_[place] == value) return false;
        places_[place] = value;
        return true;
    }
    void grow() {
        std::vector<Type> before(places_.size() * 4, none_);
        before.swap(places_);
        for (const Type& value : before)
            if (!(value == none_)) put(value);
    }

    const Type none_;
    std::vector<Type> places_;
    std::size_t count_ = 0;
    bool hasNone_ = false;
};

class DistinctRows {
public:
    // The operands of the aggregate are its arguments, followed by the expressions after DISTINCT. Rows are compared by
    // these expressions. If there are none, they are compared by the value that is aggregated, or by the one by which
    // LARGE and SMALL sort.
    explicit DistinctRows(const VX_EXPR_NODE& aggregate);

    bool isRepeated(VX_EVAL_CONTEXT& context);  // for the row of the context; never true if a key is null
    void startRange();

    // Whether a value that is not null can be passed to isRepeated() instead of the whole row. This is possible if rows
    // are compared only by the value that is aggregated. But a decimal of a column is always read from the row, because
    // it can have more digits than a double.
    bool comparesValues(const VX_EVAL_CONTEXT& context) const {
        return comparesValues_ && decimalColumnOf(keys_[0], context) == 0;
    }
    bool isRepeated(double value);
    bool isRepeated(const Text& value) {
        lastKey_ = std::hash<Text>()(value);
        return !texts_.insert(value);
    }
    bool isRepeated(const VX_DATETIME& value) { return isRepeated(Value(value)); }

    // A number below `count` for the key that was tested last. Equal keys have the same number.
    std::size_t placeOfKey(std::size_t count) const {
        return static_cast<std::size_t>((lastKey_ * scatters >> 32) * count >> 32);
    }

private:
    bool isRepeated(const Value& value);
    bool isRepeatedNumber(double value);
    bool isRepeatedKey();

    std::vector<const VX_EXPR_NODE*> keys_;
    bool comparesValues_ = false;
    SeenValues<std::uint64_t> numbers_{std::bit_cast<std::uint64_t>(nullNumber)};
    SeenValues<Text> texts_{Text()};
    std::unordered_set<std::string> others_;
    std::string key_;
    std::uint64_t lastKey_ = 0;  // the hash of the key that was tested last
};
