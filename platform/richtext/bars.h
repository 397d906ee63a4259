// The bars above a text: one for its letters and alignment, a ruler that sets indents, and one that sets tabs.
//
// They know nothing of the editor. It tells them what to show, and does what a click or a drag asks for.
#pragma once

#include "platform/draw/surface.h"
#include "platform/richtext/document.h"

#include <optional>

struct BarsView {
    bool hasToolBar = false, hasRuler = false, hasTabBar = false;
    bool isMetric = true;
    int width = 0;  // of the window
    double textLeft = 0, pixelsPerTwip = 0;
    int textWidth = 0;  // in twips
    CharacterStyle letters;
    ParagraphStyle paragraph;
};

class EditorBars {
public:
    static int height(const BarsView& view);
    void paint(DeviceContext& device, const BarsView& view) const;

    enum class Choice : std::uint8_t { none, face, size, color };
    struct Wish {
        std::function<void(CharacterStyle&)> letters;
        std::function<void(ParagraphStyle&)> paragraph;
        Choice choice = Choice::none;  // a list is to open,
        Point below;                   // here
    };
    // Nothing when the mouse does not mean the bars.
    std::optional<Wish> press(Point at, const BarsView& view);
    bool isHeld() const { return held_.kind != Held::nothing; }
    void drag(Point at, const BarsView& view);
    Wish letGo(Point at, const BarsView& view);

private:
    struct Held {
        enum Kind : std::uint8_t { nothing, firstLine, left, right, tab } kind = nothing;
        int number = 0;  // of the tab
        int at = 0;      // in twips from the left margin
        bool wasMoved = false, isNew = false;
    } held_;
    int pressed_ = 0;  // x of the mouse then

    void paintRuler(DeviceContext& device, const BarsView& view, int top) const;
    void paintTabs(DeviceContext& device, const BarsView& view, int top) const;
    ParagraphStyle withHeld(const BarsView& view) const;  // as it would be if the mouse let go now
};
