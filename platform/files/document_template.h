// Converts templates of office applications to ordinary documents.
//
// An application that opens a template begins a new document, and saves it in another file. If the user is to change
// the file itself, it has to be an ordinary document with the same content.
#pragma once

#include <cstddef>
#include <vector>

// Converts a template to an ordinary document. Returns the bytes unchanged if they are not a template, or if they can't
// be converted.
std::vector<std::byte> documentFromTemplate(std::vector<std::byte> bytes);
