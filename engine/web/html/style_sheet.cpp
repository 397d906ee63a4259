// The styles of a page: a style sheet with a class for each of them, and the positions of elements.
#include "engine/web/css_values.h"
#include "engine/web/html/tag_writer.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr int notGiven = VX_GOB_STYLE::notGiven;
constexpr std::uint32_t flags = 0xFF000000;

// The colour of the lines in a grid, whatever colour the texts have.
constexpr std::u16string_view lineColor = u";border-color:gray";

// Writes at least `digits` digits and leaves out other leading zeros. With one digit, 0x1A becomes
// "1A", because the shifts from 28 down to 8 find nothing, and 0 becomes "0".
void appendHex(std::u16string& to, std::uint32_t number, int digits = 1) {
    constexpr std::u16string_view all = u"0123456789ABCDEF";
    for (int shift = 28; shift >= 0; shift -= 4)
        if (shift < digits * 4 || number >> shift != 0) to += all[number >> shift & 15];
}

// Returns the next number for a class or a layer. Numbers are unique in the process, because several pages may be put
// into one document.
std::uint32_t nextNumber() {
    // Atomic, so that threads writing pages at the same time never get the same number. The first
    // one is 1.
    static std::atomic<std::uint32_t> last = 0;
    return ++last;
}

// Makes the beginning of class names from a name that the author of the report chose. Class names are used in
// selectors, and without quotes in tags.
std::u16string asClassName(std::u16string_view name) {
    std::u16string safe(name);
    // Replaces one unit by one hyphen, so "Sales 1/2" becomes "Sales-1-2". A blank left in the
    // name would end the unquoted CLASS value.
    std::ranges::replace_if(
        safe, [](char16_t unit) { return !isLetter(unit) && !isDigit(unit); }, u'-');
    return safe;
}

}  // namespace

// Opens the style block, which stays open while elements add their rules. The comment mark hides
// the rules from browsers that don't know the STYLE tag.
CvxHTML32WithStyleSheet::CvxHTML32WithStyleSheet(const CvxWebGenArgs& page)
    : CvxHTML32(page),
      styleBlock_(u"<STYLE TYPE=\"text/css\">\r\n<!--\r\n"),
      classPrefix_(asClassName(page.objectName)) {}

// Closes the block and puts it above the tags. Call this once, after the last element, because a
// rule added later would not reach the page.
void CvxHTML32WithStyleSheet::TakeText(std::u16string& page) {
    page += styleBlock_;
    page += u"-->\r\n</STYLE>\r\n\r\n";
    CvxHTML32::TakeText(page);
}

// Finds the class by the text of its properties, so elements that look the same share one rule.
// With the prefix "Sales" and the number 26, a new style adds the rule ".Sales1A{...}".
void CvxHTML32WithStyleSheet::WriteStyle(HtmlStyle& style, bool takesFocus) {
    CvxHTML32::WriteStyle(style, takesFocus);
    // For new properties this inserts an empty name, which is filled in below.
    auto [place, isNew] = classes_.try_emplace(propertiesOf(style));
    if (isNew) {
        place->second = classPrefix_;
        appendHex(place->second, nextNumber());
        styleBlock_ += u'.' + place->second + u'{' + place->first + u"}\r\n";
    }
    text_ += u" CLASS=" + place->second;
    if (!takesFocus || style.tabIndex == notGiven) return;
    const bool isSkipped = style.tabIndex == HtmlStyle::noTabStop || style.tabIndex == HtmlStyle::computedInBrowser;
    // The special indexes are written as negative numbers, such as -32766 for `noTabStop`, which
    // takes the element out of the tab order.
    number(u" TABINDEX", isSkipped ? -style.tabIndex : style.tabIndex);
}

