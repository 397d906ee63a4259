// The texts of a report: the document as its definition has it, and as people change it.
#pragma once

#include "engine/model/rich_text.h"
#include "platform/richtext/pages.h"

#include <array>

class ReportTexts {
public:
    // Takes the parts over that the definition has otherwise than the last time.
    template <class Taken>
    void read(const RichTextSettings& settings, Taken taken) {
        for (const Part& part : parts) {
            const Text& now = settings.*part.text;
            Text& known = sources_[std::size_t(part.part)];
            if (known.given() && now.given() && known == now) continue;
            known = now.given() ? now : Text(u"");
            isChanged_[std::size_t(part.part)] = false;
            taken(part.part, documentOf(settings, part.part, known));
        }
    }

    void change(DocumentPart part) { isChanged_[std::size_t(part)] = true; }

    // Nobody pays for writing a text that nobody reads: it is written here.
    void store(const DocumentTexts& texts, RichTextSettings& settings);

private:
    struct Part {
        DocumentPart part;
        Text RichTextSettings::*text;
    };
    static constexpr Part parts[] = {{DocumentPart::body, &RichTextSettings::detailText},
                                     {DocumentPart::header, &RichTextSettings::headerText},
                                     {DocumentPart::footer, &RichTextSettings::footerText}};
    Document documentOf(const RichTextSettings& settings, DocumentPart part, const Text& source);

    std::array<Text, std::size(parts)> sources_;  // not given: never read
    std::array<bool, std::size(parts)> isChanged_{};
};
