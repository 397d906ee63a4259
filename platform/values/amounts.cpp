#include "platform/values/amounts.h"

#include "platform/values/number_digits.h"
#include "platform/values/number_text.h"

#include <array>
#include <bit>
#include <cstdint>

namespace {

constexpr int maxPlaces = 22;  // 10^22 is the largest power of ten that a double holds exactly
constexpr std::array<double, maxPlaces + 1> powersOfTen = [] {
    std::array<double, maxPlaces + 1> powers{1};
    for (int i = 1; i <= maxPlaces; ++i) powers[i] = powers[i - 1] * 10;
    return powers;
}();

double powerOfTen(int exponent) {
    return exponent <= maxPlaces ? powersOfTen[static_cast<std::size_t>(exponent)] : std::pow(10.0, exponent);
}

// The range of amounts for which scaleOf() returns a power of ten. For smaller ones, the power would be too large to be
// exact in a double. For larger ones, the amount in cents could be more than 2^53.
constexpr double minSize = 1e-8, mostSize = 9e13;
constexpr int minExponent = -27;  // 2^-27 is the largest power of two below minSize

// The number of decimal places that are reliable in an amount of 2^minExponent, in one of twice that size, and so on. A
// double has 15 reliable digits. But cents are never rounded away, so each number in this table is at least 2.
constexpr std::array<std::uint8_t, 74> placesOfLast = [] {
    std::array<std::uint8_t, 74> all{};
    double size = 1;
    for (int i = minExponent; i < 0; ++i) size /= 2;
    for (std::uint8_t& places : all) {
        places = maxPlaces;
        while (places > centPlaces && size * powersOfTen[places] >= powersOfTen[doubleDigits]) --places;
        size *= 2;
    }
    return all;
}();

// Returns the power of ten that moves the last reliable digit of an amount of this size to the place before the point.
// Returns 0 if the size is out of range.
double scaleOf(double size) {
    if (!(size >= minSize && size < mostSize)) return 0;
    const int exponent = static_cast<int>(std::bit_cast<std::uint64_t>(size) >> 52) - 1023;
    const std::size_t places = placesOfLast[static_cast<std::size_t>(exponent - minExponent)];
    const bool isNextDigit = places > centPlaces && size * powersOfTen[places] >= powersOfTen[doubleDigits];
    return powersOfTen[places - isNextDigit];
}

// An amount counted in units of the last decimal place that is kept. With 2 places, 12.5 is 1250 units.
class Units {
public:
    Units(double amount, double places)
        : amount_(std::abs(amount)),
          isNegative_(std::signbit(amount)),
          places_(std::clamp(nearestInt32(places), -308, 308)),
          power_(powerOfTen(std::abs(places_))),
          count_(places_ < 0 ? amount_ / power_ : amount_ * power_),
          whole_(std::floor(count_)),
          part_(count_ - whole_ + (places_ < 0 ? 0 : std::fma(amount_, power_, -count_))) {}

    // Whether there is nothing to round: the number of units is so large that a double has no fraction, or it is
    // infinite or not a number.
    bool areAll() const { return !(count_ < 0x1p52); }
    double whole() const { return whole_; }
    double part() const { return part_; }

    // Whether part() equals `part`, except for rounding errors. A difference of more than 0.005 is not a rounding
    // error, unless there are so many units (`count_`) that a double can't store their number as precisely as that.
    bool isNear(double part) const {
        const double leftOver = std::min(count_ * 0x1p-50, std::max(0.005, count_ * 0x1p-53));
        return std::abs(part_ - part) < leftOver;
    }
    bool fillsUnits() const {
        const NumberDigits digits = digitsOf(amount_);
        return digits.count <= digits.point + places_;
    }

    double amountOf(double units) const {
        const double amount = places_ < 0 ? units * power_ : units / power_;
        return isNegative_ ? -amount : amount;
    }

private:
    double amount_;
    bool isNegative_;
    int places_;
    double power_, count_, whole_, part_;
};

}  // namespace

double remainderOf(double size, double left) {
    const double scale = left == std::trunc(left) ? 0 : scaleOf(size);
    return scale > 0 ? std::round(left * scale) / scale + 0.0 : left;  // adding 0.0 turns -0 into 0
}

double keyOfAmount(double amount) {
    const double size = std::abs(amount);
    if (amount == std::trunc(amount) || !(size < mostSize)) return amount;
    double scale = scaleOf(size);
    if (scale == 0) scale = std::pow(10, doubleDigits - 1 - std::floor(std::log10(size)));
    return std::isfinite(scale) ? std::round(amount * scale) / scale : amount;
}

std::optional<double> lostInDouble(double amount) {
    if (amount == std::trunc(amount)) return 0;
    const double scale = scaleOf(std::abs(amount)), count = amount * scale, digits = std::round(count);
    if (scale == 0) return {};
    const double lost = (digits - count - std::fma(amount, scale, -count)) / scale;
    return std::abs(lost) <= std::abs(amount) * 0x1p-52 ? std::optional(lost) : std::nullopt;
}

double roundedAmount(double amount, double places) {
    const Units units(amount, places);
    if (units.areAll()) return amount;
    const bool goesUp = units.part() >= 0.5 || units.isNear(0.5);
    return units.amountOf(units.whole() + goesUp);
}

double truncatedAmount(double amount, double places) {
    const Units units(amount, places);
    if (units.areAll()) return amount;
    const bool isNext = units.isNear(1) && units.fillsUnits();
    return units.amountOf(units.whole() + isNext);
}

double floorOfAmount(double amount) {
    const double whole = truncatedAmount(amount, 0);
    return whole > amount && !areEqualAmounts(whole, amount) ? whole - 1 : whole;
}

double ceilingOfAmount(double amount) { return -floorOfAmount(-amount); }

double remainderOfDivision(double amount, double divisor) {
    const double left = std::fmod(amount, divisor);
    if (!std::isfinite(left)) return left;
    const double rest = remainderOf(std::abs(amount), left);
    return areEqualAmounts(std::abs(rest), std::abs(divisor)) ? 0 : rest;
}
