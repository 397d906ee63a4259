// Makes a report from a select, which the user can write on the command line in place of a report file. The report
// shows the rows in a grid. They can be edited if the select reads from a single table, has no computed columns, and
// includes the whole primary key.
#pragma once

#include <string>

bool isSelect(const std::string& word);  // whether the word begins with "select", and is not the name of a file

// Returns the definition of a report that shows the rows of the select. The definition is written so that people can
// read and change it. If columns with pictures or documents are left out of the report, prints their names in the
// terminal. Throws a Problem if the select cannot be shown.
std::u16string definitionOf(const std::string& select, const std::string& database);
// Writes a new file. Throws a Problem if it already exists, or if it cannot be written.
void writeNewFile(const std::string& fileName, const std::u16string& definition);
