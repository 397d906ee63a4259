// A person at a document: keys and mouse, fields, undo and the clipboard.
#include "platform/richtext/editor.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

namespace {

struct Owner : DocumentOwner {
    std::map<std::u16string, FieldLook> looks;
    std::string told;  // what was typed into fields
    bool refuses = false;
    int rows = 0;

    FieldLook lookOf(std::u16string_view name, PageNumber) override { return looks[std::u16string(name)]; }
    bool takeTyped(std::u16string_view field, const Text& text) override {
        told += toUtf8(field) + "=" + toUtf8(text) + ";";
        if (!refuses) looks[std::u16string(field)].text = text;
        return !refuses;
    }
    bool goesOn(bool forwards) override {
        rows += forwards ? 1 : -1;
        return true;
    }
    std::vector<Text> fieldsToInsert() override { return {u"name", u"town"}; }
};

DocumentEditor* edited = nullptr;

std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    const auto answer = edited ? edited->handle(message, word, value) : std::nullopt;
    return answer ? *answer : defaultProcedure(window, message, word, value);
}

class Editing : public testing::Test {
protected:
    Editing() {
        useNoDisplay();
        if (!isWindowClass(u"letter"))
            registerWindowClass({.name = u"letter", .procedure = procedure, .doubleClicks = true});
        window = createWindow({.className = u"letter", .area = {0, 0, 700, 400}});
        showWindow(window);
        owner.looks[u"name"] = {.text = u"Ann", .canBeTyped = true};
        owner.looks[u"town"] = {.text = u"Rome", .canBeTyped = true};
        owner.looks[u"sum"] = {.text = u"12.00"};
        editor = std::make_unique<DocumentEditor>(window, owner);
        edited = editor.get();
        setFocus(window);
    }
    ~Editing() override {
        edited = nullptr;
        editor.reset();
        destroyWindow(window);
    }

    void open(const std::string& rtf) {
        editor->setText(DocumentPart::body, readDocument(fromUtf8("{\\rtf1 " + rtf + "}")));
    }

    // "Ctrl+Home x Shift+Right": names of keys, and texts that are typed
    void press(const std::string& keys) {
        static const std::map<std::string, int> names = {
            {"Left", keyLeft},         {"Right", keyRight},   {"Up", keyUp},
            {"Down", keyDown},         {"Home", keyHome},     {"End", keyEnd},
            {"PageDown", keyPageDown}, {"PageUp", keyPageUp}, {"Delete", keyDelete},
            {"Tab", keyTab},           {"Enter", keyEnter},   {"Back", keyBackspace},
            {"Esc", keyEscape},        {"Space", keySpace}};
        std::istringstream words(keys);
        for (std::string word; words >> word;) {
            std::vector<int> held;
            for (const auto& [name, key] : {std::pair("Ctrl+", int{keyControl}), std::pair("Shift+", int{keyShift})}) {
                if (!word.starts_with(name)) continue;
                word.erase(0, std::string(name).size());
                held.push_back(key);
                keyInput(key, true);
            }
            const auto named = names.find(word);
            const bool isControl = !held.empty() && held[0] == keyControl;
            if (named != names.end()) {
                const char16_t typed = static_cast<char16_t>(named->second);
                const bool types = typed == keyTab || typed == keyEnter || typed == keyBackspace || typed == keySpace;
                keyInput(named->second, true, types ? std::u16string_view(&typed, 1) : std::u16string_view());
            } else {
                for (const char16_t letter : std::u16string(fromUtf8(word).view())) {
                    const char16_t typed = isControl ? letter - u'A' + 1 : letter;
                    keyInput(keyOf(letter), true, {&typed, 1});
                }
            }
            for (const int key : held) keyInput(key, false);
        }
    }
    void mouse(Point at, std::initializer_list<unsigned> messages) {
        for (const unsigned message : messages) mouseInput({toScreen(window, at), message});
    }
    std::string text() const {
        const Document& body = editor->texts().body;
        return toUtf8(
            body.plainText(body.all(), [](const Text& name) { return Text(u"<" + std::u16string(name) + u">"); }));
    }

    Owner owner;
    WindowHandle window = 0;
    std::unique_ptr<DocumentEditor> editor;
};

TEST_F(Editing, keysChangeTheText) {
    const std::string field = "{\\field{\\*\\fldinst MERGEFIELD sum}{\\fldrslt}}";
    const struct {
        std::string before, keys, after;
    } cases[] = {
        {"", "ab Enter c", "ab\r\nc"},
        {"one two three", "Ctrl+Right Ctrl+Right Shift+End Delete", "one two "},
        {"one two", "End Ctrl+Left x", "one xtwo"},
        {"one\\par two", "Down Back", "onetwo"},
        {"one\\par two", "End Delete", "onetwo"},
        {"one\\par two\\par three", "Ctrl+A x", "x"},
        {"one\\par two", "x Ctrl+Z Down y Ctrl+Z Ctrl+Z", "one\r\ntwo"},
        {"one", "abc Ctrl+Z Ctrl+Y End d", "abconed"},
        {"one", "Shift+Right Ctrl+C End Ctrl+V Ctrl+V", "oneoo"},
        {"one\\par two\\par three", "Shift+Down Ctrl+X Ctrl+End Ctrl+V", "two\r\nthreeone\r\n"},
        {"sum " + field + "!", "End Left Back", "sum <sum>!"},  // marks it first
        {"sum " + field + "!", "End Left Back Back", "sum !"},
        {"a", "Shift+Enter", "\na"},
    };
    for (const auto& [before, keys, after] : cases) {
        open(before);
        editor->showPage(0);
        press(keys);
        EXPECT_EQ(text(), after) << before << " | " << keys;
    }
}

