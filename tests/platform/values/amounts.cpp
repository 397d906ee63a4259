// Computing with amounts that are stored as doubles. The results must be the same as with whole cents.
#include "platform/values/amounts.h"

#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"
#include "platform/values/display_format.h"

#include <gtest/gtest.h>

#include <random>

namespace {

// Dividing a whole number of cents by 100 gives the double nearest to the decimal amount, so 1
// becomes the same double as the literal 0.01. That is why the tests can compare with ASSERT_EQ
// instead of a tolerance.
double amountOf(std::int64_t cents) { return static_cast<double>(cents) / 100; }

std::string shown(double amount) {
    static const auto format = *DisplayFormat::prepare(u"0.00", FormatKind::number);
    std::u16string text;
    format.formatNumber(amount, text);
    return toUtf8(text);
}

// The third way of rounding, besides roundedAmount() and a display format. If the amount cannot be
// converted, value() throws and the test fails.
std::string exactly(double amount, int scale) { return toUtf8(plainText(makeDecimal(amount, scale).value())); }

}  // namespace

TEST(Amounts, keepTheirDecimalsWhenRoundedToCents) {
    for (std::int64_t cents = -100000; cents <= 100000; ++cents) {
        const double amount = amountOf(cents);
        // Cutting off decimals is the delicate case. 0.29 * 100 is 28.999999999999996 as a double,
        // so truncating that product would turn 0.29 into 0.28.
        ASSERT_EQ(truncatedAmount(amount, 2), amount);
        ASSERT_EQ(roundedAmount(amount, 2), amount);
        // The product is passed on with its error. A plain floor of 0.29 * 100 would be 28, and a
        // plain ceiling of 0.07 * 100, which is 7.000000000000001, would be 8.
        ASSERT_EQ(floorOfAmount(amount * 100), static_cast<double>(cents)) << amount;
        ASSERT_EQ(ceilingOfAmount(amount * 100), static_cast<double>(cents)) << amount;
        ASSERT_EQ(remainderOfDivision(amount, 0.01), 0) << amount;
        // Integer division cuts towards zero, so -199 / 100 is -1, just as -1.99 must become -1.
        ASSERT_EQ(truncatedAmount(amount, 0), static_cast<double>(cents / 100));
    }
}

// The amount of each invoice line is computed from a price, a quantity, a discount and a tax. It must be rounded as in
// manual calculation, whichever function rounds it.
TEST(Amounts, ofInvoicesAreRoundedExactly) {
    useSettings(u"");
    // The seed is fixed, so a failing line comes again in the next run.
    std::mt19937_64 random(1);
    const auto upTo = [&](std::int64_t most) {
        return static_cast<std::int64_t>(random() % static_cast<std::uint64_t>(most)) + 1;
    };
    for (int line = 0; line < 100000; ++line) {
        const std::int64_t price = upTo(line % 2 ? 1000000 : 5000), tenths = upTo(400), discount = upTo(50),
                           tax = upTo(25);
        const double reckoned = amountOf(price) * (static_cast<double>(tenths) / 10) *
                                (1 - static_cast<double>(discount) / 100) * (1 + static_cast<double>(tax) / 100);
        // The amount in ten-thousandths of a cent, for the messages below.
        const std::int64_t millionths = price * tenths * (100 - discount) * (100 + tax) / 10;
        // The same product in whole numbers. The divisor 100000 is 10 for the tenths times 100 for
        // each percentage, and adding half of it rounds halves up. For a price of 5 cents, 10
        // tenths, 25 % discount and 20 % tax, 450000 + 50000 gives 5 cents for 4.5.
        const std::int64_t cents = (price * tenths * (100 - discount) * (100 + tax) + 50000) / 100000;
        ASSERT_EQ(roundedAmount(reckoned, 2), amountOf(cents)) << millionths;
        ASSERT_EQ(shown(reckoned), shown(amountOf(cents))) << millionths;
        ASSERT_EQ(exactly(reckoned, 2), shown(amountOf(cents))) << millionths;

        const std::int64_t net = upTo(10000000), gross = net + price;
        ASSERT_TRUE(areEqualAmounts(amountOf(net) + amountOf(price), amountOf(gross))) << net << "+" << price;
        // The tolerance must stay below one cent, or amounts that really differ would count as
        // equal.
        ASSERT_FALSE(areEqualAmounts(amountOf(net) + amountOf(price), amountOf(gross + 1))) << net << "+" << price;
        // The sum must be 0 itself. With plain doubles, 0.1 + 0.2 - 0.3 leaves about 5.6e-17.
        ASSERT_EQ(sumOfAmounts(sumOfAmounts(amountOf(net), amountOf(price)), -amountOf(gross)), 0);
        ASSERT_EQ(sumOfAmounts(amountOf(gross), -amountOf(gross - 1)), 0.01) << gross;
    }
}

