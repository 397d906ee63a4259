// Calculates with amounts that are stored as doubles, and gives the results that people expect from decimal numbers.
//
// A double has 15 reliable decimal digits. Differences after them come from binary fractions and are ignored: 0.1 + 0.2
// is 0.3, and 10.15 - 5.05 - 5.10 is 0. So amounts of up to 15 digits have the same results as exact decimals. Cents
// are never ignored, even in larger amounts, and whole numbers are exact.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

// Returns the smallest difference between two amounts that is more than a rounding error. It is below the 15th digit of
// the larger amount, but several times the error of a few calculations.
inline double leftOverIn(double a, double b) { return std::min(std::max(std::abs(a), std::abs(b)) * 0x1p-50, 0.005); }

// Whether two amounts are equal or different, apart from rounding errors. Near zero, both can be true: 1e-20 is equal
// to 0, because areEqualAmounts() ignores all differences below 1e-15. But it is also more than 0.
inline bool areEqualAmounts(double a, double b) {
    return a == b || std::abs(a - b) < std::max(leftOverIn(a, b), 1e-15);
}
inline bool areOtherAmounts(double a, double b) { return a != b && !(std::abs(a - b) < leftOverIn(a, b)); }

// Returns the same number for all amounts that are equal to people. To sort or group computed amounts, compare these
// numbers: areEqualAmounts() gives no order, because a can equal b, and b can equal c, while a is less than c.
double keyOfAmount(double amount);

// Rounds what is left after amounts of this size have cancelled each other out. Digits after the 15th one of `size` are
// rounding errors.
double remainderOf(double size, double left);

inline double sumOfAmounts(double a, double b) {
    const double sum = a + b, size = std::max(std::abs(a), std::abs(b));
    return std::abs(sum) < size / 2 ? remainderOf(size, sum) : sum;
}

// Returns the difference between an amount of up to 15 digits and the double that stores it, or std::nullopt if the
// amount has more digits.
std::optional<double> lostInDouble(double amount);

// Adds up many amounts, and keeps account of the rounding errors of the additions and of the doubles themselves. So the
// total is the double nearest to the exact sum, in whatever order and groups the amounts are added.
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
    // The sum of all amounts with more than 15 digits, without their signs; value() rounds to the 15th digit of it.
    double size_ = 0;
};

// Round an amount to a number of decimal places. If `places` is negative, digits before the point are rounded, too.
double roundedAmount(double amount, double places);  // rounds halves away from zero
double truncatedAmount(double amount, double places);
double floorOfAmount(double amount);
double ceilingOfAmount(double amount);
double remainderOfDivision(double amount, double divisor);  // the remainder has the sign of `amount`
