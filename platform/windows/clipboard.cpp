#include "platform/text/unicode.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"

// What this program copied last. Without a display, this is the whole clipboard.
struct Copied {
    Text text, rich;
};
static Copied& copied() {
    static Copied* const only = new Copied;
    return *only;
}

Text clipboardText() {
    Display* const shown = display();
    return shown ? Text(shown->clipboard()) : copied().text;
}
Text clipboardRichText() {
    if (clipboardText() == copied().text) return copied().rich;
    Display* const shown = display();
    const std::string rtf = shown ? shown->richClipboard() : std::string();
    return rtf.starts_with("{\\rtf") ? fromUtf8(rtf)
                                     : Text();  // some applications return plain text even if they are asked for RTF
}
void setClipboardText(std::u16string_view text, const Text& richText) {
    copied().text = Text(text);
    copied().rich = richText;
    if (Display* shown = display()) shown->setClipboard(text, toUtf8(richText));
}
