// Makes "select *" work for tables with pictures or documents. A list cannot show these, so it gets all other columns.
#pragma once

#include "orvex/types.h"

#include <string>

// Returns the definition that the library generates for a select. For a simple "select *" from one table, leaves out
// columns with pictures or documents, and prints their names in the terminal. Throws a Problem if the select cannot be
// shown.
std::u16string syntaxWithoutPictures(const std::string& select, VX_HANDLE connection, const char16_t* looks);

std::string withoutQuotes(std::string name);  // removes the quotes that databases write around names
// Returns a sentence for the user from an error message of liborvex, without the text of the select.
std::string sentenceIn(const std::string& refusal);
