// Runs scripts of pages, with Node.js in place of a browser.
#pragma once

#include "platform/text/unicode.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

// What the script prints, with its errors.
inline std::string runScript(std::u16string_view script) {
    std::string file = std::filesystem::temp_directory_path() / "orvex-script-XXXXXX";
    const int opened = ::mkstemp(file.data());
    if (opened < 0) return "no file for the script";
    std::FILE* const written = ::fdopen(opened, "w");
    std::fputs(toUtf8(script).c_str(), written);
    std::fclose(written);

    const std::string output = everythingFrom("nodejs '" + file + "'");
    std::filesystem::remove(file);
    return output;
}
