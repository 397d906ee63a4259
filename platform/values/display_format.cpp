/*
 * Shows values as texts in a prepared format, and reads such texts back into values. The
 * formatting and reading functions get their format from usable(), which falls back to [GENERAL]
 * if the own format is missing or is for another kind of value; formatNull() looks at the own
 * format alone. Numbers and dates are written through a TextOutput, texts place by place. Reading
 * removes the fixed text of the format again. The functions at the end look for date codes, to
 * adapt a format for typing or to describe how a date in it is typed.
 */
#include "platform/values/display_format.h"

#include "platform/settings/regional.h"
#include "platform/text/surrogates.h"
#include "platform/text/unicode.h"
#include "platform/values/date_reader.h"
#include "platform/values/date_time.h"
#include "platform/values/date_writer.h"
#include "platform/values/decimal.h"
#include "platform/values/number_writer.h"
#include "platform/values/prepared_format.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

// Writes the characters of a value into the places of the format. If the value has fewer characters than there are
// places, the text ends before the first empty place. If the value is empty, so is the text, unless the format has only
// fixed text.
void writeText(std::u16string_view codes, std::u16string_view value, std::u16string& text) {
    std::size_t next = 0;
    for (const char16_t code : codes) {
        if (!isPlaceCode(code)) {
            text += code;
        } else if (next == value.size()) {
            // Fixed text before the first place has already been written, so an empty value has to
            // remove it again.
            if (next == 0) text.clear();
            while (!text.empty() && text.back() == u' ') text.pop_back();
            return;
        } else if (code == restOfText) {
            text += value.substr(next);
            // Fixed text behind this code is still written, but a further place would end the
            // text.
            next = value.size();
        } else {
            text += shownInPlace(code, value[next++]);
            // The two halves of a surrogate pair are one character and share a place. Splitting
            // them would put fixed text between them.
            if (code == nextCharacter && isSurrogatePair(value, next - 1)) text += value[next++];
        }
    }
}

// Whether the value fits into the places of an edit mask. One that does not fit is shown without the mask, so that
// nothing of it is lost.
bool fitsPlaces(std::u16string_view codes, std::u16string_view value) {
    std::size_t next = 0;
    for (const char16_t code : codes) {
        if (next == value.size() || code == restOfText) return true;
        // `next` moves on at places and not at fixed text, because && skips the second test there.
        if (isPlaceCode(code) && !fitsPlace(code, value[next++])) return false;
    }
    // Five characters for four places leave next at 4, so they do not fit. If next is still 0, the
    // format has no places, and its fixed text is shown instead of the value.
    return next == value.size() || next == 0;
}

// Cuts the leading codes that meet the condition off `codes` and returns them. The caller's view
// gets shorter, so repeated calls walk through the format.
template <class Condition>
std::u16string_view takeWhile(std::u16string_view& codes, Condition condition) {
    const auto end = std::ranges::find_if_not(codes, condition);
    const std::u16string_view taken(codes.begin(), end);
    codes.remove_prefix(taken.size());
    return taken;
}

// Returns how many characters, at most `most`, precede the fixed text. At the end of `text`, a part of the fixed text
// may be missing. Returns std::nullopt if the fixed text is not found.
std::optional<std::size_t> lengthBefore(std::u16string_view fixed, std::u16string_view text, std::size_t most) {
    // Goes from the longest length down, so that a value which itself contains the fixed text is
    // not cut too early. `most` must not exceed text.size(), or substr() throws.
    for (std::size_t length = most + 1; !fixed.empty() && length-- > 0;)
        if (text.substr(length).starts_with(fixed)) return length;
    // With " kg" as fixed text, "12 k" gives 2, because the rest " k" is the beginning of it. If
    // the fixed text is empty, the rest must be empty too, so `most` has to reach the end of the
    // text.
    for (std::size_t length = 0; length <= most; ++length)
        if (fixed.starts_with(text.substr(length))) return length;
    return std::nullopt;
}

