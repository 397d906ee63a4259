// Text documents in reports, rich or plain. The user can read them in place, and can also edit them there if nothing
// would be lost when they are written (see TextDocument::isWhole).
#pragma once

#include "engine/rows/large_object.h"
#include "platform/richtext/document.h"
#include "platform/richtext/pages.h"

#include <optional>

bool isRichText(const LargeBytes& content);

struct TextDocument {
    Document text;
    bool isRich = true;
    bool isWhole = true;                                // false if writing it could lose something
    bool hasMark = false, endsLinesWithReturn = false;  // for plain texts: a byte order mark, and \r\n
};
// Reads a text document. Returns std::nullopt if the content is empty or too long, or if it is not a text document. The
// type is recognised by the first characters, and a note that begins with "From: Ann" looks like an e-mail. So if the
// definition says that the items are notes, such texts are accepted, too.
std::optional<TextDocument> textDocumentIn(const LargeBytes& content, bool isNote = false);
// An empty document of the type that the definition names, such as u"text/rtf". std::nullopt if the type is neither
// rich nor plain text.
std::optional<TextDocument> emptyTextDocument(std::u16string_view type);
std::vector<std::byte> bytesOf(const TextDocument& document);

// The paper on which a text is laid out. It is the same for showing and for editing the text, so lines usually break at
// the same places.
constexpr int textMargin = 120;  // twips on each side
DocumentPaper paperFor(Size twips);
