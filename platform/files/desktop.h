// The programs of the person's desktop.
#pragma once

#include <functional>
#include <string>

// Opens a file in the program that the desktop has for it. False when there is no such file or no desktop.
bool openOnDesktop(const std::string& fileName);

// Puts a picture on the clipboard; `save` writes it as a PNG file. False when that fails or no program here takes it.
bool copyPictureOnDesktop(const std::function<bool(const std::string& fileName)>& save);
