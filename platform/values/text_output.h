// Writes a text in small pieces. This is faster than appending each of them to a string.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// Collects characters in a buffer, and appends them to the string when the buffer is too full or
// the object is destroyed. Until then, the string can lack the end of the text, so it must outlive
// this object and be read only afterwards.
class TextOutput {
public:
    explicit TextOutput(std::u16string& text) : text_(text) { text_.clear(); }
    ~TextOutput() { flush(); }
    TextOutput(const TextOutput&) = delete;
    TextOutput& operator=(const TextOutput&) = delete;

    void operator+=(char16_t c) {
        if (at_ == buffer_ + size) flush();
        *at_++ = c;
    }
    void add(std::u16string_view characters) {
        if (characters.size() > size) {
            // What is in the buffer comes first, or the pieces would change their order.
            flush();
            text_ += characters;
            return;
        }
        if (static_cast<std::size_t>(buffer_ + size - at_) < characters.size()) flush();
        at_ = std::copy(characters.begin(), characters.end(), at_);
    }
    void addNumber(unsigned number, int digits) {  // writes at least `digits` digits
        if (digits == 2 && number < 100) {
            *this += static_cast<char16_t>(u'0' + number / 10);
            *this += static_cast<char16_t>(u'0' + number % 10);
            return;
        }
        // Zeros beyond ten digits are written here, because `written` holds only ten.
        for (; digits > 10; --digits) *this += u'0';
        char16_t written[10];
        char16_t* at = written + 10;
        // 7 with three digits becomes 007. 0 with no required digits writes nothing.
        for (; number != 0 || written + 10 - at < digits; number /= 10)
            *--at = static_cast<char16_t>(u'0' + number % 10);
        add({at, static_cast<std::size_t>(written + 10 - at)});
    }

private:
    void flush() {
        text_.append(buffer_, at_ - buffer_);
        at_ = buffer_;
    }

    static constexpr int size = 120;
    std::u16string& text_;
    char16_t buffer_[size];
    char16_t* at_ = buffer_;
};
