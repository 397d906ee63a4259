// A user works with a document: keys and mouse, fields, undo and the clipboard.
#include "platform/richtext/character_toggles.h"
#include "platform/richtext/editor.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/choices.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/display.h"
#include "platform/windows/queue.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

namespace {

// Plays the part of the program around the editor. It provides the values of the fields from a map
// and writes down in one string what it is told, so that a test can compare both the calls and
// their order.
struct Owner : DocumentOwner {
    std::map<std::u16string, FieldLook> looks;
    // What the editor has reported: typed values, and formats of a pasted text that it does not support.
    std::string told;
    // If set, typed values are still written down but not accepted, and the editor has to stay in
    // its field.
    bool refuses = false;
    // Counts one up each time the editor leaves the last field forwards, and one down for each
    // time backwards.
    int rows = 0;

    // A name that is not in the map is added with an empty look, so unknown fields are no error
    // here.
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
    // The order matters: a test chooses town from the menu as the second field.
    std::vector<Text> fieldsToInsert() override { return {u"name", u"town"}; }
    void leftOut(const std::vector<Text>& things) override { told += "without " + toUtf8(things.at(0)); }
};

// The window procedure is a plain function and cannot see the fixture, so it finds the editor
// here. While this is null, messages get the default treatment.
DocumentEditor* edited = nullptr;

std::intptr_t procedure(WindowHandle window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    // An editor that does not handle a message returns nothing, and the message goes on to the
    // default procedure.
    const auto answer = edited ? edited->handle(message, word, value) : std::nullopt;
    return answer ? *answer : defaultProcedure(window, message, word, value);
}

class Editing : public testing::Test {
protected:
    Editing() {
        useNoDisplay();
        // The fixture is constructed for each test, but a window class stays registered, so it is
        // registered just once.
        if (!isWindowClass(u"letter"))
            registerWindowClass({.name = u"letter", .procedure = procedure, .doubleClicks = true});
        window = createWindow({.className = u"letter", .area = {0, 0, 700, 400}});
        showWindow(window);
        owner.looks[u"name"] = {.text = u"Ann", .canBeTyped = true};
        owner.looks[u"town"] = {.text = u"Rome", .canBeTyped = true};
        owner.looks[u"sum"] = {.text = u"12.00"};
        editor = std::make_unique<DocumentEditor>(window, owner);
        // This comes before the focus is set, so that the editor receives the message about it.
        edited = editor.get();
        setFocus(window);
    }
    ~Editing() override {
        // Destroying the window can send more messages, which must not reach an editor that is
        // already gone. The editor goes before the window whose handle it was given.
        edited = nullptr;
        editor.reset();
        destroyWindow(window);
    }

    void open(const std::string& rtf) {
        editor->setText(DocumentPart::body, readDocument(fromUtf8("{\\rtf1 " + rtf + "}")));
    }

