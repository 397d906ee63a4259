// The style and position of an element on a web page, and what the user can do with it.
#pragma once

#include "engine/markup/gob_style.h"

#include <string>

struct HtmlStyle : VX_GOB_STYLE {
    // Backgrounds: the default of the browser, or none.
    static constexpr Color ownColor = 0xFFFFFFFF, transparentColor = 0x20000000;
    static constexpr int noTabStop = 32766, computedInBrowser = 32765;  // special tab indexes

    enum class BorderWidth { medium, thin, thick, unsaid };
    enum class Overflow { visible, scroll, hidden, automatic };
    enum class VerticalAlignment { unsaid, baseline, bottom, top };

    HtmlStyle() { backgroundColor = transparentColor; }

    // The font as in the CSS property `font`, such as `9pt "Arial", sans-serif`: the size, a space, and the names of
    // font families. Empty if the element has no font.
    std::u16string font;
    int characterHeight = 0, characterWidth = 0;  // the average character, in the page's unit of length
    bool onlyColor = false;                       // for lines, which have a colour but no font
    int borderPixels = notGiven;
    BorderWidth borderWidth = BorderWidth::unsaid;
    Overflow overflow = Overflow::visible;
    bool breaksWords = false;
    VerticalAlignment verticalAlignment = VerticalAlignment::unsaid;

    // The least height of a box that has no fixed height. Without it, browsers make such a box only as high as its
    // text.
    int minHeight = notGiven;
    bool isAbsolute = true;  // positioned within its parent; otherwise the element follows the previous one
    bool widthIsPercent = false;
    // Whether the PageWriter has written a width for the element. Otherwise an element with a background colour gets
    // the width 100%.
    bool hasWrittenWidth = false;
    bool collapsesBorders = false;
    bool holdsFrame = false;   // The size includes the frame. Otherwise browsers add the frame to it.
    bool isHeading = false;    // a text in the header, the background or the foreground
    bool isClickable = false;  // the mouse pointer shows that the element can be clicked

    int tabIndex = notGiven;
    bool isEnabled = true, isReadOnly = false;
    int lines = 1;  // of a text field
    bool isMultiLine = false;

    // These functions leave the background of an ordinary control to the browser, so that the control looks familiar to
    // the user. With `withBorder`, the browser also chooses the width of the border.
    void leaveFieldToBrowser(bool withBorder);
    void leaveButtonToBrowser();
};
