// Documents as RTF, the text format that every word processor reads and writes.
//
// Fields are its merge fields: {\field{\*\fldinst MERGEFIELD name}{\fldrslt name}}. What the reader does not know it
// skips; a file that is damaged or cut gives what could be read of it. Everything that a document can hold survives
// writing and reading.
#pragma once

#include "platform/richtext/document.h"

#include <optional>

bool isRtf(std::u16string_view text);

// RTF or plain text, as it stands in a definition or on the clipboard.
Document readDocument(std::u16string_view text);
// The same from a file, plain text in any encoding; nothing when there is no such file.
std::optional<DocumentTexts> loadDocument(const std::string& path);

std::string writeRtf(const Document& document);  // ASCII only

// Bitmaps stand in RTF without the head that their files have.
constexpr std::size_t bitmapHeadSize = 14;
std::string withBitmapHead(std::string_view bitmap);