    // Presses keys and types texts, such as "Ctrl+Home x Shift+Right".
    void press(const std::string& keys) {
        static const std::map<std::string, int> names = {
            {"Left", keyLeft},         {"Right", keyRight},   {"Up", keyUp},
            {"Down", keyDown},         {"Home", keyHome},     {"End", keyEnd},
            {"PageDown", keyPageDown}, {"PageUp", keyPageUp}, {"Delete", keyDelete},
            {"Tab", keyTab},           {"Enter", keyEnter},   {"Back", keyBackspace},
            {"Esc", keyEscape},        {"Space", keySpace},   {"Menu", keyMenu}};
        std::istringstream words(keys);
        // Each word is one key or a text to type. The prefixes are taken off in the order Ctrl+
        // and Shift+, so Ctrl+Shift+End holds both keys down and then presses End.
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
                // The codes of Tab, Enter, Backspace and Space are also the characters that these
                // keys type, so the code is passed on as text. The other named keys type nothing.
                const char16_t typed = static_cast<char16_t>(named->second);
                const bool types = typed == keyTab || typed == keyEnter || typed == keyBackspace || typed == keySpace;
                keyInput(named->second, true, types ? std::u16string_view(&typed, 1) : std::u16string_view());
            } else {
                for (const char16_t letter : std::u16string(fromUtf8(word).view())) {
                    // With Ctrl held, a letter types a control character: Ctrl+A gives 1 and
                    // Ctrl+Z gives 26. This works for capital letters, which is how the tests
                    // write them.
                    const char16_t typed = isControl ? letter - u'A' + 1 : letter;
                    keyInput(keyOf(letter), true, {&typed, 1});
                }
            }
            // The held keys must be released here, or they would change the meaning of the next
            // word.
            for (const int key : held) keyInput(key, false);
        }
    }
    // Presses a key so often that there is nothing left to undo or redo.
    void pressOften(const std::string& key) {
        // This number must stay above the number of steps that a test can record. Further presses
        // have no effect, as nothing is left to undo or redo.
        for (int i = 0; i < 300; ++i) press(key);
    }
    // Sends all messages for the same point, which is given in the window. Two pairs of down and
    // up make a double click.
    void mouse(Point at, std::initializer_list<unsigned> messages) {
        for (const unsigned message : messages) mouseInput({toScreen(window, at), message});
    }
    // A field appears as its name in angle brackets and not as its value, so a test can see
    // whether the field itself is still there.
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
    // The owner does not let the user type into this field, so the caret cannot enter it and the
    // keys treat it as a whole.
    const std::string field = "{\\field{\\*\\fldinst MERGEFIELD sum}{\\fldrslt}}";
    // Each case starts with a newly opened text and the caret at its beginning. One case presses
    // Ctrl+Z once more than there are changes: opening the text is no step of its own, so the
    // additional key must leave the text alone.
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
        {"sum " + field + "!", "End Left Back", "sum <sum>!"},  // the first Backspace selects the field
        {"sum " + field + "!", "End Left Back Back", "sum !"},
        {"a", "Shift+Enter", "\na"},
        {"one two three", "End Ctrl+Back Home Ctrl+Delete", "two "},
        {"one " + field, "End Ctrl+Back", "one <sum>"},  // Ctrl+Backspace selects the field
        {"one two", "Shift+End Left x End Shift+Home Right y", "xone twoy"},
    };
    for (const auto& [before, keys, after] : cases) {
        open(before);
        editor->showPage(0);
        press(keys);
        EXPECT_EQ(text(), after) << before << " | " << keys;
    }
}

// Deleting, typing and pasting must never move text from one cell into another.
TEST_F(Editing, textStaysInItsCell) {
    // The table has two rows with two cells each, and the first cell has the two paragraphs a and
    // b. As plain text, a tab separates cells and a line break separates rows.
    const std::string table =
        "\\trowd\\cellx900\\cellx1800\\pard\\intbl a\\par b\\cell c\\cell\\row\\trowd\\cellx900\\cellx1800 d\\cell "
        "e\\cell\\row\\pard";
    // In the first case, Delete at the end of b and Backspace before c both stand at the border of
    // a cell and do nothing, so x lands before c. A selection from b into the second cell empties
    // both cells but keeps the border between them. If the whole text is selected, the table
    // itself is replaced. A table that is pasted into a cell becomes plain paragraphs there, and
    // its last one joins the text that follows.
    const struct {
        std::string before, keys, after;
    } cases[] = {
        {table + " z", "Down End Delete Right Back x", "a\r\nb\txc\r\nd\te\r\nz"},
        {table + " z", "End Enter y", "a\r\ny\r\nb\tc\r\nd\te\r\nz"},
        {table + " z", "Down Shift+Right Shift+Right Shift+Right x", "a\r\nx\t\r\nd\te\r\nz"},
        {table + " z", "Down Shift+Right Shift+Right Shift+Right Shift+Right Delete", "a\r\n\t\r\nd\te\r\nz"},
        {table + " z", "Ctrl+A x", "x"},
        {table + " z", "Ctrl+A x Ctrl+Z", "a\r\nb\tc\r\nd\te\r\nz"},
        {"y\\par" + table + " z", "Ctrl+Shift+End Ctrl+C Ctrl+End Ctrl+V",
         "y\r\na\r\nb\tc\r\nd\te\r\nzy\r\na\r\nb\tc\r\nd\te\r\nz"},
        {table + " z", "Shift+Right Ctrl+C Ctrl+End Ctrl+V", "a\r\nb\tc\r\nd\te\r\nza"},
        {table + " z", "Ctrl+A Ctrl+C Ctrl+Home Ctrl+V", "a\r\nb\r\nc\r\nd\r\ne\r\nza\r\nb\tc\r\nd\te\r\nz"},
    };
    for (const auto& [before, keys, after] : cases) {
        open(before);
        press(keys);
        EXPECT_EQ(text(), after) << keys;
    }
    // The clipboard outlives the test, so it is emptied for the tests that follow.
    setClipboardText(u"");
}

