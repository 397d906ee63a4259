// Amounts as people reckon them, though they are doubles.
//
// A double is good for 15 digits. What differs behind them is left over from binary fractions, and not meant: 0.1 + 0.2
// is 0.3, and 10.15 - 5.05 - 5.10 is nothing. So amounts of up to 15 digits come out as with exact decimals. Cents
// always count, and whole numbers are exact.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

// Less than the 15th digit of either, and several times what a few steps of a computation lose.
inline double leftOverIn(double a, double b) { return std::min(std::max(std::abs(a), std::abs(b)) * 0x1p-50, 0.005); }

// Next to nothing equals nothing, though it is more.
inline bool areEqualAmounts(double a, double b) {
    return a == b || std::abs(a - b) < std::max(leftOverIn(a, b), 1e-15);
}
inline bool areOtherAmounts(double a, double b) { return a != b && !(std::abs(a - b) < leftOverIn(a, b)); }

// The one that stands for all amounts which are the same to people. Unlike equality it keeps an order, so whoever sorts
// amounts that were computed, or makes groups of them, compares these.
double keyOfAmount(double amount);

// What is left of amounts that cancelled out, without what lies behind the 15th digit of their size.
double remainderOf(double size, double left);

inline double sumOfAmounts(double a, double b) {
    const double sum = a + b, size = std::max(std::abs(a), std::abs(b));
    return std::abs(sum) < size / 2 ? remainderOf(size, sum) : sum;
}

// What an amount of up to 15 digits has more than its double; nothing for one that has more digits.
std::optional<double> lostInDouble(double amount);

// Many amounts, with what each addition loses carried along, and what their doubles had lost before. In whatever order
// and pieces they come, the total is the number that is nearest to it.
class AmountTotal {
public:
    void add(double amount) {
        if (const std::optional<double> lost = lostInDouble(amount))
            lost_ += *lost;
        else
            size_ += std::abs(amount);
        addExactly(amount);
    }
    void add(const AmountTotal& others) {
        size_ += others.size_;
        lost_ += others.lost_;
        addExactly(others.sum_);
    }
    double value() const {
        if (!std::isfinite(sum_)) return sum_;
        const double total = sum_ + lost_;
        return size_ > 0 ? remainderOf(std::max(size_, std::abs(total)), total) : total;
    }

private:
    void addExactly(double amount) {
        const double sum = sum_ + amount, added = sum - sum_;
        lost_ += (sum_ - (sum - added)) + (amount - added);
        sum_ = sum;
    }

    double sum_ = 0, lost_ = 0;
    double size_ = 0;  // of all that have more digits, so that what they leave over is known
};

// To so many places; below 0 they lie before the point.
double roundedAmount(double amount, double places);  // halves away from zero
double truncatedAmount(double amount, double places);
double floorOfAmount(double amount);
double ceilingOfAmount(double amount);
double remainderOfDivision(double amount, double divisor);  // with the sign of the amount
