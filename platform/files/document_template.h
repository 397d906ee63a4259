// Converts templates of office applications to ordinary documents.
//
// An application that opens a template begins a new document, and saves it in another file. If the user is to change
// the file itself, it has to be an ordinary document with the same content.
#pragma once

#include <cstddef>
#include <vector>

// Converts a template for text documents, spreadsheets, presentations or drawings to an ordinary document. `bytes` is
// the content of its file, in the OpenDocument or Office Open XML format. Returns the bytes unchanged if they are not
// such a template, or if they can't be converted.
std::vector<std::byte> documentFromTemplate(std::vector<std::byte> bytes);
