// A copy of a document for another program: in a folder into which nobody else can look. It goes with the object, and
// at the latest with the process.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class PrivateFile {
public:
    // Null when it cannot be written. The name may come from anywhere: only letters, digits and blanks of it are used.
    static std::unique_ptr<PrivateFile> create(std::u16string_view name, const std::string& ending,
                                               std::span<const std::byte> bytes);
    ~PrivateFile();
    PrivateFile(const PrivateFile&) = delete;
    PrivateFile& operator=(const PrivateFile&) = delete;

    const std::string& path() const { return path_; }

    // What somebody wrote into it since it was made or last asked. Nothing when it is as before, or gone, or empty: then
    // it is being written.
    std::optional<std::vector<std::byte>> takeChanged();

private:
    PrivateFile(std::string folder, std::string path) : folder_(std::move(folder)), path_(std::move(path)) {}

    std::string folder_, path_;
    std::vector<std::int64_t> written_;  // when, how much, and which file of this name
};
