#include "engine/paint/paint.h"

#include "engine/data/data.h"
#include "engine/expr/attr_value.h"
#include "engine/grid/grid.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/layout/objects.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "engine/paint/context.h"
#include "engine/paint/delegates.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

namespace {

constexpr struct {
    ObjectKind kind;
    Drawer draw;
} drawers[] = {
    {ObjectKind::bitmap, vxDrawPictureObject},
    {ObjectKind::column, vxDrawColumnObject},
    {ObjectKind::compute, vxDrawComputeObject},
    {ObjectKind::ellipse, vxDrawEllipseObject},
    {ObjectKind::line, vxDrawLineObject},
    {ObjectKind::rectangle, vxDrawRectangleObject},
    {ObjectKind::roundRectangle, vxDrawRoundRectangleObject},
    {ObjectKind::text, vxDrawTextObject},
    {ObjectKind::tableBlob, drawOleDocument},
    {ObjectKind::graph, drawEmbeddedObject},
    {ObjectKind::crosstab, nullptr},
    {ObjectKind::report, drawEmbeddedObject},
    {ObjectKind::ole, drawOleDocument},
    {ObjectKind::button, vxDrawButtonObject},
    {ObjectKind::groupBox, vxDrawGroupBoxObject},
    {ObjectKind::inkPicture, drawInkPicture},
};

// Paints the bands of one pane, or of one column of a page.
class ReportPainter {
public:
    ReportPainter(VX_INSTANCE& instance, DeviceContext& device, Pane pane, int printColumn)
        : instance_(instance),
          rows_(geometryOf(instance)),
          device_(device),
          toPaint_(device.clip()),
          seen_(device.reach()),
          printColumn_(printColumn),
          context_{instance, device, pane} {}

    void paint() {
        // A crosstab has nothing to show before it has rows or a crosstab object.
        if (instance_.processing == Processing::crosstab && !crosstabOf(instance_) && rows_.rowCount() == 0) return;
        const RowsShown shown = vxComputeVisibleRows(instance_);
        const int first = std::max(0, shown.first), last = std::max(0, shown.last);
        if (instance_.background) paintBand(*instance_.background, last);
        paintBand(instance_.header, first);
        const auto& headers = instance_.furtherHeaders;
        for (std::size_t i = 0; i < headers.size(); ++i) paintBand(*headers[i], first);
        paintRows(rowsToPaint(instance_));
        paintBand(instance_.footer, last);
        device_.setClip(toPaint_);
        vxDrawGridLines(instance_, device_, context_.pane);
        if (instance_.foreground) paintBand(*instance_.foreground, last);
        device_.setClip(toPaint_);
    }

private:
    int x() const { return vxObjectXToClient(instance_, 0, context_.pane); }

    // The part of the device in which the objects of a band are drawn. It includes one pixel above the band, because
    // frames of objects can be drawn there. On paper, it also includes one pixel below the band and, at the left and
    // the right edge of the report, a strip that is as wide as the widest border of an object.
    Region clipOf(const VX_BAND& band) const {
        Rect clip = bandClip(instance_, band, context_.pane).bounds();
        if (!context_.onPaper()) return clip;
        const int frame = widestBorder(instance_), before = rows_.target.scroll.pageLeft;
        const int further = vxUnitsToPixelsX(instance_, instance_.rightmostEdge) - before - clip.width();
        if (before == 0) clip.left -= frame;
        if (further <= frame) clip.right += frame;
        ++clip.bottom;
        return clip;
    }

    // Fills a band with its colour. Paper is white, also in the preview.
    void fillBand(const VX_BAND& band, int row, const Rect& area) {
        if (context_.onPaper()) return;
        const std::uint32_t color = colorOfBand(instance_, band, row);
        if (!isTransparent(color)) device_.fill(area, vxColorToRGB(color));
    }

    void paintBand(VX_BAND& band, int row) {
        // The rectangle of the band and one pixel above it, where frames of objects can be drawn.
        const Rect own = bandClip(instance_, band, context_.pane).bounds();
        if (context_.onPaper() && own.height() <= 1) return;
        const Region clip = clipOf(band);
        device_.setClip(toPaint_ & clip);
        if (!device_.reaches(clip.bounds())) return;
        const EvaluationRow scope(instance_, row);
        fillBand(band, row, clip.bounds());
        const int top = vxBandYToClient(instance_, band, 0);
        paintObjects(band, row, top, own.bottom);
        paintNestedFrames(band, row, top, clip, clip.bounds().bottom);
    }

