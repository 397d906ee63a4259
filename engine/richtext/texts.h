// The texts of a report: the document as its definition has it, and as people change it.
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
    // Hands on the parts that the definition has otherwise than the last time. One that it does not have is empty, and
    // then belongs to people.
    void read(VX_INSTANCE& instance, const std::function<void(DocumentPart, Document)>& take);

    void change(DocumentPart part) { known(part).isChanged = true; }

    static Text& sourceOf(RichTextSettings& settings, DocumentPart part);

    // Nobody pays for writing a text that nobody reads: it is written here.
    void store(const DocumentTexts& texts, RichTextSettings& settings);

    // What the text of a word processor holds beside what letters can show
    const std::vector<Text>& leftOut(DocumentPart part) const { return known_[std::size_t(part)].leftOut; }
    const Text& unreadFile() const { return unreadFile_; }  // which is there, but is no letter

private:
    struct Known {
        std::optional<Text> source;  // nothing: never read
        bool isChanged = false;
        std::vector<Text> leftOut;
    };
    Known& known(DocumentPart part) { return known_[std::size_t(part)]; }
    ReadTexts readBody(const VX_INSTANCE& instance);

    std::array<Known, 3> known_;
    bool comesFromFile_ = false;
    Text unreadFile_;
};
