// The bars above a document: a tool bar for fonts and alignment, a ruler for indents, and a bar for tabs.
//
// The bars do not know the editor. The editor passes what the bars have to show, and makes the changes that the user
// has requested with the bars.
#pragma once

#include "platform/draw/surface.h"
#include "platform/richtext/document.h"

#include <optional>

struct BarsView {
    bool hasToolBar = false, hasRuler = false, hasTabBar = false;
    bool isMetric = true;
    int width = 0;  // the width of the window, in pixels
    double textLeft = 0, pixelsPerTwip = 0;
    int textWidth = 0;  // the width of the text, in twips
    CharacterStyle letters;
    ParagraphStyle paragraph;
};

class EditorBars {
public:
    static int height(const BarsView& view);
    void paint(DeviceContext& device, const BarsView& view) const;

    enum class Choice : std::uint8_t { none, face, size, color };
    // What the user has requested with a click or by dragging.
    struct Wish {
        std::function<void(CharacterStyle&)> letters;
        std::function<void(ParagraphStyle&)> paragraph;
        Choice choice = Choice::none;  // the list to open
        Point below;                   // where to open the list
    };
    // Handles a mouse button that is pressed. Returns std::nullopt if the point is not on the bars.
    std::optional<Wish> press(Point at, const BarsView& view);
    bool isHeld() const { return held_.kind != Held::nothing; }
    void drag(Point at, const BarsView& view);
    Wish letGo(Point at, const BarsView& view);

private:
    struct Held {
        enum Kind : std::uint8_t { nothing, firstLine, left, right, tab } kind = nothing;
        int number = 0;  // the index of the tab
        int at = 0;      // the position in twips from the left margin
        bool wasMoved = false, isNew = false;
    } held_;
    int pressed_ = 0;  // x of the mouse when the button was pressed

    void paintRuler(DeviceContext& device, const BarsView& view, int top) const;
    void paintTabs(DeviceContext& device, const BarsView& view, int top) const;
    ParagraphStyle withHeld(const BarsView& view) const;  // the style if the mouse button were released now
};
