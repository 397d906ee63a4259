// Messages by which programs read and change rich text reports. Their numbers cannot change, because programs send
// them. Most of them do the same as vxDescribe or vxModify with an attribute of the report.
#include "engine/richtext/report.h"
#include "engine/window/delegates.h"
#include "engine/window/window.h"

#include <algorithm>
#include <iterator>
#include <variant>

namespace {

enum ControlMessage : unsigned {
    prepareText = 3001,  // programs send these two before a text; there is nothing to do
    prepareMore = 3023,
    setPreview = 3013,
    readText = 3048,
    textLength = 3049,
    setText = 3050,
    editHeader = 3057,
    editFooter = 3058,
    editBody = 3059,
    setOption = 3070,
    readOption = 3071,
    firstRow = 3096
};

// Maps the option code in the word of a message to a member of the settings. The member is a bool
// or an int, hence the variant. The codes have a gap: 3081 has no row, so reading it gives 0 and
// setting it changes no option.
constexpr struct {
    unsigned code;
    std::variant<bool RichTextOptions::*, int RichTextOptions::*> member;
} optionCodes[] = {{3072, &RichTextOptions::wordWrap},
                   {3073, &RichTextOptions::returnsVisible},
                   {3074, &RichTextOptions::spacesVisible},
                   {3075, &RichTextOptions::tabsVisible},
                   {3076, &RichTextOptions::headerFooter},
                   {3077, &RichTextOptions::inputFieldsVisible},
                   {3078, &RichTextOptions::pictureFrame},
                   {3079, &RichTextOptions::inputFieldNamesVisible},
                   {3080, &RichTextOptions::popMenu},
                   {3082, &RichTextOptions::backColor},
                   {3083, &RichTextOptions::inputFieldBackColor},
                   {3084, &RichTextOptions::tabBar},
                   {3085, &RichTextOptions::rulerBar},
                   {3086, &RichTextOptions::toolBar},
                   {3087, &RichTextOptions::readOnly}};

}  // namespace

std::optional<std::intptr_t> ReportDocument::answer(const Message& message) {
    RichTextSettings& settings = *instance_.richText;
    const auto option = std::ranges::find(optionCodes, message.word, [](const auto& row) { return row.code; });
    const bool isOption = option != std::end(optionCodes);
    switch (message.number) {
        // The result 0 can mean a false option, an int that is 0, or an unknown code.
        case readOption:
            return isOption ? std::visit([&](auto member) { return std::intptr_t(settings.*member); }, option->member)
                            : 0;
        case setOption:
            if (isOption)
                std::visit(
                    [&](auto member) {
                        using Value = std::remove_reference_t<decltype(settings.*member)>;
                        // Converts to the type of the member. The value 5 becomes true in a bool,
                        // which readOption returns as 1, while an int keeps 5.
                        settings.*member = static_cast<Value>(message.value);
                    },
                    option->member);
            break;
        case editHeader:
        case editFooter:
        case editBody:
            // The part chosen here is also the one that textLength and readText refer to.
            editor_->goToPart(message.number == editHeader   ? DocumentPart::header
                              : message.number == editFooter ? DocumentPart::footer
                                                             : DocumentPart::body);
            return 0;
        case textLength:
            // Brings the settings up to date with the document first, because the length is taken
            // from them.
            storeTexts();
            // The end zero is not counted. For a length of 10, readText writes 11 characters.
            return static_cast<std::intptr_t>(ReportTexts::sourceOf(settings, editor_->part()).size());
        case readText:
            storeTexts();
            // The value is the address of the caller's buffer. The message carries no size, so the
            // caller must provide room for the text and its end zero. With a null address nothing
            // is copied, but the texts have been stored.
            if (auto* const buffer = reinterpret_cast<char16_t*>(message.value)) {
                const Text& text = ReportTexts::sourceOf(settings, editor_->part());
                *std::ranges::copy(text.view(), buffer).out = 0;
            }
            return 0;
        case setText: {
            // The word chooses the part: 2 is the header, 3 the footer, and any other number the
            // body.
            constexpr unsigned header = 2, footer = 3;
            const DocumentPart part = message.word == header   ? DocumentPart::header
                                      : message.word == footer ? DocumentPart::footer
                                                               : DocumentPart::body;
            // What was changed in the document is stored before one of the source texts is
            // replaced.
            storeTexts();
            ReportTexts::sourceOf(settings, part) = Text(reinterpret_cast<const char16_t*>(message.value));
            break;
        }
        case setPreview:
            windowDelegates(instance_).properties->preview(instance_, message.word != 0);
            return 0;
        case firstRow:
            // Programs count rows from 1. As row() is never below 0, they get 1 even if there is
            // no current row.
            return row() + 1;
        case prepareText:
        case prepareMore:
            return 0;
        default:
            // No value means that the number is not handled here, whereas 0 is an answer.
            return {};
    }
    // Only setOption and setText get here, as the other cases return from within the switch.
    viewChanged(instance_);
    return 0;
}
