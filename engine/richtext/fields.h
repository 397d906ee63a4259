// The fields in the text of a rich text report. Each shows a column or a computed field of the report.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/rich_text.h"
#include "platform/richtext/fields.h"

#include <vector>

// Finds a field by its name, whether upper or lower case. If a computed field and a column have the same name, returns
// the computed field. Returns null if the report has no such field.
VX_GOB* fieldCalled(const VX_INSTANCE& instance, std::u16string_view name);
std::vector<Text> fieldNames(const VX_INSTANCE& instance);
// Whether the user can type in the field. This does not check whether the field is protected or hidden, which can
// differ from row to row.
bool isForTyping(const VX_INSTANCE& instance, const VX_GOB_COLUMN& column);

// How a field is shown for a row, counted from 0. A field that the report does not have is empty.
FieldLook lookOfField(VX_INSTANCE& instance, std::u16string_view name, int row);
