// Creates the database that the examples use. Replaces the file if it exists.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

inline bool makeSampleDatabase(const std::string& path) {
    std::filesystem::remove(path);
    return std::system(("sqlite3 " + path + " < examples/sample.sql").c_str()) == 0;
}
