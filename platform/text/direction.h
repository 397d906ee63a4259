// Finds out which parts of a text run from left to right, and which from right to left.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// Every character has an embedding level, as in Unicode. Even levels run from left to right, odd ones from right to
// left. Text with a higher level is embedded in text with a lower one.
struct TextDirection {
    bool isRightToLeft = false;  // whether the paragraph as a whole runs from right to left
    // The embedding level of each UTF-16 unit: even for text from left to right, odd for text from right to left. May
    // be empty if all text runs from left to right.
    std::vector<std::uint8_t> levels;

    bool hasRightToLeft() const;  // whether any part of the text runs from right to left
    friend bool operator==(const TextDirection&, const TextDirection&) = default;
};

enum class ReadingOrder : std::uint8_t { ofFirstLetter, leftToRight, rightToLeft };

// Computes the direction of each part of a paragraph. The paragraph as a whole runs in the given order, or in that of
// its first letter. A paragraph without letters or direction marks, such as a number or a date, always runs from left
// to right.
TextDirection directionOf(std::u16string_view paragraph, ReadingOrder order);
inline TextDirection directionOf(std::u16string_view paragraph, bool rightToLeft = false) {
    return directionOf(paragraph, rightToLeft ? ReadingOrder::rightToLeft : ReadingOrder::ofFirstLetter);
}

// A part of a line that runs in one direction
struct DirectedPart {
    std::size_t first, end;
    bool isRightToLeft;
};
// Returns the parts of a line as they are shown, from left to right. The line is the part of the paragraph from `first`
// up to `end`. Spaces at the end of the line are put where the paragraph would continue: on the left if the paragraph
// runs from right to left.
std::vector<DirectedPart> partsOfLine(std::u16string_view paragraph, const TextDirection& direction, std::size_t first,
                                      std::size_t end);
