/*
 * Implements a scrolling grid that shows each chart type as a small picture with its name. A
 * position in the type table is the common key: it selects the picture, the name and the cell, and
 * it is what the control stores as its choice. Clicks, keys and accessibility requests go through
 * take(), which tells the parent if the choice changed, while the program's own calls go through
 * choose(), which is silent. Both end in scrollTo(), which keeps the scroll position valid and
 * repaints.
 */
#include "engine/dialogs/chart/gallery.h"

#include "engine/graph/functions.h"
#include "engine/graph/paint.h"
#include "engine/messages/messages.h"
#include "platform/windows/control_base.h"

#include <algorithm>
#include <array>

namespace {

// The order is that of the cells on the screen. The names in the message table follow it too, so
// moving an entry here means moving its name there.
constexpr GraphType typeAt[] = {GraphType::area,
                                GraphType::bar,
                                GraphType::column,
                                GraphType::line,
                                GraphType::pie,
                                GraphType::scatter,
                                GraphType::area3D,
                                GraphType::bar3D,
                                GraphType::column3D,
                                GraphType::line3D,
                                GraphType::pie3D,
                                GraphType::stackedBar,
                                GraphType::stackedColumn,
                                GraphType::bar3DObjects,
                                GraphType::column3DObjects,
                                GraphType::stackedBar3DObjects,
                                GraphType::stackedColumn3DObjects};
constexpr int count = std::size(typeAt);
// Only the counts are compared, so the table itself has to list each type exactly once.
static_assert(count == kindCount<GraphType>, "the gallery shows each type");
constexpr Color behind = rgb(0xC0, 0xC0, 0xC0);
// In pixels. The picture starts 4 below the top of a cell and the name 1 below the picture, which
// leaves the name rows 37 to 77 of the 79.
constexpr int iconSize = 32, cellHeight = 79, smallestCell = 60, wheelStep = 40;

// Draws a small chart without texts. It is drawn three times as large and then reduced, so that its lines are fine. The
// symbols of a scatter chart are too small for that, so that chart is drawn in its final size.
Bitmap iconOf(GraphType type) {
    const int times = type == GraphType::scatter ? 1 : 3, size = times * iconSize;
    CgrGraph chart(Size{size, size});
    // Comes first, because the steps below read chart.is3D and chart.base.
    grSetGraphType(chart, type);
    for (const GraphText text : ownTexts) grTextByCode(chart, text)->expression = u"''";
    for (CgrAxis& axis : chart.axes) {
        axis.majorTick = axis.minorTick = GraphTick::none;
        if (chart.is3D) axis.primaryLine = axis.frame = GraphLine::none;
    }
    chart.legend.place = LegendPlace::none;
    chart.border = false;
    chart.colors.background = behind;
    BGR_CreateSampleData(chart, chart.base != GraphBase::pie && chart.base != GraphBase::line);
    // A width of 3 in the enlarged drawing becomes 1 pixel after the reduction. The sample data
    // has to exist by now, since front() needs a series.
    if (type == GraphType::line) chart.series.front().line.width = times;
    PixelSurface surface({size, size});
    DeviceContext device(surface);
    grShowGraph(chart, device, rectAt({}, {size, size}));
    return scaled(surface.bitmap(), {iconSize, iconSize});
}

// Draws the pictures on the first call and keeps them until the program ends, so all galleries
// share one set. The transform keeps the order of typeAt, so one index fits both arrays.
const std::array<Bitmap, count>& icons() {
    static const std::array<Bitmap, count> all = [] {
        std::array<Bitmap, count> made;
        std::ranges::transform(typeAt, made.begin(), iconOf);
        return made;
    }();
    return all;
}

Text nameOf(int place) { return vxFormatMessage(MessageName::galleryNames + place); }

struct Gallery final : WindowControl {
    using WindowControl::WindowControl;

    int chosen = 0, top = 0;  // the index of the chosen type, and the scroll position in pixels

    AccessibleRole role() const override { return AccessibleRole::list; }
    std::vector<Text> entries() const override {
        std::vector<Text> names;
        for (int place = 0; place < count; ++place) names.push_back(nameOf(place));
        return names;
    }
    int chosenEntry() const override { return chosen; }
    void takeEntry(int place) override { take(place); }

    // At least 1, because the other methods divide by it. A client width of 200 gives 3 columns.
    int columns() const { return std::max(1, clientRect(window).width() / smallestCell); }
    // Rounds the number of rows up: 17 types in 3 columns take (17 + 2) / 3 = 6 rows, or 474
    // pixels.
    int height() const { return (count + columns() - 1) / columns() * cellHeight; }
    // Returns client coordinates with the scroll position already subtracted, so the top is
    // negative for a cell that begins above the visible part. With 3 columns, place 4 lies in
    // column 1 of row 1.
    Rect cell(int place) const {
        const int width = clientRect(window).width() / columns();
        return rectAt({place % columns() * width, place / columns() * cellHeight - top}, {width, cellHeight});
    }

