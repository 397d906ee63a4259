// A copy of a document for another program, in a folder that only the user can read. The destructor removes the copy,
// unless keep() was called. If the object still exists when the process ends, the copy is removed then, unless another
// program has it open, or has made changes that takeChanged() has not returned. A later process removes copies that
// were left, for example by a killed process, unless another program has changed them or has them open. After
// leaveToUser(), the copy always stays.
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
    // Writes a copy of a document. Returns null if that fails. The name may come from any source, because only its
    // letters, digits and spaces are used.
    static std::unique_ptr<PrivateFile> create(std::u16string_view name, const std::string& ending,
                                               std::span<const std::byte> bytes);
    ~PrivateFile();
    PrivateFile(const PrivateFile&) = delete;
    PrivateFile& operator=(const PrivateFile&) = delete;

    const std::string& path() const { return path_; }

    // Whether another program has written to the file since it was made, or since takeChanged(). False if the file is
    // missing or empty, because then it is just being written.
    bool isChanged() const;
    // Returns the new content, or std::nullopt if the file has not changed or can't be read.
    std::optional<std::vector<std::byte>> takeChanged();

    // Whether another program seems to have the file open. Many programs then put a file of their own beside it, and
    // isInUse() looks for such a file.
    bool isInUse() const;

    void forbidWriting() const;      // marks the file as read-only
    void keep() { isKept_ = true; }  // the file is not removed with this object
    // Keeps the file, which may be the only copy of what the user wrote. Neither this process nor a later one removes
    // it.
    void leaveToUser();

private:
    PrivateFile(std::string folder, std::string path);

    std::string folder_, path_;
    std::vector<std::int64_t> written_;  // time, size and inode when the file was made, or last read by takeChanged()
    // The descriptor of a locked file, which shows other processes that the folder is in use.
    int mark_ = -1;
    bool isKept_ = false;
};
