#include "platform/values/amounts.h"

#include "platform/values/number_digits.h"
#include "platform/values/number_text.h"

#include <array>

namespace {

constexpr int mostPlaces = 22;  // of which a double holds the power of ten exactly
constexpr std::array<double, mostPlaces + 1> powersOfTen = [] {
    std::array<double, mostPlaces + 1> powers{1};
    for (int i = 1; i <= mostPlaces; ++i) powers[i] = powers[i - 1] * 10;
    return powers;
}();

double powerOfTen(int exponent) {
    return exponent <= mostPlaces ? powersOfTen[static_cast<std::size_t>(exponent)] : std::pow(10.0, exponent);
}

// An amount in units of its last place: 12.5 is 1250 cents.
class Units {
public:
    Units(double amount, double places)
        : amount_(std::abs(amount)),
          isNegative_(std::signbit(amount)),
          places_(std::clamp(nearestInt32(places), -308, 308)),
          power_(powerOfTen(std::abs(places_))),
          count_(places_ < 0 ? amount_ / power_ : amount_ * power_),
          whole_(std::floor(count_)) {}

    // Nothing to cut off: so large that it has no such places, or no number.
    bool areAll() const { return !(count_ < 0x1p52); }
    double whole() const { return whole_; }
    double part() const { return count_ - whole_; }

    // The doubles near a whole or half unit do not tell on which side the amount lies, its digits do.
    bool isNear(double part) const { return std::abs(count_ - whole_ - part) < std::min(count_ * 1e-14, 0.25); }
    int nextDigit() const {
        const NumberDigits digits = digitsOf(amount_);
        return digits.at(digits.point + places_) - '0';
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
    double power_, count_, whole_;
};

}  // namespace

double remainderOf(double size, double left) {
    constexpr double least = 1e-8, most = 9e13;  // beyond them the power below, or the product, would not be exact
    if (left == std::trunc(left) || !(size >= least && size < most)) return left;
    int places = doubleDigits - 1;  // as for a size from 1 to 10
    while (places > centPlaces && size * powerOfTen(places) >= powersOfTen[doubleDigits]) --places;
    while (size * powerOfTen(places + 1) < powersOfTen[doubleDigits]) ++places;
    const double power = powerOfTen(places);
    return std::round(left * power) / power;
}

double roundedAmount(double amount, double places) {
    const Units units(amount, places);
    if (units.areAll()) return amount;
    const bool goesUp = units.isNear(0.5) ? units.nextDigit() >= 5 : units.part() >= 0.5;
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
