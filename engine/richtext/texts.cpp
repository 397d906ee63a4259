#include "engine/richtext/texts.h"

#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <utility>

void ReportTexts::read(const RichTextSettings& settings, const std::function<void(DocumentPart, Document)>& take) {
    // A file stands in for a text that the definition does not have. From then on the text is the definition's own.
    const bool isFirst = !sources_[0], needsFile = settings.detailText.empty() && !settings.initialFile.empty();
    std::optional<DocumentTexts> file;
    if (isFirst && needsFile) file = loadDocument(toUtf8(settings.initialFile));
    for (const Part& part : parts) {
        const Text& now = settings.*part.text;
        std::optional<Text>& known = sources_[std::size_t(part.part)];
        if (known && *known == now) continue;
        known = now;
        const bool comesFromFile = file && now.empty() && !(*file)[part.part].empty();
        isChanged_[std::size_t(part.part)] = comesFromFile;
        take(part.part, comesFromFile ? std::move((*file)[part.part]) : readDocument(now));
    }
}

void ReportTexts::store(const DocumentTexts& texts, RichTextSettings& settings) {
    for (const Part& part : parts) {
        if (!std::exchange(isChanged_[std::size_t(part.part)], false)) continue;
        const Document& document = texts[part.part];
        settings.*part.text = document.empty() ? Text(u"") : fromUtf8(writeRtf(document));
        sources_[std::size_t(part.part)] = settings.*part.text;
    }
}
