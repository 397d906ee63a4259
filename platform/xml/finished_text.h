// The text of what nobody changes any more in a document. A little of it stays with the document; the rest waits in a
// file without a name, and a short mark stands for it. A document of any size can then be made in little memory.
#pragma once

#include "platform/files/temporary_file.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

class FinishedText {
public:
    using Take = std::function<bool(std::string_view bytes)>;  // false: it cannot

    // What stands for the text: a mark, or the text itself.
    std::string keep(std::string text);
    // One mark for two that follow each other, when their texts do, too; else nothing.
    static std::string joined(std::string_view mark, std::string_view next);

    // Hands the text of a document on piece by piece, with what the marks stand for in their place.
    class Reader {
    public:
        Reader(const FinishedText& finished, const Take& take) : finished_(finished), take_(take) {}
        [[nodiscard]] bool add(std::string_view bytes);

    private:
        bool insert(std::string_view place) const;

        const FinishedText& finished_;
        const Take& take_;
        std::optional<std::string> place_;  // of the mark that is being read
    };

private:
    std::optional<TemporaryFile> file_;
    std::uint64_t size_ = 0;
    std::size_t inMemory_ = 0;
};
