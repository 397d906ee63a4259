// The window of a rich text report. It passes messages on to the document, and notifies the program of keys, clicks and
// typed text, as other reports do.
#include "engine/window/window.h"
#include "engine/edit/edit.h"
#include "engine/layout/hit_test.h"
#include "engine/notify/notify.h"
#include "engine/richtext/report.h"
#include "engine/richtext/richtext.h"
#include "engine/window/delegates.h"
#include "platform/windows/queue.h"

#include <algorithm>
#include <iterator>

namespace {

ReportDocument& documentOf(VX_INSTANCE& instance) { return static_cast<ReportDocument&>(*instance.richTextView); }

constexpr struct {
    unsigned message;
    VX_EVENT event;
} mouseEvents[] = {{messageLeftDown, VX_EVENT_CLICKED},          {messageLeftUp, VX_EVENT_LEFT_BUTTON_UP},
                   {messageLeftDouble, VX_EVENT_DOUBLE_CLICKED}, {messageRightDown, VX_EVENT_RIGHT_BUTTON_DOWN},
                   {messageRightUp, VX_EVENT_RIGHT_BUTTON_UP},   {messageRightDouble, VX_EVENT_RIGHT_DOUBLE_CLICKED},
                   {messageMouseMove, VX_EVENT_MOUSE_MOVE}};

bool isPress(const Message& message) {
    return message.number == messageLeftDown || message.number == messageLeftDouble ||
           message.number == messageRightDown;
}

// Sends the event for a key or the mouse. Returns true if the program does not want the document to get the message.
bool isTakenByHost(VX_INSTANCE& instance, const Message& message) {
    if (message.number == messageKeyDown) return tellKeyDown(instance, static_cast<int>(message.word)) != 0;
    const auto* const found =
        std::ranges::find(mouseEvents, message.number, [](const auto& row) { return row.message; });
    if (found == std::end(mouseEvents) || !hostWants(instance, found->event)) return false;
    const Hit hit = vxHitTest(instance, message.point());
    return tellMouseEvent(instance, found->event, message.point(), hit.row + 1, hit.object) != 0;
}

// The field in which the user is typing, with its text. Both are null if the user is not typing in a field.
struct Typing {
    Text field, text;
    int row = 0;

    explicit Typing(VX_INSTANCE& instance) {
        const DocumentEditor* const editor = documentOf(instance).editor();
        if (!editor || !editor->isTyping()) return;
        field = editor->currentField();
        text = editor->typedText();
        row = currentRow(instance);
    }
};

// If a message has changed the typed text, notifies engine/edit, and the program with VX_EVENT_EDIT_CHANGED. The
// program may correct the text.
void tellTyped(VX_INSTANCE& instance, const Typing& before, const Message& message) {
    const Typing now(instance);
    const bool isSameField = now.field.given() && now.field == before.field && now.row == before.row;
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    if (!isSameField || !column) return;
    // Report each typed character to engine/edit, even if the text is still the same, for example because the character
    // has replaced an equal one.
    const bool isLetter = message.number == messageCharacter && message.word >= u' ';
    if (isLetter || now.text != before.text) onTextTyped(instance);
    if (now.text == before.text) return;
    vxNotifyHost(instance, VX_EVENT_EDIT_CHANGED,
                 {now.row + 1, objectReference(instance, column), now.text, column->column});
    checkPinned();
}

// Passes the messages of the window to the editor of the document. engine/edit still manages the current item, as in
// reports that are not rich text reports.
struct RichTextEditDelegate final : WindowEditDelegate {
    explicit RichTextEditDelegate(WindowEditDelegate& ofItems) : items(ofItems) {}

    void begin(VX_INSTANCE& instance) override {
        if (!hasStyle(instance, styleWithoutWindow)) documentOf(instance).showIn(windowOf(instance));
        items.begin(instance);
    }
    std::optional<std::intptr_t> handle(VX_INSTANCE& instance, const Message& message) override {
        DocumentEditor* const editor = documentOf(instance).editor();
        if (!editor) return items.handle(instance, message);
        if (documentOf(instance).isAsking()) return whileAsking(instance, message);
        if (!routeKey(instance, message)) return 1;
        if (isPress(message)) onRichTextClicked(instance);
        checkPinned();
        switch (message.number) {
            case messagePaint:
            case messageSize:
                return {};  // the window calls RichTextView for that
            case messageSetFocus:
            case messageKillFocus:
                items.handle(instance, message);
                checkPinned();
                break;
            case messageSetCursor:
                if (instance.pointer || instance.hasPointers) return {};
                break;
            case messageMouseWheel:
                if (isKeyDown(keyControl)) return {};  // the window zooms
                break;
            default:
                if (isTakenByHost(instance, message)) return 1;
                checkPinned();
        }
        if (const auto answer = documentOf(instance).answer(message)) return answer;
        checkPinned();
        bringViewUpToDate(instance);  // so that the key changes the text that the program has set
        checkPinned();
        const Typing before(instance);
        const auto answer = editor->handle(message.number, message.word, message.value);
        checkPinned();
        const bool isPutBack = message.number == messageKeyDown && message.word == keyEscape;
        if (isPutBack) editedItem(instance).hasStartedTyping = false;
        documentOf(instance).noteTyping();
        if (!isPutBack) tellTyped(instance, before, message);
        return answer;
    }
    void beforePaint(VX_INSTANCE& instance) override { ensureCurrentItem(instance); }
    int currentRow(VX_INSTANCE& instance) override { return items.currentRow(instance); }

private:
    // Handles a message that arrives while an expression in the document has called the program. The document cannot be
    // used before the expression has its result. Until then, the window keeps its picture, and keys and clicks are
    // ignored.
    std::optional<std::intptr_t> whileAsking(VX_INSTANCE& instance, const Message& message) {
        if (message.number == messageSize) return {};
        if (message.number == messageSetFocus || message.number == messageKillFocus)
            return items.handle(instance, message);
        if (message.number == messagePaint) {
            validate(windowOf(instance));
            documentOf(instance).paintLater();
        }
        return 0;
    }

    WindowEditDelegate& items;
};

}  // namespace

void startRichText(VX_INSTANCE& instance) {
    if (!instance.richText) instance.richText.make();
    instance.richTextView = std::make_unique<ReportDocument>(instance);
    static RichTextEditDelegate input(*windowDelegates(instance).edit);
    windowDelegates(instance).edit = &input;
}

std::optional<AccessibleText> accessibleRichText(VX_INSTANCE& instance) {
    ReportDocument& document = documentOf(instance);
    if (!document.editor() || document.isAsking()) return {};
    return document.editor()->readAloud();
}

void selectInLetter(VX_INSTANCE& instance, int start, int end) {
    ReportDocument& document = documentOf(instance);
    if (document.editor() && !document.isAsking()) document.editor()->selectRead(start, end);
}
