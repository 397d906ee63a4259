// Writes a file. An older file is replaced only when the new one is complete.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <system_error>

// Returns why this thread last failed to write a file, and forgets the reason. For callers that only know that
// something has failed.
std::error_code takeOutputFailure();

class OutputFile {
public:
    // Replaces the file at this path when the new one is complete. Returns null if it can't be written. With
    // Kept::whileItRuns, finish() doesn't wait until the file is on the disk. Use that for files that can be made
    // again.
    enum class Kept : std::uint8_t { onDisk, whileItRuns };
    static std::unique_ptr<OutputFile> replace(const std::string& path, Kept kept = Kept::onDisk);
    // Creates a new file, for example "NAME.pdf" if the ending is ".pdf". If that exists already, the file is called
    // "NAME 2.pdf", and so on.
    static std::unique_ptr<OutputFile> create(const std::string& name, const std::string& ending);

    ~OutputFile();  // removes the unfinished file if finish() was not called
    bool write(std::span<const std::byte> bytes);
    bool finish();

private:
    OutputFile(std::FILE* file, std::string written, std::string wanted)
        : file_(file), written_(std::move(written)), wanted_(std::move(wanted)) {}

    std::FILE* file_;
    // The name of the file while it is written, and its final name. They are the same after create(), and empty for a
    // pipe or a device.
    std::string written_, wanted_;
    Kept kept_ = Kept::onDisk;
};