    // Paints the objects of a band for a row, or for the line that begins with this row. If a text grows but its band
    // does not, the text is cut off at the end of the band.
    void paintObjects(const VX_BAND& band, int row, int top, int bottom, std::span<VX_GOB* const> blank = {}) {
        if (band.objects.empty()) return;
        ObjectBoxes boxes(instance_, band, row);
        const int left = x();
        const std::vector<const VX_GOB*>& beside = besideThisPage(band, row);
        for (std::size_t i = 0; i < band.objects.size(); ++i) {
            const VX_GOB& object = *band.objects[i];
            if (i < beside.size() && beside[i] == &object) continue;
            if (!boxes.isVisible(i) || (object.hideSnaked && printColumn_ > 0)) continue;
            if (std::ranges::find(blank, &object) != blank.end()) continue;
            if (context_.isPrinted() && !paintState(instance_).edit->mayGoOn(instance_)) return;
            Rect box = object.sizeToDisplay ? displayArea(instance_, context_.pane) : boxes[i].movedBy(left, top);
            if (object.heightAutosize && object.kind != ObjectKind::report) box.bottom = std::min(box.bottom, bottom);
            // On paper, objects below the end of the band are not drawn. But a line may be exactly at the end.
            const bool isBehind = box.top >= bottom && object.kind != ObjectKind::line;
            if (isBehind && context_.onPaper() && !object.sizeToDisplay) continue;
            const Drawer draw = rowOf<drawers>(object.kind).draw;
            const auto [across, down] = overhangOf(instance_, object);
            const Rect covered = vxOutsetRectByBorder(instance_, borderOf(context_, object), box);
            if (!draw || !device_.reaches(covered.grownBy(1 + across, 1 + down))) continue;
            const int shown = rowShownBy(instance_, object, row);
            const EvaluationRow scope(instance_, shown);
            const KeepState keep(device_);
            const bool canBeSelected = isLabelReport(instance_) || !context_.onPaper();
            context_.rowIsSelected = &band == &instance_.detail && canBeSelected && isSelected(shown);
            context_.overPages = boxes.placeOverPages(i);
            draw(context_, object, box);
        }
    }

    // The objects that are not visible in any row, because they are on other pages to the side or beyond the edge of
    // the window. In a wide report these are most objects. The result has an element for each object of the band, which
    // is null if the object may be visible. For label reports, the result is empty.
    const std::vector<const VX_GOB*>& besideThisPage(const VX_BAND& band, int row) {
        const auto [known, isNew] = beside_.try_emplace(&band);
        std::vector<const VX_GOB*>& beside = known->second;
        if (!isNew || isLabelReport(instance_)) return beside;
        const EvaluationRow scope(instance_, row);
        // Frames and thick lines are drawn beyond the rectangle of their object. So an object only counts as invisible
        // if its distance from the visible area is more than the width of the window or page.
        const int around = rows_.target.area().width;
        const auto isBeside = [&](const VX_GOB& object) {
            const bool isSameForRows = object.x && !object.x->tree && object.width && !object.width->tree;
            if (!isSameForRows || object.slideLeft || object.sizeToDisplay || object.kind == ObjectKind::report)
                return false;
            const int left = x() + vxGetObjectX(instance_, object);
            return left + vxGetObjectWidth(instance_, object) + around < seen_.left || left - around > seen_.right;
        };
        for (const auto& object : band.objects) beside.push_back(isBeside(*object) ? object.get() : nullptr);
        return beside;
    }

