// Reads and writes documents as RTF, the text format that every word processor knows.
//
// Fields are written as merge fields: {\field{\*\fldinst MERGEFIELD name}{\fldrslt name}}. The reader skips what it
// does not know. If a file is damaged or cut off, the reader returns what it could read. Everything that a document can
// contain survives writing and reading, but some values are rounded or limited.
//
// Word processors have more than our documents. Frames and pictures beside the text get lines of their own at their
// paragraph, and notes are put after the text. ReadTexts::leftOut lists most of what our documents cannot show as it is
// in the file.
#pragma once

#include "platform/richtext/document.h"

#include <optional>

bool isRtf(std::u16string_view text);
bool isRtf(std::string_view file);

// The texts of a document that was read
struct ReadTexts : DocumentTexts {
    std::vector<Text> leftOut;  // what cannot be shown as in the file, such as "columns" or "the field IF"
};
// Reads RTF or plain text, for example from a definition or the clipboard.
ReadTexts readTexts(std::u16string_view text);
Document readDocument(std::u16string_view text);  // returns only the body
// Reads the content of an RTF file, in which characters may be bytes in a code page.
ReadTexts readRtf(std::string_view file);
// Reads a file with RTF, or with plain text in an encoding that TextFile recognizes. Returns std::nullopt if the file
// cannot be read, or if it contains something else.
std::optional<ReadTexts> loadDocument(const std::string& path);

using ShownFields = std::function<std::u16string(const Text& field)>;
// Writes RTF, with ASCII characters only. Programs that do not merge fields show a text in place of each field: its
// name, or the result of `shown`.
std::string writeRtf(const Document& document, const ShownFields& shown = {});

// Bitmaps in RTF lack the header that bitmap files have. withBitmapHead() adds it.
constexpr std::size_t bitmapHeadSize = 14;
std::string withBitmapHead(std::string_view bitmap);
