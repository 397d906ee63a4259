// Formatting with a prepared display format, compared with snprintf and strftime, which write the same text.
//
// The C functions write 8-bit characters. Converting them to UTF-16 is not counted.
#include "platform/values/display_format.h"
#include "platform/values/date_time.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <ctime>
#include <random>
#include <vector>

namespace {

// Supplies the values for pairs of benchmarks, in which one formats with a prepared DisplayFormat
// and the other with the C library. The format is prepared before the loop, so parsing it is not
// measured. The value changes from round to round, and the output goes to the same buffer again.
std::vector<double> someNumbers(double unit) {
    std::mt19937 random(1);
    std::vector<double> numbers(1024);
    // With a unit of 0.01 the values run from -10,000.00 to 1,989,999.99, and about one in 200 is
    // negative. The unit also sets the number of decimals that occur.
    for (double& number : numbers) number = static_cast<int>(random() % 200000000) * unit - 1000000 * unit;
    return numbers;
}

void formatNumbers(benchmark::State& state, const char16_t* format, double unit) {
    const std::vector<double> numbers = someNumbers(unit);
    // The result is dereferenced unchecked, so the format must be one that prepare() accepts.
    const DisplayFormat prepared = *DisplayFormat::prepare(format, FormatKind::number);
    std::u16string text;
    std::size_t i = 0;
    for (auto _ : state) {
        // The index wraps after 1,024 numbers, which were made in advance to keep the random
        // generator out of the time.
        prepared.formatNumber(numbers[i++ % 1024], text);
        benchmark::DoNotOptimize(text.data());
    }
}

void printNumbers(benchmark::State& state, const char* format, double unit) {
    const std::vector<double> numbers = someNumbers(unit);
    char text[100];
    std::size_t i = 0;
    for (auto _ : state) {
        std::snprintf(text, sizeof text, format, numbers[i++ % 1024]);
        benchmark::DoNotOptimize(text);
    }
}

void formatDate(benchmark::State& state, const char16_t* format) {
    const DisplayFormat prepared = *DisplayFormat::prepare(format, FormatKind::datetime);
    VX_DATETIME value = joinDateTime(*makeDate(2007, 1, 31), *makeTime(21, 5, 9));
    std::u16string text;
    for (auto _ : state) {
        // A new second in each round, from 59 back to 0, keeps the text from being the same twice
        // in a row.
        value.second = (value.second + 1) % 60;
        prepared.formatDateTime(value, text);
        benchmark::DoNotOptimize(text.data());
    }
}

void printDate(benchmark::State& state, const char* format) {
    // Months count from 0 and years from 1900, so this is 31 January 2007. strftime does not work
    // out the weekday, so Wednesday has to be given as 3 for "%A".
    std::tm value = {.tm_sec = 9, .tm_min = 5, .tm_hour = 21, .tm_mday = 31, .tm_mon = 0, .tm_year = 107, .tm_wday = 3};
    char text[100];
    for (auto _ : state) {
        value.tm_sec = (value.tm_sec + 1) % 60;
        benchmark::DoNotOptimize(std::strftime(text, sizeof text, format, &value));
        benchmark::DoNotOptimize(text);
    }
}

}  // namespace

BENCHMARK_CAPTURE(formatNumbers, cents, u"0.00", 0.01);
BENCHMARK_CAPTURE(printNumbers, cents, "%.2f", 0.01);
BENCHMARK_CAPTURE(formatNumbers, thousands, u"#,##0.00", 0.01);
BENCHMARK_CAPTURE(formatNumbers, whole, u"0", 1);
BENCHMARK_CAPTURE(printNumbers, whole, "%.0f", 1);
BENCHMARK_CAPTURE(formatNumbers, general, u"[GENERAL]", 0.001);
BENCHMARK_CAPTURE(printNumbers, general, "%.15g", 0.001);
BENCHMARK_CAPTURE(formatDate, digits, u"mm/dd/yyyy hh:mm:ss");
BENCHMARK_CAPTURE(printDate, digits, "%m/%d/%Y %H:%M:%S");
BENCHMARK_CAPTURE(formatDate, names, u"dddd, mmmm d, yyyy");
BENCHMARK_CAPTURE(printDate, names, "%A, %B %e, %Y");
