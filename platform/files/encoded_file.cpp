#include "platform/files/encoded_file.h"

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
    constexpr std::size_t enough = 1 << 14;
    waiting_ += text;
    if (waiting_.size() >= enough) flush();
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
