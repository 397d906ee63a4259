// A select in place of a report's file: its rows in a grid, where people can change them if they are those of one
// table.
#pragma once

#include <string>

bool isSelect(const std::string& word);  // and not the name of a file

// The report as a text that people read and go on with; the terminal tells what it leaves out. Throws a Problem where
// there is none.
std::u16string definitionOf(const std::string& select, const std::string& database);
void writeNewFile(const std::string& fileName, const std::u16string& definition);  // never in place of another
