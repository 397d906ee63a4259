// The window in which people write a text of a row, where it stands.
#include "engine/documents/text_document.h"
#include "engine/edit/placed_document.h"
#include "engine/model/life.h"
#include "engine/window/window.h"
#include "platform/richtext/editor.h"
#include "platform/windows/control_base.h"

#include <algorithm>

namespace {

constexpr std::u16string_view textClass = u"orvextext";

struct TextWindow final : DocumentOwner {
    TextWindow(WindowHandle ofWindow, TextDocument ofDocument)
        : window(ofWindow), document(std::move(ofDocument)), editor(ofWindow, *this) {
        editor.setOptions({.headerAndFooter = false, .popMenu = document.isRich});
        editor.setText(DocumentPart::body, document.text);
    }
    FieldLook lookOf(std::u16string_view name, PageNumber) override { return {.text = Text(name)}; }
    void textChanged(DocumentPart) override { isChanged = true; }

    void fit(double toZoom) {
        const Size size = clientRect(window).size();
        if (toZoom == zoom && size.width == width) return;
        zoom = toZoom;
        width = size.width;
        editor.setZoom(static_cast<int>(zoom * 100 + 0.5));
        const auto twips = [&](int pixels) { return static_cast<int>(pixels * twipsPerInch / (96 * zoom)); };
        editor.setPaper(paperFor({twips(size.width), 0}));
    }

    const WindowHandle window;
    TextDocument document;
    DocumentEditor editor;
    bool isChanged = false;
    double zoom = 0;
    int width = 0;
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
        return report ? recover(0, [&] { return int{leavePlacedDocument(*report)}; }) : 0;
    }
    if (message == messageSize) text->fit(text->zoom > 0 ? text->zoom : 1);
    const auto answer = text->editor.handle(message, word, value);
    return answer ? *answer : defaultProcedure(window, message, word, value);
}

}  // namespace

WindowHandle placeText(const ShownDocument& document, std::u16string_view type, WindowHandle parent, const Rect& area) {
    const auto text = document.content.size() > 0 ? textDocumentIn(document.content) : emptyTextDocument(type);
    if (!text || !text->isWhole) return 0;
    if (!isWindowClass(textClass))
        registerWindowClass(
            {.name = textClass, .procedure = textProcedure, .doubleClicks = true, .cursor = CursorShape::text});
    return createWindow({.className = textClass,
                         .style = std::uint32_t{styleChild} | styleVisible | styleVerticalScroll,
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

void zoomText(WindowHandle window, double zoom) {
    if (TextWindow* const text = textIn(window)) text->fit(zoom);
}
