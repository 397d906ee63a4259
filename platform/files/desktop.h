// The programs of the person's desktop.
#pragma once

#include <string>

// Opens a file in the program that the desktop has for it. False when there is no such file or no desktop.
bool openOnDesktop(const std::string& fileName);
