#include "platform/files/encoded_file.h"

#include "platform/text/surrogates.h"

#include <algorithm>
#include <span>

std::unique_ptr<EncodedFile> EncodedFile::replace(const std::string& path, Encoding encoding) {
    std::unique_ptr<OutputFile> file = OutputFile::replace(path);
    if (!file) return nullptr;
    std::unique_ptr<EncodedFile> text(new EncodedFile(std::move(file), encoding));
    constexpr std::u16string_view byteOrderMark = u"\uFEFF";
    if (encoding == Encoding::utf16LittleEndian || encoding == Encoding::utf16BigEndian) text->waiting_ = byteOrderMark;
    return text;
}

bool EncodedFile::write(std::u16string_view text) {
    // Encode and write the text as soon as this many characters are waiting. If the pieces were much larger, the
    // program would have to request new memory from the system for each of them.
    constexpr std::size_t enough = 1 << 14;
    while (works_ && waiting_.size() + text.size() >= enough) {
        std::size_t size = std::min(text.size(), enough);
        if (isSurrogatePair(text, size - 1)) --size;
        waiting_ += text.substr(0, size);
        text.remove_prefix(size);
        flush();
    }
    waiting_ += text;
    return works_;
}

bool EncodedFile::finish() {
    flush();
    return works_ && file_->finish();
}

void EncodedFile::flush() {
    const EncodedText encoded = encodeText(waiting_, encoding_);
    isComplete_ = isComplete_ && encoded.complete;
    works_ = works_ && file_->write(std::as_bytes(std::span(encoded.bytes)));
    waiting_.clear();
}
