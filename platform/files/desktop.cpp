#include "platform/files/desktop.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace {

// Runs shell commands that find the file's name in "$1". The name is an argument, never a command.
bool runFor(const std::string& fileName, const char* commands) {
    std::error_code failed;
    const std::string path = std::filesystem::absolute(fileName, failed);  // begins with "/", so it is no option
    if (failed || !std::filesystem::is_regular_file(path, failed)) return false;
    const char* const words[] = {"sh", "-c", commands, "sh", path.c_str(), nullptr};
    pid_t child = 0;
    if (posix_spawn(&child, "/bin/sh", nullptr, nullptr, const_cast<char* const*>(words), environ) != 0) return false;
    int status = 0;
    return waitpid(child, &status, 0) == child && status == 0;
}

}  // namespace

// The shell in between ends at once, so nobody has to wait for the viewer.
bool openOnDesktop(const std::string& fileName) {
    return runFor(fileName, R"(command -v xdg-open >/dev/null && { xdg-open "$1" >/dev/null 2>&1 & })");
}

// These programs read the file and stay behind as long as the picture is on the clipboard.
bool copyPictureOnDesktop(const std::function<bool(const std::string& fileName)>& save) {
    std::string fileName = std::filesystem::temp_directory_path() / "orvexXXXXXX";
    const int file = mkstemp(fileName.data());
    if (file < 0) return false;
    close(file);
    const bool isCopied = save(fileName) && runFor(fileName, R"(exec >/dev/null 2>&1
        if [ -n "$WAYLAND_DISPLAY" ] && command -v wl-copy; then wl-copy --type image/png <"$1"
        else xclip -selection clipboard -t image/png -i "$1"; fi)");
    unlink(fileName.c_str());
    return isCopied;
}
