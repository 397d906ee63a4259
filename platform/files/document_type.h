// What kind of document some bytes are, by the desktop's list of types.
#pragma once

#include "platform/text/text.h"

#include <cstddef>
#include <span>
#include <string>

struct DocumentType {
    Text name;           // "application/pdf"; "application/octet-stream" when nobody knows them
    std::string ending;  // of such files: "pdf"; empty when the list has none
};
DocumentType documentTypeOf(std::span<const std::byte> bytes);  // the first ones are enough

// Whether opening such a file may run it: programs, installers, and what starts them. Texts of script languages count,
// since desktops differ in what they do with them.
bool canBeRun(const DocumentType& type);