// Returns the format [GENERAL] for this kind of value. It is used for values that have no format, or one that does not
// fit, such as a number format for a date.
const PreparedFormat& generalFormat(FormatKind kind) {
    struct Formats {
        const RegionalSettings* region = nullptr;
        PreparedFormat formats[6];
    };
    // The formats are prepared again when regionalSettings() returns another object than at the
    // last call on this thread. A returned reference refers to this cache, so its content can
    // change with a later call.
    thread_local Formats general;
    if (const RegionalSettings* now = &regionalSettings(); general.region != now) {
        general.region = now;
        for (int i = 1; i <= 5; ++i) general.formats[i] = *parseFormat(u"[GENERAL]", static_cast<FormatKind>(i));
    }
    return general.formats[static_cast<int>(kind)];
}

// Formats for dates, times and both can replace each other, so callers ask for
// FormatKind::datetime whichever of the three they have. The result belongs to `format` or to the
// cache of the thread, and must not be kept longer than these.
const PreparedFormat& usable(const std::shared_ptr<const PreparedFormat>& format, FormatKind kind) {
    const auto isDate = [](FormatKind kind) { return kind >= FormatKind::datetime; };
    const bool fits = format && (format->kind == kind || (isDate(kind) && isDate(format->kind)));
    return fits ? *format : generalFormat(kind);
}

FormatColour writeNumber(const PreparedFormat& format, const NumberDigits& number, int goodDigits,
                         std::u16string& text) {
    const FormatSection* section = &format.value;
    // A count of 0 means zero, so a negative zero does not get the section for numbers below zero.
    // That section brings its own sign, such as parentheses, which is why !hasOwn is passed on
    // below.
    const bool hasOwn = number.count > 0 && number.isNegative && format.belowZero;
    if (hasOwn)
        section = &*format.belowZero;
    else if (number.count == 0 && format.zero)
        section = &*format.zero;
    TextOutput output(text);
    writeNumber(output, *section, format.signs, number, goodDigits, !hasOwn);
    return section->colour;
}

// Removes the fixed text of the section from both sides of a number, and returns the number in neutral form. Returns
// std::nullopt if the rest is not a number.
std::optional<std::u16string> numberWithin(const FormatSection& section, std::u16string_view text, NumberForm form) {
    const std::u16string_view codes = section.codes;
    const auto first = std::ranges::find_if(codes, isPlaceCode);
    // base() points just behind the last place, where the closing fixed text begins.
    const auto last = std::ranges::find_if(codes.rbegin(), codes.rend(), isPlaceCode).base();
    const std::u16string_view before = trimmed({codes.begin(), first}),
                              behind = first == codes.end() ? before : trimmed({last, codes.end()});
    text = trimmed(text);
    // A minus can stand in front of the fixed text, as in -$5. It is taken off first so that the $
    // is found, and is put back at the end.
    const bool isNegative = text.starts_with(u'-');
    text.remove_prefix(isNegative);
    if (text.starts_with(before)) text.remove_prefix(before.size());
    if (text.ends_with(behind)) text.remove_suffix(behind.size());
    std::string number = asciiNumber(text, form);
    if (number.empty()) return std::nullopt;
    // Writing multiplies by 100 for a percent sign, so reading divides: 12.5 becomes 12.5e-2,
    // which is 0.125. As a decimal, this is exact.
    if (section.percents > 0) {
        const auto decimal = parseDecimal(number + "e-" + std::to_string(2 * section.percents), keepScale);
        if (!decimal) return std::nullopt;
        number = toUtf8(plainText(*decimal));
    }
    if (isNegative) number.insert(0, 1, '-');
    return std::u16string(number.begin(), number.end());
}

}  // namespace

// Copies of a DisplayFormat share this object, so it is const. A changed format needs a new one,
// as in vxMakeEditDateFormat().
DisplayFormat::DisplayFormat(PreparedFormat prepared)
    : prepared_(std::make_shared<const PreparedFormat>(std::move(prepared))) {}

