// Stores the text of finished parts of a document, which do not change any more. A small part of it stays in memory.
// The rest is in a temporary file, and a short mark takes its place in the document. So a document of any size can be
// made with little memory.
#pragma once

#include "platform/files/temporary_file.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>

class FinishedText {
public:
    // Receives the next bytes. Returns false if they could not be written.
    using Take = std::function<bool(std::string_view bytes)>;

    // Stores a text. Returns what has to be in the document instead: a mark, or the text itself.
    std::string keep(std::string text);
    // If the texts of two adjacent marks are adjacent in the temporary file, too, returns one mark for both texts.
    // Otherwise returns an empty text.
    static std::string joined(std::string_view mark, std::string_view next);

    // Passes on the text of a document piece by piece. Replaces each mark in it by the text for which the mark stands.
    class Reader {
    public:
        Reader(const FinishedText& finished, const Take& take) : finished_(finished), take_(take) {}
        [[nodiscard]] bool add(std::string_view bytes);

    private:
        bool insert(std::string_view place) const;

        const FinishedText& finished_;
        const Take& take_;
        // The beginning of a mark, until add() gets the rest of it.
        std::optional<std::string> place_;
    };

private:
    std::optional<TemporaryFile> file_;
    std::uint64_t size_ = 0;
    std::size_t inMemory_ = 0;
};