TEST(Amounts, canBeAddedExactly) {
    std::mt19937_64 random(1);
    for (const int most : {100, 100000, 100000000}) {
        AmountTotal total, pieces, piece;
        std::int64_t cents = 0;
        for (int i = 0; i < 20000; ++i) {
            // For 100, the summands run from -33 to 66 cents, so both signs occur.
            const std::int64_t next = static_cast<std::int64_t>(random() % static_cast<unsigned>(most)) - most / 3;
            cents += next;
            total.add(amountOf(next));
            piece.add(amountOf(next));
            ASSERT_EQ(total.value(), amountOf(cents));
            // The exchange hands over the partial total and leaves an empty one. As 20000 is a
            // multiple of 1000, no amount is left in `piece` after the loop.
            if (i % 1000 == 999) pieces.add(std::exchange(piece, {}));
        }
        EXPECT_EQ(pieces.value(), amountOf(cents));
    }
}

// Amounts of 16 digits must still be exact.
TEST(Amounts, areExactEvenIfTheyAreLarge) {
    EXPECT_FALSE(areEqualAmounts(9007199254740991, 9007199254740990));
    EXPECT_FALSE(areEqualAmounts(12345678901234.56, 12345678901234.55));
    // Doubles of this size are 1/512 apart, so the plain difference is 0.009765625.
    EXPECT_EQ(sumOfAmounts(12345678901234.56, -12345678901234.55), 0.01);
    EXPECT_EQ(roundedAmount(9007199254740991, 2), 9007199254740991);
    EXPECT_EQ(truncatedAmount(12345678901234.56, 1), 12345678901234.5);
    EXPECT_EQ(shown(12345678901234.56), "12345678901234.56");
    EXPECT_EQ(shown(9007199254740991), "9007199254740991.00");
    EXPECT_EQ(exactly(12345678901234.56, 2), "12345678901234.56");

    // Budgets are multiplied by a percentage. If the result were rounded to 15 digits first and then to cents, it could
    // be wrong by a cent.
    std::mt19937_64 random(1);
    for (int i = 0; i < 20000; ++i) {
        const auto budget = static_cast<std::int64_t>(100000000000 + random() % 150000000000);
        const auto factor = static_cast<std::int64_t>(10000 + random() % 1000);  // 100 to 110 %, in ten-thousandths
        const double reckoned = static_cast<double>(budget) * (static_cast<double>(factor) / 10000);
        // The product is in hundredths of a cent, so adding 50 rounds halves up: 100000000001 *
        // 10050 is 10050000000100.5 cents, which becomes 100500000001.01.
        const double meant = amountOf((budget * factor + 50) / 100);
        ASSERT_EQ(roundedAmount(reckoned, 2), meant) << budget << " * " << factor;
        ASSERT_EQ(shown(reckoned), shown(meant)) << budget << " * " << factor;
        ASSERT_EQ(exactly(reckoned, 2), shown(meant)) << budget << " * " << factor;
    }

    const double none = std::nan(""), endless = HUGE_VAL;
    EXPECT_FALSE(areEqualAmounts(none, none));
    // A tolerance in proportion to the larger amount would be infinite here and would accept the
    // pair. In the next check the difference of the two is not a number, so a test of the
    // difference alone would reject them.
    EXPECT_FALSE(areEqualAmounts(endless, 1e300));
    EXPECT_TRUE(areEqualAmounts(endless, endless));
    EXPECT_EQ(roundedAmount(endless, 2), endless);
    EXPECT_EQ(floorOfAmount(-endless), -endless);
    EXPECT_EQ(roundedAmount(5, -400), 0);
    EXPECT_EQ(roundedAmount(5, none), 5);
    // Values far below a cent must not be rounded to 0.
    EXPECT_EQ(sumOfAmounts(1.5e-20, -1.25e-20), 1.5e-20 - 1.25e-20);
    AmountTotal total;
    for (const double amount : {endless, 1.0}) total.add(amount);
    EXPECT_EQ(total.value(), endless);
}
