// Modules lie beside the library that asks for them, and are loaded when they are needed.
#pragma once

// What a module offers by this name; null when it cannot be loaded. It stays for as long as the program runs.
void* moduleSymbol(const char* file, const char* name);
