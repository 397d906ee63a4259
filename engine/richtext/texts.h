// The texts of a rich text report. They are read from the definition. If the definition has no text yet, the initial
// file that it names is read instead. Changes are written back into the definition.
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

    // Writes the changed parts into the settings. This takes time, so call it only before other code reads or replaces
    // the texts in the settings.
    void store(const DocumentTexts& texts, RichTextSettings& settings);

    // What reports cannot show of the text that was read, such as several columns on a page.
    const std::vector<Text>& leftOut(DocumentPart part) const { return known_[std::size_t(part)].leftOut; }
    // The name of the initial file, if the report needs this file but could not read a document from it. Empty if the
    // file does not exist.
    const Text& unreadFile() const { return unreadFile_; }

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
