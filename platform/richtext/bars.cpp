/*
 * Paints the bars above a document and turns mouse input into wishes that the caller carries out.
 * The caller passes a BarsView to each call; between calls, only the held mark or tab and the x of
 * the click are remembered. A press on the tool bar gives its wish at once, while a press on the
 * ruler or the tab bar only takes hold of something, which drag moves and letGo turns into a wish.
 * Painting and letGo both get the changed paragraph style from withHeld, so what is shown during a
 * drag is what releasing the button would request. Painting and hit testing share the same
 * functions for boxes and positions, so both must be changed together.
 */
#include "platform/richtext/bars.h"

#include "platform/draw/controls.h"
#include "platform/richtext/character_toggles.h"
#include "platform/richtext/layout.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int toolHeight = 28, rulerHeight = 20, tabHeight = 16;
constexpr int markSize = 7, reach = 5, awayFromBar = 12;  // lengths in pixels

// The tool bar

struct Tool {
    int left, right;
    EditorBars::Choice choice = EditorBars::Choice::none;
    const CharacterToggle* toggle = nullptr;
    std::optional<Alignment> alignment = {};
};

// Places the tools from left to right. The fields end at 222, so the first button is at 230 to 254
// and the next at 256. Strikeout has no sign and gets no button, so the color button follows at
// 308 to 342 and the alignments start at 350.
std::vector<Tool> makeTools() {
    constexpr int buttonWidth = 24, gap = 2, groupGap = 8;
    std::vector<Tool> tools = {{4, 164, EditorBars::Choice::face}, {168, 222, EditorBars::Choice::size}};
    int left = tools.back().right + groupGap;
    const auto add = [&](int width, Tool tool) {
        tool.left = left;
        tool.right = left + width;
        left += width + gap;
        tools.push_back(tool);
    };
    for (const CharacterToggle& toggle : characterToggles)
        if (!toggle.sign.empty()) add(buttonWidth, {.toggle = &toggle});
    add(34, {.choice = EditorBars::Choice::color});
    // `add` has already moved on by `gap`, so only the rest of the wider group gap is added.
    left += groupGap - gap;
    for (const Alignment alignment : {Alignment::left, Alignment::center, Alignment::right, Alignment::justified})
        add(buttonWidth, {.alignment = alignment});
    return tools;
}
const std::vector<Tool>& tools() {
    static const std::vector<Tool> all = makeTools();
    return all;
}

Rect boxOf(const Tool& tool) { return {tool.left, 3, tool.right, toolHeight - 3}; }

// Cuts off the fraction and shows any fraction as a half: 10.5 gives "10.5", and 11 gives "11".
std::u16string pointsAsText(double points) {
    std::u16string text;
    appendNumber(text, static_cast<int>(points));
    if (points > std::floor(points)) text += u".5";
    return text;
}

void drawField(DeviceContext& device, const Rect& box, std::u16string_view text) {
    drawControl(device, ControlPart::editFrame, {}, box);
    drawControl(device, ControlPart::dropDownButton, {}, {box.right - 16, box.top, box.right, box.bottom});
    device.setTextColor(systemColor(colorWindowText));
    drawText(device, text, Rect{box.left + 4, box.top, box.right - 16, box.bottom},
             textSingleLine | textMiddle | textNoMnemonics);
}

// Draws the icon of an alignment: four lines that are aligned in this way.
void drawAlignment(DeviceContext& device, const Rect& box, Alignment alignment) {
    const Rect inside = box.grownBy(-5, -5);
    for (int i = 0; i < 4; ++i) {
        // Every second line is 5 pixels shorter, except when justified. The short line moves by
        // all 5 pixels for right alignment and by 2 for centering.
        const int rest = i % 2 == 1 && alignment != Alignment::justified ? 5 : 0;
        const int moved = alignment == Alignment::right ? rest : alignment == Alignment::center ? rest / 2 : 0;
        const int y = inside.top + i * 3;
        device.fill({inside.left + moved, y, inside.right - rest + moved, y + 1}, systemColor(colorButtonText));
    }
}

