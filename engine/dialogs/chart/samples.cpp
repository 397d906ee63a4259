/*
 * Attaches to the drop-down list of a combo box a callback that draws a small picture for an
 * entry, given the entry's number; the codes must therefore stand in the same order as the texts
 * of the list.
 */
#include "engine/dialogs/chart/samples.h"

#include "engine/graph/graph.h"

namespace {

void drawLineSample(DeviceContext& device, const Rect& place, GraphLine style) {
    // Indexed by the value of the style, so the order must follow GraphLine.
    static constexpr PenStyle pens[] = {PenStyle::solid, PenStyle::dash, PenStyle::dot, PenStyle::dashDot,
                                        PenStyle::dashDotDot};
    // A value outside the enumeration would read past `pens`, so such an entry gets no line.
    if (style < GraphLine::solid || style > GraphLine::dashDotDot) return;
    const int y = (place.top + place.bottom) / 2;
    device.setPen({pens[static_cast<int>(style)], 1, device.state().textColor});
    device.line({place.left, y}, {place.right, y});
}

void drawColorSample(DeviceContext& device, const Rect& place, std::uint32_t color) {
    constexpr std::uint32_t onlyColor = 0xFFFFFF;
    device.setPen({PenStyle::insideFrame, 1, systemColor(colorGrayText)});
    if (color & transparentColor)
        device.setBrush(noBrush);
    else
        device.setBrush({BrushStyle::solid, grResolveColor(color) & onlyColor});
    device.rectangle(place);
}

template <class Code>
void showSamples(WindowHandle comboBox, std::vector<Code> codes, int width,
                 void (*draw)(DeviceContext&, const Rect&, Code)) {
    setListPicture(listOfDropDown(comboBox),
                   {width, [=, codes = std::move(codes)](DeviceContext& device, const Rect& place, int number) {
                        // The cast turns a negative number into a huge one, so this single
                        // comparison rejects -1 as well as numbers past the end.
                        if (static_cast<std::size_t>(number) < codes.size()) draw(device, place, codes[number]);
                    }});
}

}  // namespace

void grShowLineSamples(WindowHandle comboBox, std::vector<GraphLine> styles) {
    showSamples(comboBox, std::move(styles), 40, drawLineSample);
}
void grShowColorSamples(WindowHandle comboBox, std::vector<std::uint32_t> colors) {
    showSamples(comboBox, std::move(colors), 20, drawColorSample);
}
