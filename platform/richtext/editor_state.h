// What an editor keeps, and its functions by the files they are in. Only these files look here.
#pragma once

#include "platform/richtext/bars.h"
#include "platform/richtext/editor.h"
#include "platform/windows/choices.h"
#include "platform/windows/queue.h"

#include <map>

// A field that a person types into. Its text is part of no document: it is offered to the owner.
struct TypedField {
    DocumentPlace place;
    Text name;
    std::u16string text, begun;        // line ends are "\n"
    std::u16string lineEnd = u"\r\n";  // as others know them
    bool hasLines = false, isSecret = false;
    TypingRules rules;

    struct Step {
        std::u16string text;
        int caret;
    };
    std::vector<Step> undo, redo;

    int length() const { return static_cast<int>(text.size()); }
    std::u16string part(int start, int end) const;  // for others
    Text whole() const { return Text(part(0, length())); }
};

enum class ChangeKind : std::uint8_t {
    typed,
    deleted,
    looks,  // which change around somebody who types in a field
    other
};

// One step back, or forwards again: paragraphs in place of others.
struct ChangeStep {
    DocumentPart part = DocumentPart::body;
    int first = 0;
    std::vector<ParagraphRef> before, after;
    ShownPlace anchorBefore, caretBefore, caretAfter;
    ChangeKind kind = ChangeKind::other;
};

struct DocumentEditor::State final : DocumentFields {
    State(WindowHandle ofWindow, DocumentOwner& ofOwner) : window(ofWindow), owner(&ofOwner) {}

    const WindowHandle window;
    DocumentOwner* owner;  // null when the editor is gone
    DocumentTexts texts;
    EditorOptions options;
    DocumentPaper paper;
    DocumentPages pages{*this};
    int zoom = 100;
    bool isPreview = false;  // nothing can be changed then

    // What fields show is kept for each page: a typed key must not evaluate a hundred expressions.
    std::map<std::pair<std::u16string, int>, FieldLook> looks;
    int looksForCount = 0;  // of pages
    std::optional<TypedField> typed;
    bool isOffering = false;  // what was typed, to the owner
    // Who fills in fields and came to a letter that has none for them changes no text that all letters share, until a
    // click says so.
    bool isClosed = false;
    Text chosen, current;  // a field that was only chosen, and what the owner knows as the current one

    DocumentPart part = DocumentPart::body;
    int page = 0;  // where header or footer are changed
    ShownPlace anchor, caret;
    std::optional<int> column;                  // where the caret wants to be on its way up and down, in twips
    std::optional<CharacterStyle> nextLetters;  // of what is typed next
    bool isSelecting = false;                   // by the mouse
    bool isKeyUsed = false;                     // what it types means nothing then
    char16_t half = 0;                          // of a character that takes two units and is still being typed

    std::vector<ChangeStep> undoSteps, redoSteps;
    bool mergesTyping = false;  // the next letter belongs to the last step

    Point scrolled;  // in pixels
    EditorBars bars;
    PopupChoices choices;

    // editor.cpp: changes of the text
    Document& text() { return texts[part]; }
    void layOut(bool withFields);
    DocumentRange selectedRange() const;
    bool canChangeText() const { return !options.readOnly && !isPreview && !isClosed; }
    bool mayChangeText(ChangeKind kind = ChangeKind::other);
    void tellChange();
    void change(ChangeKind kind, const std::function<ShownPlace(Document&)>& make);
    void replace(const Document& by, ChangeKind kind = ChangeKind::other);
    void step(std::vector<ChangeStep>& from, std::vector<ChangeStep>& to, bool back);
    void goBackTo(const ShownPlace& newAnchor, const ShownPlace& newCaret);
    void changeCharacterStyle(const std::function<void(CharacterStyle&)>& how);
    void changeLooks(const std::function<void(Document&)>& how);
    void changeParagraphs(const std::function<void(ParagraphStyle&)>& how);
    CharacterStyle letters() const;
    void findPlaceAgain();
    bool goToPart(DocumentPart other, int onPage);
    const ParagraphStyle& paragraph() const { return texts[part].paragraph(caret.place.paragraph).style; }

