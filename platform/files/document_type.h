// Recognises the type of a document from its bytes. The types are those that the desktop knows.
#pragma once

#include "platform/text/text.h"

#include <cstddef>
#include <span>
#include <string>

struct DocumentType {
    Text name;           // such as "application/pdf"; "application/octet-stream" if unknown
    std::string ending;  // extension of such files, such as "pdf"; empty if there is none
};
DocumentType documentTypeOf(std::span<const std::byte> bytes);  // looks only at the first 64 kilobytes

// Whether opening such a file could run it. This is so for programs, installers, and files that start them. It is also
// so for most scripts, because some desktops run them.
bool canBeRun(const DocumentType& type);
