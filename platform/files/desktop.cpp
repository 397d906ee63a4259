#include "platform/files/desktop.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

bool openOnDesktop(const std::string& fileName) {
    std::error_code failed;
    const std::string path = std::filesystem::absolute(fileName, failed);  // begins with "/", so it is no option
    if (failed || !std::filesystem::is_regular_file(path, failed)) return false;
    // The shell in between ends at once, so nobody has to wait for the viewer. The name is an argument, never a
    // command.
    const char* const words[] = {
        "sh", "-c",         R"(command -v xdg-open >/dev/null && { xdg-open "$1" >/dev/null 2>&1 & })",
        "sh", path.c_str(), nullptr};
    pid_t child = 0;
    if (posix_spawn(&child, "/bin/sh", nullptr, nullptr, const_cast<char* const*>(words), environ) != 0) return false;
    int status = 0;
    return waitpid(child, &status, 0) == child && status == 0;
}
