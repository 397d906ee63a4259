#include "platform/files/desktop.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <thread>

namespace {

// Starts shell commands, which get the path of the file as "$1". It is an argument, so it can't become a command.
// Returns 0 if there is no such file, or if the commands can't be started. They run in a session of their own, so that
// they go on if this program is ended from its terminal.
pid_t startFor(const std::string& fileName, const char* commands) {
    std::error_code failed;
    // Begins with "/", so it can't be taken for an option.
    const std::string path = std::filesystem::absolute(fileName, failed);
    if (failed || !std::filesystem::is_regular_file(path, failed)) return 0;
    const char* const words[] = {"sh", "-c", commands, "sh", path.c_str(), nullptr};
    posix_spawnattr_t attributes;
    if (posix_spawnattr_init(&attributes) != 0) return 0;
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t child = 0;
    const int problem = posix_spawn(&child, "/bin/sh", nullptr, &attributes, const_cast<char* const*>(words), environ);
    posix_spawnattr_destroy(&attributes);
    return problem == 0 ? child : 0;
}

bool hasWorked(pid_t child) {
    int status = 0;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

}  // namespace

// Opens a file with xdg-open. On some desktops, this command runs until the user closes the application that shows the
// file, and its result can't be relied on. If there is no application for the file, the command ends soon.
OpeningFile openOnDesktop(const std::string& fileName) {
    std::promise<bool> isShown;
    OpeningFile opening(isShown.get_future());
    const pid_t child = startFor(fileName, R"(exec xdg-open "$1" >/dev/null 2>&1)");
    if (child == 0)
        isShown.set_value(false);
    else
        std::thread([child, opening, isShown = std::move(isShown)]() mutable {
            const bool hasEndedWell = hasWorked(child);
            isShown.set_value(hasEndedWell || opening.hasViewer());
        }).detach();
    return opening;
}

std::optional<bool> OpeningFile::isShown(std::chrono::milliseconds longest) const {
    if (isShown_.wait_until(began_ + longest) == std::future_status::ready) return isShown_.get();
    return hasViewer() ? std::optional(true) : std::nullopt;
}

bool OpeningFile::hasViewer() const {
    constexpr std::chrono::seconds longestSearch{10};
    return std::chrono::steady_clock::now() - began_ > longestSearch;
}

// Copies a picture with wl-copy or xclip. These programs read the file at once, and then keep running in the background
// as long as the picture is on the clipboard.
bool copyPictureOnDesktop(const std::function<bool(const std::string& fileName)>& save) {
    std::string fileName = std::filesystem::temp_directory_path() / "orvexXXXXXX";
    const int file = mkstemp(fileName.data());
    if (file < 0) return false;
    close(file);
    const bool isCopied = save(fileName) && hasWorked(startFor(fileName, R"(exec >/dev/null 2>&1
        if [ -n "$WAYLAND_DISPLAY" ] && command -v wl-copy; then wl-copy --type image/png <"$1"
        else xclip -selection clipboard -t image/png -i "$1"; fi)"));
    unlink(fileName.c_str());
    return isCopied;
}
