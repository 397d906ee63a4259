// Texts with their formats on the clipboard of X. The display library passes on plain texts only, and answers other
// programs only while this one has nothing else to do.
#pragma once

#include <cstdint>
#include <string>
#include <thread>

struct xcb_connection_t;

// Offers a text to all programs, plain and as RTF unless that is empty, until another one takes the clipboard.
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

// By whichever program has the clipboard; empty when it has none.
enum class TextKind : std::uint8_t { plain, rtf };
std::string offeredText(TextKind kind);