std::optional<DisplayFormat> DisplayFormat::prepare(std::u16string_view format, FormatKind kind) {
    auto prepared = parseFormat(format, kind);
    return prepared ? std::optional(DisplayFormat(*std::move(prepared))) : std::nullopt;
}

std::optional<DisplayFormat> DisplayFormat::prepareMask(std::u16string_view mask, FormatKind kind) {
    auto prepared = parseMask(mask, kind);
    return prepared ? std::optional(DisplayFormat(*std::move(prepared))) : std::nullopt;
}

FormatColour DisplayFormat::formatNumber(double value, std::u16string& text) const {
    // NaN and the infinities have no digits to put into places, so they get fixed words and no
    // colour.
    if (std::isfinite(value))
        return writeNumber(usable(prepared_, FormatKind::number), digitsOf(value), doubleDigits, text);
    text = std::isnan(value) ? u"NaN" : value < 0 ? u"-Infinity" : u"Infinity";
    return std::nullopt;
}

FormatColour DisplayFormat::formatDecimal(const VX_DECIMAL& value, std::u16string& text) const {
    return writeNumber(usable(prepared_, FormatKind::number), digitsOf(value), decimalDigits, text);
}

FormatColour DisplayFormat::formatDateTime(const VX_DATETIME& value, std::u16string& text) const {
    // A value with neither a date nor a time counts as null.
    if (!hasDate(value) && !hasTime(value)) return formatNull(text);
    const PreparedFormat& format = usable(prepared_, FormatKind::datetime);
    TextOutput output(text);
    writeDateTime(output, format.value.codes, *format.names, value);
    return format.value.colour;
}

FormatColour DisplayFormat::formatText(std::u16string_view value, std::u16string& text) const {
    const PreparedFormat& format = usable(prepared_, FormatKind::text);
    text.clear();
    if (fitsPlaces(format.value.codes, value))
        writeText(format.value.codes, value, text);
    else
        text = value;
    return format.value.colour;
}

bool DisplayFormat::keepsTexts() const {
    const FormatSection& section = usable(prepared_, FormatKind::text).value;
    return section.codes.size() == 1 && section.codes.front() == restOfText && !section.colour;
}

FormatColour DisplayFormat::formatNull(std::u16string& text) const {
    text.clear();
    // The own format is asked here, not usable(), so its null section applies even if its kind
    // does not fit the value. Without such a section, the text stays empty.
    if (!prepared_ || !prepared_->null) return std::nullopt;
    const FormatSection& section = *prepared_->null;
    if (prepared_->kind == FormatKind::text) {
        writeText(section.codes, {}, text);
        return section.colour;
    }
    TextOutput output(text);
    if (prepared_->kind == FormatKind::number)
        writeNumber(output, section, prepared_->signs, {}, doubleDigits, false);
    else
        writeFixedText(output, section.codes);
    return section.colour;
}

std::optional<VX_DATETIME> DisplayFormat::readDateTime(std::u16string_view text, const VX_DATETIME* before) const {
    const PreparedFormat& format = usable(prepared_, FormatKind::datetime);
    // The :: is needed because the member function hides the free one. The free function moves
    // `text` past what it has read, so anything left over means that the text does not match.
    const auto value = ::readDateTime(text, format.value.codes, *format.names, before);
    return text.empty() ? value : std::nullopt;
}

std::u16string DisplayFormat::readText(std::u16string_view text) const {
    std::u16string_view codes = usable(prepared_, FormatKind::text).value.codes, rest = text;
    std::u16string value;
    // From here on, `codes` begins with a place or is empty. Each round of the loop below
    // therefore takes at least one place, and places.back() exists.
    const std::u16string_view before = takeWhile(codes, std::not_fn(isPlaceCode));
    if (codes.empty() || !rest.starts_with(before)) return std::u16string(text);
    rest.remove_prefix(before.size());
    while (!codes.empty()) {
        const std::u16string_view places = takeWhile(codes, isPlaceCode),
                                  fixed = takeWhile(codes, std::not_fn(isPlaceCode));
        // With two places, a hyphen and two places, 12-34 gives 12 and then 34. In 1234, no hyphen
        // follows within the first two characters, so the text is returned unchanged.
        const std::size_t most = places.back() == restOfText ? rest.size() : std::min(places.size(), rest.size());
        const std::optional<std::size_t> length = lengthBefore(fixed, rest, most);
        if (!length) return std::u16string(text);
        value += rest.substr(0, *length);
        // The fixed text can be cut short at the end of the text, so the sum may be larger than
        // what is left.
        rest.remove_prefix(std::min(*length + fixed.size(), rest.size()));
    }
    return rest.empty() ? value : std::u16string(text);
}

