// Display formats: how a value looks. A format is prepared once and then used for many values.
//
// Sections stand apart by ";": for numbers those above zero; below zero; zero; null, for the others values; null.
// Without a section for them, numbers below zero take the first one with "-" before it, and null is an empty text. A
// section may begin with its colour, [red] or [255]. "text" and \x stand for themselves, and so does every character
// without a meaning.
//
//   numbers  0 a digit   # a digit where there is one   . , % e+ e-
//   dates    d dd ddd dddd   m mm mmm mmmm   yy yyyy   h hh   m mm (minutes, beside an hour or a second)   s ss
//            f to ffffff   am/pm a/p
//   texts    @ the next character; the last one takes all that is left
//
// [GENERAL], [SHORTDATE], [LONGDATE], [TIME] and [CURRENCY], in any letter case, stand for what the regional settings
// say while the format is prepared. All cases are in tests/platform/values/format_cases.h.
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

// By the codes of the column types; decimal, real, long and ulong are numbers.
enum class FormatKind : std::uint8_t { text = 1, number = 2, datetime = 3, date = 4, time = 5 };

constexpr DateTimeMode partsOf(FormatKind kind) {
    return kind == FormatKind::date   ? DateTimeMode::date
           : kind == FormatKind::time ? DateTimeMode::time
                                      : DateTimeMode::datetime;
}

// The colour that the section asks for, red in the low byte. Black is a colour too.
using FormatColour = std::optional<std::uint32_t>;

struct PreparedFormat;

class DisplayFormat {
public:
    DisplayFormat() = default;  // every value in its general form

    static std::optional<DisplayFormat> prepare(std::u16string_view format, FormatKind kind);

    // The look of a value behind an edit mask. For texts that is the language of edit_mask.h, for the others the same.
    static std::optional<DisplayFormat> prepareMask(std::u16string_view mask, FormatKind kind);

    // Each replaces what `text` held, and allocates only when its capacity is too small. A value is no part of `text`.
    FormatColour formatNumber(double value, std::u16string& text) const;
    FormatColour formatDecimal(const VX_DECIMAL& value, std::u16string& text) const;
    FormatColour formatDateTime(const VX_DATETIME& value, std::u16string& text) const;
    FormatColour formatText(std::u16string_view value, std::u16string& text) const;
    FormatColour formatNull(std::u16string& text) const;
    bool keepsTexts() const;  // they are shown as they are, in no colour of their own

    // What formatDateTime() gave, or a person made of it. The parts of a date that it does not show are those before,
    // or the first of all. Nothing for any other text.
    std::optional<VX_DATETIME> readDateTime(std::u16string_view text, const VX_DATETIME* before = nullptr) const;

    // A text without what formatText() put around it. One that was typed without any of that stays as it is.
    std::u16string readText(std::u16string_view text) const;

    // The number in its neutral form.
    std::optional<std::u16string> readNumber(std::u16string_view text, NumberForm form) const;
    // The parts of a time of day that the format does not show stay while the others do, unless they were typed all the
    // same: so many parts were, from the hour on.
    VX_DATETIME withHiddenTime(const VX_DATETIME& typed, int typedParts, const VX_DATETIME& before) const;

    // What it says about a date that somebody types where it is shown. The order is missing without a day or a month.
    DateHints datesTyped() const;
    bool showsWholeDate() const;  // day, month and year

    friend bool vxMakeEditDateFormat(DisplayFormat& format);

private:
    explicit DisplayFormat(PreparedFormat prepared);

    std::shared_ptr<const PreparedFormat> prepared_;
};

bool hasColours(std::u16string_view format);  // some section asks for one

// Rewrites a date format into the form in which people type: whole numbers of fixed length, years with four digits, 24
// hours. Answers whether anything changed.
bool vxMakeEditDateFormat(DisplayFormat& format);
