// Commands that store and read the documents and drawings in rows.
#include "orvex/documents.h"
#include "tests/runner/session.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <numeric>

namespace {

std::string bytesIn(const Session& session, const std::string& word) {
    std::string bytes;
    if (word.starts_with('"')) {
        std::ifstream file(session.path(session.plain(word)), std::ios::binary);
        if (!file) throw CaseFailure("there is no file " + word);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    for (std::size_t at = 0; at + 1 < word.size(); at += 2)
        bytes += static_cast<char>(std::strtol(word.substr(at, 2).c_str(), nullptr, 16));
    return bytes;
}

// setdocument ROW COLUMN BYTES: stores a document. BYTES is null, or two hexadecimal digits for each byte, or the name
// of a file in double quotes, or a number of arbitrary bytes such as *20000.
Answer setDocument(Session& session, const Command& command) {
    if (command.words.size() < 3) throw CaseFailure("setdocument ROW COLUMN BYTES");
    const std::string& word = command.words[2];
    std::string bytes;
    if (word.starts_with('*')) {
        bytes.resize(std::strtoul(word.c_str() + 1, nullptr, 10));
        std::iota(bytes.begin(), bytes.end(), '\1');
    } else {
        bytes = bytesIn(session, word);
    }
    return {std::to_string(vxSetItemBytes(session.current(), std::atoi(command.words[0].c_str()),
                                          std::atoi(command.words[1].c_str()), word == "null" ? nullptr : bytes.data(),
                                          static_cast<int>(bytes.size())))};
}

// document ROW COLUMN [BUFFER]: returns the bytes of a document as hexadecimal digits, or the number of bytes and their
// sum if there are many. Returns the negative result of vxGetItemBytes() if there is no document.
Answer document(Session& session, const Command& command) {
    if (command.words.size() < 2) throw CaseFailure("document ROW COLUMN");
    const int row = std::atoi(command.words[0].c_str()), column = std::atoi(command.words[1].c_str()),
              buffer = command.words.size() > 2 ? std::atoi(command.words[2].c_str()) : 0;
    const int size = vxGetItemBytes(session.current(), row, column, nullptr, 0, buffer);
    if (size < 0) return {std::to_string(size)};
    std::vector<unsigned char> bytes(static_cast<std::size_t>(size));
    vxGetItemBytes(session.current(), row, column, bytes.data(), size, buffer);
    constexpr int maxShown = 40;
    if (size > maxShown)
        return {std::to_string(size) + " bytes, sum " +
                std::to_string(std::accumulate(bytes.begin(), bytes.end(), 0u))};
    std::string digits;
    for (const unsigned char byte : bytes) {
        char text[3];
        std::snprintf(text, sizeof text, "%02X", byte);
        digits += text;
    }
    return {digits};
}

const CommandRow rows[] = {{"setdocument", setDocument}, {"document", document}};

}  // namespace