TEST_F(Editing, unsupportedFormatsOfAPastedTextAreReported) {
    open("one ");
    // The clipboard has only plain text, which is read as rich text because of how it begins. Its
    // footer for the first page is the part that cannot be taken over.
    setClipboardText(u"{\\rtf1\\titlepg two{\\b three}{\\footerf x}}");
    press("End Ctrl+V");
    EXPECT_EQ(text(), "one twothree");
    EXPECT_EQ(owner.told, "without another footer on the first page");
}

// Other programs get the values of copied fields. If the copied text is pasted into a rich text report, it contains the
// fields again.
TEST_F(Editing, copiedFieldsIncludeTheirValues) {
    open("Dear {\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt x}}!");
    press("Ctrl+A Ctrl+C");
    // The opened text gave x as the value of the field. The copy must have the present value from
    // the owner instead.
    EXPECT_NE(toUtf8(clipboardRichText()).find("{\\fldrslt Ann}"), std::string::npos);
    // Everything is still selected, so the pasted text replaces the original and the sentence
    // appears once.
    press("Ctrl+V");
    EXPECT_EQ(text(), "Dear <name>!");
    setClipboardText(u"");
}

TEST_F(Editing, keysChangeTheFormatOfCharacters) {
    open("one two");
    press("Ctrl+Right Shift+End Ctrl+B Ctrl+U Home Ctrl+I x");
    const Paragraph& paragraph = editor->texts().body.paragraph(0);
    ASSERT_EQ(paragraph.runs.size(), 3u);
    EXPECT_TRUE(paragraph.runs[0].style.italic);
    EXPECT_FALSE(paragraph.runs[1].style.italic || paragraph.runs[1].style.bold);
    EXPECT_TRUE(paragraph.runs[2].style.bold && paragraph.runs[2].style.underline);
    // Each key undoes one change, the last one first: the typed letter, the underline and the
    // bold.
    press("Ctrl+Z Ctrl+Z Ctrl+Z");
    EXPECT_EQ(editor->texts().body.paragraph(0).runs.size(), 1u);
    EXPECT_EQ(text(), "one two");
}

TEST_F(Editing, fieldsAreFilledInOneAfterAnother) {
    const auto field = [](const std::string& name) {
        return "{\\field{\\*\\fldinst MERGEFIELD " + name + "}{\\fldrslt}}";
    };
    open("Dear " + field("name") + ",\\par all " + field("sum") + " in " + field("town"));
    editor->setOptions({.readOnly = true});
    // The text is read-only, so x is not inserted, and Tab goes to the first field that can be
    // typed into.
    press("x Tab");
    EXPECT_EQ(editor->currentField(), u"name");
    press("Bob Tab");  // the old value is selected, so typing replaces it
    EXPECT_EQ(owner.told, "name=Bob;");
    // The field sum comes in between, but Tab skips it because it cannot be typed into.
    EXPECT_EQ(editor->currentField(), u"town");
    press("End End ! Ctrl+Z Tab");  // the value is the same as before, so nothing is reported
    EXPECT_EQ(owner.told, "name=Bob;");
    // Tab in the last field asks the owner for the next row, and the editor then goes on with the
    // first field.
    EXPECT_EQ(owner.rows, 1);
    EXPECT_EQ(editor->currentField(), u"name");

    owner.refuses = true;
    press("Eve Tab");
    EXPECT_EQ(editor->currentField(), u"name");
    EXPECT_EQ(editor->typedText(), u"Eve");
    // Esc drops the refused value, so Tab can leave the field without asking the owner again.
    press("Esc Tab");
    EXPECT_EQ(editor->currentField(), u"town");
    // Capital letters make no difference to the search, and it also finds a field that cannot be
    // typed into.
    EXPECT_TRUE(editor->goToField(u"SUM"));
    EXPECT_EQ(editor->currentField(), u"sum");
    EXPECT_FALSE(editor->goToField(u"nowhere"));
    EXPECT_EQ(text(), "Dear <name>,\r\nall <sum> in <town>");
}

