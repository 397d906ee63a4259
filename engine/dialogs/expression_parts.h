// What helps people to write an expression: the columns and functions that they can choose from, and the field itself.
#pragma once

#include "engine/model/table.h"
#include "platform/windows/lists.h"

std::vector<int> columnsToOffer(const VX_TABLE& table);  // by their numbers

// Fills a list with the columns that expressions can name. Answers what stands for each in an expression: " name ", or
// " #3 " for a column without such a name.
std::vector<Text> offerColumns(WindowHandle list, const VX_TABLE& table);

bool isBlank(std::u16string_view text);  // also line ends and TABs

// Enter presses the dialog's button instead of beginning a line.
void startExpressionField(WindowHandle edit);

// Writes at the caret, and selects the argument of a function so that it can be typed over.
void insertIntoExpression(WindowHandle edit, std::u16string_view text);