// The result is both the body of the rule and the key in `classes_`. Keep positions out of it, or
// nearly every element would need a class of its own. Each property begins with a semicolon, so
// they can be joined in any number.
std::u16string CvxHTML32WithStyleSheet::propertiesOf(const HtmlStyle& style) const {
    // In the order of `HtmlStyle::Overflow`, which is the index. The default, visible, needs no
    // property.
    constexpr std::u16string_view overflows[] = {u"", u";OVERFLOW:scroll", u";OVERFLOW:hidden", u";OVERFLOW:auto"};
    std::u16string properties;
    appendBackground(properties, style);
    properties += overflows[static_cast<std::size_t>(style.overflow)];
    // Alignment, border and word breaks are written together with the font, so an element without
    // a font gets none of them.
    if (!style.font.empty())
        appendFont(properties, style);
    else if (style.onlyColor)
        // Without these values, browsers would add a margin and a border, and move the line.
        properties += u";margin:0;border:0;background-color:" + colorText(style.textColor);
    else if (gridLayout_)
        properties += lineColor;
    return properties;
}

// Writes nothing for `ownColor`, which leaves the choice to the browser.
void CvxHTML32WithStyleSheet::appendBackground(std::u16string& to, const HtmlStyle& style) const {
    if (style.isTransparent || style.backgroundColor == HtmlStyle::transparentColor) {
        // Old versions of Netscape would show transparent fields in white.
        const bool isModern = browser_.isNetscape() && !browser_.isOldNetscape();
        if (browser_.isIE() || isModern) to += u";background-color:transparent";
    } else if (style.backgroundColor != HtmlStyle::ownColor) {
        to += u";background-color:" + colorText(style.backgroundColor);
        // Reads a flag that callers must set before WriteStyle(), or the class gets this width
        // too.
        if (!style.hasWrittenWidth) to += u"; width:100%";
    }
}

void CvxHTML32WithStyleSheet::appendFont(std::u16string& to, const HtmlStyle& style) const {
    constexpr std::u16string_view borders[] = {u"none",  u"groove", u"solid",  u"double", u"none none solid",
                                               u"inset", u"outset", u"outset", u"inset"};
    constexpr std::u16string_view widths[] = {u"medium", u"thin", u"thick"};
    constexpr int boldest = 500;  // the boldest weight that is still written as normal
    to += u";COLOR:" + colorText(style.textColor);
    // Splits the font at its first blank: `9pt "Arial", sans-serif` gives the size 9pt and the
    // families `"Arial", sans-serif`. Later blanks belong to the names.
    const std::size_t blank = style.font.find(u' ');
    if (browser_.isNetscape() && blank != style.font.npos)
        to += u";font-size:" + style.font.substr(0, blank) + u";font-family:" + style.font.substr(blank + 1);
    else
        to += u";FONT:" + style.font;
    // The shorthand FONT resets style and weight, so these two must come after it.
    to += style.italic ? u";FONT-STYLE:italic" : u";FONT-STYLE:normal";
    to += style.weight > boldest ? u";FONT-WEIGHT:bold" : u";FONT-WEIGHT:normal";
    to += u";TEXT-DECORATION:";
    to += !style.underline && !style.strikeOut ? u"none"
          : !style.strikeOut                   ? u"underline"
          : !style.underline                   ? u"line-through"
                                               : u"underline line-through";
    to += style.alignment == TextAlignment::right    ? u";TEXT-ALIGN:right"
          : style.alignment == TextAlignment::center ? u";TEXT-ALIGN:center"
                                                     : u";TEXT-ALIGN:left";
    // The border is the index, from 0 to 8. For values outside this range no style is written, and
    // in a grid the cell gets the colour of the lines instead.
    if (style.border >= 0 && style.border < static_cast<int>(std::size(borders))) {
        to += u";BORDER-STYLE:";
        to += borders[style.border];
    } else if (gridLayout_ && style.backgroundColor != HtmlStyle::ownColor) {
        to += lineColor;
    }
    if (style.border > Border::none) {
        // A width in pixels goes before a named one. Without either, only a box and an underline
        // get a fixed width, and the browser decides for the rest.
        if (style.borderPixels >= 0) {
            to += u";BORDER-WIDTH:";
            to += cssPixels(style.borderPixels);
        } else if (style.borderWidth != HtmlStyle::BorderWidth::unsaid) {
            to += u";BORDER-WIDTH:";
            to += widths[static_cast<std::size_t>(style.borderWidth)];
        } else if (style.border == Border::box || style.border == Border::underlined) {
            to += u";BORDER-WIDTH:1px";  // as in the window of a report
        }
    }
    if (style.breaksWords) to += u";WORD-BREAK:break-all";
}