    // fields.cpp: typing into fields
    FieldLook lookOf(std::u16string_view name, PageNumber number) override;
    FieldLook lookAt(const Run& run) { return lookOf(run.field, {page + 1, pages.count()}); }
    bool canType(DocumentPlace place);
    bool isTyping(const ShownPlace& place) const { return typed && place.isInField && place.place == typed->place; }
    void startTyping(DocumentPlace place);
    void closeText(DocumentPlace place);
    void addToTyped(std::u16string_view added, ChangeKind kind);
    void replaceTyped(std::u16string_view by, ChangeKind kind = ChangeKind::other);
    void stepTyped(std::vector<TypedField::Step>& from, std::vector<TypedField::Step>& to);
    void showTyped(int caretAt);
    bool acceptTyped();
    bool leaveField();
    void endTyping();
    void tellCurrentField();
    std::vector<DocumentPlace> typedFields();
    bool goToField(DocumentPlace place);
    bool goToNextField(bool forwards);
    enum class Arrival : std::uint8_t { text, field };
    bool goOn(bool forwards, Arrival at);
    void insertField(std::u16string_view name);

    class ReadText readText();  // read_aloud.cpp

    // input.cpp: keys, mouse and the clipboard
    bool hasCaret() const { return !isPreview && (typed || canChangeText()); }
    bool moveTo(ShownPlace to, bool selecting = false);
    DocumentPlace textPlaceBeside(DocumentPlace place, int by);
    ShownPlace caretPositionBeside(const ShownPlace& from, int by);
    ShownPlace wordBoundaryBeside(const ShownPlace& from, int by);
    std::optional<ShownPlace> placeByKey(int key);
    bool scrollByKey(int key);
    void turnPage(int way);
    bool pressKey(int key);
    void pressEnter();
    void useSign(char16_t sign);
    void typeCharacter(char16_t character);
    void insertText(std::u16string_view added, ChangeKind kind);
    void erase(int by);
    void selectAll();
    void selectWord();
    std::u16string selectedText();
    bool copy();
    void cut();
    void paste();
    void undo(bool back);
    std::optional<DocumentPart> emptyPartAt(Point onPaper) const;
    bool press(unsigned message, Point at);
    void grant(const EditorBars::Wish& wish);
    bool mouse(unsigned message, Point at);
    ShownPlace placeFor(const PointedPlace& pointed);
    bool isSelected(const PointedPlace& pointed) const;

    // menu.cpp: choices
    void openMenu(Point at);
    void openChoice(EditorBars::Choice choice, Point at);
    void showCharacterDialog();
    void showParagraphDialog();

    // view.cpp: what is seen, in pixels of the window
    double pixelsPerInch() const { return 96.0 * zoom / 100; }
    double pixelsPerTwip() const { return pixelsPerInch() / twipsPerInch; }
    BarsView barsView() const;
    Rect room() const;  // below the bars
    Size pageSize() const;
    Rect pageArea(int number) const;  // within all pages
    Size contentSize() const;
    int pageAt(Point client) const;
    Point paperCorner(int number) const;
    Point onPaper(int number, Point client) const;
    Rect inWindow(int number, const Rect& onPaper) const;
    Rect caretArea();
    void scrollTo(Point to);
    void updateBars();
    void scroll(unsigned message, int code);
    void turnWheel(int way);
    void showCaret();
    DocumentMarks marks() const;
    void paintSelection(DeviceContext& device, int number);
    void paint(DeviceContext& device);
};

const Run* runAt(const Document& document, DocumentPlace place);  // null at the end of a paragraph
std::optional<DocumentPlace> findField(const Document& document, std::u16string_view name);
