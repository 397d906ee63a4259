// The texts of a rich text report. They are read from the definition, and written back after the user has changed them.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/rich_text.h"
#include "platform/richtext/document.h"

#include <array>
#include <functional>
#include <optional>

struct ReadTexts;

class ReportTexts {
public:
    // Passes on the parts of the document that have changed in the definition since the last call. If the definition
    // has no text for the header or the footer, the text of the body can contain this part, because word processors
    // write all parts into one text. If the body does not contain it either, the header or footer is empty until the
    // user writes it.
    void read(VX_INSTANCE& instance, const std::function<void(DocumentPart, Document)>& take);

    void change(DocumentPart part) { known(part).isChanged = true; }

    static Text& sourceOf(RichTextSettings& settings, DocumentPart part);

    // Writes the changed parts into the settings. That takes time, so it is only done before the settings are read.
    void store(const DocumentTexts& texts, RichTextSettings& settings);

    // Content that was lost when the text was read, because reports cannot show it.
    const std::vector<Text>& leftOut(DocumentPart part) const { return known_[std::size_t(part)].leftOut; }
    const Text& unreadFile() const { return unreadFile_; }  // the initial file, if it exists but is not a document

private:
    struct Known {
        std::optional<Text> source;  // std::nullopt if never read
        bool isChanged = false;
        std::vector<Text> leftOut;
    };
    Known& known(DocumentPart part) { return known_[std::size_t(part)]; }
    ReadTexts readBody(const VX_INSTANCE& instance);

    std::array<Known, 3> known_;
    bool comesFromFile_ = false;
    Text unreadFile_;
};