// Positions

CvxHTML40::CvxHTML40(VX_INSTANCE& instance, const CvxWebGenArgs& page)
    : CvxHTML32WithStyleSheet(page), instance_(instance) {}

LayoutScale CvxHTML40::scaleOf(const VX_INSTANCE& instance) const {
    // Thousandths of an inch, or pixels if the report measures in pixels.
    return LayoutScale::ofPage(instance, {1000, 1000});
}

// Builds the properties that differ from element to element, which is why they are not part of the
// shared class.
std::u16string CvxHTML40::placeOf(const HtmlStyle& style) const {
    std::u16string properties;
    const auto append = [&](std::u16string_view name, int length) {
        if (length == notGiven) return;
        properties += name;
        properties += lengthText(length);
    };
    // In a grid the table places its cells, so only sizes are written.
    if (!gridLayout_) {
        properties += style.isAbsolute ? u"position:absolute" : u"position:relative";
        append(u"; left:", style.left);
        append(u"; top:", style.top);
    }
    // For this browser appendBackground() writes no transparent background, so the element gets
    // the colour of the page here.
    if (browser_.isOldNetscape() && style.isTransparent && instance_.color & flags)
        properties += u"; background-color:" + cssColor(instance_.color, false);
    // A percentage is written as it is, so 50 becomes "50%", and not converted from the report's
    // unit.
    if (style.widthIsPercent && style.width != notGiven) {
        properties += u"; width:";
        appendNumber(properties, style.width);
        properties += u'%';
    } else {
        append(u"; width:", style.width);
    }
    append(u"; height:", style.height);
    if (style.height == notGiven) append(u"; min-height:", style.minHeight);
    if (style.holdsFrame) properties += u"; box-sizing:border-box";
    if (style.collapsesBorders) properties += u"; border-collapse:collapse";
    return properties;
}

void CvxHTML40::WriteStyle(HtmlStyle& style, bool takesFocus) {
    // Must come before the call to the base class, which would otherwise add width:100% to a
    // coloured element.
    style.hasWrittenWidth |= style.width != notGiven;
    CvxHTML32WithStyleSheet::WriteStyle(style, takesFocus);
    const std::u16string place = placeOf(style);
    if (browser_.isOldNetscape()) {  // this browser ignores positions in the STYLE attribute
        std::u16string layer = u"layer";
        appendHex(layer, nextNumber());
        // The rule is tied to the element by its ID, for example "#layer1B" and "ID=layer1B".
        styleBlock_ += u'#' + layer + u" {" + place + u"}\r\n";
        text_ += u" ID=" + layer;
    } else {
        attribute(u" STYLE", place);
    }
    if (takesFocus && style.isReadOnly) text_ += u" READONLY";
}

void CvxHTML40::WriteId(std::u16string_view id) {
    // In old Netscape, WriteStyle() already gives the element an ID for its position, and a second
    // one would compete with it.
    if (!browser_.isOldNetscape() && !id.empty()) attribute(u" ID", id);
}

// Writes a hidden frame that disappears again when it loses the focus. For an object named Date,
// scripts find it as "Date_calFrame".
void CvxHTML40::WriteCalendarFrame(std::u16string_view objectName) {
    text_ +=
        u"<IFRAME SRC=\"javascript:false;\" STYLE=\"display:none;position:absolute;width:172px;height:182px;"
        u"z-index:102;border:1px solid gray;\"";
    attribute(u" ID", std::u16string(objectName) + u"_calFrame");
    text_ +=
        u" MARGINHEIGHT=\"0\" MARGINWIDTH=\"0\" NORESIZE FRAMEBORDER=\"0\" SCROLLING=\"NO\""
        u" onblur=\"{this.style.display='none';}\"></IFRAME>\r\n";
}
