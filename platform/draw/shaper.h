// Texts whose letters join, stack or change their order, and characters that a face doesn't have.
#pragma once

#include "platform/draw/face_font.h"
#include "platform/text/direction.h"

#include <functional>
#include <optional>
#include <span>

class PathPainter;
struct _PangoFont;
struct _PangoGlyphString;

// A paragraph, or the part of it that one face is used for, shaped once. Its lines are parts of it, so they keep its
// direction. It serves fonts of all sizes: letters look the same in each, and have the same proportions.
class ShapedText {
public:
    static constexpr double size = 100;  // of the letters, in pixels

    ShapedText(const Face& face, std::u16string_view text, const TextDirection& direction);
    ~ShapedText();
    ShapedText(const ShapedText&) = delete;
    ShapedText& operator=(const ShapedText&) = delete;

    const TextDirection& direction() const { return direction_; }
    bool holds(const Face& face, std::u16string_view text, const TextDirection& direction) const {
        return &face == &face_ && text == text_ && direction == direction_;
    }

    // How far each character moves what stands behind it. Those that share a glyph share its width.
    std::span<const double> advances() const { return advances_; }

    // Neighbours in one font and one direction, as they stand on a line
    struct Run {
        _PangoFont* font;
        _PangoGlyphString* glyphs;
        std::string_view text;  // UTF-8
        bool isRightToLeft;     // the last letters stand first
        double x;               // from the start of the line
    };
    // The line from one character to another, from left to right. Each blank is widened.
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
    std::vector<int> places_;  // of each character in it, and of its end
    std::vector<Item> items_;  // in the order of the text
    std::vector<double> advances_;
};

// Kept for as long as it is likely to be asked for again: a text is measured, broken into lines and drawn.
std::shared_ptr<const ShapedText> shapeText(const Face& face, std::u16string_view text, const TextDirection& direction);

// The runs of a line of text that was shaped, in the sizes of its font: lengths of a run are to be multiplied by these.
struct ShapedScale {
    explicit ShapedScale(const FaceFont& font) : down(font.size / ShapedText::size), across(down * font.stretch) {}
    double down, across;
};
void forEachRun(const TextLine& line, const std::function<void(const ShapedText::Run&)>& use);

// Letters that are pictures in colours of their own
bool isColored(_PangoFont* font);
// The file whose outlines a font shows as they are. Nothing when it makes them bolder, or has pictures.
std::optional<FontFile> fileOf(_PangoFont* font);
double slantOf(_PangoFont* font);  // how far letters lean where a face has no such style, in parts of their height

// The line with its foot at 0, 0 of the context, in the context's colour.
void drawShaped(PathPainter& painter, const TextLine& line);
