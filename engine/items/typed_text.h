// From texts that people type, or that files bring, to values.
#pragma once

#include "engine/model/table.h"
#include "platform/values/date_time.h"
#include "platform/values/number_text.h"

#include <optional>
#include <string_view>

struct TypedAs {
    NumberForm numbers = NumberForm::regional;
    bool guessesDates = true;  // 31.1. is in this year
    DateHints dates = {};
};

// Nothing when the text is none of the column's values: no such day, out of range, too long. An empty text is null in
// every column but those of texts.
std::optional<Value> readTypedText(std::u16string_view text, const VX_COLUMN_DESC& column, TypedAs typed = {});

// As people see a value in an edit. Years have two digits there, so a day that would be read as one of another century
// is written in its plain form.
Text textThatReadsBack(const Value& value, ColumnType type);

// As people edit and copy a value. Dates have all digits of the year there, so that they stay in their century wherever
// they go, unless the settings choose a short date.
Text textToEdit(const Value& value, ColumnType type);

// As cells go to spreadsheets and come back: with days such as 2031-08-09. Those of every region read and show them so;
// in the form of the region they would come back with two digits of the year, and moments without their seconds.
Text textToExchange(const Value& value, ColumnType type);

// Whether an item would be the same with the new value.
bool isSameValue(const Value& a, const Value& b, ColumnType type);