// The user changes the format with keys or the tool bar while typing into a field. The next character must be inserted
// after the character that was typed last.
TEST_F(Editing, caretStaysInTheFieldIfItsFormatChanges) {
    const auto clickAt = [this](int x) { mouse({x, 14}, {messageLeftDown, messageLeftUp}); };
    std::map<std::string, std::function<void()>> ways;
    for (const CharacterToggle& toggle : characterToggles) {
        if (!toggle.key) continue;
        // The key of a toggle is stored as a control character. Adding @, which is 64, turns 2
        // into the letter B for the word Ctrl+B.
        const std::string key = "Ctrl+" + std::string(1, static_cast<char>(toggle.key + '@'));
        ways[key] = [this, key] { press(key); };
    }
    // These are positions in pixels in the tool bar. They have to follow if its buttons or lists
    // are moved.
    for (const int button : {242, 268, 294, 388, 414, 440})
        ways["the button at " + std::to_string(button)] = [=] { clickAt(button); };
    for (const int list : {150, 210, 330})
        ways["the list at " + std::to_string(list)] = [=, this] { clickAt(list), press("Down Down Enter"); };
    for (const auto& [name, way] : ways) {
        SCOPED_TRACE(name);
        // All ways use the same editor. The field is left and its value is set back, so that
        // nothing typed in the previous round is carried over.
        editor->goToNoField();
        owner.looks[u"name"].text = u"Ann Lee";
        editor->fieldsChanged();
        open("Note: {\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}} for all");
        editor->setOptions({.toolBar = true});
        const Document before = editor->texts().body;
        ASSERT_TRUE(editor->goToField(u"name"));
        // From Ann Lee, these keys make Axnn Lee and select the first n.
        press("Home Right x Shift+Right");
        way();
        EXPECT_FALSE(editor->texts().body == before);
        // The change of format must keep the selection, since the next letters have to replace
        // exactly this n.
        EXPECT_EQ(toUtf8(editor->selectedText()), "n");
        press("yz");
        EXPECT_EQ(toUtf8(editor->typedText()), "Axyzn Lee");
        press("Ctrl+Z Ctrl+Z w");  // the first undo removes the typed characters, and the second one the format
        // The second undo also brings the selection back, so w takes the place of the same n
        // again.
        EXPECT_TRUE(editor->texts().body == before);
        EXPECT_EQ(toUtf8(editor->typedText()), "Axwn Lee");
    }
}

TEST_F(Editing, caretCanMoveThroughFields) {
    open("a{\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}}b");
    // The first Right passes a, and the second one enters the field before Ann. After X, three
    // keys pass the letters and the fourth one leaves the field, which reports the new value. The
    // letter c then stands behind the field.
    press("Right Right X Right Right Right Right c");
    EXPECT_EQ(owner.told, "name=XAnn;");
    EXPECT_EQ(text(), "a<name>cb");
    ASSERT_TRUE(editor->goToField(u"name"));
    press("Ctrl+B End !");  // the field becomes bold, and stays the current one
    EXPECT_TRUE(editor->texts().body.paragraph(0).runs[1].style.bold);
    EXPECT_EQ(editor->typedText(), u"XAnn!");
    // An end of -1 selects up to the end of the typed text, so J replaces all of it.
    editor->selectTyped(0, -1);
    press("J");
    EXPECT_EQ(editor->typedText(), u"J");
}

