// Bands: where they stand, and the way from their pixels to those of the window or page.
//
// Headers stand at the top and the footer at the bottom; the rows, with group bands and the summary, move between them.
// The layers behind and in front of everything take the whole area. One pixel separates headers from what follows, so
// an empty header still costs one.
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
int vxSumBandListHeight(const ScaledReport& report);                       // all of them
int vxBandListOffset(const VX_INSTANCE& instance, const VX_BAND& header);  // those before one
VX_BAND* vxFindHeaderBand(VX_INSTANCE& instance, int number);              // from 1; null for none

bool vxHasUniformRowHeight(const VX_INSTANCE& instance);

// A view that is split shows the same rows twice, each pane another part of them. A bar stands between the panes.
enum class Pane : std::uint8_t { left, right };
int rightPaneLeft(const LayoutTarget& target);
Pane paneAt(const LayoutTarget& target, int x);
int paneOffset(const LayoutTarget& target, Pane pane);  // from pixels of the report, or of the page, to the window's

// The place of a band within the area that the target gives to bands. Bands that move with the rows share the detail
// area.
Rect bandArea(VX_INSTANCE& instance, const VX_BAND& band);
// What of the window or page the objects of a band may change: with the pixel above it that their frames need.
Region bandClip(VX_INSTANCE& instance, const VX_BAND& band, Pane pane);

// What an object fills that follows the display: the pane, however far it is moved, or the page within its margins.
Rect displayArea(VX_INSTANCE& instance, Pane pane);

// Pages that stand side by side on a sheet of paper, each with all its bands; 0 when a page has the sheet for itself.
int newspaperColumnWidth(VX_INSTANCE& instance);

// From pixels of the report to those of the window or page. For bands that move with the rows y counts as in
// RowGeometry, for others from the top of the band.
int vxObjectXToClient(VX_INSTANCE& instance, int x, Pane pane = Pane::left);
int vxBandYToClient(VX_INSTANCE& instance, const VX_BAND& band, int y);
