// Checks that two tables in the guide are complete: the functions of expressions, and the types of charts.
#include "engine/expr/functions.h"
#include "engine/graph/codes.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <fstream>
#include <iterator>
#include <string>

namespace {

std::string page(const std::string& name) {
    std::ifstream file("docs/guide/" + name);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(Guide, listsTheFunctionsOfExpressions) {
    const std::string text = page("lookup.md");
    for (const ExprFunction& function : exprFunctions()) {
        // The guide leaves out functions that count bytes instead of characters, because only old definitions need
        // them.
        const bool countsBytes =
            function.name.ends_with(u'A') && findExprFunction(function.name.substr(0, function.name.size() - 1));
        if (function.example.empty() || countsBytes) continue;
        std::string name = toUtf8(function.name);
        std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
        EXPECT_NE(text.find('`' + name + '('), std::string::npos) << name;
    }
}

TEST(Guide, listsEveryTypeOfChart) {
    const std::string text = page("charts.md");
    for (int type = 0; const GraphTypeFacts* facts = graphTypeFacts(GraphType{type}); ++type) {
        const std::string row = "| " + std::to_string(facts->number) + " " + toUtf8(facts->name) + " |";
        EXPECT_NE(text.find(row), std::string::npos) << row;
    }
}

}  // namespace