// Whether the text is a price without cents, such as 12.- or 12,–. Its dash is not a minus sign.
static bool hasDashForCents(std::u16string_view text) {
    constexpr std::u16string_view dashes = u"-\u2012\u2013\u2014\u2212";
    // Starts at 2 because two characters before the dash are examined: in 12.- the dash is at 3,
    // behind the point and the digit 2.
    for (std::size_t i = 2; i < text.size(); ++i)
        if (dashes.find(text[i]) != dashes.npos && (text[i - 1] == u'.' || text[i - 1] == u',') && isDigit(text[i - 2]))
            return true;
    return false;
}

std::optional<std::u16string> DisplayFormat::readNumber(std::u16string_view text, NumberForm form) const {
    const PreparedFormat& format = usable(prepared_, FormatKind::number);
    auto number = numberWithin(format.value, text, form);
    if (number || !format.belowZero) return number;
    // If the user has deleted one of two parentheses, it is not clear whether the number is below zero, so refuse the
    // text.
    const auto hasOne = [](std::u16string_view each) {
        return (each.find(u'(') == each.npos) != (each.find(u')') == each.npos);
    };
    // If the section for numbers below zero ends with a dash, the dash of 12.- could be taken for
    // it, and the price would become negative. A section that itself has just one parenthesis may
    // be typed that way.
    if (hasDashForCents(text) || (hasOne(text) && !hasOne(format.belowZero->codes))) return std::nullopt;
    number = numberWithin(*format.belowZero, text, form);
    // The fixed text that was removed was what marked the number as negative: (5) comes back as 5
    // and has to become -5.
    if (number && !number->starts_with(u'-')) number->insert(0, 1, u'-');
    return number;
}

VX_DATETIME DisplayFormat::withHiddenTime(const VX_DATETIME& typed, int typedParts, const VX_DATETIME& before) const {
    const std::u16string_view codes = usable(prepared_, FormatKind::datetime).value.codes;
    // Relies on the codes for one part of the time being numbered without a gap from `first` to
    // `last`.
    const auto isShown = [&](char16_t first, char16_t last) {
        for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at))
            if (codes[at] >= first && codes[at] <= last) return true;
        return false;
    };
    const struct {
        bool isShown;
        std::uint32_t typed, before;
    } parts[] = {{isShown(hourDigits, hour12TwoDigits), typed.hour, before.hour},
                 {isShown(minuteDigits, minuteTwoDigits), typed.minute, before.minute},
                 {isShown(secondDigits, secondTwoDigits), typed.second, before.second},
                 {isShown(fraction, fraction), typed.microsecond, before.microsecond}};
    for (int i = 0; const auto& part : parts) {
        // If the format shows hours and minutes, 09:07 typed over 09:07:42 keeps the 42 seconds,
        // because typedParts is 2 and the typed seconds are 0. If 09:07:00 was typed, typedParts
        // is 3, and the typed time wins.
        const bool isTyped = i++ < typedParts || part.typed != 0;
        if (part.isShown ? part.typed != part.before : isTyped) return typed;
    }
    // A typed value without a date gives `before` back whole, including its date.
    return hasDate(typed) ? joinDateTime(typed, before) : before;
}

