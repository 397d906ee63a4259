// Lists the entries of a library for programs.
#pragma once

#include <optional>
#include <string>

enum class LibraryText { names, lines };  // "a<TAB>b"; or a line for each entry with its name, last change and comment

// The entries are sorted by name. Returns std::nullopt if there is no such library.
std::optional<std::u16string> listLibrary(const std::string& library, LibraryText kind);
