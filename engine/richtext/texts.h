// The texts of a report: the document as its definition has it, and as people change it.
#pragma once

#include "engine/model/rich_text.h"
#include "platform/richtext/pages.h"

#include <array>
#include <functional>
#include <optional>

class ReportTexts {
public:
    // Hands on the parts that the definition has otherwise than the last time. One that it does not have is empty, and
    // then belongs to people.
    void read(const RichTextSettings& settings, const std::function<void(DocumentPart, Document)>& take);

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

    std::array<std::optional<Text>, std::size(parts)> sources_;  // nothing: never read
    std::array<bool, std::size(parts)> isChanged_{};
};