void drawTool(DeviceContext& device, const Tool& tool, const BarsView& view) {
    const Rect box = boxOf(tool);
    if (tool.choice == EditorBars::Choice::face) return drawField(device, box, view.letters.face);
    if (tool.choice == EditorBars::Choice::size) return drawField(device, box, pointsAsText(view.letters.points));
    // An empty `alignment` is not equal to any alignment, so tools without one are not shown as
    // pressed because of it.
    const bool isOn = (tool.toggle && view.letters.*tool.toggle->style) || tool.alignment == view.paragraph.alignment;
    if (isOn) drawControl(device, ControlPart::pushButton, {.pressed = true}, box);
    if (tool.alignment) return drawAlignment(device, box, *tool.alignment);
    CharacterStyle look;
    if (tool.toggle) look.*tool.toggle->style = true;
    const bool hasArrow = tool.choice == EditorBars::Choice::color;
    const KeepState keep(device);
    device.setFont(prepareFont({.face = u"Times New Roman",
                                .height = heightOfPoints(11, 96),
                                .weight = look.bold || hasArrow ? 700 : 400,
                                .italic = look.italic,
                                .underline = look.underline}));
    device.setTextColor(systemColor(colorButtonText));
    const Rect letter = {box.left, box.top, box.right - (hasArrow ? 14 : 0), box.bottom};
    drawText(device, tool.toggle ? tool.toggle->sign : u"A", letter, textSingleLine | textMiddle | textCenter);
    if (!hasArrow) return;
    // A stripe below the letter shows the current text color.
    device.fill({letter.left + 4, letter.bottom - 5, letter.right - 2, letter.bottom - 2}, view.letters.color);
    drawControl(device, ControlPart::dropDownButton, {}, {letter.right, box.top, box.right, box.bottom});
}

// Ruler and tabs

int placeOf(const BarsView& view, int twips) { return rounded(view.textLeft + twips * view.pixelsPerTwip); }

// Returns the position at x in twips, rounded to the steps in which marks and tabs move, but never outside of the text.
int snapped(const BarsView& view, int x) {
    // Steps are a quarter of a centimeter or a sixteenth of an inch. With 1440 twips per inch the
    // latter is 90 twips, so 200 twips become 180. `pixelsPerTwip` must not be 0, because the
    // distance is divided by it.
    const double step = view.isMetric ? twipsPerInch / 2.54 / 4 : twipsPerInch / 16.0;
    const double twips = (x - view.textLeft) / view.pixelsPerTwip;
    return std::clamp(rounded(std::round(twips / step) * step), 0, view.textWidth);
}

// The bars are stacked without gaps, and a hidden bar takes no space. With all three, the ruler
// starts at 28, the tabs at 48, and the height is 64.
int rulerTop(const BarsView& view) { return view.hasToolBar ? toolHeight : 0; }
int tabsTop(const BarsView& view) { return rulerTop(view) + (view.hasRuler ? rulerHeight : 0); }

void drawTab(DeviceContext& device, int x, int top, TabStop::Kind kind) {
    const Color color = systemColor(colorButtonText);
    const int bottom = top + tabHeight - 4;
    device.fill({x, top + 4, x + 2, bottom}, color);
    // The foot of the sign points to where the text goes: to the right for a left tab, to the left
    // for a right tab, and both ways for the other kinds. A decimal tab also has a dot.
    const bool toRight = kind != TabStop::Kind::right, toLeft = kind != TabStop::Kind::left;
    device.fill({x - (toLeft ? 5 : 0), bottom - 2, x + 2 + (toRight ? 5 : 0), bottom}, color);
    if (kind == TabStop::Kind::decimal) device.fill({x + 4, top + 5, x + 6, top + 7}, color);
}

}  // namespace

int EditorBars::height(const BarsView& view) { return tabsTop(view) + (view.hasTabBar ? tabHeight : 0); }