    // Draws the frames of the nested reports in a band. If a nested report reaches below `bottom`, the lower edge of
    // its frame is drawn at `bottom`. On paper, the lower edge is also drawn at the end of the page if the nested
    // report continues on the next page.
    void paintNestedFrames(const VX_BAND& band, int row, int top, const Region& area,
                           int bottom = std::numeric_limits<int>::max()) {
        if (!hasNestedFrames(band)) return;
        constexpr int widest = 8;
        device_.setClip(toPaint_ & (context_.onPaper() ? Region(area.bounds().grownBy(widest)) : area));
        ObjectBoxes boxes(instance_, band, row);
        const EvaluationRow scope(instance_, row);
        for (std::size_t i = 0; i < band.objects.size(); ++i) {
            const auto* report = as<VX_GOB_REPORT>(band.objects[i].get());
            if (!report || !report->border || !boxes.isVisible(i)) continue;
            Rect box = boxes[i].movedBy(x(), top);
            const bool isElsewhere = box.top >= area.bounds().bottom - 1 || box.bottom <= area.bounds().top;
            if (isElsewhere && context_.onPaper()) continue;  // nothing of this report is on the page
            if (box.bottom > bottom)
                box.bottom = bottom - vxBorderInsets(instance_, borderOf(context_, *report)).bottom;
            if (device_.reaches(box.grownBy(widest))) drawNestedFrame(context_, *report, box);
        }
    }
    static bool hasNestedFrames(const VX_BAND& band) {
        return std::ranges::any_of(
            band.objects, [](const auto& object) { return object->kind == ObjectKind::report && object->border; });
    }

    // Draws the frames of nested reports in rows. They can reach into the next row, so they are drawn after the
    // backgrounds of all rows.
    void paintNestedFramesOfRows(const RowsShown& shown, const Region& area) {
        if (!hasNestedFrames(instance_.detail)) return;
        const bool isPaper = rows_.target.isPaper();
        RowLine line = rows_.lineOf(isPaper ? shown.first : std::max(0, shown.first - 1));
        while (line.exists() && y(line.top) < area.bounds().bottom && !(isPaper && line.first > shown.last)) {
            constexpr int around = 2;  // if a report fills its row, its frame is outside the row
            const int end = y(line.top) + line.height + around;
            if (line.height > 0) paintNestedFrames(instance_.detail, line.first, y(line.top), area, end);
            line = rows_.lineOf(line.last + 1);
        }
    }

    void paintRows(const RowsShown& shown) {
        if (shown.first < 0) return;
        const Region area = clipOf(instance_.detail);
        device_.setClip(toPaint_ & area);
        if (!device_.reaches(area.bounds())) return;
        const int bottom = area.bounds().bottom;
        RowLine line = rows_.lineOf(shown.first);
        int page = line.page;
        while (line.exists() && y(line.blockTop()) < bottom) {
            if (rows_.target.isPaper() && line.first > shown.last) break;
            paintLine(line, area, line.page != page);
            page = line.page;
            line = rows_.lineOf(line.last + 1);
        }
        device_.setClip(toPaint_ & area);
        if (!line.exists()) paintSummary(area);
        paintNestedFramesOfRows(shown, area);
        device_.setClip(toPaint_ & area);
        paintState(instance_).edit->drawFocus(instance_, device_, context_.pane);
    }

    int y(int reportY) const { return vxBandYToClient(instance_, instance_.detail, reportY); }

    void paintLine(const RowLine& line, const Region& area, bool beginsPage) {
        const auto groups = [&] {
            return static_cast<int>(instance_.groups.size());
        };  // counted again each time, because drawing can run code of the program that changes the groups
        if (beginsPage && !context_.onPaper() && !instance_.hideGrayLine) {
            device_.setClip(toPaint_ & area);
            drawPageLine(line.first, y(line.blockTop()));
        }
        for (int group = line.headersFrom; group < groups(); ++group)
            paintGroupBand(instance_.groups[group]->header, line.first, rows_.groupHeader(line.first, group), area);
        if (line.height > 0) paintDetail(line, area);
        for (int group = groups() - 1; group >= line.trailersFrom; --group)
            paintGroupBand(instance_.groups[group]->trailer, line.last, rows_.groupTrailer(line.last, group), area);
    }

    // The rectangle of a band and one pixel above it, where frames of objects can be drawn. On paper, one pixel below
    // the band is included, too. But no pixel is added at an edge of the page if the band continues on another page
    // there.
    Rect withFrames(const Rect& band, const Rect& area) const {
        Rect seen = {band.left, band.top - 1, band.right, band.bottom};
        if (!context_.onPaper()) return seen;
        if (band.top < area.top) seen.top = area.top + 1;
        seen.bottom = band.bottom < area.bottom ? band.bottom + 1 : area.bottom - 1;
        return seen;
    }

