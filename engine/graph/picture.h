// The picture of a chart: all shapes in the order of drawing, and the part of the chart to which each belongs.
//
// The parts of a chart add polygons, lines, symbols and texts, with their positions in the picture. A shape can have a
// key, which decides what covers what. The shapes are drawn in this order:
// - 3D shapes. Those with a key are ordered by it, the highest first. Those without a key are ordered by their depth,
// the farthest first. Each shape without a key is drawn before the first shape with a key that is nearer to the viewer.
// - flat shapes with a key, the highest first
// - flat shapes without a key
//
// To find what is under a point, the shapes are searched from the last to the first, including hidden ones. If there
// are thousands of shapes, simple ones that can neither be seen nor clicked are dropped.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

// A colour can stand for a system colour. grResolveColor() looks it up.
struct CgrColorSet {
    std::uint32_t foreground = 0, background = 0xFFFFFF, shade = 0x7F7F7F;
    int fill = 0;  // 0 for one colour, otherwise a hatch in the background colour
    bool operator==(const CgrColorSet&) const = default;
};
enum class ColorChoice : std::uint8_t { foreground, background, shade };

// Converts a width in pixels of a screen to pixels of the device.
int grLineWidth(const DeviceContext& device, int width);

// The part of the chart to which a shape belongs. A click on the shape finds `clicked`, and `painter` is the element
// that has drawn it. For an entry of the legend, `clicked` is the series (in a pie, the category), and `painter` is the
// legend.
//
// `series` and `item` are numbers, counted from 1. They are 0 if the shape does not belong to a series or an item. For
// some shapes, `item` has another meaning:
// - For the line of a series, it is -1.
// - For a category in the legend, it is the position of the category.
// - For the label of a tick on the category or value axis, it is the number of the tick.
struct CgrPainter {
    GraphElement clicked = GraphElement::graph, painter = GraphElement::graph;
    int series = 0, item = 0;
    bool isHidden = false;
};

constexpr CgrPainter painterOf(GraphElement element, int series = 0, int item = 0, bool isHidden = false) {
    return {element, element, series, item, isHidden};
}

struct Point3 {
    int x = 0, y = 0, z = 0;  // z grows into the picture
};

// A text of one or more lines. `horizontal` and `vertical` say which point of the text is at the anchor. The text is
// rotated around this point.
struct CgrShownText {
    Text text;
    FontDescription font;
    Color color = black;
    std::optional<Color> background;
    Point anchor;
    GraphAlignment horizontal = GraphAlignment::left;
    GraphVertical vertical = GraphVertical::top;
};

struct CgrPrimitive {
    enum class Kind : std::uint8_t { polygon, lines, text, symbol };

    Kind kind = Kind::polygon;
    bool is3D = false;
    int key = 0;
    CgrPainter painter;
    std::vector<Point3> points;  // of polygons and lines, or two corners of a text; symbols have only bounds
    Color color = black;         // of the area, the line or the symbol
    Color outline = black;       // around an area; also the colour of the lines in its hatch
    int fill = 0;
    GraphLine style = GraphLine::solid;
    int width = 0;  // of a line
    GraphSymbol symbol = GraphSymbol::none;
    std::shared_ptr<const CgrShownText> text;  // shared, because the picture can be copied with its chart

    Rect bounds;  // includes the last column and row of pixels
    int nearest = 0, farthest = 0;

    bool isUpright() const;  // a rectangle that is not rotated
};

class CgrPicture {
public:
    static constexpr int noKey = -99999;

    void clear() { parts_.clear(); }

    void polygon(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
                 std::vector<Point3> corners, bool is3D = false);
    // One side of a 3D body. Its corners run clockwise when seen from outside. Sides that face away are left out.
    void face(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
              std::vector<Point3> corners);
    void lines(const CgrPainter& painter, int key, std::uint32_t color, GraphLine style, int width,
               std::vector<Point3> points, bool is3D = false);
    void symbol(const CgrPainter& painter, int key, std::uint32_t color, GraphSymbol symbol, Point center, Size size);
    // A text with a depth is drawn among the 3D shapes. Flat shapes are drawn later and can cover it.
    void text(const CgrPainter& painter, int key, CgrShownText text, std::optional<int> depth = {});

    // Puts the shapes into the order of drawing. Call this after the last shape has been added. In 3D pies, the nearest
    // point of a shape decides what is in front (`byNearest`), otherwise the farthest one.
    void arrange(bool byNearest, Size size);

    void draw(DeviceContext& device) const;
    const CgrPainter* hitTest(Point point) const;  // null when nothing is there
    // The first shape for which a click returns this element.
    const CgrPrimitive* find(GraphElement clicked) const;
    const std::vector<CgrPrimitive>& parts() const { return parts_; }  // after arrange(), in the order of drawing

private:
    void add(CgrPrimitive part);
    void dropUnseen(std::vector<std::size_t>& order, Size size) const;

    std::vector<CgrPrimitive> parts_;
};

// Replaces the escapes in a text of a chart. For example, ~n begins a new line, ~065 and ~h41 are characters by their
// codes, and ~~ is a tilde.
Text grExpandEscapes(std::u16string_view text);
// Returns the size of a text, rotated by the angle FontDescription::escapement. The size is 0 for an empty text.
Size grTextExtent(const FontDescription& font, std::u16string_view text);
void grDrawText(DeviceContext& device, const CgrShownText& text);
Rect grTextBox(const CgrShownText& text);
Text grFitted(const FontDescription& font, const Text& text, int width);   // cut off if it is too long
Text grWrapped(const FontDescription& font, const Text& text, int width);  // with line breaks
Text grFittedInLines(const FontDescription& font, const Text& text, int width, int maxLines);  // wrapped, then cut

bool grNearSegment(Point point, Point from, Point to);
// Whether a point is inside an outline. Areas that the outline surrounds twice count as inside, too.
bool grIsInside(Point point, const std::vector<Point3>& corners);
