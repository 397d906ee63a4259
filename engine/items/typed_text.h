// Converts texts that were typed, or that come from files, to values. Also writes values as texts, from which the same
// values can usually be read.
#pragma once

#include "engine/model/table.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <optional>
#include <string_view>

struct TypedAs {
    NumberForm numbers = NumberForm::regional;
    bool guessesDates = true;  // also reads incomplete dates: 31.1. is a day of this year
    DateHints dates = {};
};

// Reads a value for a column. Returns std::nullopt if the column cannot have it, for example because there is no such
// day, or because the text is too long. For whole numbers in NumberForm::exchanged, also returns std::nullopt if the
// text could mean two numbers. An empty text is null, except in text columns.
std::optional<Value> readTypedText(std::u16string_view text, const VX_COLUMN_DESC& column, TypedAs typed = {});

// The usual text of a value. If a date or time would be read from this text as another one, for example as a year in
// another century, it is written in its plain form.
Text textThatReadsBack(const Value& value, ColumnType type);

// The text to edit or copy. The year of a date has all its digits, so that the date stays in its century. But if the
// regional settings choose a short date, the date has that form instead.
Text textToEdit(const Value& value, ColumnType type);

// The text for spreadsheets, which may send it back. Dates are written as 2031-08-09, because spreadsheets in every
// region read and show that. In the regional form, they could come back with two digits for the year, and the times
// after them without seconds. A time without a date has the regional form.
Text textToExchange(const Value& value, ColumnType type);

// Whether two values are the same in a column of this type. In a column for dates, only the day counts, and in a column
// for times, only the time.
bool isSameValue(const Value& a, const Value& b, ColumnType type);
