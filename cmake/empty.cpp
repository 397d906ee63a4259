// CMake wants a source of its own for the shared library; everything in it comes from the two archives.
