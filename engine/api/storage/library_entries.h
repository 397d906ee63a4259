// What is in a library, as texts for programs that list it.
#pragma once

#include <optional>
#include <string>

enum class LibraryText { names, lines };  // "a<TAB>b", or a line for each entry: name, last change, comment

// In the order of the names; nothing when there is no such library.
std::optional<std::u16string> listLibrary(const std::string& library, LibraryText kind);
