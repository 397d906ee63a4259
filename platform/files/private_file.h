// A copy of a document for another program: in a folder into which nobody else can look. It goes with the object, and
// with the process unless somebody still works with it. What a process that was ended left behind goes when the next
// one makes such a file; only what was written into stays.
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

    // Whether somebody wrote into it since it was made or last taken. Not when it is gone, or empty: then it is being
    // written.
    bool isChanged() const;
    std::optional<std::vector<std::byte>> takeChanged();  // what it holds now; nothing when it is as before

    // Programs put a file of their own beside one that they have open. Not all do.
    bool isInUse() const;

    void forbidWriting() const;      // other programs only show it then
    void keep() { isKept_ = true; }  // it stays when this object goes

private:
    PrivateFile(std::string folder, std::string path);

    std::string folder_, path_;
    std::vector<std::int64_t> written_;  // when, how much, and which file of this name
    int mark_ = -1;                      // locked as long as the process lives
    bool isKept_ = false;
};
