// Reads retrieval arguments from texts, which the user has typed or an expression for a nested report has computed.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/model/table.h"
#include "platform/values/number_text.h"

#include <optional>

// Converts a text to an argument. The elements of a list are separated by spaces or commas. An element in single quotes
// can contain both. If the comma is the decimal separator, only spaces separate numbers.
GivenArgument vxRetrievalArgFromText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers);

// Whether the text is valid for this argument. Otherwise it would become null, 0 or another number. An empty text is
// valid.
bool isArgumentText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers);

// Converts a text to a value for a column of texts, dates or times. If the column has dates or times, a text that is
// not valid for it becomes null. Returns std::nullopt for other types of columns.
std::optional<Value> textOrMoment(std::u16string_view text, ColumnType type);
