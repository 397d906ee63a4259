// Shows the rows of a select that the user writes in place of a report file. They are in a grid, and can be edited if
// they are rows of one table.
#pragma once

#include <string>

bool isSelect(const std::string& word);  // whether the word is a select, and not the name of a file

// Returns the definition of the report, written so that people can read and change it. Prints which columns are left
// out. Throws a Problem if the select cannot be shown.
std::u16string definitionOf(const std::string& select, const std::string& database);
// Writes a new file. Throws a Problem if it already exists.
void writeNewFile(const std::string& fileName, const std::u16string& definition);
