/*
 * Reads the comment from an extended attribute; getxattr() fails both if it is missing and if it
 * exceeds the buffer, so both give an empty text.
 */
#include "platform/files/file_comment.h"

#include "platform/text/unicode.h"

#include <sys/xattr.h>

#include <array>

Text commentOf(const std::string& path) {
    std::array<char, 4096> comment;  // in bytes; longer comments are not read
    const ssize_t length = ::getxattr(path.c_str(), "user.xdg.comment", comment.data(), comment.size());
    return length > 0 ? fromUtf8({comment.data(), static_cast<std::size_t>(length)}) : Text(u"");
}
