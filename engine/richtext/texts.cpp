#include "engine/richtext/texts.h"

#include "engine/data/report_library.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <filesystem>
#include <utility>

namespace {

constexpr DocumentPart parts[] = {DocumentPart::body, DocumentPart::header, DocumentPart::footer};

}  // namespace

Text& ReportTexts::sourceOf(RichTextSettings& settings, DocumentPart part) {
    return part == DocumentPart::body     ? settings.detailText
           : part == DocumentPart::header ? settings.headerText
                                          : settings.footerText;
}

void ReportTexts::read(VX_INSTANCE& instance, const std::function<void(DocumentPart, Document)>& take) {
    // What was read from the text of the body. If a word processor has written this text, it can also contain the
    // header and the footer.
    std::optional<ReadTexts> body;
    for (const DocumentPart part : parts) {
        Known& known = this->known(part);
        const Text& now = sourceOf(*instance.richText, part);
        const bool comesAlong = body && now.empty() && !known.isChanged && !(*body)[part].empty();
        if (known.source && *known.source == now && !comesAlong) continue;
        ReadTexts texts = part == DocumentPart::body ? readBody(instance) : readTexts(now);
        known = {now, comesAlong || (part == DocumentPart::body && comesFromFile_), std::move(texts.leftOut)};
        take(part, comesAlong ? (*body)[part] : texts.body);
        if (comesAlong) change(DocumentPart::body);  // the body has to be written again, without this part
        if (part == DocumentPart::body) body = std::move(texts);
    }
}

// If the definition has no text yet, the initial file provides it. From then on, the text belongs to the definition.
ReadTexts ReportTexts::readBody(const VX_INSTANCE& instance) {
    const RichTextSettings& settings = *instance.richText;
    const bool isFirst = !known(DocumentPart::body).source;
    const bool needsFile = isFirst && settings.detailText.empty() && !settings.initialFile.empty();
    const std::string path = needsFile ? toUtf8(fileNamed(instance, settings.initialFile)) : std::string();
    auto file = needsFile ? loadDocument(path) : std::nullopt;
    comesFromFile_ = file.has_value();
    unreadFile_ = needsFile && !file && std::filesystem::exists(path) ? settings.initialFile : Text();
    return file ? std::move(*file) : readTexts(settings.detailText);
}

void ReportTexts::store(const DocumentTexts& texts, RichTextSettings& settings) {
    for (const DocumentPart part : parts) {
        if (!std::exchange(known(part).isChanged, false)) continue;
        Text& source = sourceOf(settings, part);
        source = texts[part].empty() ? Text(u"") : fromUtf8(writeRtf(texts[part]));
        known(part).source = source;
    }
}
