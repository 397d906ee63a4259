#include "platform/files/output_file.h"

#include <filesystem>
#include <utility>

namespace {

constexpr int mostTries = 10000;

// Fails when there is a file of this name.
std::FILE* openNew(const std::string& path) { return std::fopen(path.c_str(), "wbx"); }

}  // namespace

std::unique_ptr<OutputFile> OutputFile::replace(const std::string& path) {
    std::error_code error;
    // A pipe or a device is written to, not replaced.
    if (std::filesystem::exists(path, error) && !std::filesystem::is_regular_file(path, error)) {
        std::FILE* file = std::fopen(path.c_str(), "wb");
        return file ? std::unique_ptr<OutputFile>(new OutputFile(file, {}, {})) : nullptr;
    }
    for (int i = 1; i < mostTries; ++i) {
        const std::string written = path + ".part" + std::to_string(i);
        if (std::FILE* file = openNew(written)) return std::unique_ptr<OutputFile>(new OutputFile(file, written, path));
        if (!std::filesystem::exists(written, error)) return nullptr;
    }
    return nullptr;
}

std::unique_ptr<OutputFile> OutputFile::create(const std::string& name, const std::string& ending) {
    for (int i = 1; i < mostTries; ++i) {
        const std::string path = name + (i == 1 ? "" : ' ' + std::to_string(i)) + ending;
        if (std::FILE* file = openNew(path)) return std::unique_ptr<OutputFile>(new OutputFile(file, path, path));
        std::error_code error;
        if (!std::filesystem::exists(path, error)) return nullptr;
    }
    return nullptr;
}

OutputFile::~OutputFile() {
    if (!file_) return;
    std::fclose(file_);
    if (!written_.empty()) std::remove(written_.c_str());
}

bool OutputFile::write(std::span<const std::byte> bytes) {
    return bytes.empty() || std::fwrite(bytes.data(), 1, bytes.size(), file_) == bytes.size();
}

bool OutputFile::finish() {
    const bool failed = std::ferror(file_) != 0;
    const bool closed = std::fclose(std::exchange(file_, nullptr)) == 0;
    if (!failed && closed && (written_ == wanted_ || std::rename(written_.c_str(), wanted_.c_str()) == 0)) return true;
    if (!written_.empty()) std::remove(written_.c_str());
    return false;
}