void EditorBars::paint(DeviceContext& device, const BarsView& view) const {
    const int bottom = height(view);
    if (bottom == 0) return;
    const KeepState keep(device);
    device.setOpaque(false);
    device.setFont(nullptr);
    device.fill({0, 0, view.width, bottom}, systemColor(colorButtonFace));
    if (view.hasToolBar)
        for (const Tool& tool : tools()) drawTool(device, tool, view);
    if (view.hasRuler) paintRuler(device, view, rulerTop(view));
    if (view.hasTabBar) paintTabs(device, view, tabsTop(view));
    // This line is drawn last because it covers the lowest pixel row of the last bar.
    device.fill({0, bottom - 1, view.width, bottom}, systemColor(colorButtonShadow));
}

void EditorBars::paintRuler(DeviceContext& device, const BarsView& view, int top) const {
    const int middle = top + rulerHeight / 2;
    device.fill({placeOf(view, 0), top + 4, placeOf(view, view.textWidth), top + rulerHeight - 4},
                systemColor(colorWindow));
    // The ruler has a mark for each half centimeter or quarter of an inch, and a number at each
    // whole unit. In inches, i = 4 gives the number 1. Each place is computed from `i` itself, so
    // rounding errors do not add up.
    const double unit = view.isMetric ? twipsPerInch / 2.54 : twipsPerInch;
    const int parts = view.isMetric ? 2 : 4;
    device.setTextColor(systemColor(colorWindowText));
    for (int i = 1; i * unit / parts < view.textWidth; ++i) {
        const int x = placeOf(view, rounded(i * unit / parts));
        if (i % parts != 0) {
            device.fill({x, middle - 2, x + 1, middle + 2}, systemColor(colorGrayText));
            continue;
        }
        std::u16string number;
        appendNumber(number, i / parts);
        drawText(device, number, Rect{x - 12, top, x + 12, top + rulerHeight},
                 textSingleLine | textMiddle | textCenter);
    }
    // The marks are painted where the mouse holds them, not where the document still has them.
    const ParagraphStyle style = withHeld(view);
    const Color color = systemColor(colorHighlight);
    const auto mark = [&](int twips, bool above) {
        const int x = placeOf(view, twips), y = above ? top + 1 : top + rulerHeight - markSize - 2;
        drawArrow(device, {x - markSize, y - 2, x + markSize, y + markSize + 2},
                  above ? ArrowDirection::down : ArrowDirection::up, color);
    };
    mark(style.left + style.firstLine, true);
    mark(style.left, false);
    mark(view.textWidth - style.right, false);
}

void EditorBars::paintTabs(DeviceContext& device, const BarsView& view, int top) const {
    for (const TabStop& tab : withHeld(view).tabs) drawTab(device, placeOf(view, tab.at), top, tab.kind);
}

ParagraphStyle EditorBars::withHeld(const BarsView& view) const {
    ParagraphStyle style = view.paragraph;
    // `firstLine` is relative to `left`, so the place of the first line is saved before `left`
    // changes. With left 720 and firstLine -360, the first line is at 360. If the left mark is
    // dragged to 1080, firstLine becomes -720 and the first line stays at 360.
    const int first = style.left + style.firstLine;
    if (held_.kind == Held::firstLine) style.firstLine = held_.at - style.left;
    if (held_.kind == Held::left) style.left = held_.at, style.firstLine = first - style.left;
    if (held_.kind == Held::right) style.right = view.textWidth - held_.at;
    if (held_.kind != Held::tab) return style;
    const auto place = static_cast<std::size_t>(held_.number);
    TabStop tab;
    // The index comes from an earlier press, so it is checked against the tabs of the current
    // view.
    if (!held_.isNew && place < style.tabs.size()) {
        tab = style.tabs[place];
        style.tabs.erase(style.tabs.begin() + held_.number);
        // A click without dragging changes the tab to the next kind.
        if (!held_.wasMoved) tab.kind = static_cast<TabStop::Kind>((static_cast<int>(tab.kind) + 1) % 4);
    }
    tab.at = held_.at;
    // A tab that is dropped on another one replaces it. Position 0 means that the tab is removed,
    // so it is not inserted again. The search for the place needs tabs that are sorted by
    // position, and inserting there keeps them sorted.
    std::erase_if(style.tabs, [&](const TabStop& other) { return other.at == tab.at; });
    if (tab.at > 0) style.tabs.insert(std::ranges::lower_bound(style.tabs, tab.at, {}, &TabStop::at), tab);
    return style;
}

