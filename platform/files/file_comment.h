// The comment that the user has written about a file in a file manager. It is an attribute of the file.
#pragma once

#include "platform/text/text.h"

#include <string>

// Returns the comment of the user about this file. The text is empty if there is none, or if it has more than 4096
// bytes.
Text commentOf(const std::string& path);
