// Sorting 100,000 names, either by our comparison or by our sort keys. Both are compared with the collator of ICU.
#include "platform/values/collation.h"

#include "platform/text/text.h"

#include <benchmark/benchmark.h>

#include <unicode/ucol.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

namespace {

// Makes random names and sorts them in three ways: with ICU's collator, with compareTexts, and by
// sort keys that are built first. The generator starts from the same seed in each call, so the
// three ways get identical input for the same alphabet. The sorts work on a fresh copy in each
// round, because a list that is already sorted would be a different task.
std::vector<Text> names(std::u16string_view letters) {
    std::mt19937 random(1);
    std::vector<Text> names;
    for (int i = 0; i < 100'000; ++i) {
        // Lengths run from 5 to 24 units.
        std::u16string name(5 + random() % 20, u' ');
        for (char16_t& unit : name) unit = letters[random() % letters.size()];
        names.emplace_back(name);
    }
    return names;
}

constexpr std::u16string_view ascii = u"abcdefghijklmnopqrstuvwxyzABCDEF ";
// Has 33 characters like the alphabet above, so the same random numbers choose the same positions:
// where one name has "A", the other has "ä". Both sets therefore agree in lengths and in all other
// letters.
constexpr std::u16string_view european = u"abcdefghijklmnopqrstuvwxyzäöüßéñ ";

void sortByLibrary(benchmark::State& state, std::u16string_view letters) {
    const std::vector<Text> unsorted = names(letters);
    UErrorCode error = U_ZERO_ERROR;
    UCollator* collator = ucol_open("", &error);
    for (auto _ : state) {
        std::vector<Text> sorted = unsorted;
        std::sort(sorted.begin(), sorted.end(), [&](const Text& a, const Text& b) {
            return ucol_strcoll(collator, a.c_str(), a.size(), b.c_str(), b.size()) < 0;
        });
    }
    ucol_close(collator);
}
void sortByComparing(benchmark::State& state, std::u16string_view letters) {
    const std::vector<Text> unsorted = names(letters);
    for (auto _ : state) {
        std::vector<Text> sorted = unsorted;
        std::sort(sorted.begin(), sorted.end(), [](const Text& a, const Text& b) { return compareTexts(a, b) < 0; });
    }
}
void sortByKeys(benchmark::State& state, std::u16string_view letters) {
    const std::vector<Text> unsorted = names(letters);
    for (auto _ : state) {
        std::vector<std::pair<std::string, Text>> sorted;
        sorted.reserve(unsorted.size());
        // Building the keys belongs to the measured time. It happens once for each text, and the
        // sort then compares just the bytes of the keys, whatever the number of comparisons.
        for (const Text& text : unsorted) appendSortKey(sorted.emplace_back("", text).first, text);
        std::sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    }
}
BENCHMARK_CAPTURE(sortByLibrary, ascii, ascii)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortByComparing, ascii, ascii)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortByKeys, ascii, ascii)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortByLibrary, european, european)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortByComparing, european, european)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sortByKeys, european, european)->Unit(benchmark::kMillisecond);

}  // namespace
