// Loads modules. They are in the folder of the library that uses them, and are only loaded when needed.
#pragma once

// Returns the function of this name in the module, or null if the module can't be loaded. It is never unloaded.
void* moduleSymbol(const char* file, const char* name);
