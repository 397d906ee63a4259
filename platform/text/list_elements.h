// Splits a list that is written as a text, for example by the user. Its elements are separated by spaces, by commas or
// by both, see ListSeparator. An element in single quotes can contain spaces and commas. A quote is an apostrophe if it
// is within a word or has no closing quote, as in 's-Hertogenbosch.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

enum class ListSeparator : std::uint8_t { blanks, commas, both };

template <class Unit>
std::vector<std::basic_string_view<Unit>> listElements(std::basic_string_view<Unit> text, ListSeparator between) {
    const auto isBlank = [](Unit c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; };
    const auto separates = [&](Unit c) {
        return c == ',' ? between != ListSeparator::blanks : between != ListSeparator::commas && isBlank(c);
    };
    const auto closingQuote = [&](std::size_t from) {
        std::size_t quote = text.find('\'', from);
        while (quote < text.size() - 1 && !isBlank(text[quote + 1]) && !separates(text[quote + 1]))
            quote = text.find('\'', quote + 1);
        return quote;
    };
    std::vector<std::basic_string_view<Unit>> elements;
    for (std::size_t at = 0, end; at < text.size(); at = end) {
        end = at + 1;
        if (isBlank(text[at]) || separates(text[at])) continue;
        const std::size_t quote = text[at] == '\'' ? closingQuote(end) : text.npos;
        if (quote != text.npos) {
            elements.push_back(text.substr(end, quote - end));
            end = quote + 1;
            continue;
        }
        while (end < text.size() && !separates(text[end])) ++end;
        std::size_t last = end;
        while (isBlank(text[last - 1])) --last;
        elements.push_back(text.substr(at, last - at));
    }
    return elements;
}
