/*
 * Checks how listElements() divides a list at commas, blanks or both, and when an apostrophe is a
 * quote.
 */
#include "platform/text/list_elements.h"

#include <gtest/gtest.h>

TEST(ListElements, keepQuotedCommasAndApostrophes) {
    using enum ListSeparator;
    // A quoted element ends at an apostrophe before a separator or the end, so 'Land's End' keeps
    // its inner one. Without such an end, the first apostrophe belongs to the text, as in 't Hart.
    const struct {
        const char* text;
        ListSeparator between;
        std::vector<std::string_view> elements;
    } cases[] = {
        {"New York, Aarhus", commas, {"New York", "Aarhus"}},
        {"'New York' Aarhus,12", both, {"New York", "Aarhus", "12"}},
        {"'New York',Aarhus", commas, {"New York", "Aarhus"}},
        {"'Paris, Texas', Ulm", commas, {"Paris, Texas", "Ulm"}},
        {"'s-Hertogenbosch,'s-Gravenhage", commas, {"'s-Hertogenbosch", "'s-Gravenhage"}},
        {"'s-Hertogenbosch, O'Fallon", both, {"'s-Hertogenbosch", "O'Fallon"}},
        {"'New York', 't Hart", commas, {"New York", "'t Hart"}},
        {"'Land's End' 'L'Aquila'", blanks, {"Land's End", "L'Aquila"}},
        {"1,5 2,5", blanks, {"1,5", "2,5"}},
        {"'', '", commas, {"", "'"}},
        {" , ", commas, {}},
    };
    for (const auto& [text, between, elements] : cases)
        EXPECT_EQ(listElements(std::string_view(text), between), elements) << text;
}
