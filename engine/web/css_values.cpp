/*
 * Turns colours and lengths into text for style sheets. The highest byte of a colour tells whether
 * it is a plain RGB value or a system colour, which is written by name or converted to RGB first.
 */
#include "engine/web/css_values.h"

#include "engine/layout/looks.h"
#include "platform/values/number_text.h"

#include <cstdlib>

namespace {

constexpr std::uint32_t flags = 0xFF000000;

std::u16string rgbText(Color color) {
    constexpr std::u16string_view digits = u"0123456789abcdef";
    std::u16string text = u"#";
    // Each part gives two digits, the higher first, so 10 becomes "0a".
    for (const int part : {redOf(color), greenOf(color), blueOf(color)}) {
        text += digits[part >> 4 & 15];
        text += digits[part & 15];
    }
    return text;
}

// The names of some system colours in style sheets. The code of a colour is a flag, in some cases with a number.
constexpr struct {
    std::uint32_t color;
    std::u16string_view name;
} systemNames[] = {
    {0x40000000, u"window"},         {0x02000000, u"windowtext"}, {0x04000000, u"buttonface"},
    {0x10000000, u"appworkspace"},   {0x08000000, u"scrollbar"},  {0x08000004, u"menu"},
    {0x08000006, u"windowframe"},    {0x08000007, u"menutext"},   {0x0800000A, u"activeborder"},
    {0x0800000B, u"inactiveborder"}, {0x0800000D, u"highlight"},  {0x0800000E, u"highlighttext"},
    {0x08000010, u"buttonshadow"},   {0x08000012, u"buttontext"}, {0x08000014, u"buttonhighlight"},
};

}  // namespace

std::u16string cssColor(std::uint32_t color, bool knowsNames) {
    if (!(color & flags)) return rgbText(color);
    if (!knowsNames) return rgbText(vxColorToRGB(color));
    const bool isNumbered = color & 0x08000000;
    // With the flag 0x08000000 the number matters, so the whole code must be equal: 0x0800000D is
    // "highlight", but 0x08000001 isn't listed and becomes "transparent". For other colours a
    // common flag is enough.
    for (const auto& known : systemNames)
        if (isNumbered ? known.color == color : (known.color & color & flags) != 0) return std::u16string(known.name);
    return u"transparent";
}

std::u16string cssPixels(int pixels) { return pixels == 0 ? u"0" : decimalText(pixels) + u"px"; }

std::u16string cssLength(int positions, DisplayUnits units) {
    constexpr std::size_t digitsOfInch = 4;
    if (units == DisplayUnits::pixels) return cssPixels(positions);
    std::u16string digits = decimalText(std::abs(positions));
    // Leading zeros ensure a digit before the point, which goes before the last three: 5 becomes
    // "0005" and then "0.005in", and -1250 becomes "-1.250in". The sign is left out until the end
    // so that it isn't counted as a digit.
    if (digits.size() < digitsOfInch) digits.insert(0, digitsOfInch - digits.size(), u'0');
    digits.insert(digits.size() - 3, 1, u'.');
    return (positions < 0 ? u"-" : u"") + digits + u"in";
}
