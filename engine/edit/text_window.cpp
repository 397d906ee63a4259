// A window in which the user edits a text document in place, over the object that shows it.
#include "engine/documents/text_document.h"
#include "engine/edit/in_place_document.h"
#include "engine/model/life.h"
#include "engine/window/window.h"
#include "platform/richtext/editor.h"
#include "platform/windows/control_base.h"

namespace {

constexpr std::u16string_view textClass = u"orvextext";

struct TextWindow final : DocumentOwner {
    TextWindow(WindowHandle ofWindow, TextDocument toShow) : window(ofWindow), editor(ofWindow, *this) {
        show(std::move(toShow));
    }
    void show(TextDocument toShow) {
        document = std::move(toShow);
        editor.setOptions({.headerAndFooter = false, .popMenu = document.isRich});
        editor.setText(DocumentPart::body, document.text);
    }
    FieldLook lookOf(std::u16string_view name, PageNumber) override { return {.text = Text(name)}; }
    void textChanged(DocumentPart) override {
        isChanged = true;
        fitHeight();
    }

    void fit(double toZoom) {
        const int across = clientRect(window).width();
        if (toZoom != zoom) editor.setZoom(static_cast<int>(toZoom * 100 + 0.5));
        if (toZoom != zoom || across != width) {
            zoom = toZoom;
            width = across;
            paper = paperFor({twips(width), 0});
            editor.setPaper(paper);
        }
        fitHeight();
    }

    const WindowHandle window;
    TextDocument document;
    DocumentEditor editor;
    bool isChanged = false;
    double zoom = 0;
    int width = 0;

private:
    int twips(int pixels) const { return static_cast<int>(pixels * twipsPerInch / (96 * zoom)); }

    // Makes the paper as long as the text. There is a scroll bar only if the text is longer than the window.
    void fitHeight() {
        const PaperArea last = editor.pages().caretAt(DocumentPart::body, {editor.texts().body.end()});
        const int needed = last.page * paper.size.height + last.area.bottom;
        const bool isLong = needed > twips(clientRect(window).height()) - 2 * textMargin;
        const std::uint32_t style = styleOf(window) & ~std::uint32_t{styleVerticalScroll};
        setStyle(window, isLong ? style | styleVerticalScroll : style);
        // Removing the bar makes the window wider, and the text is laid out again. Set the window style first, as
        // above: while the style still has a scroll bar, laying out the text would bring the bar back.
        if (!isLong) setScrollBar(window, ScrollDirection::vertical, {});
        if (std::exchange(paper.size.height, needed) != needed) editor.setPaper(paper);
    }

    DocumentPaper paper;
};

TextWindow* textIn(WindowHandle window) {
    return classOf(window) == textClass ? static_cast<TextWindow*>(windowData(window)) : nullptr;
}

std::intptr_t textProcedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    if (message == messageCreate) {
        setWindowData(window, new TextWindow(window, *reinterpret_cast<const TextDocument*>(value)));
        return 0;
    }
    TextWindow* const text = textIn(window);
    if (!text) return defaultProcedure(window, message, word, value);
    if (message == messageDestroy) {
        setWindowData(window, nullptr);
        delete text;
        return 0;
    }
    if (message == messageKeyDown && word == keyEscape) {
        VX_INSTANCE* const report = reportIn(parentOf(window));
        const Operation operation;
        return report ? recover(0, [&] { return int{closeInPlaceDocument(*report)}; }) : 0;
    }
    if (message == messageSystemCharacter) return sendMessage(parentOf(window), message, word, value);
    if (message == messageSize) text->fit(text->zoom > 0 ? text->zoom : 1);
    const auto answer = text->editor.handle(message, word, value);
    // The report counts as having the focus while this window has it. The program may destroy the report now.
    if (message == messageSetFocus || message == messageKillFocus) sendMessage(parentOf(window), message, word, value);
    return answer ? *answer : defaultProcedure(window, message, word, value);
}

// The text of a document. std::nullopt if this window can't edit the document, or could lose parts of it.
std::optional<TextDocument> textToWrite(const LargeBytes& content, bool isNote, std::u16string_view typeOfEmpty) {
    const auto text = content.size() > 0 ? textDocumentIn(content, isNote) : emptyTextDocument(typeOfEmpty);
    return text && text->isWhole ? text : std::nullopt;
}

}  // namespace

WindowHandle placeText(const ShownDocument& document, std::u16string_view type, WindowHandle parent, const Rect& area) {
    const auto text = textToWrite(document.content, document.isNote, type);
    if (!text) return 0;
    if (!isWindowClass(textClass))
        registerWindowClass(
            {.name = textClass, .procedure = textProcedure, .doubleClicks = true, .cursor = CursorShape::text});
    return createWindow({.className = textClass,
                         .style = std::uint32_t{styleChild} | styleVisible,
                         .area = area,
                         .parent = parent,
                         .creation = const_cast<TextDocument*>(&*text)});
}

std::optional<LargeBytes> takeText(WindowHandle window) {
    TextWindow* const text = textIn(window);
    if (!text || !std::exchange(text->isChanged, false)) return {};
    text->document.text = text->editor.texts().body;
    return LargeBytes(bytesOf(text->document));
}

bool hasWritten(WindowHandle window) {
    const TextWindow* const text = textIn(window);
    return text && text->isChanged;
}

bool showOtherText(WindowHandle window, const LargeBytes& content) {
    TextWindow* const text = textIn(window);
    const bool isRich = text && text->document.isRich;
    const auto other = text ? textToWrite(content, !isRich, isRich ? u"text/rtf" : u"text/plain") : std::nullopt;
    if (!other) return false;
    text->show(*other);
    text->fit(text->zoom);
    const int end = static_cast<int>(text->editor.readAloud().text.size());
    text->editor.selectRead(end, end);
    return true;
}

std::optional<AccessibleText> accessibleText(WindowHandle window) {
    const TextWindow* const text = textIn(window);
    return text ? std::optional(text->editor.readAloud()) : std::nullopt;
}

void zoomText(WindowHandle window, double zoom) {
    if (TextWindow* const text = textIn(window)) text->fit(zoom);
}
