// Drawing: surfaces to draw on, and the device context through which everything is drawn.
//
//     PixelSurface picture({200, 100});
//     DeviceContext device(picture);
//     device.setFont(prepareFont({.face = u"Arial", .height = heightOfPoints(10, 96)}));
//     device.fill({0, 0, 200, 100}, white);
//     drawText(device, u"Hello", {10, 10, 190, 90}, textCenter);
//
// Coordinates are pixels of the device. They begin in the upper left corner, and y grows downwards. Converting units,
// zooming and scaling for a printer are up to the caller.
//
// Rectangles, frames, and horizontal and vertical lines fill whole pixels. The pixels at `right` and `bottom` of a
// rectangle are not part of it. Slanted lines, ellipses, round corners, icons and letters have smooth edges. No drawing
// function inverts pixels. For temporary marks, such as a line that follows the mouse, call setOverlay()
// (platform/windows/window.h). It shows them in front of a window, without drawing into it.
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

// The properties of a device. Callers need them to lay something out before they draw it.
struct DeviceTraits {
    Size size;  // the area that can be drawn on, in pixels
    int dotsPerInchAcross = 96, dotsPerInchDown = 96;
    bool printer = false;
    int colors = 1 << 24;   // number of colours: 2 for black and white, 256 for grey
    Size sheet;             // size of the whole sheet of paper, in pixels; only for printers and PDF files
    Point printableCorner;  // position of the surface on the sheet
};

// Something that can be drawn on. Each kind of surface implements the virtual functions. Their coordinates are pixels
// of the surface, and they change only pixels in `clip`. In PDF files and metafiles, however, letters can extend a
// little beyond it.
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
    // Moves pixels by this distance, so that they fill the region. Returns false if the surface has no pixels that can
    // be moved.
    virtual bool move(const Region& /*to*/, Point /*by*/) { return false; }

    // Makes a surface like this one, to prepare a picture before it is shown. Returns null if the size is 0 or too
    // large, or if this surface needs texts instead of pixels, as printers and recordings do. The caller then has to
    // draw directly on this surface.
    virtual std::unique_ptr<class PixelSurface> compatible(Size size) const;

protected:
    DeviceTraits traits_;
};

// The pixels of a window, or of a picture in memory.
class PixelSurface final : public Surface {
public:
    explicit PixelSurface(Size size, int dotsPerInch = 96);  // white
    ~PixelSurface() override;

    const Bitmap& bitmap() const { return bitmap_; }
    // The pixels row by row, without gaps between the rows.
    std::uint32_t* pixels() { return bitmap_.pixels.data(); }
    void makeTransparent();  // makes all pixels transparent, to draw a picture with transparent parts
    void resize(Size size);  // keeps the pixels that fit; new ones are white
    // The rectangle around everything that has changed since the last call.
    Rect takeChanged();

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;
    bool move(const Region& to, Point by) override;
    std::unique_ptr<PixelSurface> compatible(Size size) const override;

private:
    // Returns the visible part of `bounds`, and marks it as changed.
    Region touch(const Region& clip, const Rect& bounds);

    Bitmap bitmap_;
    Rect changed_;
};

// Records the texts, shapes and pictures that are drawn, with their positions. Tests use it to read what a window or a
// page shows.
class Recording final : public Surface {
public:
    explicit Recording(const DeviceTraits& traits) : Surface(traits) {}

    struct DrawnText {
        Rect box;  // box of the line, in pixels of the surface; only the part that was not clipped
        Text text;
    };
    std::vector<DrawnText> texts() const;  // in the order of drawing

    enum class Kind : std::uint8_t { fill, shape, text, picture };
    struct Drawn {
        Kind kind;
        Rect box;  // the visible part of what was drawn
        Color color;
        Text text;
    };
    const std::vector<Drawn>& everything() const { return everything_; }
    std::shared_ptr<Recording> take();  // moves everything to a new recording; this one is empty afterwards

