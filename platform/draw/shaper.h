// Finds the glyphs for texts whose letters join, stack or change their order, and for characters that a face lacks.
#pragma once

#include "platform/draw/face_font.h"
#include "platform/text/direction.h"

#include <functional>
#include <optional>
#include <span>

class PathPainter;
struct _PangoFont;
struct _PangoGlyphString;

// The glyphs of a text, which is a paragraph or a part of one. If the face lacks a character, the glyph is from another
// face. The text is shaped before it is broken into lines, so that each line keeps the direction of the paragraph. The
// result is used for fonts of all sizes, because the proportions of the letters are the same.
class ShapedText {
public:
    static constexpr double size = 100;  // font size for shaping, in pixels

    ShapedText(const Face& face, std::u16string_view text, const TextDirection& direction);
    ~ShapedText();
    ShapedText(const ShapedText&) = delete;
    ShapedText& operator=(const ShapedText&) = delete;

    const TextDirection& direction() const { return direction_; }
    bool holds(const Face& face, std::u16string_view text, const TextDirection& direction) const {
        return &face == &face_ && text == text_ && direction == direction_;
    }

    // The width of each character. If characters share a glyph, their widths add up to that of the glyph.
    std::span<const double> advances() const { return advances_; }

    // Adjacent glyphs of a line that have the same font and direction
    struct Run {
        _PangoFont* font;
        _PangoGlyphString* glyphs;
        std::string_view text;  // UTF-8
        bool isRightToLeft;     // the first glyph is then that of the last letter
        double x;               // from the left edge of the line, in pixels at the font size ShapedText::size
    };
    // Calls use(run) for each run of a line, from left to right. `blankSpacing` is added to the width of each space.
    void forEachRun(std::size_t first, std::size_t end, double blankSpacing,
                    const std::function<void(const Run&)>& use) const;

private:
    struct Item;
    void addItems(std::size_t first, std::size_t end, std::uint8_t level);
    void measure(const Item& item);
    double useItem(const Item& item, std::size_t first, std::size_t end, double x, double blankSpacing,
                   const std::function<void(const Run&)>& use) const;

    const Face& face_;
    const std::u16string text_;
    const TextDirection direction_;
    std::string utf8_;
    std::vector<int> places_;  // byte index of each character in `utf8_`, and of the end
    std::vector<Item> items_;  // in the order of the text
    std::vector<double> advances_;
};

// Shapes a text, or returns the result from a cache. The same text is usually needed several times: to measure it, to
// break it into lines and to draw it.
std::shared_ptr<const ShapedText> shapeText(const Face& face, std::u16string_view text, const TextDirection& direction);

// Factors that convert the lengths of a ShapedText, which has a font size of its own, to pixels in `font`.
struct ShapedScale {
    explicit ShapedScale(const FaceFont& font) : down(font.size / ShapedText::size), across(down * font.stretch) {}
    double down, across;
};
// Calls use(run) for each run of a shaped line, from left to right.
void forEachRun(const TextLine& line, const std::function<void(const ShapedText::Run&)>& use);

// Whether the glyphs of a font are pictures with colours of their own
bool isColored(_PangoFont* font);
// The file with the outlines of a font. std::nullopt if the glyphs are pictures, or if the outlines are changed, for
// example to make them bolder. Outlines that are only slanted count as unchanged.
std::optional<FontFile> fileOf(_PangoFont* font);
double slantOf(_PangoFont* font);  // how far letters lean if the font has no italic face, as a fraction of their height

// Draws a shaped line in the current colour of the context. Its baseline begins at 0, 0.
void drawShaped(PathPainter& painter, const TextLine& line);
