#include "engine/dialogs/chart/gallery.h"

#include "engine/graph/functions.h"
#include "engine/graph/paint.h"
#include "engine/messages/messages.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <array>

namespace {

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
static_assert(count == kindCount<GraphType>, "the gallery shows each type");
constexpr Color behind = rgb(0xC0, 0xC0, 0xC0);
constexpr int iconSize = 32, cellHeight = 79, smallestCell = 60, wheelStep = 40;

// Small charts without texts, drawn larger and made smaller so that their lines are fine. Only the signs at points have
// a size of their own.
Bitmap iconOf(GraphType type) {
    const int times = type == GraphType::scatter ? 1 : 3, size = times * iconSize;
    CgrGraph chart(Size{size, size});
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
    if (type == GraphType::line) chart.series.front().line.width = times;
    PixelSurface surface({size, size});
    DeviceContext device(surface);
    grShowGraph(chart, device, rectAt({}, {size, size}));
    return scaled(surface.bitmap(), {iconSize, iconSize});
}

const std::array<Bitmap, count>& icons() {
    static const std::array<Bitmap, count> all = [] {
        std::array<Bitmap, count> made;
        std::ranges::transform(typeAt, made.begin(), iconOf);
        return made;
    }();
    return all;
}

struct Gallery {
    WindowHandle window = 0;
    int chosen = 0, top = 0;  // a place in the list, and the pixels scrolled away
    FontHandle font = prepareFont({});

    int columns() const { return std::max(1, clientRect(window).width() / smallestCell); }
    int height() const { return (count + columns() - 1) / columns() * cellHeight; }
    Rect cell(int place) const {
        const int width = clientRect(window).width() / columns();
        return rectAt({place % columns() * width, place / columns() * cellHeight - top}, {width, cellHeight});
    }

    void scrollTo(int pixel) {
        const int page = clientRect(window).height();
        top = std::clamp(pixel, 0, std::max(0, height() - page));
        setScrollBar(window, ScrollDirection::vertical, {0, height() - 1, page, top, height() > page});
        invalidate(window);
    }
    void scroll(int code) {
        const int page = clientRect(window).height() - cellHeight;
        if (code == scrollLineUp || code == scrollLineDown) scrollTo(top + (code == scrollLineUp ? -1 : 1) * wheelStep);
        if (code == scrollPageUp || code == scrollPageDown) scrollTo(top + (code == scrollPageUp ? -1 : 1) * page);
        if (code == scrollThumb || code == scrollTrack) scrollTo(heldScrollPosition());
    }

    bool choose(int place) {
        place = std::clamp(place, 0, count - 1);
        const bool isOther = std::exchange(chosen, place) != place;
        const Rect area = cell(place);
        const int below = area.bottom - clientRect(window).bottom;
        scrollTo(area.top < 0 ? top + area.top : below > 0 ? top + below : top);
        return isOther;
    }
    void take(int place) {
        if (choose(place))
            sendMessage(parentOf(window), messageCommand,
                        static_cast<std::uintptr_t>(halves(idOf(window), noticeChosen)),
                        static_cast<std::intptr_t>(window));
    }

    void press(std::uintptr_t key) {
        switch (key) {
            case keyLeft:
                return take(chosen - 1);
            case keyRight:
                return take(chosen + 1);
            case keyUp:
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

    void paint() const {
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
            const Text text = vxFormatMessage(MessageName::galleryNames + place);
            if (place == chosen) {
                Rect around = name;
                drawText(device, text, around, textCenter | textWordBreak | textMeasureOnly | textNoMnemonics);
                device.fill(Rect{name.left, name.top, name.right, std::min(around.bottom + 1, name.bottom)},
                            systemColor(colorHighlight));
                if (focusWindow() == window) device.focusRectangle(area.grownBy(-1));
            }
            device.setTextColor(systemColor(place == chosen ? colorHighlightText : colorWindowText));
            drawText(device, text, name, textCenter | textWordBreak | textNoMnemonics);
        }
    }
};

Gallery* galleryOf(WindowHandle window) {
    return classOf(window) == galleryClass ? static_cast<Gallery*>(windowData(window)) : nullptr;
}

int placeAt(const Gallery& gallery, Point at) {
    for (int place = 0; place < count; ++place)
        if (gallery.cell(place).contains(at)) return place;
    return gallery.chosen;
}

std::intptr_t galleryProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        auto* const made = new Gallery;
        made->window = window;
        setWindowData(window, made);
        return 0;
    }
    Gallery* const gallery = galleryOf(window);
    if (!gallery) return defaultProcedure(window, message, word, value);
    switch (message) {
        case messageDestroy:
            setWindowData(window, nullptr);
            delete gallery;
            return 0;
        case messageSetFont:
            gallery->font = *reinterpret_cast<const FontHandle*>(value);
            gallery->choose(gallery->chosen);
            return 0;
        case messageSize:
            gallery->scrollTo(gallery->top);
            return 0;
        case messagePaint:
            gallery->paint();
            return 0;
        case messageSetFocus:
        case messageKillFocus:
            invalidate(window);
            return 0;
        case messageDialogKeys:
            return wantsArrows;
        case messageKeyDown:
            gallery->press(word);
            return 0;
        case messageLeftDown:
            setFocus(window);  // what is told to the field before may end the dialog
            if (galleryOf(window)) gallery->take(placeAt(*gallery, {lowHalf(value), highHalf(value)}));
            return 0;
        case messageVerticalScroll:
            gallery->scroll(lowWord(word));
            return 0;
        case messageMouseWheel:
            gallery->scroll(highHalf(static_cast<std::intptr_t>(word)) > 0 ? scrollLineUp : scrollLineDown);
            return 0;
        default:
            return defaultProcedure(window, message, word, value);
    }
}

}  // namespace

void registerGallery() {
    if (!isWindowClass(galleryClass))
        registerWindowClass({.name = galleryClass, .procedure = galleryProcedure, .repaintWhenSized = true});
}

std::optional<GraphType> typeInGallery(WindowHandle window) {
    const Gallery* gallery = galleryOf(window);
    return gallery ? std::optional(typeAt[gallery->chosen]) : std::nullopt;
}

void chooseInGallery(WindowHandle window, GraphType type) {
    const auto found = std::ranges::find(typeAt, type);
    if (Gallery* gallery = galleryOf(window); gallery && found != std::end(typeAt))
        gallery->choose(static_cast<int>(found - std::begin(typeAt)));
}
