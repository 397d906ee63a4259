// Texts in rows, rich or plain: they are read and written where they stand.
#pragma once

#include "engine/rows/large_object.h"
#include "platform/richtext/document.h"
#include "platform/richtext/pages.h"

#include <optional>

bool isRichText(const LargeBytes& content);

struct TextDocument {
    Document text;
    bool isRich = true;
    bool isWhole = true;                                // written again it would lose nothing
    bool hasMark = false, endsLinesWithReturn = false;  // of a plain text
};
// Nothing for every other document. Where the definition wants plain texts, people write notes, and whatever reads as a
// text is one: "From: Ann" begins no mail there.
std::optional<TextDocument> textDocumentIn(const LargeBytes& content, bool isNote = false);
std::optional<TextDocument> emptyTextDocument(std::u16string_view type);  // that a definition wants: u"text/rtf"
std::vector<std::byte> bytesOf(const TextDocument& document);

// Where its lines break: the same when it is shown and when somebody writes in it.
constexpr int textMargin = 120;  // twips on each side
DocumentPaper paperFor(Size twips);