    void fill(const Region& clip, const Rect& area, Color color) override;
    void paint(const Region& clip, const PaintedShape& shape) override;
    void write(const Region& clip, const TextLine& line) override;
    void place(const Region& clip, const Bitmap& bitmap, const Rect& from, const Rect& to) override;

private:
    void add(const Region& clip, Drawn thing);
    std::vector<Drawn> everything_;
};

enum class PenStyle : std::uint8_t { solid, dash, dot, dashDot, dashDotDot, none, insideFrame };

// Patterned pens are always thin. Their gaps show the background colour if the device context is opaque.
struct Pen {
    PenStyle style = PenStyle::solid;
    int width = 1;
    Color color = black;
    friend bool operator==(const Pen&, const Pen&) = default;
};
constexpr Pen noPen = {PenStyle::none};

// `dots` sets every second pixel, or larger dots on fine devices. Hatches and dots leave gaps, which show the
// background colour if the device context is opaque.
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
// moves, L x y draws a line, C x y x y x y a curve, O x y radius a circle, and Z closes the outline. The text is not
// copied, so use a literal.
struct Icon {
    const char* path;
    double stroke = 0;  // width of the line; 0 fills the outline instead
};

// Draws on a surface, or on the part of it that belongs to one window. All settings are part of the state, which
// KeepState restores at the end of a block.
class DeviceContext {
public:
    explicit DeviceContext(Surface& surface);
    // For a window. Coordinates count from `corner`, and drawing is limited to `visible`. Both are in pixels of the
    // surface.
    DeviceContext(Surface& surface, Point corner, Region visible);

    Surface& surface() const { return *surface_; }
    const DeviceTraits& traits() const { return surface_->traits(); }

    struct State {
        FontHandle font;  // never null
        Pen pen;
        Brush brush;
        Color textColor = black, backgroundColor = white;
        bool opaque = true;  // `backgroundColor` is drawn behind texts that aren't turned and in gaps of patterns
        Point origin;        // position of the point 0, 0; doesn't affect the clip
        Region clip;         // the region that drawing can change, in pixels of the surface
    };
    const State& state() const { return state_; }

    // These functions return the previous value.
    FontHandle setFont(FontHandle font);  // null selects the system font
    Pen setPen(const Pen& pen);
    Brush setBrush(const Brush& brush);
    Color setTextColor(Color color);
    Color setBackgroundColor(Color color);
    bool setOpaque(bool opaque);
    Point setOrigin(Point origin);

    // Limits drawing to a region, whose coordinates are not affected by the origin. At first, drawing is only limited
    // to the `visible` region that the constructor got, or to the surface.
    void setClip(const Region& region);
    Region clip() const;  // the region that drawing can change
    // reach() returns the rectangle around the region that drawing can change. reaches() returns whether `area` touches
    // this region. Both rectangles have coordinates relative to the origin, as in drawing functions.
    Rect reach() const { return state_.clip.bounds().movedBy(-offset().x, -offset().y); }
    bool reaches(const Rect& area) const;

    // Areas
    void fill(const Rect& area, Color color);
    void fill(const Rect& area);  // with the brush
    void fill(const Region& region, Color color);

    // These shapes are outlined with the pen and filled with the brush. Without a pen, a rectangle is filled except for
    // its rightmost column and its lowest row of pixels.
    void rectangle(const Rect& box);
    void roundRectangle(const Rect& box, Size cornerEllipse);
    void ellipse(const Rect& box);
    void polygon(std::span<const Point> corners);

    // Lines are drawn with the pen. A horizontal or vertical line does not include its last point.
    void line(Point from, Point to);
    void lines(std::span<const Point> points);

    // Draws a thin dotted frame inside the box.
    void focusRectangle(const Rect& box);

    void draw(const Icon& sign, const Rect& box, Color color);

    // Pictures
    void draw(const Bitmap& bitmap, Point corner);
    void draw(const Bitmap& bitmap, const Rect& to);  // stretches the bitmap to this size
    void draw(const Bitmap& bitmap, const Rect& from, const Rect& to);
    // Moves the pixels of an area within the clip, and returns the region that has to be painted again.
    Region scroll(const Rect& area, Point by);

    // Draws one line of text with its background and underlines. To draw a whole text, call drawText()
    // (platform/draw/font.h).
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
