// A file that is either written whole or not there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <system_error>

// Why the last file of this thread could not be written, for those who only hear that something failed. Forgets it.
std::error_code takeOutputFailure();

class OutputFile {
public:
    // Takes the place of a file of this name once it is complete. Null when it cannot be written. What is made again
    // when it is gone need not wait for the disk.
    enum class Kept : std::uint8_t { onDisk, whileItRuns };
    static std::unique_ptr<OutputFile> replace(const std::string& path, Kept kept = Kept::onDisk);
    // A new file: "NAME.ending", or "NAME 2.ending" and so on when there is one already.
    static std::unique_ptr<OutputFile> create(const std::string& name, const std::string& ending);

    ~OutputFile();  // without finish nothing stays
    bool write(std::span<const std::byte> bytes);
    bool finish();

private:
    OutputFile(std::FILE* file, std::string written, std::string wanted)
        : file_(file), written_(std::move(written)), wanted_(std::move(wanted)) {}

    std::FILE* file_;
    std::string written_, wanted_;  // the same for a new file
    Kept kept_ = Kept::onDisk;
};
