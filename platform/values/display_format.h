// Display formats: how a value is shown. A format is prepared once and then used for many values.
//
// A format can have several sections, separated by ";". In a number format, the first section is for numbers above
// zero, the second for numbers below zero, the third for zero, and the fourth for null. In all other formats, the first
// section is for values, and the second for null. Without a section of their own, zero and numbers below zero use the
// first one, with "-" in front if necessary, and null is shown as an empty text. A section can begin with its colour,
// [red] or [255]. Text in quotes is shown as it is, and so are the character after "\" and every character without a
// special meaning.
//
//     numbers  0            a digit, or a zero if the number has no digit there
//              #            a digit, or nothing if the number has no digit there
//              . ,          the decimal point; separators between thousands, as in #,##0
//              %            a percent sign; the number is multiplied by 100
//              e+ e-        an exponent, as in 0e+00; with e+, it has a sign even if it is not below zero
//     dates    d dd         the day: 5, 05
//              ddd dddd     the weekday: Mon, Monday
//              m mm         the month: 3, 03; but right after an hour or before a second, the minutes: 7, 07
//              mmm mmmm     the month: Mar, March
//              yy yyyy      the year: 24, 2024
//              h hh s ss    hours and seconds: 9, 09
//              f to ffffff  a fraction of a second, with one to six digits
//              am/pm a/p    the half of the day; the hours are then 1 to 12
//     texts    @            the next character; the last @ takes the rest of the text
//
// [SHORTDATE], [LONGDATE], [TIME] and [CURRENCY] are replaced by the formats in the regional settings when the format
// is prepared. [CURRENCY] also has a format for numbers below zero. [GENERAL] shows a text unchanged, a number with all
// its reliable digits, and dates and times in the usual formats of the region. All these names can be in upper or lower
// case. Examples are in tests/platform/values/format_cases.h.
#pragma once

#include "orvex/values.h"
#include "platform/settings/regional.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// The codes are those of the column types with the same names. `number` is also for decimal, real, long and ulong
// columns.
enum class FormatKind : std::uint8_t { text = 1, number = 2, datetime = 3, date = 4, time = 5 };

constexpr DateTimeMode partsOf(FormatKind kind) {
    return kind == FormatKind::date   ? DateTimeMode::date
           : kind == FormatKind::time ? DateTimeMode::time
                                      : DateTimeMode::datetime;
}

// The colour of a section, with red in the low byte. std::nullopt means none, because 0 is black.
using FormatColour = std::optional<std::uint32_t>;

struct PreparedFormat;

class DisplayFormat {
public:
    DisplayFormat() = default;  // shows values as [GENERAL] does

    static std::optional<DisplayFormat> prepare(std::u16string_view format, FormatKind kind);

    // Prepares the format in which a value with this edit mask is shown. Masks of texts are written as edit_mask.h
    // says, all others as display formats.
    static std::optional<DisplayFormat> prepareMask(std::u16string_view mask, FormatKind kind);

    // Write a value into `text`, in place of its old content. Memory is allocated only if the capacity is too small.
    // The value must not be a part of `text`. The functions return the colour of the section that they used (see
    // above).
    FormatColour formatNumber(double value, std::u16string& text) const;
    FormatColour formatDecimal(const VX_DECIMAL& value, std::u16string& text) const;
    FormatColour formatDateTime(const VX_DATETIME& value, std::u16string& text) const;
    FormatColour formatText(std::u16string_view value, std::u16string& text) const;
    FormatColour formatNull(std::u16string& text) const;
    bool keepsTexts() const;  // whether the format shows texts unchanged and without a colour

    // Reads a text in this format, for example one that formatDateTime() wrote and the user has changed. If the format
    // shows only some parts of a date, the others are taken from `before`, but the day is at most the last one of the
    // month. Without `before`, they are the present year, January and the first day. Returns std::nullopt if the text
    // does not match the format or is not a valid date or time.
    std::optional<VX_DATETIME> readDateTime(std::u16string_view text, const VX_DATETIME* before = nullptr) const;

    // Returns a text without the fixed text that formatText() has added. A text that was typed without it is returned
    // unchanged.
    std::u16string readText(std::u16string_view text) const;

    // Reads a number with or without the fixed text of the format, and returns it in neutral form (number_text.h).
    std::optional<std::u16string> readNumber(std::u16string_view text, NumberForm form) const;
    // Returns `typed`, but with the time of `before` if the user has not changed the time: the parts that the format
    // shows are the same, and no other parts were typed. This keeps seconds that the format does not show. `typedParts`
    // is how many parts of the time were typed: 1 for hours, 2 for hours and minutes, and so on.
    VX_DATETIME withHiddenTime(const VX_DATETIME& typed, int typedParts, const VX_DATETIME& before) const;

    // Returns the hints for reading a date that the user types into a field with this format. DateHints::order is not
    // set if the format lacks the day or the month.
    DateHints datesTyped() const;
    bool showsWholeDate() const;  // whether the format shows day, month and year

    friend bool vxMakeEditDateFormat(DisplayFormat& format);

private:
    explicit DisplayFormat(PreparedFormat prepared);

    std::shared_ptr<const PreparedFormat> prepared_;
};

bool hasColours(std::u16string_view format);  // whether any section of the format has a colour

// Changes a date format into one for typing: numbers of a fixed length, years with four digits, and hours up to 23.
// Returns whether anything has changed.
bool vxMakeEditDateFormat(DisplayFormat& format);
