// Loads modules: parts of the library that are only needed by some users, such as the display. They are in the same
// directory as the library.
#pragma once

// Returns the function of this name in the module. Returns null if the module can't be loaded, or does not have this
// function. The module is never unloaded.
void* moduleSymbol(const char* file, const char* name);