bool vxMakeEditDateFormat(DisplayFormat& format) {
    if (!format.prepared_ || format.prepared_->kind < FormatKind::datetime) return false;
    // Works on a copy, because other DisplayFormat objects may share the prepared format. If no
    // code changes, the copy is dropped and the sharing goes on.
    PreparedFormat edited = *format.prepared_;
    std::u16string& codes = edited.value.codes;
    for (std::size_t at = 0; at < codes.size(); at = nextDateCode(codes, at)) {
        codes[at] = editingForm(codes[at]);
        // The code for a fraction is followed by its number of digits. Six digits show whole
        // microseconds.
        if (codes[at] == fraction) codes[at + 1] = 6;
    }
    const bool hasChanged = codes != format.prepared_->value.codes;
    if (hasChanged) format = DisplayFormat(std::move(edited));
    return hasChanged;
}

namespace {

// The positions of day, month and year in a format. A part that the format does not show has the position codes.size().
struct DatePlaces {
    explicit DatePlaces(std::u16string_view codes)
        : day(first(codes, dayDigits, dayTwoDigits)),
          month(first(codes, monthDigits, monthWholeName)),
          year(first(codes, yearTwoDigits, yearFourDigits)) {}

    // Goes from code to code with nextDateCode(), so that the digit count behind a fraction is not
    // taken for a code.
    static std::size_t first(std::u16string_view codes, char16_t from, char16_t to) {
        std::size_t at = 0;
        while (at < codes.size() && (codes[at] < from || codes[at] > to)) at = nextDateCode(codes, at);
        return at;
    }
    // The structured bindings below take these by position, so the order must stay day, month,
    // year.
    std::size_t day, month, year;
};

// Returns the separators in a part of a format, without words and spaces.
std::u16string marksIn(std::u16string_view codes) {
    // Repeated separators are all kept, as in the two points of a date such as 05.03.2024. The
    // digit count of a fraction is a small number below u' ', so it is left out.
    std::u16string marks;
    for (const char16_t c : codes)
        if (c > u' ' && !isLetter(c) && !isDigit(c) && !isWhiteSpace(c)) marks += c;
    return marks;
}

}  // namespace

DateHints DisplayFormat::datesTyped() const {
    if (!prepared_ || prepared_->kind < FormatKind::datetime) return {};
    const std::u16string_view codes = prepared_->value.codes;
    const auto [day, month, year] = DatePlaces(codes);
    const std::size_t time = std::min(DatePlaces::first(codes, hourDigits, secondTwoDigits), codes.size());
    // The last part of the date before the time. Parts that are missing or come after the time
    // count as 0, so the separators between date and time are in neither set of marks.
    const std::size_t last = std::max({day < time ? day : 0, month < time ? month : 0, year < time ? year : 0});
    DateHints hints = {.yearDigits = year < codes.size() && codes[year] == yearTwoDigits ? 2 : 4,
                       .hidesYear = year >= codes.size(),
                       .marks = marksIn(codes.substr(0, last)),
                       .timeMarks = marksIn(codes.substr(time)),
                       .timeDigits = 0};
    // Hours, minutes and seconds count as two digits even if the format shows them without a
    // leading zero.
    for (std::size_t at = time; at < codes.size(); at = nextDateCode(codes, at))
        hints.timeDigits += codes[at] >= hourDigits && codes[at] <= secondTwoDigits ? 2 : 0;
    // A missing day or month has the position codes.size(), which would make the comparisons
    // meaningless. A missing year is never before the day, so the order of day and month decides.
    if (std::max(day, month) < codes.size())
        hints.order = year < day && year < month ? DateOrder::yearMonthDay
                      : day < month              ? DateOrder::dayMonthYear
                                                 : DateOrder::monthDayYear;
    return hints;
}

bool DisplayFormat::showsWholeDate() const {
    if (!prepared_ || prepared_->kind < FormatKind::datetime) return false;
    const auto [day, month, year] = DatePlaces(prepared_->value.codes);
    // A missing part has the position codes.size(), so the largest position is below it just when
    // day, month and year are there.
    return std::max({day, month, year}) < prepared_->value.codes.size();
}