    void paintGroupBand(VX_BAND& band, int row, RowGeometry::Strip strip, const Region& area) {
        if (strip.bottom <= strip.top) return;
        const Rect place = {area.bounds().left, y(strip.top), area.bounds().right, y(strip.bottom)};
        const Rect seen = withFrames(place, area.bounds());
        device_.setClip(toPaint_ & area & Region(seen));
        if (!device_.reaches(seen)) return;
        const EvaluationRow scope(instance_, row);
        fillBand(band, row, place);
        paintObjects(band, row, place.top, place.bottom);
        paintNestedFrames(band, row, place.top, area, place.bottom);
    }

    void paintDetail(const RowLine& line, const Region& area) {
        const int top = y(line.top);
        const Rect place = {area.bounds().left, top, area.bounds().right, top + line.height};
        const Rect seen = withFrames(place, area.bounds());
        device_.setClip(toPaint_ & area & Region(seen));
        if (!device_.reaches(seen)) return;
        const std::vector<VX_GOB*> blank = blankIn(line.first);
        if (isLabelReport(instance_)) {
            for (int row = line.first; row <= line.last; ++row)
                paintObjects(instance_.detail, row, top, place.bottom, blank);
            if (mediumOf(instance_) != Medium::preview) return;
            device_.setClip(toPaint_ & area);  // so that the outlines at the very end of the sheet are drawn, too
            vxDrawLabelOutlines(instance_, device_, {x(), top});
            return;
        }
        const EvaluationRow scope(instance_, line.first);
        const bool oneRow = line.first == line.last && instance_.rowsPerDetail == 1;
        context_.rowIsHighlighted = oneRow && isSelected(line.first) && !context_.onPaper();
        if (context_.rowIsHighlighted)
            device_.fill(place, systemColor(colorHighlight));
        else
            fillBand(instance_.detail, line.first, place);
        paintObjects(instance_.detail, line.first, top, place.bottom, blank);
        context_.rowIsHighlighted = false;
        drawIndicator(line, place);
    }

    // Whether a row exists and is selected.
    bool isSelected(int row) const {
        const RowSet* set = instance_.rows.set.get();
        return set && row < set->count() && instance_.rows.view->isSelected(set->rows()[row]);
    }
    std::vector<VX_GOB*> blankIn(int row) const {
        return instance_.sparseNames.empty() ? std::vector<VX_GOB*>() : vxSuppressRepeatingValues(instance_, row);
    }

    void paintSummary(const Region& area) {
        if (instance_.summary.objects.empty() || instance_.summary.height <= 0) return;
        // A summary that is taller than a page continues on the next pages, so it is painted on each page that has a
        // part of it. The edges of pages are rounded, so the last pixels of a page may already belong to the next one.
        const RowGeometry::Strip place = rows_.summary();
        const int top = y(place.top), end = y(place.bottom) - 1;
        const bool isOnPage = end > area.bounds().top && top < area.bounds().bottom - 2;
        if (rows_.target.isPaper() && !isOnPage) return;
        paintGroupBand(instance_.summary, rows_.rowCount() - 1, place, area);
    }

    // Draws a line where the next page begins on the screen.
    void drawPageLine(int row, int top) {
        const Rect line = {0, top - 2, rows_.target.client.width, top - 1};
        const std::uint32_t own = colorOfBand(instance_, instance_.detail, row);
        const Color behind = vxColorToRGB(isTransparent(own) ? instance_.color : own);
        const auto seen = [&](int usual, int other) {
            return systemColor(systemColor(usual) == behind ? other : usual);
        };
        device_.fill(line, seen(color3DLight, colorButtonHighlight));
        device_.fill(line.movedBy(0, 1), seen(colorButtonShadow, color3DDarkShadow));
    }

    void drawIndicator(const RowLine& line, const Rect& place) {
        if (context_.onPaper()) return;
        PaintState& state = paintState(instance_);
        const int current = state.edit->currentRow(instance_);
        if (current < line.first || current > line.last) return;
        if (state.indicator.kind == RowIndicator::Kind::picture)
            device_.draw(state.indicator.picture,
                         Point{place.left + state.indicator.offset.x + x(), place.top + state.indicator.offset.y});
        else if (state.indicator.kind == RowIndicator::Kind::focusRectangle && state.edit->hasFocus(instance_))
            vxDrawFocusRect(instance_, device_, {place.left, place.top - 1, place.right, place.bottom});
    }

