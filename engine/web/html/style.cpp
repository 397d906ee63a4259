/*
 * Gives fields and buttons that have the usual background the value `ownColor`, for which the
 * style sheet writes no background, and leaves other opaque colours alone.
 */
#include "engine/web/html/style.h"

#include "engine/layout/looks.h"

void HtmlStyle::leaveFieldToBrowser(bool withBorder) {
    const bool isUsual =
        border == Border::lowered && !isTransparent && vxColorToRGB(backgroundColor) == systemColor(colorWindow);
    if (!isUsual) return;
    backgroundColor = ownColor;
    if (!withBorder) return;
    borderWidth = BorderWidth::unsaid;
    borderPixels = notGiven;
}

void HtmlStyle::leaveButtonToBrowser() {
    // A transparent button also gets the browser's face.
    if (!isTransparent && backgroundColor != systemColor(colorButtonFace)) return;
    isTransparent = false;
    backgroundColor = ownColor;
}
