// Documents as RTF, the text format that every word processor reads and writes.
//
// Fields are its merge fields: {\field{\*\fldinst MERGEFIELD name}{\fldrslt name}}. What the reader does not know it
// skips; a file that is damaged or cut gives what could be read of it. Everything that a document can hold survives
// writing and reading.
//
// Word processors know more than documents here. Frames and pictures beside the text get lines of their own at their
// paragraph, and notes stand behind the text. What cannot be shown at all is told.
#pragma once

#include "platform/richtext/document.h"

#include <optional>

bool isRtf(std::u16string_view text);
bool isRtf(std::string_view file);

// RTF or plain text, as it stands in a definition or on the clipboard.
struct ReadTexts : DocumentTexts {
    std::vector<Text> leftOut;  // "columns", "the field IF": what letters cannot have
};
ReadTexts readTexts(std::u16string_view text);
Document readDocument(std::u16string_view text);  // its body
ReadTexts readRtf(std::string_view file);         // as a file holds it: its letters may be bytes in a code page
// The same from a file, plain text in any encoding; nothing when there is no such file.
std::optional<ReadTexts> loadDocument(const std::string& path);

// ASCII only. Beside the name of a field stands what it shows, for those who don't merge: its name, or what is told
// here.
using ShownFields = std::function<std::u16string(const Text& field)>;
std::string writeRtf(const Document& document, const ShownFields& shown = {});

// Bitmaps stand in RTF without the head that their files have.
constexpr std::size_t bitmapHeadSize = 14;
std::string withBitmapHead(std::string_view bitmap);
