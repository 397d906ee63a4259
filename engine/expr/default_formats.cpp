/*
 * Supplies the formats for values without a format of their own and writes dates and times with
 * them. Each thread prepares one set and keeps it until the regional settings are replaced, and
 * the functions that append text take their formats from this set. vxPrepareDisplayFormat() falls
 * back on it too, so for columns other than text it has a format to return even if the given one
 * is invalid.
 */
#include "engine/expr/default_formats.h"

#include "platform/settings/regional.h"
#include "platform/values/date_time.h"

#include <cstdio>
#include <string_view>

namespace {

DefaultFormats prepareDefaults() {
    const auto prepared = [](const char16_t* format, FormatKind kind) {
        return DisplayFormat::prepare(format, kind).value_or(DisplayFormat());
    };
    DefaultFormats formats;
    formats.number = prepared(u"[GENERAL]", FormatKind::number);
    // The edit formats start as copies, and only these copies are changed by the calls below.
    formats.datetime = formats.editDatetime = prepared(u"[SHORTDATE] [TIME]", FormatKind::datetime);
    formats.date = formats.editDate = prepared(u"[SHORTDATE]", FormatKind::date);
    formats.time = formats.editTime = prepared(u"[TIME]", FormatKind::time);
    vxMakeEditDateFormat(formats.editDatetime);
    vxMakeEditDateFormat(formats.editDate);
    vxMakeEditDateFormat(formats.editTime);
    return formats;
}

// Writes the microseconds with leading zeros, since these carry the value, and without trailing
// ones: 250000 gives "25" and 5000 gives "005". Nothing is added, not even the separator, if the
// fraction is zero.
void appendFraction(std::u16string& text, const VX_DATETIME& value) {
    if (!hasTime(value) || value.microsecond == 0) return;
    char digits[16];
    std::snprintf(digits, sizeof digits, "%06u", value.microsecond);
    std::string_view fraction = digits;
    fraction = fraction.substr(0, fraction.find_last_not_of('0') + 1);
    text += regionalSettings().timeSeparator;
    text.append(fraction.begin(), fraction.end());
}

}  // namespace

FormatKind formatKindOf(ColumnType type) {
    switch (type) {
        case ColumnType::datetime:
            return FormatKind::datetime;
        case ColumnType::date:
            return FormatKind::date;
        case ColumnType::time:
            return FormatKind::time;
        case ColumnType::number:
        case ColumnType::decimal:
        case ColumnType::real:
        case ColumnType::wholeNumber:
        case ColumnType::unsignedNumber:
            return FormatKind::number;
        default:
            return FormatKind::text;
    }
}

const DefaultFormats& defaultFormats() {
    thread_local const RegionalSettings* region = nullptr;
    thread_local DefaultFormats formats;
    // Settings are compared by address, so a change is noticed only when regionalSettings()
    // returns another object. The set is then overwritten in place, and references that callers in
    // this thread still hold show the new formats.
    if (const RegionalSettings* now = &regionalSettings(); now != region) {
        formats = prepareDefaults();
        region = now;
    }
    return formats;
}

std::optional<DisplayFormat> vxPrepareDisplayFormat(std::u16string_view format, ColumnType type) {
    const FormatKind kind = formatKindOf(type);
    if (auto prepared = DisplayFormat::prepare(format, kind)) return prepared;
    switch (kind) {
        case FormatKind::number:
            return defaultFormats().number;
        case FormatKind::datetime:
            return defaultFormats().editDatetime;
        case FormatKind::date:
            return defaultFormats().editDate;
        case FormatKind::time:
            return defaultFormats().editTime;
        default:
            return {};
    }
}

void appendDefault(const VX_DATETIME& value, std::u16string& text) {
    const DefaultFormats& formats = defaultFormats();
    // The date is tested first, so a value with neither part gets the time format.
    const DisplayFormat& format = !hasDate(value) ? formats.time : hasTime(value) ? formats.datetime : formats.date;
    // Formatted separately, so that the text the caller has already collected is kept whatever
    // formatDateTime() does with its target.
    std::u16string shown;
    format.formatDateTime(value, shown);
    text += shown;
}

void appendWithFraction(const VX_DATETIME& value, std::u16string& text) {
    appendDefault(value, text);
    appendFraction(text, value);
}

void appendWithWholeYear(const VX_DATETIME& value, std::u16string& text) {
    const DefaultFormats& formats = defaultFormats();
    // A date without a time and one at midnight look the same in the result.
    const bool isDay = !hasTime(value) || isMidnight(value);
    std::u16string shown;
    (isDay ? formats.editDate : formats.editDatetime).formatDateTime(value, shown);
    text += shown;
    appendFraction(text, value);
}
