// Writes a text file piece by piece, as UTF-8, as UTF-16 or in the code page of the engine. As with
// OutputFile::replace(), the file appears only when it is complete. UTF-16 begins with a byte order mark, so that every
// program recognises it.
#pragma once

#include "platform/files/output_file.h"
#include "platform/text/encoding.h"

#include <memory>
#include <string>
#include <string_view>

class EncodedFile {
public:
    static std::unique_ptr<EncodedFile> replace(const std::string& path, Encoding encoding);

    // Appends a text. Surrogate pairs must not be divided between two calls. Returns false if writing has already
    // failed. Only finish() returns whether the whole file was written.
    bool write(std::u16string_view text);
    bool finish();
    // After finish(): false if some characters don't exist in the encoding, and were replaced by "?".
    bool isComplete() const { return isComplete_; }

private:
    EncodedFile(std::unique_ptr<OutputFile> file, Encoding encoding) : file_(std::move(file)), encoding_(encoding) {}
    void flush();

    std::unique_ptr<OutputFile> file_;
    const Encoding encoding_;
    // Text to be encoded later, because a few large pieces take less time than many small ones.
    std::u16string waiting_;
    bool works_ = true, isComplete_ = true;
};
