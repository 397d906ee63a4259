// A text of any length that is written from beginning to end, and then read in the same order. Most of a long text is
// in a temporary file, so it needs little memory.
#pragma once

#include "platform/files/temporary_file.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class LongText {
public:
    // add() moves the text in `gathered` to a temporary file if it is long enough. Otherwise, or if the file can't be
    // written, the text stays in `gathered` for the next call. addLast() takes the rest. A surrogate pair must not be
    // divided between two calls.
    void add(std::u16string& gathered);
    void addLast(std::u16string& gathered);

    // Calls `take` for one part after the other. Returns false if `take` does so, or if the text can't be read.
    bool read(const std::function<bool(std::u16string_view part)>& take) const;

private:
    std::optional<TemporaryFile> file_;
    bool isFull_ = false;             // the file can't be written, so the rest of the text stays in memory
    std::vector<std::size_t> parts_;  // sizes of the parts in the file, in characters
    std::uint64_t end_ = 0;
    std::u16string last_;
};
