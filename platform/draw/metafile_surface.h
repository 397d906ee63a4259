// Draws a metafile: a picture made of drawing commands, which office programs can scale and take apart. Most texts are
// stored as text. Outlines or pictures of the letters are stored instead if the text needs the shaper (shaper.h) or, in
// the old format, if the code page lacks one of the characters.
#pragma once

#include "platform/draw/surface.h"
#include "platform/memory/bytes.h"

#include <initializer_list>
#include <map>
#include <span>
#include <vector>

struct MetafileCommand;  // a drawing command, with its code in each of the two formats

enum class MetafileKind : std::uint8_t { enhanced, old };

class MetafileSurface final : public Surface {
public:
    static constexpr int largestSide = 32767;

    MetafileSurface(Size size, int dotsPerInch, MetafileKind kind);

    // Returns the whole file, or nothing if it would be too large for the format. The title says what made the file;
    // the old format has none.
    std::vector<std::byte> finish(std::u16string_view title);

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;

private:
    void add(const MetafileCommand& command, const ByteWriter& content = ByteWriter());
    void add(const MetafileCommand& command, std::initializer_list<int> numbers);
    void addBox(const MetafileCommand& command, const Rect& box, std::initializer_list<int> corner = {});
    void addPoints(const MetafileCommand& command, std::span<const std::vector<Point>> outlines, const Rect& bounds);
    void writeCharacters(const TextLine& line);
    void drawLetters(const Region& clip, const TextLine& line);
    void clipTo(const Rect& area);
    template <class Draw>
    void within(const Region& clip, const Rect& bounds, Draw draw);

    // Pens, brushes and fonts are defined once in the file, and then selected by number.
    void select(const MetafileCommand& maker, const ByteWriter& object);
    void selectPen(const Pen& pen);
    void selectBrush(const Brush& brush);
    void selectFont(const FontDescription& font);

    const MetafileKind kind_;
    ByteWriter records_;
    std::uint32_t count_ = 0;
    std::size_t largestRecord_ = 0;
    std::map<std::vector<std::byte>, int> objects_;
    Rect clip_;  // the current clip; empty if there is none
};
