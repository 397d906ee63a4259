// A picture as a list of drawing commands, which other programs scale, take apart and change: the metafiles of office
// programs. Texts stay texts, in the old form those of the code page; letters that join or change their order are
// shapes.
#pragma once

#include "platform/draw/surface.h"
#include "platform/memory/bytes.h"

#include <initializer_list>
#include <map>
#include <span>
#include <vector>

struct MetafileCommand;  // its numbers in both forms

enum class MetafileKind : std::uint8_t { enhanced, old };

class MetafileSurface final : public Surface {
public:
    static constexpr int largestSide = 32767;

    MetafileSurface(Size size, int dotsPerInch, MetafileKind kind);

    // The whole file. The title says what made it; the old form has none. Nothing when it is larger than such files can
    // be.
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

    // Pens, brushes and fonts are made once and named by number.
    void select(const MetafileCommand& maker, const ByteWriter& object);
    void selectPen(const Pen& pen);
    void selectBrush(const Brush& brush);
    void selectFont(const FontDescription& font);

    const MetafileKind kind_;
    ByteWriter records_;
    std::uint32_t count_ = 0;
    std::size_t largestRecord_ = 0;
    std::map<std::vector<std::byte>, int> objects_;
    Rect clip_;  // in force; empty for none
};
