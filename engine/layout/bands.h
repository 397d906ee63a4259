// Positions of bands, and functions that convert positions within a report to those in the window or on the page.
//
// Headers are at the top, and the footer is at the bottom. Between them the rows scroll, with group bands and the
// summary. The background and the foreground fill the whole area. One pixel separates each header from what follows, so
// even an empty header takes up one pixel.
#pragma once

#include "engine/layout/layout.h"
#include "platform/draw/region.h"

enum class BandKind : std::uint8_t {
    background,
    header,
    groupHeader,
    detail,
    groupTrailer,
    summary,
    footer,
    foreground
};
BandKind kindOf(const VX_INSTANCE& instance, const VX_BAND& band);
bool movesWithRows(BandKind kind);

// Headers, in pixels
int vxSumBandListHeight(const ScaledReport& report);                       // the height of all headers
int vxBandListOffset(const VX_INSTANCE& instance, const VX_BAND& header);  // the height of the headers above this one
VX_BAND* vxFindHeaderBand(VX_INSTANCE& instance, int number);              // counted from 1; null if there is none

bool vxHasUniformRowHeight(const VX_INSTANCE& instance);

// A window can be split. Both panes then show the same rows, but each can be scrolled to the left and right by itself.
// A bar separates the panes.
enum class Pane : std::uint8_t { left, right };
int rightPaneLeft(const LayoutTarget& target);
Pane paneAt(const LayoutTarget& target, int x);
// What to add to x in the report, or on the page, to get x in the window.
int paneOffset(const LayoutTarget& target, Pane pane);

// The rectangle of a band within LayoutTarget::area(). Bands that scroll with the rows all have the same one, below the
// headers.
Rect bandArea(VX_INSTANCE& instance, const VX_BAND& band);
// The part of the window or page that shows a band. It includes one pixel above the band, for frames.
Region bandClip(VX_INSTANCE& instance, const VX_BAND& band, Pane pane);

// Returns the area that objects with `sizeToDisplay` fill. In a window this is the whole pane, and scrolling does not
// move it. In the preview and on paper, it is the page within its margins. If the report is wider than a page, it is
// the leftmost page.
Rect displayArea(VX_INSTANCE& instance, Pane pane);

// The width of a newspaper column, or 0 if there are none. Newspaper columns are pages that are printed side by side on
// one sheet, each with all its bands.
int newspaperColumnWidth(VX_INSTANCE& instance);

// These convert pixels of the report to those of the window or page. For bands that scroll with the rows, y is a
// position in RowGeometry. For other bands it counts from the top of the band.
int vxObjectXToClient(VX_INSTANCE& instance, int x, Pane pane = Pane::left);
int vxBandYToClient(VX_INSTANCE& instance, const VX_BAND& band, int y);
