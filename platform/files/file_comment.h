// What people wrote about a file: the attribute that file managers keep it in.
#pragma once

#include "platform/text/text.h"

#include <string>

Text commentOf(const std::string& path);  // empty without one
