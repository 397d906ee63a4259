// Opens files and copies pictures with programs of the user's desktop.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <string>

// A file that the desktop is opening. It takes some time until we know whether there is a program for it. Callers need
// not wait for that.
class OpeningFile {
public:
    explicit OpeningFile(std::shared_future<bool> isShown) : isShown_(std::move(isShown)) {}

    // Returns whether an application has opened the file, or std::nullopt if that is not known yet. Waits until it is
    // known, but not longer than `longest`, counted from the start of opening.
    std::optional<bool> isShown(std::chrono::milliseconds longest = {}) const;
    // Whether ten seconds have passed since the start of opening. If the desktop has not reported by then that there is
    // no application for the file, we can assume that one shows it.
    bool hasViewer() const;

private:
    std::shared_future<bool> isShown_;
    std::chrono::steady_clock::time_point began_ = std::chrono::steady_clock::now();
};
OpeningFile openOnDesktop(const std::string& fileName);

// Copies a picture to the clipboard. `save` writes it to a PNG file. Returns false if the picture can't be saved or
// copied, for example because no program for the clipboard is installed.
bool copyPictureOnDesktop(const std::function<bool(const std::string& fileName)>& save);
