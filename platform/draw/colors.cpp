/*
 * Looks up the colours of windows and controls by number in a fixed table, so they don't depend on
 * the settings of the system.
 */
#include "platform/draw/colors.h"

namespace {

struct SystemColorRow {
    int index;
    Color color;
};

// Numbers may be missing here, as 1, 3 and 4 are: a lookup of such a number yields the button
// face.
constexpr SystemColorRow systemColors[] = {
    {colorScrollBar, rgb(0xE6, 0xE6, 0xE6)},
    {colorActiveCaption, rgb(0x2F, 0x6F, 0xB5)},
    {colorWindow, rgb(0xFF, 0xFF, 0xFF)},
    {colorWindowFrame, rgb(0x80, 0x80, 0x80)},
    {colorMenuText, rgb(0x20, 0x20, 0x20)},
    {colorWindowText, rgb(0x20, 0x20, 0x20)},
    {colorCaptionText, rgb(0xFF, 0xFF, 0xFF)},
    {colorInactiveBorder, rgb(0xE6, 0xE6, 0xE6)},
    {colorWorkspace, rgb(0xD0, 0xD0, 0xD0)},
    {colorHighlight, rgb(0x2F, 0x6F, 0xB5)},
    {colorHighlightText, rgb(0xFF, 0xFF, 0xFF)},
    {colorButtonFace, rgb(0xEE, 0xEE, 0xEE)},
    {colorButtonShadow, rgb(0xA6, 0xA6, 0xA6)},
    {colorGrayText, rgb(0x80, 0x80, 0x80)},
    {colorButtonText, rgb(0x20, 0x20, 0x20)},
    {colorInactiveCaptionText, rgb(0x60, 0x60, 0x60)},
    {colorButtonHighlight, rgb(0xFF, 0xFF, 0xFF)},
    {color3DDarkShadow, rgb(0x6B, 0x6B, 0x6B)},
    {color3DLight, rgb(0xE2, 0xE2, 0xE2)},
    {colorTipText, rgb(0x20, 0x20, 0x20)},
    {colorTip, rgb(0xFF, 0xFF, 0xE8)},
    {colorLink, rgb(0x1F, 0x5F, 0xA5)},
};

}  // namespace

Color systemColor(int index) {
    for (const SystemColorRow& row : systemColors)
        if (row.index == index) return row.color;
    // This second lookup ends only because the table has a row for colorButtonFace, so that row
    // must stay.
    return systemColor(colorButtonFace);
}
