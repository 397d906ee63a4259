// A text that is written from its beginning to its end, and then read the same way. However long it is, a few megabytes
// of it are in memory: the others lie in a file without a name.
#pragma once

#include "platform/files/temporary_file.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class LongText {
public:
    // Takes over what has gathered, once that is much. Whole characters: a surrogate pair must not be cut.
    void add(std::u16string& gathered);
    void addLast(std::u16string& gathered);

    // Part after part, until one is refused. False then, and when the text cannot be read.
    bool read(const std::function<bool(std::u16string_view part)>& take) const;

private:
    std::optional<TemporaryFile> file_;
    bool isFull_ = false;             // what comes stays in memory
    std::vector<std::size_t> parts_;  // in the file; their sizes
    std::uint64_t end_ = 0;
    std::u16string last_;
};
