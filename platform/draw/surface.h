// Drawing: surfaces to draw on, and the device context through which everything is drawn.
//
//     PixelSurface picture({200, 100});
//     DeviceContext device(picture);
//     device.setFont(prepareFont({.face = u"Arial", .height = heightOfPoints(10, 96)}));
//     device.fill({0, 0, 200, 100}, white);
//     drawText(device, u"Hello", {10, 10, 190, 90}, textCenter);
//
// All numbers are whole pixels of the device, y downwards from the upper left corner; units, zoom and the scale of a
// printer are the caller's. Rectangles, frames and straight lines along the axes fill whole pixels, right and bottom
// excluded; slanted lines, ellipses, round corners, pictures and letters have smooth edges. Nothing inverts pixels:
// marks that come and go lie over a window (see platform/windows), they are not drawn into it.
#pragma once

#include "platform/draw/bitmap.h"
#include "platform/draw/colors.h"
#include "platform/draw/font.h"
#include "platform/draw/geometry.h"
#include "platform/draw/region.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct PaintedShape;
struct TextLine;

// What callers ask of a device before they lay out for it.
struct DeviceTraits {
    Size size;  // what can be drawn on
    int dotsPerInchAcross = 96, dotsPerInchDown = 96;
    bool printer = false;
    int colors = 1 << 24;   // 2: black and white, 256: grey
    Size sheet;             // of a printer: the whole paper,
    Point printableCorner;  // and where on it the surface begins
};

// What can be drawn on. Its few virtual functions are all that a kind of surface must know; they take pixels of the
// surface, and `clip` is the part that may change.
class Surface {
public:
    explicit Surface(const DeviceTraits& traits) : traits_(traits) {}
    virtual ~Surface() = default;
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    const DeviceTraits& traits() const { return traits_; }
    Rect area() const { return {0, 0, traits_.size.width, traits_.size.height}; }

    virtual void fill(const Region& clip, const Rect& area, Color color) = 0;
    virtual void paint(const Region& clip, const PaintedShape& shape) = 0;
    virtual void write(const Region& clip, const TextLine& line) = 0;
    virtual void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) = 0;
    // Fills the region with the pixels that lie so far beside it. False where there are none to move.
    virtual bool move(const Region& /*to*/, Point /*by*/) { return false; }

    // A surface like this one to prepare a picture on before it is shown. Null when drawing must go straight to this
    // one: a printer and a recording want the texts, not the pixels.
    virtual std::unique_ptr<class PixelSurface> compatible(Size size) const;

protected:
    DeviceTraits traits_;
};

// Pixels: of a window, or in memory.
class PixelSurface final : public Surface {
public:
    explicit PixelSurface(Size size, int dotsPerInch = 96);  // white
    ~PixelSurface() override;

    const Bitmap& bitmap() const { return bitmap_; }
    std::uint32_t* pixels() { return bitmap_.pixels.data(); }  // for the display: rows without gaps, alpha 255
    void makeTransparent();                                    // all of it, to draw a picture with holes
    void resize(Size size);                                    // keeps what fits, the rest is white
    // What was drawn on since the last call, as one rectangle.
    Rect takeChanged();

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;
    bool move(const Region& to, Point by) override;
    std::unique_ptr<PixelSurface> compatible(Size size) const override;

private:
    Region touch(const Region& clip, const Rect& bounds);  // what of it lies here; remembers it as changed

    Bitmap bitmap_;
    Rect changed_;
};

// Remembers everything that is drawn, in order. It can be played again on any surface, and tells the texts with their
// places, for tests and for those who look for a text on a page.
class Recording final : public Surface {
public:
    explicit Recording(const DeviceTraits& traits) : Surface(traits) {}

    struct DrawnText {
        Rect box;  // of the line, in pixels of the surface; where it was clipped only what can be seen
        Text text;
    };
    std::vector<DrawnText> texts() const;  // in the order of drawing

    enum class Kind : std::uint8_t { fill, shape, text, picture };
    struct Drawn {
        Kind kind;
        Rect box;  // what can be seen of it
        Color color;
        Text text;
    };
    const std::vector<Drawn>& everything() const { return everything_; }
    std::shared_ptr<Recording> take();  // all of it as a recording of its own; this one starts afresh

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;

private:
    void add(const Region& clip, Drawn thing);
    std::vector<Drawn> everything_;
};

enum class PenStyle : std::uint8_t { solid, dash, dot, dashDot, dashDotDot, none, insideFrame };

