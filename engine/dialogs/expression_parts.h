// Parts of the dialogs in which the user writes an expression: the field for it, and the list of columns to choose
// from.
#pragma once

#include "engine/model/table.h"
#include "platform/windows/lists.h"

std::vector<int> columnsToOffer(const VX_TABLE& table);  // the numbers of all columns except computed ones and blobs

// Fills a list with the columns of columnsToOffer(). Returns for each of them the text to insert into an expression:
// its name or, if the name cannot be used there, its number, such as #3. Each of these texts begins and ends with a
// space.
std::vector<Text> offerColumns(WindowHandle list, const VX_TABLE& table);

// Whether there are only spaces, tabs and line breaks; also true for an empty text.
bool isBlank(std::u16string_view text);

// Prepares the field for an expression. Enter then presses the default button of the dialog instead of inserting a line
// break.
void startExpressionField(WindowHandle edit);

// Replaces the selection by a text. If the text is a function with a placeholder, such as "abs( x )", selects the
// placeholder, so that the user can type over it.
void insertIntoExpression(WindowHandle edit, std::u16string_view text);