// Clicks and drags select text. A double click above the text leads to the header of the page.
TEST_F(Editing, isPossibleWithTheMouse) {
    open("\\fs40 one two three\\par four");
    mouse({600, 20}, {messageLeftDown, messageLeftUp, messageLeftDown, messageLeftUp});
    EXPECT_EQ(editor->selectedText(), u"");  // there is no word after the end of a line
    mouse({60, 20}, {messageLeftDown, messageLeftUp, messageLeftDown, messageLeftUp});
    // The selected word includes the space that follows it.
    EXPECT_EQ(editor->selectedText(), u"two ");
    mouse({8, 20}, {messageLeftDown});
    // The button is held from the beginning of the first line to a point behind the end of the
    // second, so the selection covers both paragraphs.
    mouse({600, 60}, {messageMouseMove, messageLeftUp});
    EXPECT_EQ(editor->selectedText(), u"one two three\r\nfour");
    mouse({100, 3}, {messageLeftDown, messageLeftUp, messageLeftDown, messageLeftUp});
    press("head");
    EXPECT_EQ(editor->texts().header, Document(u"head"));
}

// Returns all texts of all pages with their positions, and the position of the caret in the middle of the text.
std::string drawn(DocumentPages& pages, const Document& body) {
    std::ostringstream all;
    for (int page = 0; page < pages.count(); ++page) {
        // The page is drawn into a recording and not on a screen, so each text can be read back
        // with its box.
        Recording recording({.size = {800, 1200}});
        DeviceContext device(recording);
        pages.draw(device, page, {}, 96);
        for (const auto& [box, text] : recording.texts())
            all << page << ' ' << box.left << ' ' << box.bottom << ' ' << toUtf8(text) << '\n';
    }
    const PaperArea caret = pages.caretAt(DocumentPart::body, {{body.lastParagraph() / 2, 3}});
    all << caret.page << ' ' << caret.area.left << ' ' << caret.area.top;
    return all.str();
}

// After each step, the pages must look as if they were laid out anew. At the end, Undo must restore the original text.
TEST_F(Editing, randomStepsCanBeUndone) {
    const std::string steps[] = {"a",        "bc Space",   "Enter",  "Left",     "Shift+Right",     "Shift+Down",
                                 "Up",       "End",        "Home",   "Back",     "Delete",          "Ctrl+C",
                                 "Ctrl+V",   "Ctrl+X",     "Ctrl+B", "Ctrl+End", "Shift+Ctrl+Left", "Ctrl+Right",
                                 "PageDown", "Ctrl+Z",     "Ctrl+Y", "Tab",      "Shift+PageUp",    "Shift+Enter",
                                 "Down",     "Shift+Home", "Ctrl+A", "Ctrl+V",   "Ctrl+V Ctrl+V"};
    const std::string field = "{\\field{\\*\\fldinst MERGEFIELD sum}{\\fldrslt}}";
    // The same seed always gives the same steps, because the standard fixes the numbers of this
    // generator and the remainder is taken directly. Another seed can be given through ORVEX_SEED.
    std::minstd_rand random(givenNumber("ORVEX_SEED", 7));
    editor->setPaper({.size = {8000, 6000}});
    for (int round = 0; round < 20; ++round) {
        open("one two " + field + "\\par\\qj three\\par " + field + field +
             "four five\\tab six\\par\\sb200\\fs40 seven\\trowd\\cellx2000\\cellx4000 eight\\par nine\\cell "
             "ten\\cell\\row"
             "\\trowd\\cellx2000\\cellx4000 eleven\\cell" +
             field + "\\cell\\row twelve");
        const Document before = editor->texts().body;
        for (int i = 0; i < 80; ++i) {
            const std::string& step = steps[random() % std::size(steps)];
            press(step);
            // The editor has updated its pages step by step. These pages are laid out from nothing
            // with the same format, so any difference shows a part that the editor failed to
            // update.
            DocumentPages fresh(owner);
            fresh.layOut(editor->texts(), editor->pages().format());
            ASSERT_EQ(drawn(editor->pages(), editor->texts().body), drawn(fresh, editor->texts().body)) << step;
            // Copying and pasting everything can double the text several times in a round. The
            // limit keeps the layout of each step quick.
            if (editor->texts().body.paragraphs().size() > 200) break;
        }
        press("Ctrl+End x");  // after this key, nothing can be redone
        const Document after = editor->texts().body;
        pressOften("Ctrl+Z");
        EXPECT_EQ(editor->texts().body, before);
        pressOften("Ctrl+Y");
        EXPECT_EQ(editor->texts().body, after);
    }
}

