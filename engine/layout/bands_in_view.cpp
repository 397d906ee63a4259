/*
 * Lists the bands that one pane shows: the background, the headers, the lines of rows with their
 * group bands, the summary, the footer and the foreground, in this order. Bands that stay in place
 * get their rectangles from bandArea and bandClip, while those that scroll are cut from the strips
 * of RowGeometry. The walk sets area_ and origin_ before it adds a scrolling band, because
 * addMoving reads both. A band with nothing in view gets no entry.
 */
#include "engine/layout/viewport.h"

#include "engine/layout/labels.h"

#include <algorithm>
#include <utility>

namespace {

class ViewWalk {
public:
    ViewWalk(VX_INSTANCE& instance, Pane pane) : instance_(instance), pane_(pane), rows_(geometryOf(instance)) {}

    std::vector<BandInView> bands() {
        const RowsShown shown = vxComputeVisibleRows(instance_);
        // If shown.first is negative, no lines are walked, but the fixed bands are still listed
        // and get row 0.
        const int first = std::max(0, shown.first), last = std::max(0, shown.last);
        if (instance_.background) addFixed(*instance_.background, last);
        for (int number = 1; VX_BAND* header = vxFindHeaderBand(instance_, number); ++number) addFixed(*header, first);
        if (shown.first >= 0) addLines(shown);
        addFixed(instance_.footer, last);
        if (instance_.foreground) addFixed(*instance_.foreground, last);
        return std::move(bands_);
    }

private:
    void addFixed(VX_BAND& band, int row) {
        if (bandArea(instance_, band).empty()) return;
        const Rect clip = bandClip(instance_, band, pane_).bounds();
        const Point corner = {vxObjectXToClient(instance_, 0, pane_), vxBandYToClient(instance_, band, 0)};
        if (!clip.empty()) bands_.push_back({&band, kindOf(instance_, band), row, corner, clip});
    }

    // The line behind the last one that fits can be seen in part, on paper only when it is higher than a page.
    void addLines(const RowsShown& shown) {
        area_ = bandClip(instance_, instance_.detail, pane_).bounds();
        origin_ = {vxObjectXToClient(instance_, 0, pane_), vxBandYToClient(instance_, instance_.detail, 0)};
        // In a window the loop can go past shown.last, and the test against the bottom of area_
        // ends it.
        const int end = rows_.target.isPaper() ? shown.last + 1 : rows_.rowCount();
        for (int row = shown.first; row < end;) {
            const RowLine line = rows_.lineOf(row);
            if (!line.exists() || origin_.y + line.blockTop() >= area_.bottom) break;
            addLine(line);
            row = line.last + 1;
        }
        const bool hasSummary = !instance_.summary.objects.empty();
        if (hasSummary) addMoving(instance_.summary, rows_.rowCount() - 1, {rows_.summaryTop(), rows_.totalHeight()});
    }

    void addLine(const RowLine& line) {
        const int groups = static_cast<int>(instance_.groups.size());
        const auto bandsOf = [&](int group) -> VX_GROUP& { return *instance_.groups[static_cast<std::size_t>(group)]; };
        beginsPage_ = line.beginsPage;
        for (int group = line.headersFrom; group < groups; ++group)
            addMoving(bandsOf(group).header, line.first, rows_.groupHeader(line.first, group));
        const int last = isLabelReport(instance_) ? line.last : line.first;  // every label is a row of its own
        for (int row = line.first; row <= last; ++row) addMoving(instance_.detail, row, {line.top, line.bottom()});
        beginsPage_ = false;
        // Trailers run from the innermost group outwards, the reverse of the headers: with 3
        // groups and trailersFrom 1, group 2 comes before group 1.
        for (int group = groups; group-- > line.trailersFrom;)
            addMoving(bandsOf(group).trailer, line.first, rows_.groupTrailer(line.first, group));
    }

    void addMoving(VX_BAND& band, int row, RowGeometry::Strip strip) {
        const Rect place = {area_.left, origin_.y + strip.top, area_.right, origin_.y + strip.bottom};
        if (strip.bottom <= strip.top || !meet(place, area_)) return;
        // With origin_.y at 100, a strip from 40 to 60 is placed at 140 to 160, and its clip
        // starts at 139 unless area_ cuts it. The corner keeps the uncut top, even above area_.
        const Rect clip = intersection({place.left, place.top - 1, place.right, place.bottom}, area_);
        bands_.push_back({&band, kindOf(instance_, band), row, {origin_.x, place.top}, clip, beginsPage_});
        // Cleared only after an entry was added, so if the first band of a line is out of view,
        // the next visible one carries the mark.
        beginsPage_ = false;
    }

    VX_INSTANCE& instance_;
    const Pane pane_;
    RowGeometry& rows_;
    Rect area_;     // of everything that moves with the rows
    Point origin_;  // where the report begins that these are cut from
    bool beginsPage_ = false;
    std::vector<BandInView> bands_;
};

}  // namespace

std::vector<BandInView> vxBandsInView(VX_INSTANCE& instance, Pane pane) {
    std::vector<BandInView> bands = ViewWalk(instance, pane).bands();
    geometryOf(instance).painted();
    return bands;
}
