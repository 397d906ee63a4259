// In which direction the parts of a text run.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// Every character has a level: even ones run from left to right, odd ones from right to left, and what has a higher
// level lies within what has a lower one.
struct TextDirection {
    bool isRightToLeft = false;        // the paragraph as a whole
    std::vector<std::uint8_t> levels;  // none: everything runs from left to right

    bool hasRightToLeft() const;  // any part
    friend bool operator==(const TextDirection&, const TextDirection&) = default;
};

enum class ReadingOrder : std::uint8_t { ofFirstLetter, leftToRight, rightToLeft };

// A paragraph runs as its first letter does, or as the caller says. One without any letter is
// a number, a date or the like, which has the same order everywhere.
TextDirection directionOf(std::u16string_view paragraph, ReadingOrder order);
inline TextDirection directionOf(std::u16string_view paragraph, bool rightToLeft = false) {
    return directionOf(paragraph, rightToLeft ? ReadingOrder::rightToLeft : ReadingOrder::ofFirstLetter);
}

// A part of a line that runs in one direction
struct DirectedPart {
    std::size_t first, end;
    bool isRightToLeft;
};
// Those of the line from one character of a paragraph to another, from left to right. Blanks at the end of the line
// stand where the text goes on.
std::vector<DirectedPart> partsOfLine(std::u16string_view paragraph, const TextDirection& direction, std::size_t first,
                                      std::size_t end);