TEST_F(Editing, barsAboveTheTextChangeItsFormat) {
    open("text");
    editor->setOptions({.toolBar = true, .ruler = true, .tabBar = true});
    // The button goes down at the first point and up at the second. If both points are the same,
    // this is a click.
    const auto drag = [&](Point from, Point to) {
        mouse(from, {messageLeftDown});
        mouse(to, {messageMouseMove, messageLeftUp});
    };
    constexpr int perInch = 96, edge = 8;  // in pixels
    drag({edge, 45}, {edge + 2 * perInch, 45});
    // The ruler moves the left edge by two inches. The first line is measured from that edge and
    // gets minus two inches, so it stays where it was. The tolerance of 80 twips is about five
    // pixels, at 15 twips for each.
    EXPECT_NEAR(editor->paragraph().left, 2 * twipsPerInch, 80);
    EXPECT_NEAR(editor->paragraph().firstLine, -2 * twipsPerInch, 80);
    // A click on an empty place adds a tab stop. Another click on the stop changes its kind, and
    // dragging it down out of the bar removes it.
    drag({edge + 3 * perInch, 55}, {edge + 3 * perInch, 55});
    ASSERT_EQ(editor->paragraph().tabs.size(), 1u);
    EXPECT_NEAR(editor->paragraph().tabs[0].at, 3 * twipsPerInch, 80);
    drag({edge + 3 * perInch, 55}, {edge + 3 * perInch, 55});
    EXPECT_EQ(editor->paragraph().tabs[0].kind, TabStop::Kind::right);
    drag({edge + 3 * perInch, 55}, {edge + 3 * perInch, 200});
    EXPECT_EQ(editor->paragraph().tabs.size(), 0u);
    press("Ctrl+A");
    mouse({242, 14}, {messageLeftDown, messageLeftUp});
    EXPECT_TRUE(editor->letters().bold);
    mouse({388, 14}, {messageLeftDown, messageLeftUp});
    EXPECT_EQ(editor->paragraph().alignment, Alignment::center);
    pressOften("Ctrl+Z");
    // Undoing all steps must also remove the formats that the bars added, so the result equals a
    // newly read text and not just the same letters.
    EXPECT_EQ(editor->texts().body, readDocument(u"{\\rtf1 text}"));
}

TEST_F(Editing, menuChangesTheFontAndInsertsFields) {
    // With an empty clipboard, the menu has no Paste. The tests find its entries by counting
    // presses of Down, so an additional entry would shift them.
    setClipboardText(u"");
    open("some text");
    press("Ctrl+A");
    mouse({30, 15}, {messageRightDown, messageRightUp});
    press("Down Down Down Enter");  // the menu has Cut, Copy and Font
    EXPECT_EQ(takeShownBoxes().size(), 1u);
    // The function gets the dialog before it is closed with OK. The text field for the size is
    // found by its position among the children of the dialog, so a new control before it would
    // change this number.
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) { setWindowText(childrenOf(dialog)[3], u"24.5"); });
    mouse({30, 15}, {messageRightDown, messageRightUp});
    press("Down Down Down Enter");
    EXPECT_EQ(editor->letters().points, 24.5);  // after this change, the menu also has Undo
    mouse({30, 15}, {messageRightDown, messageRightUp});
    // The sixth entry opens the list of fields that the owner offers, and the second of them is
    // town. The whole text is selected, so the field replaces it.
    press("Down Down Down Down Down Down Enter Down Down Enter");
    EXPECT_EQ(text(), "<town>");
    ASSERT_TRUE(editor->goToField(u"town"));
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) { setWindowText(childrenOf(dialog)[3], u"30"); });
    press("Menu Down Down Down Enter");
    EXPECT_EQ(editor->letters().points, 30);
    EXPECT_TRUE(editor->isTyping());
}

