// The styles and positions of elements, as rules of the style sheet.
#include "engine/layout/looks.h"
#include "engine/web/css_values.h"
#include "engine/web/xhtml/element_writer.h"
#include "platform/values/number_text.h"

namespace {

// Marks a length or tab index that nobody has set. Such a value is left out of the rules, not
// written as 0.
constexpr int notGiven = VX_GOB_STYLE::notGiven;

// Default values for an element whose class already has another style in the style sheet. They reset the properties
// that the element's own style does not mention.
constexpr std::u16string_view plainBox = u"height:auto;min-height:0;overflow:visible;word-break:normal;";

}  // namespace

std::u16string CvxXHTML10::lengthText(int positions) const { return cssLength(positions, instance_.units); }
std::u16string CvxXHTML10::colorText(std::uint32_t color) const { return cssColor(color, page_.isIE()); }

// Gives an element its style and position. If the designer has a style sheet for the element, only the position is set.
void CvxXHTML10::ApplyStyle(XmlNode element, HtmlStyle& style, std::u16string_view name, bool takesFocus) {
    // Must come before lookOf(), because addBackground() stretches boxes without a written width.
    // A flag that is already set stays set.
    style.hasWrittenWidth |= style.width != notGiven;
    const std::u16string place = placeOf(style);
    // The look is not even computed here, so that nothing competes with the designer's rules. The
    // position is bound to the id, not to a class.
    if (template_ && template_->IsStyledInTemplate()) {
        styles_.addPlace(idSelector(name), place);
        element.setAttribute(u"id", name);
    } else {
        const std::u16string look = lookOf(style, element.name());
        element.setAttribute(u"class", name);
        const bool mayComeAgain = page_.isNested || !isDetail_;
        // If the style sheet can't take this style, the element carries it itself. `plainBox`
        // comes first, because later declarations win: a height in `place` overrides
        // `height:auto`.
        if (again_.contains(object_) || !styles_.addElement(classSelector(name), look, place, mayComeAgain))
            element.setAttribute(u"style", std::u16string(plainBox) + look + place);
    }
    if (takesFocus && style.tabIndex != notGiven) {
        // Both special values are written with the opposite sign. Browsers leave elements with a
        // negative tabindex out of the tab order.
        const bool isSkipped = style.tabIndex == HtmlStyle::noTabStop || style.tabIndex == HtmlStyle::computedInBrowser;
        element.setAttribute(u"tabindex", decimalText(isSkipped ? -style.tabIndex : style.tabIndex));
    }
    if (takesFocus && style.isReadOnly) element.setAttribute(u"readonly", u"readonly");
}

// Starts with the properties from the designer's template, if there is one, and then adds those of
// the report. An empty font means that the element shows no text, so it gets no font rules.
std::u16string CvxXHTML10::lookOf(const HtmlStyle& style, std::u16string_view element) {
    // Indexed by `style.overflow`, so the order must match that enumeration.
    constexpr std::u16string_view overflows[] = {u"", u"scroll", u"hidden", u"auto"};
    Declarations look(template_ ? template_->ParseStyle() : StyleProperties());
    addBackground(look, style);
    look.add(u"overflow", overflows[static_cast<std::size_t>(style.overflow)]);
    if (!style.font.empty()) {
        addFont(look, style);
    } else if (style.onlyColor) {  // Without these values, browsers would add a margin and a border.
        look.add(u"margin", u"0");
        look.add(u"border", u"0");
        look.add(u"background-color", colorText(style.textColor));
    }
    if (!style.font.empty() || element == u"img" || style.border == Border::grooved) addBorder(look, style);
    // Old versions of Internet Explorer know this cursor only as `hand`.
    if (style.isClickable) look.add(u"cursor", page_.isIE() ? u"hand" : u"pointer");
    return look.take();
}

// Decides in this order: an invisible color, or that of the page, becomes transparent; `ownColor`
// writes nothing; any other color is written and may stretch the box. A color value of 0 counts as
// invisible.
void CvxXHTML10::addBackground(Declarations& look, const HtmlStyle& style) const {
    constexpr std::uint32_t window = 0xFFFFFF;
    const std::uint32_t color = style.backgroundColor;
    const bool isSeen = !style.isTransparent && color != 0 && color != HtmlStyle::transparentColor;
    // Compares RGB values, because the same color can be coded in different ways. `ownColor` is
    // only a marker, so it is kept out of the comparison.
    const bool isThatOfPage = color != HtmlStyle::ownColor && vxColorToRGB(color) == vxColorToRGB(instance_.color);
    if (!isSeen || isThatOfPage) return look.add(u"background-color", u"transparent");
    if (color == HtmlStyle::ownColor) return;
    // White in a nested grid page is still written, but does not stretch the box to its full width
    // and height.
    const bool isPaper = page_.isNested && page_.gridLayout && color == window;
    look.add(u"background-color", colorText(color));
    if (!style.hasWrittenWidth && !isPaper) look.add(u"width", u"100%");
    if (page_.gridLayout && !isPaper) look.add(u"height", u"100%");
}

