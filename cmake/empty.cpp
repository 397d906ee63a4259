// CMake requires a source file for the shared library. Its contents come from the two static libraries.
