// Converts templates of word processors and spreadsheets to ordinary documents.
//
// If a program opens a template, it begins a new document, and saves that somewhere else. If the user is to write into
// the file itself, it has to be an ordinary document with the same content.
#pragma once

#include <cstddef>
#include <vector>

std::vector<std::byte> documentFromTemplate(std::vector<std::byte> bytes);  // returns all other files unchanged
