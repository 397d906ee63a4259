// The fields of a document: the columns and computed fields of its report, which its text names.
#pragma once

#include "engine/model/column_object.h"
#include "engine/model/rich_text.h"
#include "platform/richtext/fields.h"

#include <vector>

// In any case. A computed field comes before a column. Null: the report has no such field.
VX_GOB* fieldCalled(const VX_INSTANCE& instance, std::u16string_view name);
std::vector<Text> fieldNames(const VX_INSTANCE& instance);
bool canBeTyped(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row);  // by people

// What a field shows for a row, from 0; one that the report does not have shows nothing.
FieldLook lookOfField(VX_INSTANCE& instance, std::u16string_view name, int row);