// Patterned pens are always thin; their gaps show the background colour when the device is opaque.
struct Pen {
    PenStyle style = PenStyle::solid;
    int width = 1;
    Color color = black;
    friend bool operator==(const Pen&, const Pen&) = default;
};
constexpr Pen noPen = {PenStyle::none};

// `dots` sets every second pixel. Hatches and dots leave gaps, which show the background colour when the device is
// opaque.
enum class BrushStyle : std::uint8_t {
    solid,
    none,
    horizontal,
    vertical,
    cross,
    risingDiagonal,
    fallingDiagonal,
    diagonalCross,
    dots
};

struct Brush {
    BrushStyle style = BrushStyle::solid;
    Color color = white;
    friend bool operator==(const Brush&, const Brush&) = default;
};
constexpr Brush noBrush = {BrushStyle::none};

// A small drawing in one colour, on a grid of 16 by 16 squares that is stretched to any size. The path is a text: M x y
// moves, L x y draws a line, C x y x y x y a curve, O x y radius a circle, Z closes. It must live as long as the
// program.
struct Icon {
    const char* path;
    double stroke = 0;  // width of the line; 0 fills the outline instead
};

// Draws on a surface, or on the part of it that belongs to one window. Everything that a caller sets here is state;
// KeepState puts it back.
class DeviceContext {
public:
    explicit DeviceContext(Surface& surface);
    // A window: the corner its numbers count from, and what can be seen of it, both in pixels of the surface.
    DeviceContext(Surface& surface, Point corner, Region visible);

    Surface& surface() const { return *surface_; }
    const DeviceTraits& traits() const { return surface_->traits(); }

    struct State {
        FontHandle font;  // never null
        Pen pen;
        Brush brush;
        Color textColor = black, backgroundColor = white;
        bool opaque = true;  // text and gaps are drawn on the background colour
        Point origin;        // where 0, 0 lies; moves what is drawn, never the clip
        Region clip;         // what drawing can reach, in pixels of the surface
    };
    const State& state() const { return state_; }

    // Each answers what was set before.
    FontHandle setFont(FontHandle font);  // null is the system font
    Pen setPen(const Pen& pen);
    Brush setBrush(const Brush& brush);
    Color setTextColor(Color color);
    Color setBackgroundColor(Color color);
    bool setOpaque(bool opaque);
    Point setOrigin(Point origin);

    // Limits drawing to a region, in pixels of this device whatever the origin. Without one, everything visible.
    void setClip(const Region& region);
    Region clip() const;  // what drawing can reach now
    // Counted from the origin, as drawing calls do.
    Rect reach() const { return state_.clip.bounds().movedBy(-offset().x, -offset().y); }
    bool reaches(const Rect& area) const;

    // Areas
    void fill(const Rect& area, Color color);
    void fill(const Rect& area);  // with the brush
    void fill(const Region& region, Color color);

    // Outlined with the pen and filled with the brush. Without a pen a rectangle is one column and one row smaller.
    void rectangle(const Rect& box);
    void roundRectangle(const Rect& box, Size cornerEllipse);
    void ellipse(const Rect& box);
    void polygon(std::span<const Point> corners);

    // With the pen; the last point is not drawn.
    void line(Point from, Point to);
    void lines(std::span<const Point> points);

    // A dotted frame, one pixel wide, inside the box.
    void focusRectangle(const Rect& box);

    void draw(const Icon& sign, const Rect& box, Color color);

    // Pictures
    void draw(const Bitmap& bitmap, Point corner);
    void draw(const Bitmap& bitmap, const Rect& to);  // stretched
    void draw(const Bitmap& bitmap, const Rect& from, const Rect& to);
    // Moves the pixels of an area within the clip and answers what has to be painted again.
    Region scroll(const Rect& area, Point by);

    // One line of text as platform/draw/font.h places it, with background and underlines.
    void write(const TextLine& line);

private:
    friend class KeepState;
    Point offset() const { return {corner_.x + state_.origin.x, corner_.y + state_.origin.y}; }
    int patternPixel() const;
    int penWidth() const;
    void paint(PaintedShape shape);
    void fillWithPattern(const Rect& area, Point origin);
    void drawStrip(const Rect& strip, bool across);
    void drawFrame(const Rect& outside, const Rect& inside);

    Surface* surface_;
    Point corner_;
    Region visible_;
    State state_;
};

class KeepState {
public:
    explicit KeepState(DeviceContext& device) : device_(device), state_(device.state_) {}
    ~KeepState() { device_.state_ = std::move(state_); }
    KeepState(const KeepState&) = delete;
    KeepState& operator=(const KeepState&) = delete;

private:
    DeviceContext& device_;
    DeviceContext::State state_;
};
