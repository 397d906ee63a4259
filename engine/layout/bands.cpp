/*
 * Places the bands in the window or on the page, and converts positions in them to client
 * coordinates. The headers are stacked from the top, the footer lies at the bottom, and the rows
 * fill the space between. bandArea() computes this without scrolling, margins or panes;
 * bandClip(), vxObjectXToClient() and vxBandYToClient() add those. Bands are recognized by their
 * address, so callers have to pass the band of the instance itself, not a copy.
 */
#include "engine/layout/bands.h"

#include "engine/model/units.h"
#include "engine/rows/rows.h"
#include "platform/windows/window.h"

#include <algorithm>

namespace {

// Multiplies first, because the division drops the fraction: a frame of 6 pixels gives 30 / 4 = 7.
constexpr int splitBarWidth = sizingFrameWidth * 5 / 4;

int heightOf(const LayoutScale& scale, const VX_BAND& band) {
    return std::max(0, vxUnitsToPixelsY(scale, band.height));
}

}  // namespace

BandKind kindOf(const VX_INSTANCE& instance, const VX_BAND& band) {
    if (&band == &instance.detail) return BandKind::detail;
    if (&band == &instance.footer) return BandKind::footer;
    if (&band == &instance.summary) return BandKind::summary;
    if (&band == instance.background.get()) return BandKind::background;
    if (&band == instance.foreground.get()) return BandKind::foreground;
    for (const auto& group : instance.groups) {
        if (&band == &group->header) return BandKind::groupHeader;
        if (&band == &group->trailer) return BandKind::groupTrailer;
    }
    // Whatever was not found above counts as a header, also a band that does not belong to this
    // instance.
    return BandKind::header;
}

bool movesWithRows(BandKind kind) {
    return kind == BandKind::detail || kind == BandKind::groupHeader || kind == BandKind::groupTrailer ||
           kind == BandKind::summary;
}

int vxSumBandListHeight(const ScaledReport& report) {
    // Each header is followed by one more pixel. Headers of 20 and 15 pixels take 21 + 16 = 37.
    int height = heightOf(report, report.instance.header) + 1;
    for (const auto& header : report.instance.furtherHeaders) height += heightOf(report, *header) + 1;
    return height;
}

int vxBandListOffset(const VX_INSTANCE& instance, const VX_BAND& band) {
    if (&band == &instance.header) return 0;
    // Has to add the same extra pixel as vxSumBandListHeight(), or the headers would not end where
    // the rows begin. With headers of 20 and 15 pixels, the second one begins at 21.
    int offset = heightOf(instance, instance.header) + 1;
    for (const auto& header : instance.furtherHeaders) {
        if (header.get() == &band) break;
        offset += heightOf(instance, *header) + 1;
    }
    return offset;
}

VX_BAND* vxFindHeaderBand(VX_INSTANCE& instance, int number) {
    if (number == 1) return &instance.header;
    // Number 2 is the first of the further headers, at index 0. Numbers below 1 or beyond the last
    // header give null.
    const bool exists = number >= 2 && number - 2 < static_cast<int>(instance.furtherHeaders.size());
    return exists ? instance.furtherHeaders[number - 2].get() : nullptr;
}

bool vxHasUniformRowHeight(const VX_INSTANCE& instance) {
    return !instance.detail.heightAutosize && (!instance.rows.view || instance.rows.view->ownHeights.empty());
}

int rightPaneLeft(const LayoutTarget& target) { return target.scroll.split + splitBarWidth; }

// A split of 0 means that there is only the left pane. The split bar itself, right after the
// split, counts as the right pane.
Pane paneAt(const LayoutTarget& target, int x) {
    return target.scroll.split > 0 && x > target.scroll.split ? Pane::right : Pane::left;
}

int paneOffset(const LayoutTarget& target, Pane pane) {
    // With a right pane that begins at 205 and is scrolled by 300, the offset is -95, so an object
    // at 300 appears at the left edge of the pane.
    return pane == Pane::right ? rightPaneLeft(target) - target.scroll.right : -target.scroll.left;
}