void CvxXHTML10::addFont(Declarations& look, const HtmlStyle& style) const {
    constexpr int boldest = 500;  // the boldest weight that is still written as normal
    look.add(u"color", colorText(style.textColor));
    // Splits the font at its first blank: "10pt Times New Roman" gives the size "10pt" and the
    // family "Times New Roman".
    const std::size_t blank = style.font.find(u' ');
    if (page_.isNetscape() && blank != style.font.npos) {
        look.add(u"font-size", style.font.substr(0, blank));
        look.add(u"font-family", style.font.substr(blank + 1));
    } else {
        look.add(u"font", style.font);
    }
    // Style and weight must follow `font`, because this shorthand resets both to normal.
    look.add(u"font-style", style.italic ? u"italic" : u"normal");
    look.add(u"font-weight", style.weight > boldest ? u"bold" : u"normal");
    look.add(u"text-decoration", !style.underline && !style.strikeOut ? u"none"
                                 : !style.strikeOut                   ? u"underline"
                                 : !style.underline                   ? u"line-through"
                                                                      : u"underline line-through");
    look.add(u"text-align", style.alignment == TextAlignment::right    ? u"right"
                            : style.alignment == TextAlignment::center ? u"center"
                                                                       : u"left");
    if (style.isRightToLeft) look.add(u"direction", u"rtl");
    look.add(u"white-space", u"pre-line");  // keeps the line breaks of the text
    if (style.breaksWords) look.add(u"word-break", u"break-all");
}

void CvxXHTML10::addBorder(Declarations& look, const HtmlStyle& style) const {
    // Indexed by the border code, from 0 to 8. The entry with three values draws only the bottom
    // line: top, sides, bottom.
    constexpr std::u16string_view borders[] = {u"none",  u"groove", u"solid",  u"double", u"none none solid",
                                               u"inset", u"outset", u"outset", u"inset"};
    constexpr std::u16string_view widths[] = {u"medium", u"thin", u"thick", u""};
    if (style.border == Border::grooved) {
        look.add(u"border-style", u"groove");
        look.add(u"border-width", u"1px");
        return;
    }
    // An unknown code gets no border rules at all.
    if (style.border < 0 || style.border >= static_cast<int>(std::size(borders))) return;
    const bool isRaised = style.border == Border::raised || style.border == Border::raised3D;
    // In a grid layout, raised borders get a width below, but no style here.
    if (!page_.gridLayout || !isRaised) look.add(u"border-style", borders[style.border]);
    if (style.border == Border::none) return;
    // These borders ignore `borderPixels`. For the others, a value of 0 or more is a width in
    // pixels, and a negative one selects the named width.
    const bool isThin =
        style.border == Border::box || style.border == Border::underlined || (page_.gridLayout && !style.font.empty());
    look.add(u"border-width", isThin ? u"0.01in"
                              : style.borderPixels >= 0
                                  ? cssPixels(style.borderPixels)
                                  : std::u16string(widths[static_cast<std::size_t>(style.borderWidth)]));
}

std::u16string CvxXHTML10::placeOf(const HtmlStyle& style) const {
    Declarations place;
    const auto add = [&](std::u16string_view property, int length) {
        if (length != notGiven) place.add(property, lengthText(length));
    };
    // Written even without coordinates: a relative element stays in the flow, but absolute
    // elements inside it are placed from its corner.
    place.add(u"position", style.isAbsolute ? u"absolute" : u"relative");
    add(u"left", style.left);
    add(u"top", style.top);
    // A width of 50 becomes "50%" here; otherwise it is a length in the units of the report.
    if (style.widthIsPercent && style.width != notGiven) {
        place.add(u"width", decimalText(style.width) + u'%');
    } else {
        add(u"width", style.width);
    }
    add(u"height", style.height);
    // A fixed height makes the minimum unnecessary, so at most one of the two is written.
    if (style.height == notGiven) add(u"min-height", style.minHeight);
    // Width and height then include the border and the padding, so a frame does not make the box
    // larger.
    if (style.holdsFrame) place.add(u"box-sizing", u"border-box");
    return place.take();
}