// The user can open the menu with keys, and screen readers can read it.
TEST_F(Editing, menuCanBeUsedWithKeys) {
    setClipboardText(u"");
    open("some text");
    press("Ctrl+A Menu Down Down");
    // Asks for the focus in the way a screen reader does. It must be on the menu entry that the
    // keys have reached, although the editor keeps its own focus for typing.
    const auto told = accessibleWindows().tell(accessibleWindows().focusIn({}));
    ASSERT_TRUE(told);
    EXPECT_EQ(toUtf8(told->name), "Copy");
    press("Enter End Ctrl+V");
    EXPECT_EQ(text(), "some textsome text");
    // Shift+F10 also opens the menu. Shift is released while the menu is open. Esc then closes it,
    // so x goes into the text again.
    keyInput(keyShift, true);
    keyInput(keyF1 + 9, true);
    keyInput(keyShift, false);
    press("Esc x");
    EXPECT_EQ(text(), "some textsome textx");
    setClipboardText(u"");
}

TEST_F(Editing, dialogChangesOnlyWhatTheUserChanged) {
    open("\\pard\\qc one\\par\\pard\\li567\\fi-283\\sb100 two");
    editor->setText(DocumentPart::header, Document(u"head"));
    // Selects both paragraphs, opens the paragraph dialog from the menu, lets the given function
    // change it and confirms it with OK.
    const auto useDialog = [&](const std::function<void(WindowHandle)>& change) {
        press("Ctrl+A");
        prepareBoxAnswer(answerOk, change);
        mouse({30, 30}, {messageRightDown, messageRightUp});
        press("Down Down Down Down Enter");  // the menu has Cut, Copy, Font and Paragraph
        EXPECT_EQ(takeShownBoxes().size(), 1u);
    };
    setClipboardText(u"");
    // Boxes from earlier tests are dropped, as the count after each use must be one.
    takeShownBoxes();
    const Document before = editor->texts().body;
    // The two paragraphs differ in alignment, indents and spacing. Confirming the dialog without a
    // change must not make them alike.
    useDialog([](WindowHandle) {});
    EXPECT_EQ(editor->texts().body, before);
    useDialog([](WindowHandle dialog) { setWindowText(childrenOf(dialog)[13], u"6"); });  // the space after a paragraph
    for (const int paragraph : {0, 1}) {
        ParagraphStyle wanted = before.paragraph(paragraph).style;
        // The dialog takes points, and the document stores twips: 6 points are 120 twips.
        // Everything else must stay as it was in each paragraph.
        wanted.after = 6 * twipsPerPoint;
        EXPECT_EQ(editor->texts().body.paragraph(paragraph).style, wanted);
    }
}

// The editor calls its owner when the text or the current field changes. The owner can close the editor in each of
// these calls.
TEST_F(Editing, ownerMayCloseTheEditorDuringAChange) {
    // Each of these calls can close the editor before it returns, so the editor must not touch its
    // own members after such a call.
    struct Leaving : Owner {
        std::function<void()> leave;
        bool takeTyped(std::u16string_view, const Text&) override { return leave(), true; }
        void textChanged(DocumentPart) override { leave(); }
        void currentFieldChanged() override { leave(); }
        bool mayChange(DocumentPart) override { return leave(), true; }
    };
    // Each round closes the editor during a different call, from the first to the seventh. The
    // keys must cause at least seven calls, or the editor would still exist at the end of a round.
    for (int call = 1; call < 8; ++call) {
        Leaving leaving;
        leaving.looks = owner.looks;
        editor = std::make_unique<DocumentEditor>(window, leaving);
        edited = editor.get();
        open("a{\\field{\\*\\fldinst MERGEFIELD name}{\\fldrslt}}b");
        int calls = 0;
        // Until here the function is empty and calling it would throw, so opening the text must
        // not cause any of these calls.
        leaving.leave = [&] {
            if (++calls != call) return;
            // The remaining keys are still sent to the window. With this pointer cleared, they no
            // longer reach the editor that is about to be destroyed.
            edited = nullptr;
            editor.reset();
        };
        press("x Right Right Y Right Right Right Right Right z Ctrl+Z");
        EXPECT_EQ(editor == nullptr, true) << call;
    }
}

}  // namespace