Rect bandArea(VX_INSTANCE& instance, const VX_BAND& band) {
    RowGeometry& rows = geometryOf(instance);
    const auto [width, height] = rows.target.area();
    const int headers = vxSumBandListHeight(instance), footer = heightOf(instance, instance.footer);
    // In a window of 100 pixels with headers of 80 and a footer of 30, the footer begins at 80,
    // not at 70, so it never covers the headers.
    const int footerTop = std::max(headers, height - footer);
    switch (kindOf(instance, band)) {
        case BandKind::background:
        case BandKind::foreground:
            return {0, 0, width, height};
        case BandKind::header: {
            const int top = vxBandListOffset(instance, band);
            return {0, top, width, top + heightOf(instance, band)};
        }
        case BandKind::footer:
            return {0, footerTop, width, footerTop + footer};
        default:  // the rows, including one that is only partly visible
            return {0, headers, width,
                    rows.target.isPaper() ? footerTop : std::max(footerTop, headers + rows.seenHeight())};
    }
}

Region bandClip(VX_INSTANCE& instance, const VX_BAND& band, Pane pane) {
    const LayoutTarget& target = targetOf(instance);
    const Rect area = bandArea(instance, band);
    // On the screen, the area is already in client coordinates. On paper, the margin and the
    // scrolling of the page are still to be added.
    const int top = target.isPaper() ? target.margins.top - target.scroll.pageTop : 0;
    Rect clip = {0, area.top + top - 1, target.client.width, area.bottom + top};
    if (target.isPaper()) {
        clip.left = target.margins.left + paneOffset(target, pane);
        clip.right = std::min(clip.left + area.width(), target.client.width);
        // A width of 0 means that there are no newspaper columns. Otherwise the clip is narrowed
        // to the current one.
        if (const int column = newspaperColumnWidth(instance)) {
            clip.left += target.scroll.column * column;
            clip.right = std::min(clip.right, clip.left + column);
        }
    }
    // The panes come last, so that they also cut what was computed for paper.
    if (target.scroll.split > 0 && pane == Pane::left) clip.right = std::min(clip.right, target.scroll.split);
    if (target.scroll.split > 0 && pane == Pane::right) clip.left = std::max(clip.left, rightPaneLeft(target) - 1);
    return clip;
}

Rect displayArea(VX_INSTANCE& instance, Pane pane) {
    const LayoutTarget& target = targetOf(instance);
    if (target.isPaper())
        return rectAt({vxObjectXToClient(instance, 0, pane), target.margins.top - target.scroll.pageTop},
                      target.area());
    const int split = target.scroll.split;
    return {pane == Pane::right ? rightPaneLeft(target) : 0, 0,
            split > 0 && pane == Pane::left ? split : target.client.width, target.client.height};
}

int newspaperColumnWidth(VX_INSTANCE& instance) {
    const int columns = instance.print.columns;
    if (columns < 2 || !targetOf(instance).isPaper()) return 0;
    const int given = vxUnitsToPixelsX(instance, instance.print.columnsWidth);
    // Without a given width, the columns share the page: 1000 pixels in 3 columns give 333 each.
    // The result is at least 1, because callers take 0 to mean no columns.
    return given > 0 ? given : std::max(1, targetOf(instance).area().width / columns);
}

int vxObjectXToClient(VX_INSTANCE& instance, int x, Pane pane) {
    const LayoutTarget& target = targetOf(instance);
    const ScrollPosition& scroll = target.scroll;
    if (target.isPaper()) x += target.margins.left - scroll.pageLeft;
    if (scroll.column > 0) x += scroll.column * newspaperColumnWidth(instance);
    return x + paneOffset(target, pane);
}

int vxBandYToClient(VX_INSTANCE& instance, const VX_BAND& band, int y) {
    RowGeometry& rows = geometryOf(instance);
    const LayoutTarget& target = rows.target;
    const ScrollPosition& scroll = target.scroll;
    y += bandArea(instance, band).top;
    // In these bands, y counts from the beginning of all rows, so the part scrolled away is
    // subtracted, or on paper the top of the current page. Headers and the footer stay in place.
    if (movesWithRows(kindOf(instance, band)))
        y -= target.isPaper() ? rows.page(scroll.page).top : scroll.y + scroll.rowOffset;
    return target.isPaper() ? y + target.margins.top - scroll.pageTop : y;
}
