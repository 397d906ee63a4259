// Retrieval arguments as texts: typed by people, or made by expressions of a nested report.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/model/table.h"
#include "platform/values/number_text.h"

#include <optional>

// For a list, elements follow each other with blanks or commas between them; one in single quotes keeps its own.
// Numbers have no commas between them where these are their decimal sign.
GivenArgument vxRetrievalArgFromText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers);

// What is no number would be taken for 0, and what is no date for none. Nothing at all stands for no value.
bool isArgumentText(const RetrievalArgument& declared, std::u16string_view text, NumberForm numbers);

// What a text means for a column of texts, dates or times, null when it is none; nothing for columns of other types.
std::optional<Value> textOrMoment(std::u16string_view text, ColumnType type);
