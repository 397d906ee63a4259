// The picture of a chart: everything that is drawn, in order, and whose it is.
//
// Each part of a chart adds what it looks like: polygons, lines, signs and texts, with the places on the screen already
// known. The drawing key decides what lies over what: higher keys are drawn first, parts without a key last. Parts of a
// solid chart lie behind all flat ones, and among them the farther ones come first. The same order, from its end, tells
// what is under a point; hidden parts are found there too. Of a chart with more points than pixels, only those stay
// that people can see or click.
#pragma once

#include "engine/graph/codes.h"
#include "platform/draw/surface.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

// Colours may name a colour of the system.
struct CgrColorSet {
    std::uint32_t foreground = 0, background = 0xFFFFFF, shade = 0x7F7F7F;
    int fill = 0;  // 0: one colour; else the hatch, drawn in the background colour
    bool operator==(const CgrColorSet&) const = default;
};
enum class ColorChoice : std::uint8_t { foreground, background, shade };

// What a click on a part answers: what it belongs to, what it is itself, the series and the position of the item.
int grLineWidth(const DeviceContext& device, int width);  // as thick as so many pixels of a screen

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

// Some lines of text that hang on a point by one of their corners or sides, and turn around it.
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
    std::vector<Point3> points;  // of areas and lines; the others have their bounds
    Color color = black;         // of the area, the line or the sign
    Color outline = black;       // of an area, and of its hatch
    int fill = 0;
    GraphLine style = GraphLine::solid;
    int width = 0;  // of a line
    GraphSymbol symbol = GraphSymbol::none;
    std::shared_ptr<const CgrShownText> text;  // the picture of a chart may be copied

    Rect bounds;  // with its last column and row
    int nearest = 0, farthest = 0;

    bool isUpright() const;  // a rectangle along the axes of the screen
};

class CgrPicture {
public:
    static constexpr int noKey = -99999;

    void clear() { parts_.clear(); }

    void polygon(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
                 std::vector<Point3> corners, bool is3D = false);
    // One side of a solid, its corners clockwise when seen from outside. Those that look away are left out.
    void face(const CgrPainter& painter, int key, const CgrColorSet& colors, ColorChoice choice,
              std::vector<Point3> corners);
    void lines(const CgrPainter& painter, int key, std::uint32_t color, GraphLine style, int width,
               std::vector<Point3> points, bool is3D = false);
    void symbol(const CgrPainter& painter, int key, std::uint32_t color, GraphSymbol symbol, Point center, Size size);
    void text(const CgrPainter& painter, int key, CgrShownText text, std::optional<int> depth = {});  // 3D with a depth

    // After the last part. In solid pies the nearest point decides what lies in front, else the farthest one.
    void arrange(bool byNearest, Size size);

    void draw(DeviceContext& device) const;
    const CgrPainter* hitTest(Point point) const;                      // null when nothing is there
    const CgrPrimitive* find(GraphElement clicked) const;              // the first part that answers so
    const std::vector<CgrPrimitive>& parts() const { return parts_; }  // in the order of drawing

private:
    void add(CgrPrimitive part);
    void dropUnseen(std::vector<std::size_t>& order, Size size) const;

    std::vector<CgrPrimitive> parts_;
};

// Texts of charts: ~n begins a new line, ~065 and ~h41 are characters by their codes, ~~ is a tilde.
Text grExpandEscapes(std::u16string_view text);
Size grTextExtent(const FontDescription& font, std::u16string_view text);  // as it is turned; nothing for an empty text
void grDrawText(DeviceContext& device, const CgrShownText& text);
Rect grTextBox(const CgrShownText& text);
Text grFitted(const FontDescription& font, const Text& text, int width);   // cut where it is too long
Text grWrapped(const FontDescription& font, const Text& text, int width);  // with new lines between words
Text grFittedInLines(const FontDescription& font, const Text& text, int width, int maxLines);  // wrapped, then cut

bool grNearSegment(Point point, Point from, Point to);
bool grIsInside(Point point, const std::vector<Point3>& corners);  // also where the outline winds twice
