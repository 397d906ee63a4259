#include "engine/richtext/texts.h"

#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <utility>

// The file stands in for a text that the definition does not have. From then on the text is the definition's own.
Document ReportTexts::documentOf(const RichTextSettings& settings, DocumentPart part, const Text& source) {
    const bool comesFromFile = part == DocumentPart::body && source.empty() && !settings.initialFile.empty();
    auto loaded = comesFromFile ? loadDocument(toUtf8(settings.initialFile)) : std::nullopt;
    if (!loaded) return readDocument(source);
    change(part);
    return std::move(*loaded);
}

void ReportTexts::store(const DocumentTexts& texts, RichTextSettings& settings) {
    for (const Part& part : parts) {
        if (!std::exchange(isChanged_[std::size_t(part.part)], false)) continue;
        const Document& document = texts[part.part];
        settings.*part.text = document.empty() ? Text(u"") : fromUtf8(writeRtf(document));
        sources_[std::size_t(part.part)] = settings.*part.text;
    }
}
