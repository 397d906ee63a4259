// How long the user waits in a document of three pages: for a typed key, for another page, or for the values of another
// row. Each step includes painting the window, which is also measured alone.
#include "platform/richtext/editor.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"

#include <benchmark/benchmark.h>

namespace {

// Opens a letter with merge fields in a window without a display, and measures steps of a user on
// it. Letter owns the window and the editor and passes window messages to the editor, which gets
// the texts of the fields from Rows. measure() builds a new Letter for a benchmark, checks its
// page count, and then times a step together with the painting that follows it.
struct Rows : DocumentOwner {
    int row = 0;
    FieldLook lookOf(std::u16string_view name, PageNumber page) override {
        const std::string value = name == u"page" ? std::to_string(page.page) : "value " + std::to_string(row);
        return {.text = fromUtf8(value), .canBeTyped = true};
    }
};

Document letter() {
    std::string text = "{\\rtf1\\fs20 Dear {\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}},\\par ";
    for (int i = 0; i < 30; ++i) {
        text += "\\qj\\sa120 In answer to your question of {\\field{\\*\\fldinst MERGEFIELD day}{\\fldrslt}} ";
        // Of the 40 pieces, numbers 0, 9, 18, 27 and 36 are bold, so a paragraph consists of
        // several runs with different looks.
        for (int word = 0; word < 40; ++word) text += word % 9 ? "we are glad " : "{\\b to confirm} ";
        text += "\\par ";
    }
    return readDocument(fromUtf8(text + "}"));
}

class Letter {
public:
    Letter() {
        useNoDisplay();
        // The class stays registered when a Letter is gone, and the next benchmark in the same
        // process would otherwise register it again.
        if (!isWindowClass(u"letter")) registerWindowClass({.name = u"letter", .procedure = procedure});
        window = createWindow({.className = u"letter", .area = {0, 0, 1000, 700}});
        showWindow(window);
        editor.emplace(window, rows);
        // Set after the editor exists. Messages that arrive while the window is created and shown
        // go to the default procedure.
        current = &*editor;
        editor->setText(DocumentPart::body, letter());
        setFocus(window);
        paint();
    }
    ~Letter() {
        // Cleared first, so that messages sent during the destruction of the window do not reach
        // an editor that is already gone.
        current = nullptr;
        editor.reset();
        destroyWindow(window);
    }
    void paint() {
        // Marks the whole window as outdated, so that updateWindow() has something to paint and
        // does it at once, within the measured time.
        invalidate(window);
        updateWindow(window);
    }

    Rows rows;
    WindowHandle window = 0;
    std::optional<DocumentEditor> editor;

private:
    static std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
        const auto answer = current ? current->handle(message, word, value) : std::nullopt;
        return answer ? *answer : defaultProcedure(window, message, word, value);
    }
    // Shared by all windows of the class, so just one Letter may exist at a time.
    static inline DocumentEditor* current = nullptr;
};

template <class Step>
void measure(benchmark::State& state, Step step) {
    Letter letter;
    // The times are comparable only for this length. Another font or layout could change it, and
    // then nothing is measured.
    if (letter.editor->pages().count() != 3) return state.SkipWithError("not three pages");
    for (auto _ : state) {
        step(letter);
        letter.paint();
    }
}

void paintWindow(benchmark::State& state) {
    measure(state, [](Letter&) {});
}
BENCHMARK(paintWindow)->Unit(benchmark::kMicrosecond);

// Every second key deletes the character again, so the text keeps its length.
void typeKey(benchmark::State& state) {
    bool deletes = false;
    measure(state, [&](Letter& letter) {
        sendMessage(letter.window, messageCharacter, deletes ? char16_t{keyBackspace} : u'x');
        deletes = !deletes;
    });
}
BENCHMARK(typeKey)->Unit(benchmark::kMicrosecond);

void goToAnotherPage(benchmark::State& state) {
    int page = 0;
    // Visits pages 1, 2, 0, 1 and so on, so each step really changes the page.
    measure(state, [&](Letter& letter) { letter.editor->showPage(page = (page + 1) % 3); });
}
BENCHMARK(goToAnotherPage)->Unit(benchmark::kMicrosecond);

void goToAnotherRow(benchmark::State& state) {
    measure(state, [&](Letter& letter) {
        // The row must change before the editor is told, because lookOf() builds the new field
        // texts from it.
        ++letter.rows.row;
        letter.editor->fieldsChanged();
    });
}
BENCHMARK(goToAnotherRow)->Unit(benchmark::kMicrosecond);

}  // namespace
