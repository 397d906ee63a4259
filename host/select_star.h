// What "select *" means where a table has pictures or documents, which no list shows: all other columns.
#pragma once

#include "orvex/types.h"

#include <string>

// The definition that the library makes of a select; the terminal tells what it leaves out. Throws a Problem where
// there is none.
std::u16string syntaxWithoutPictures(const std::string& select, VX_HANDLE connection, const char16_t* looks);

std::string withoutQuotes(std::string name);         // as databases write them
std::string sentenceIn(const std::string& refusal);  // what the library says of a select, without the select
