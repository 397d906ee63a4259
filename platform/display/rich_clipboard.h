// Plain and formatted texts on the clipboard of X. SDL supports only plain texts, and can't send them to other programs
// while this program is busy.
#pragma once

#include <cstdint>
#include <string>
#include <thread>

struct xcb_connection_t;

// Offers a text to other programs, as long as this object exists and nobody copies something else. The text is offered
// as plain text, and as RTF if `rtf` is not empty.
class OfferedText {
public:
    OfferedText(std::string plain, std::string rtf);
    ~OfferedText();
    OfferedText(const OfferedText&) = delete;
    OfferedText& operator=(const OfferedText&) = delete;

private:
    void serve();

    const std::string plain_, rtf_;
    xcb_connection_t* const connection_;
    std::uint32_t window_ = 0;
    std::thread server_;
};

// Reads the text on the clipboard, whichever program offers it. Returns an empty text if there is none of this kind, or
// if that program does not respond.
enum class TextKind : std::uint8_t { plain, rtf };
std::string offeredText(TextKind kind);