    // Changes to `top` belong here, so that the limits, the scroll bar and the picture stay in
    // step. With a height of 474 and a page of 300, `top` ends at 174. If everything fits, it is
    // 0.
    void scrollTo(int pixel) {
        const int page = clientRect(window).height();
        top = std::clamp(pixel, 0, std::max(0, height() - page));
        setScrollBar(window, ScrollDirection::vertical, {0, height() - 1, page, top, height() > page});
        invalidate(window);
    }
    void scroll(int code) {
        // One cell less than the visible height, so a row stays in view as the user turns the
        // page.
        const int page = clientRect(window).height() - cellHeight;
        if (code == scrollLineUp || code == scrollLineDown) scrollTo(top + (code == scrollLineUp ? -1 : 1) * wheelStep);
        if (code == scrollPageUp || code == scrollPageDown) scrollTo(top + (code == scrollPageUp ? -1 : 1) * page);
        if (code == scrollThumb || code == scrollTrack) scrollTo(heldScrollPosition());
    }

    // Selects a type and scrolls just far enough to show its whole cell. Returns whether the
    // choice changed. Places outside the table are clamped, so callers may pass chosen - 1 even at
    // 0.
    bool choose(int place) {
        place = std::clamp(place, 0, count - 1);
        const bool isOther = std::exchange(chosen, place) != place;
        const Rect area = cell(place);
        const int below = area.bottom - clientRect(window).bottom;
        // In a window 300 high with 3 columns and no scrolling, place 12 spans 316 to 395, so
        // `top` becomes 95. scrollTo() is called even if `top` stays the same, because its repaint
        // moves the highlight.
        scrollTo(area.top < 0 ? top + area.top : below > 0 ? top + below : top);
        return isOther;
    }
    void take(int place) {
        // The notice comes last, so a parent that asks for the type while handling it gets the new
        // one.
        if (choose(place)) notifyParent(window, noticeChosen);
    }
    int placeAt(Point at) const {
        for (int place = 0; place < count; ++place)
            if (cell(place).contains(at)) return place;
        // A point beside or below the cells counts as the current choice, so clicking there sends
        // no notice.
        return chosen;
    }

    void fontChanged() override { choose(chosen); }
    // A new size can change the number of columns and thus the total height, so the old position
    // has to be limited again.
    void sizeChanged() override { scrollTo(top); }
    void scrolled(ScrollDirection, int code, int) override { scroll(code); }
    bool wheelTurned(int turned) override {
        scroll(turned > 0 ? scrollLineUp : scrollLineDown);
        return true;
    }
    void leftDown(Point at) override {
        setFocus(window);  // this notifies the field that had the focus, which can close the dialog
        if (isWindow(window)) take(placeAt(at));
    }
    int dialogKeys() const override { return wantsArrows; }
    void keyPressed(int key) override {
        switch (key) {
            case keyLeft:
                return take(chosen - 1);
            case keyRight:
                return take(chosen + 1);
            case keyUp:
                // Up and Down do nothing at the edge of the grid instead of relying on the
                // clamping in choose(), which would jump to another column. With 3 columns, Down
                // from 14 would lead to 17, which does not exist.
                return chosen >= columns() ? take(chosen - columns()) : void();
            case keyDown:
                return chosen + columns() < count ? take(chosen + columns()) : void();
            case keyHome:
                return take(0);
            case keyEnd:
                return take(count - 1);
            default:
                return;
        }
    }

    void paint() override {
        const auto& pictures = icons();
        WindowPaint paint(window);
        DeviceContext& device = paint.device;
        device.fill(clientRect(window), behind);
        device.setFont(font);
        device.setOpaque(false);
        for (int place = 0; place < count; ++place) {
            const Rect area = cell(place);
            const Point corner = {area.left + (area.width() - iconSize) / 2, area.top + 4};
            device.draw(pictures[place], corner);
            Rect name = {area.left + 3, corner.y + iconSize + 1, area.right - 3, area.bottom - 1};
            const Text text = nameOf(place);
            if (place == chosen) {
                Rect around = name;
                // Only measures: `around` receives the height of the wrapped name, so the
                // highlight fits the text but ends at the bottom of the cell at the latest. The
                // copy leaves `name` intact for the drawing below.
                drawText(device, text, around, textCenter | textWordBreak | textMeasureOnly | textNoMnemonics);
                device.fill(Rect{name.left, name.top, name.right, std::min(around.bottom + 1, name.bottom)},
                            systemColor(colorHighlight));
                if (hasFocus()) device.focusRectangle(area.grownBy(-1));
            }
            device.setTextColor(systemColor(place == chosen ? colorHighlightText : colorWindowText));
            drawText(device, text, name, textCenter | textWordBreak | textNoMnemonics);
        }
    }
};

}  // namespace

// Can be called repeatedly, as a class that is already registered is left alone.
void registerGallery() {
    if (!isWindowClass(galleryClass))
        registerWindowClass({.name = galleryClass, .procedure = procedureOf<Gallery>, .repaintWhenSized = true});
}

// Returns std::nullopt if the window does not hold a gallery.
std::optional<GraphType> typeInGallery(WindowHandle window) {
    const auto gallery = controlIn<Gallery>(window);
    return gallery ? std::optional(typeAt[gallery->chosen]) : std::nullopt;
}

// Sends no notice to the parent. An unknown type or a window without a gallery changes nothing.
void chooseInGallery(WindowHandle window, GraphType type) {
    const auto found = std::ranges::find(typeAt, type);
    if (const auto gallery = controlIn<Gallery>(window); gallery && found != std::end(typeAt))
        gallery->choose(static_cast<int>(found - std::begin(typeAt)));
}
