// A text file in any encoding, written piece by piece; like OutputFile it is there whole or not at all. UTF-16 begins
// with a byte-order mark, by which every program knows it.
#pragma once

#include "platform/files/output_file.h"
#include "platform/text/encoding.h"

#include <memory>
#include <string>
#include <string_view>

class EncodedFile {
public:
    static std::unique_ptr<EncodedFile> replace(const std::string& path, Encoding encoding);

    // Whole characters: a surrogate pair must not be cut. False when nothing more can be written.
    bool write(std::u16string_view text);
    bool finish();
    bool isComplete() const { return isComplete_; }  // once it is finished; false: "?" stands for some characters

private:
    EncodedFile(std::unique_ptr<OutputFile> file, Encoding encoding) : file_(std::move(file)), encoding_(encoding) {}
    void flush();

    std::unique_ptr<OutputFile> file_;
    const Encoding encoding_;
    std::u16string waiting_;  // converted together, which costs less
    bool works_ = true, isComplete_ = true;
};