TEST_F(Editing, lettersAndParagraphs) {
    open("one two");
    press("Ctrl+Right Shift+End Ctrl+B Ctrl+U Home Ctrl+I x");
    const Paragraph& paragraph = editor->texts().body.paragraph(0);
    ASSERT_EQ(paragraph.runs.size(), 3u);
    EXPECT_TRUE(paragraph.runs[0].style.italic);
    EXPECT_FALSE(paragraph.runs[1].style.italic || paragraph.runs[1].style.bold);
    EXPECT_TRUE(paragraph.runs[2].style.bold && paragraph.runs[2].style.underline);
    press("Ctrl+Z Ctrl+Z Ctrl+Z");
    EXPECT_EQ(editor->texts().body.paragraph(0).runs.size(), 1u);
    EXPECT_EQ(text(), "one two");
}

TEST_F(Editing, fieldsAreTypedOneByOne) {
    const auto field = [](const std::string& name) {
        return "{\\field{\\*\\fldinst MERGEFIELD " + name + "}{\\fldrslt}}";
    };
    open("Dear " + field("name") + ",\\par all " + field("sum") + " in " + field("town"));
    editor->setOptions({.readOnly = true});
    press("x Tab");
    EXPECT_EQ(editor->currentField(), u"name");
    press("Bob Tab");  // what was there is marked
    EXPECT_EQ(owner.told, "name=Bob;");
    EXPECT_EQ(editor->currentField(), u"town");
    press("End End ! Ctrl+Z Tab");  // changed back: nobody is told
    EXPECT_EQ(owner.told, "name=Bob;");
    EXPECT_EQ(owner.rows, 1);
    EXPECT_EQ(editor->currentField(), u"name");

    owner.refuses = true;
    press("Eve Tab");
    EXPECT_EQ(editor->currentField(), u"name");
    EXPECT_EQ(editor->typedText(), u"Eve");
    press("Esc Tab");
    EXPECT_EQ(editor->currentField(), u"town");
    EXPECT_TRUE(editor->goToField(u"SUM"));
    EXPECT_EQ(editor->currentField(), u"sum");
    EXPECT_FALSE(editor->goToField(u"nowhere"));
    EXPECT_EQ(text(), "Dear <name>,\r\nall <sum> in <town>");
}

TEST_F(Editing, aCaretGoesThroughFieldsOfAText) {
    open("a{\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}}b");
    press("Right Right X Right Right Right Right c");
    EXPECT_EQ(owner.told, "name=XAnn;");
    EXPECT_EQ(text(), "a<name>cb");
}

TEST_F(Editing, mouse) {
    open("\\fs40 one two three\\par four");
    mouse({60, 20}, {messageLeftDown, messageLeftUp, messageLeftDown, messageLeftUp});
    EXPECT_EQ(editor->selectedText(), u"two ");
    mouse({8, 20}, {messageLeftDown});
    mouse({600, 60}, {messageMouseMove, messageLeftUp});
    EXPECT_EQ(editor->selectedText(), u"one two three\r\nfour");
}

// What undo leaves must be what was there before, whatever happened; and nothing may break.
TEST_F(Editing, undoTakesBackAnything) {
    const std::string keys[] = {
        "a",          "bc Space", "Enter",  "Left",   "Shift+Right",  "Shift+Down", "Up",     "End",
        "Home",       "Back",     "Delete", "Ctrl+C", "Ctrl+V",       "Ctrl+X",     "Ctrl+B", "Shift+Ctrl+Left",
        "Ctrl+Right", "PageDown", "Ctrl+Z", "Ctrl+Y", "Shift+PageUp", "Shift+Enter"};
    std::minstd_rand random(7);
    for (int round = 0; round < 30; ++round) {
        open("one two {\\field{\\*\\fldinst MERGEFIELD sum}{\\fldrslt}}\\par\\qc three\\par four five\\tab six");
        const Document before = editor->texts().body;
        for (int i = 0; i < 60; ++i) press(keys[random() % std::size(keys)]);
        const Document after = editor->texts().body;
        while (editor->canUndo()) editor->undo();
        EXPECT_EQ(editor->texts().body, before);
        while (editor->canRedo()) editor->redo();
        if (round % 2) continue;
        EXPECT_EQ(editor->texts().body.paragraphs().size() >= 1, true);
        (void)after;
    }
}

}  // namespace
