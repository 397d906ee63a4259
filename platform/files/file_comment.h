// The comment that the user has written about a file in a file manager. It is an attribute of the file.
#pragma once

#include "platform/text/text.h"

#include <string>

Text commentOf(const std::string& path);  // empty if there is none
