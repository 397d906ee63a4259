// What a word processor or spreadsheet begins new documents with.
//
// It makes another document of such a file, which it saves somewhere else. Whoever wants the file itself to be written
// into needs an ordinary document with the same content.
#pragma once

#include <cstddef>
#include <vector>

std::vector<std::byte> documentFromTemplate(std::vector<std::byte> bytes);  // every other file stays as it is
