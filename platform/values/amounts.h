// Calculates with amounts that are stored as doubles, and gives the results that people expect from decimal numbers.
//
// A double has 15 reliable decimal digits. Further digits come from binary fractions and are ignored: 0.1 + 0.2 is 0.3,
// and 10.15 - 5.05 - 5.10 is 0. So results of up to 15 digits are usually those of exact decimals. A difference of a
// cent or more is never ignored, even between larger amounts, and whole numbers are not rounded.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

// Returns the limit below which a difference between two amounts is only a rounding error. The limit is less than one
// unit in the 15th digit of the larger amount, and at most half a cent.
inline double leftOverIn(double a, double b) { return std::min(std::max(std::abs(a), std::abs(b)) * 0x1p-50, 0.005); }

// Whether two amounts are equal or different, apart from rounding errors. Near zero, both functions can return true:
// areEqualAmounts() ignores all differences below 1e-15, so 1e-20 is equal to 0. areOtherAmounts() ignores only
// rounding errors, so 1e-20 is also different from 0.
inline bool areEqualAmounts(double a, double b) {
    return a == b || std::abs(a - b) < std::max(leftOverIn(a, b), 1e-15);
}
inline bool areOtherAmounts(double a, double b) { return a != b && !(std::abs(a - b) < leftOverIn(a, b)); }

// Rounds an amount to its reliable digits. Sort and group computed amounts by this key, not with areEqualAmounts(),
// which gives no order: a can equal b, and b can equal c, while a is less than c.
double keyOfAmount(double amount);

// Rounds `left`, the result of a calculation with amounts of up to `size`. The amounts have only 15 reliable digits, so
// digits of `left` after the position of the 15th digit of `size` are rounding errors and are removed. But `left`
// always keeps two decimal places, because cents are never rounded away. Returns `left` unchanged if `size` is not in
// the range from 1e-8 to 9e13.
double remainderOf(double size, double left);

inline double sumOfAmounts(double a, double b) {
    const double sum = a + b, size = std::max(std::abs(a), std::abs(b));
    return std::abs(sum) < size / 2 ? remainderOf(size, sum) : sum;
}

// Rounds the amount to its reliable digits, which gives the decimal number that the double was made from, such as 0.1.
// Returns this number minus `amount`. Returns std::nullopt if the difference is clearly larger than the rounding error
// of a double, or if the amount has a fraction and its absolute value is not in the range from 1e-8 to 9e13.
std::optional<double> lostInDouble(double amount);

// Adds up many amounts, and keeps account of the rounding errors of the additions and of the doubles themselves. So the
// total of decimal amounts, such as 0.10 and 2.35, is practically the double nearest to their exact sum, in whatever
// order and groups they are added.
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
    // The sum of the amounts for which lostInDouble() returns std::nullopt, without their signs. If it is not 0,
    // value() rounds the total, because the rounding errors of these amounts are unknown. Larger numbers have larger
    // rounding errors. So value() keeps only the digits that are reliable in the larger one of this sum and the total.
    double size_ = 0;
};

// Round or cut an amount to a number of decimal places. With -2 places, 1234 becomes 1200.
double roundedAmount(double amount, double places);  // rounds halves away from zero
double truncatedAmount(double amount, double places);
double floorOfAmount(double amount);
double ceilingOfAmount(double amount);
double remainderOfDivision(double amount, double divisor);  // the remainder has the sign of `amount`