    VX_INSTANCE& instance_;
    RowGeometry& rows_;
    DeviceContext& device_;
    const Region toPaint_;
    const Rect seen_;
    std::unordered_map<const VX_BAND*, std::vector<const VX_GOB*>> beside_;
    const int printColumn_;
    VX_PAINT_CONTEXT context_;
};

// Newspaper columns are side by side on a sheet, but each is a page of the layout. During the lifetime of this object,
// one of them is in view.
class ColumnInView {
public:
    ColumnInView(VX_INSTANCE& instance, int column) : scroll_(targetOf(instance).scroll), page_(scroll_.page) {
        scroll_.page += column;
        scroll_.column = column;
    }
    ~ColumnInView() {
        scroll_.page = page_;
        scroll_.column = 0;
    }
    ColumnInView(const ColumnInView&) = delete;
    ColumnInView& operator=(const ColumnInView&) = delete;

private:
    ScrollPosition& scroll_;
    const int page_;
};

}  // namespace

PaintState::PaintState() {
    static PaintEditDelegate none;
    edit = &none;
}

PaintState& paintState(VX_INSTANCE& instance) { return instance.paint ? *instance.paint : instance.paint.make(); }
void setPaintDelegate(VX_INSTANCE& instance, PaintEditDelegate& edit) { paintState(instance).edit = &edit; }

std::optional<Color> backgroundColor(const VX_INSTANCE& instance) {
    if (mediumOf(instance) == Medium::preview) return systemColor(colorWorkspace);
    if (isTransparent(instance.color)) return {};
    return vxColorToRGB(instance.color);
}

void vxPaintBands(VX_INSTANCE& instance, DeviceContext& device, Pane pane) {
    const int columns = targetOf(instance).isPaper() ? instance.print.pagesOnSheet() : 1;
    const int first = targetOf(instance).scroll.page;
    for (int column = 0; column < columns && (column == 0 || geometryOf(instance).hasPage(first + column)); ++column) {
        const KeepState keep(device);
        const ColumnInView inView(instance, column);
        ReportPainter(instance, device, pane, column).paint();
    }
}

namespace {

void paintPane(VX_INSTANCE& instance, DeviceContext& device, Pane pane) {
    if (mediumOf(instance) == Medium::preview) vxPaintPreviewPage(instance, device, pane);
    vxPaintBands(instance, device, pane);
}

}  // namespace

void vxPaint(VX_INSTANCE& instance, DeviceContext& device) {
    if (instance.richTextView) return instance.richTextView->paint(device);
    const LayoutTarget& target = targetOf(instance);
    const Rect client = {0, 0, target.client.width, target.client.height};
    const KeepState keep(device);
    if (const auto color = backgroundColor(instance)) device.fill(device.reach(), *color);
    if (client.empty()) return;
    const Region toPaint = device.clip();
    if (target.kind == Medium::screen) geometryOf(instance).painted();
    const int split = target.scroll.split, right = rightPaneLeft(target);
    if (split <= 0) return paintPane(instance, device, Pane::left);
    device.setClip(toPaint & Region(Rect{0, 0, split, client.bottom}));
    paintPane(instance, device, Pane::left);
    device.setClip(toPaint & Region(Rect{right, 0, client.right, client.bottom}));
    paintPane(instance, device, Pane::right);
    device.setClip(toPaint);
    device.fill({split, 0, right, client.bottom + 1}, systemColor(colorButtonShadow));
}

void markCurrentRow(VX_INSTANCE& instance, RowIndicator indicator) {
    paintState(instance).indicator = std::move(indicator);
}

void forgetDrawings(VX_INSTANCE& instance) {
    if (instance.paint) instance.paint->pictures.clear();
}

void forgetAnimationOf(VX_INSTANCE& instance, const VX_GOB& object) { paintState(instance).pictures.forget(object); }

std::vector<NextFrame> framesToAwait(VX_INSTANCE& instance) { return paintState(instance).pictures.framesToAwait(); }
std::optional<AnimatedObject> showNextFrame(VX_INSTANCE& instance, int number) {
    return paintState(instance).pictures.showNextFrame(number);
}
