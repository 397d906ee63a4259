// How an element of a page looks and what it lets people do.
#pragma once

#include "engine/markup/gob_style.h"

#include <string>

struct HtmlStyle : VX_GOB_STYLE {
    static constexpr Color ownColor = 0xFFFFFFFF, transparentColor = 0x20000000;  // as background
    static constexpr int noTabStop = 32766, computedInBrowser = 32765;            // as tab index

    enum class BorderWidth { medium, thin, thick, unsaid };
    enum class Overflow { visible, scroll, hidden, automatic };
    enum class VerticalAlignment { unsaid, baseline, bottom, top };

    HtmlStyle() { backgroundColor = transparentColor; }

    std::u16string font;                          // size, a blank, families; empty: the element has none
    int characterHeight = 0, characterWidth = 0;  // the average one, positions of the page
    bool onlyColor = false;                       // has a colour, but no font
    int borderPixels = notGiven;
    BorderWidth borderWidth = BorderWidth::unsaid;
    Overflow overflow = Overflow::visible;
    bool breaksWords = false;
    VerticalAlignment verticalAlignment = VerticalAlignment::unsaid;

    int minHeight = notGiven;  // of a box that grows with its text
    bool isAbsolute = true;    // in its parent, otherwise in the flow
    bool widthIsPercent = false;
    bool hasWrittenWidth = false;  // set by the tag writer
    bool collapsesBorders = false;
    bool holdsFrame = false;   // its size is that of the frame, which browsers draw around it otherwise
    bool isHeading = false;    // a text above or below the rows
    bool isClickable = false;  // and the pointer shows it

    int tabIndex = notGiven;
    bool isEnabled = true, isReadOnly = false;
    int lines = 1;  // of a field
    bool isMultiLine = false;

    // Controls that look as they do anyway keep the look that people know from their browser.
    void leaveFieldToBrowser(bool withBorder);
    void leaveButtonToBrowser();
};
