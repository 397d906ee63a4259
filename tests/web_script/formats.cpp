// Display formats must give the same texts in the browser as on the server.
#include "engine/web/script/library.h"
#include "engine/web/script/script_text.h"
#include "platform/settings/settings.h"
#include "platform/values/amounts.h"
#include "platform/values/display_format.h"
#include "platform/values/number_text.h"
#include "tests/platform/values/format_cases.h"
#include "tests/web_script/browser.h"

#include <random>
#include <sstream>
#include <vector>

namespace {

// The n-th entry belongs to the n-th line that the script prints. `format` is only a view, so the
// text passed to add() must live until run() has finished.
struct Expected {
    std::u16string_view format;
    std::string text;
};

// Removes what the browser does not show: colours, and the text "no format", which the cases have for formats that are
// not valid.
std::string textAlone(std::string text) {
    if (text == "no format") return {};
    // A text such as "12.50 in red" is cut to "12.50". Without " in ", find() returns npos, and
    // min() turns that into the whole length.
    return text.substr(0, std::min(text.find(" in "), text.size()));
}

class Comparison {
public:
    void add(std::u16string_view format, std::u16string_view function, const std::u16string& value, const char* shown) {
        // Such a case must add neither a script line nor an expected text. Adding only one of them
        // would shift all later comparisons.
        if (std::string_view(shown) == "no format") return;
        script_ +=
            u"console.log(" + std::u16string(function) + u"(\"" + scriptText(format) + u"\", " + value + u"));\n";
        expected_.push_back({format, textAlone(shown)});
    }
    // One Node.js process prints the results of all cases. If the script stops early, `line` stays
    // empty for the remaining cases, so each of them that expects a text fails.
    void run() {
        std::istringstream lines(
            runScript(clientLibraryText({.javaScript40 = true, .inputForm = true}, allScriptGroups) + script_));
        for (const Expected& each : expected_) {
            std::string line;
            std::getline(lines, line);
            EXPECT_EQ(line, each.text) << toUtf8(each.format);
        }
    }

private:
    std::u16string script_;
    std::vector<Expected> expected_;
};

}  // namespace

TEST(FormatsInTheBrowser, giveTheSameTextsAsOnTheServer) {
    useSettings(u"");
    Comparison comparison;
    for (const auto& [format, value, text] : numberFormatCases) {
        // In the cases, DBL_MAX stands for null. If `number` is still empty after these checks,
        // the value is an ordinary number.
        std::u16string number = value == DBL_MAX ? u"null" : std::isnan(value) ? u"NaN" : u"";
        if (std::isinf(value)) number = u"Infinity";
        if (number.empty()) appendScriptNumber(number, value);
        comparison.add(format, u"VX_FormatNumber", number, text);
    }
    for (const auto& [format, text] : dateFormatCases)
        comparison.add(format, u"VX_FormatDate", u"new VX_DatetimeClass(107, 0, 31, 21, 5, 9, 120000)", text);
    // The value is put between quotes as it stands, so the cases must not contain quotes or
    // backslashes. A null pointer becomes the bare word null.
    for (const auto& [format, value, text] : textFormatCases)
        comparison.add(format, u"VX_FormatString", value ? u'"' + std::u16string(value) + u'"' : u"null", text);
    comparison.run();
}

// An amount that was multiplied by a percentage has more digits than are shown. It must be rounded only once.
TEST(FormatsInTheBrowser, roundLargeAmountsOnce) {
    useSettings(u"");
    std::mt19937_64 random(1);
    const auto format = DisplayFormat::prepare(u"0.00", FormatKind::number);
    std::u16string numbers;
    std::string expected;
    for (int i = 0; i < 5000; ++i) {
        // Budgets stay below 249,000,000,000, and factors go from 1.0000 to 1.0999. For example,
        // 123456789 * 1.0725 is 132407406.2025, which must become 132407406.20. The fixed seed
        // repeats the same numbers in each run.
        const auto budget = static_cast<double>(random() % 150000000000 + std::uint64_t{1000000000} * (i % 100));
        const double reckoned = budget * (static_cast<double>(10000 + random() % 1000) / 10000);
        numbers += std::u16string(plainText(reckoned).view()) + u',';
        std::u16string shown;
        format->formatNumber(reckoned, shown);
        expected += toUtf8(plainText(roundedAmount(reckoned, 2))) + ' ' + toUtf8(shown) + '\n';
    }
    EXPECT_EQ(runScript(clientLibraryText({.javaScript40 = true, .inputForm = true}, allScriptGroups) +
                        u"for (var each of [" + numbers +
                        u"]) console.log(VX_Round(each, 2) + ' ' + VX_FormatNumber('0.00', each));"),
              expected);
}
