// The programs of the person's desktop.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <optional>
#include <string>

// A file that the desktop was asked to open. Nobody has to wait until it turns out whether there is a program for it.
class OpeningFile {
public:
    explicit OpeningFile(std::shared_future<bool> isShown) : isShown_(std::move(isShown)) {}

    // Nothing as long as it may still fail. It waits for that until so long after the beginning.
    std::optional<bool> isShown(std::chrono::milliseconds longest = {}) const;
    bool hasViewer() const;  // as nobody looks so long for one

private:
    std::shared_future<bool> isShown_;
    std::chrono::steady_clock::time_point began_ = std::chrono::steady_clock::now();
};
OpeningFile openOnDesktop(const std::string& fileName);

// Puts a picture on the clipboard; `save` writes it as a PNG file. False when that fails or no program here takes it.
bool copyPictureOnDesktop(const std::function<bool(const std::string& fileName)>& save);