// The mouse

std::optional<EditorBars::Wish> EditorBars::press(Point at, const BarsView& view) {
    // Resetting first makes sure that a click on a tool or on an empty place leaves nothing held.
    held_ = {};
    pressed_ = at.x;
    if (at.y >= height(view)) return {};
    Wish wish;
    if (view.hasToolBar && at.y < toolHeight) {
        const auto tool = std::ranges::find_if(tools(), [&](const Tool& each) { return boxOf(each).contains(at); });
        if (tool == tools().end()) return wish;
        wish.choice = tool->choice;
        wish.below = {tool->left, toolHeight - 3};
        // The new value is fixed now, from the style that the bar shows. So all text that the
        // caller applies this to gets the same value, even if its styles differ.
        if (tool->toggle)
            wish.letters = [member = tool->toggle->style, wanted = !(view.letters.*tool->toggle->style)](
                               CharacterStyle& style) { style.*member = wanted; };
        if (tool->alignment)
            wish.paragraph = [alignment = *tool->alignment](ParagraphStyle& style) { style.alignment = alignment; };
        return wish;
    }
    const ParagraphStyle& style = view.paragraph;
    const auto isAt = [&](int twips) { return std::abs(placeOf(view, twips) - at.x) <= reach; };
    if (view.hasRuler && at.y < tabsTop(view)) {
        // The first line mark can be taken only in the upper half and goes first there. The other
        // two marks can be taken in both halves, and left goes before right if they are close
        // together.
        const bool isAbove = at.y < rulerTop(view) + rulerHeight / 2;
        const int first = style.left + style.firstLine, right = view.textWidth - style.right;
        if (isAbove && isAt(first))
            held_ = {Held::firstLine, 0, first};
        else if (isAt(style.left))
            held_ = {Held::left, 0, style.left};
        else if (isAt(right))
            held_ = {Held::right, 0, right};
        return wish;
    }
    const auto tab = std::ranges::find_if(style.tabs, [&](const TabStop& each) { return isAt(each.at); });
    if (tab != style.tabs.end())
        held_ = {Held::tab, static_cast<int>(tab - style.tabs.begin()), tab->at};
    else
        held_ = {.kind = Held::tab, .at = snapped(view, at.x), .wasMoved = true, .isNew = true};
    return wish;
}

void EditorBars::drag(Point at, const BarsView& view) {
    const int wanted = snapped(view, at.x);
    // Movements of up to 2 pixels still count as a click. Once the mouse has moved farther, it
    // stays a drag, even if the mouse returns.
    if (std::abs(pressed_ - at.x) > 2) held_.wasMoved = true;
    if (held_.wasMoved) held_.at = wanted;
    // A tab that is dragged away from its bar is removed.
    const bool isAway = at.y < tabsTop(view) - awayFromBar || at.y > height(view) + awayFromBar;
    if (held_.kind == Held::tab && isAway) held_.at = 0;
}

EditorBars::Wish EditorBars::letGo(Point at, const BarsView& view) {
    // The place of the release counts as the last step of the drag. The style must be computed
    // before `held_` is reset, because withHeld reads it.
    drag(at, view);
    const ParagraphStyle wanted = withHeld(view);
    const Held held = std::exchange(held_, {});
    if (wanted == view.paragraph) return {};
    // Only the tabs or only the indents are set, so other properties of the changed paragraphs
    // stay as they are. The functions hold their own copy of the style and do not need the view
    // any more.
    if (held.kind == Held::tab) return {.paragraph = [wanted](ParagraphStyle& style) { style.tabs = wanted.tabs; }};
    return {.paragraph = [wanted](ParagraphStyle& style) {
        style.left = wanted.left;
        style.right = wanted.right;
        style.firstLine = wanted.firstLine;
    }};
}
