// Lists the entries of a library for programs. A library is a folder with reports.
#pragma once

#include <optional>
#include <string>

// How the entries are returned. `names`: only the names, separated by tabs. `lines`: a line for each entry, with its
// name, last change and comment.
enum class LibraryText { names, lines };

// Lists the entries, sorted by name. Returns std::nullopt if there is no such library.
std::optional<std::u16string> listLibrary(const std::string& library, LibraryText kind);
