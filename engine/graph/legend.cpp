// The legend: what each series looks like, or each category of a pie.
#include "engine/graph/data.h"
#include "engine/graph/painting.h"

#include <algorithm>

namespace {

constexpr int backgroundKey = 99999, textKey = -1;

class LegendDrawer {
public:
    explicit LegendDrawer(GraphPainting& painting)
        : painting_(painting), graph_(painting.graph), box_(painting.layout.legend), space_(painting.margin.width / 3) {
        const int count = static_cast<int>(painting.legend.size()), height = box_.height();
        const int spare = static_cast<int>(height * 0.08 + 0.5);
        sample_ = {graph_.size.width / 25, graph_.size.height / 25};
        if (graph_.base == baseScatter || graph_.type == graphLine)
            sample_ = {sample_.width * 7 / 8, sample_.height * 7 / 8};
        isColumn_ = graph_.legend.place == legendLeft || graph_.legend.place == legendRight;
        entry_ = isColumn_ ? Size{box_.width(), (height - spare / 2 * 3) / count}
                           : Size{(box_.width() - 3 * space_) / count, height};
        if (isColumn_)
            sample_.height = std::min(sample_.height, entry_.height * 7 / 8);
        else if (sample_.width > entry_.width / 4)
            sample_.width = entry_.width / 12;
        start_ = {box_.left + space_, isColumn_ ? box_.top + entry_.height / 2 + spare / 2 : box_.top + height / 2};
    }

    void draw() {
        drawBackground();
        if (graph_.base == basePie) {
            for (int position = 1; position <= graph_.categoryCount(); ++position) drawCategory(position);
            return;
        }
        for (const bool overlays : {true, false})
            for (int number = 1; number <= graph_.seriesCount(); ++number)
                if (graph_.seriesAt(number)->isOverlay == overlays) drawSeries(number);
    }

private:
    void drawBackground() {
        const CgrColorSet& text = graph_.legend.text.colors;
        CgrColorSet colors = text;
        colors.foreground = text.background & transparentColor ? graph_.colors.background : text.background;
        colors.background = text.foreground;
        drawBox({elementLegend, elementLegend}, backgroundKey, colors, box_);
    }

    void drawBox(const CgrPainter& painter, int key, const CgrColorSet& colors, const Rect& box) {
        painting_.picture.polygon(
            painter, key, colors, ColorChoice::foreground,
            {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}});
    }

    // The next entry: its text, and the place of its sample.
    Rect begin(const CgrPainter& painter, const ShownText& text) {
        const Point place = isColumn_ ? Point{start_.x, start_.y + drawn_ * entry_.height}
                                      : Point{start_.x + drawn_ * entry_.width, start_.y};
        ++drawn_;
        CgrShownText shown = grShown(graph_.legend.text, text, {place.x + sample_.width + space_, place.y});
        shown.horizontal = alignLeft;
        shown.vertical = alignMiddle;
        shown.background.reset();
        shown.text = grFitted(shown.font, shown.text, entry_.width - sample_.width - space_ - (isColumn_ ? space_ : 0));
        painting_.picture.text(painter, textKey, std::move(shown));
        return rectAt({place.x, place.y - sample_.height / 2}, sample_);
    }

    void drawSeries(int number) {
        const CgrSeries& series = *graph_.seriesAt(number);
        const CgrPainter painter = {elementSeries, elementLegend, number};
        const Rect sample = begin(painter, painting_.legend[std::size_t(number - 1)]);
        const Point middle = {(sample.left + sample.right) / 2, (sample.top + sample.bottom) / 2};
        const bool isLine = series.isOverlay || graph_.base == baseLine || graph_.base == baseScatter;
        const bool hasSymbol = isLine && series.symbol != symbolNone, hasLine = isLine && series.line.style != lineNone;
        if (hasLine)
            painting_.picture.lines(
                painter, textKey, (series.lineColors ? *series.lineColors : series.colors).foreground,
                series.line.style, series.line.width, {{sample.left, middle.y}, {sample.right, middle.y}});
        if (hasSymbol) {
            const int size = std::min(sample_.width, sample_.height);
            painting_.picture.symbol(painter, textKey, series.colors.foreground, series.symbol, middle, {size, size});
        }
        if (!hasLine && !hasSymbol) drawBox(painter, CgrPicture::noKey, series.colors, sample);
    }

    void drawCategory(int position) {
        const CgrPainter painter = {elementCategory, elementLegend, 0, position};
        const Rect sample = begin(painter, painting_.legend[std::size_t(position - 1)]);
        CgrColorSet colors = graph_.legend.text.colors;
        colors.foreground = grSeriesPaletteColor(position);
        colors.background = graph_.legend.text.colors.foreground;
        const CgrItem* item = graph_.seriesCount() == 1 ? graph_.seriesAt(1)->item(position) : nullptr;
        if (item && item->colors && item->colors->foreground != graph_.seriesAt(1)->colors.foreground)
            colors.foreground = item->colors->foreground;
        drawBox(painter, CgrPicture::noKey, colors, sample);
    }

    GraphPainting& painting_;
    const CgrGraph& graph_;
    const Rect& box_;
    const int space_;
    bool isColumn_ = false;
    Size sample_, entry_;
    Point start_;  // of the first sample, half-way down
    int drawn_ = 0;
};

}  // namespace

void grDrawLegend(GraphPainting& painting) {
    if (!painting.layout.legend.empty()) LegendDrawer(painting).draw();
}
