// The state of an editor, and its functions, grouped by the files that contain them. Only these files include this
// header.
#pragma once

#include "platform/richtext/bars.h"
#include "platform/richtext/editor.h"
#include "platform/windows/choices.h"
#include "platform/windows/queue.h"

#include <map>

// The field in which the user is typing. Its text is not a part of the document. The owner can store this text in
// DocumentOwner::takeTyped().
struct TypedField {
    DocumentPlace place;
    Text name;
    std::u16string text, begun;        // the text now, and as textToEdit() returned it; line ends are "\n"
    std::u16string lineEnd = u"\r\n";  // the line end in the text that the owner gets
    bool hasLines = false, isSecret = false;
    TypingRules rules;

    struct Step {
        std::u16string text;
        int caret;
    };
    std::vector<Step> undo, redo;

    int length() const { return static_cast<int>(text.size()); }
    std::u16string part(int start, int end) const;  // returns a part of the text, with `lineEnd` in place of "\n"
    Text whole() const { return Text(part(0, length())); }
};

enum class ChangeKind : std::uint8_t {
    typed,
    deleted,
    looks,  // only formats have changed, so the user can go on typing in a field
    other
};

// A step of undo or redo: paragraphs that replace others.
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
    DocumentOwner* owner;  // null after the editor was destroyed
    DocumentTexts texts;
    EditorOptions options;
    DocumentPaper paper;
    DocumentPages pages{*this};
    int zoom = 100;
    bool isPreview = false;  // the user cannot change the document in the preview

    // What the fields show on each page. Without this cache, each keystroke could evaluate hundreds of expressions.
    std::map<std::pair<std::u16string, int>, FieldLook> looks;
    int looksForCount = 0;  // the page count of the document when `looks` was filled; if it changes, `looks` is emptied
    std::optional<TypedField> typed;
    bool isOffering = false;  // the owner is deciding about the typed text
    // While this is set, keys do not change the text of the document. It is set if the user was in a field or wanted to
    // go to one, but cannot type in a field now. The next keys are probably meant for a field. They must not change the
    // text by accident, because other documents may use the same text. A click into the document,
    // DocumentEditor::goToPart(), or typing in a field resets isClosed.
    bool isClosed = false;
    // `chosen` is a field to which goToField() went although the user cannot type in it. `current` is the field that
    // the owner knows as the current one, because currentFieldChanged() was called for it.
    Text chosen, current;

    DocumentPart part = DocumentPart::body;
    int page = 0;  // the page on which header or footer are edited
    ShownPlace anchor, caret;
    // The horizontal position that the caret keeps while it moves up and down, in twips.
    std::optional<int> column;
    std::optional<CharacterStyle> nextLetters;  // the style of the text that is typed next, if the user has changed it
    bool isSelecting = false;                   // the user is selecting text with the mouse
    bool isKeyUsed = false;                     // The key was handled, so the characters that it types are ignored.
    char16_t half = 0;                          // the first unit of a surrogate pair, until the second one is typed

    std::vector<ChangeStep> undoSteps, redoSteps;
    bool mergesTyping = false;  // the next typed character can be added to the last undo step

    Point scrolled;  // how far the view is scrolled, in pixels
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

    class ReadText readText();  // defined in read_aloud.cpp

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

    // view.cpp: the visible part of the document. Positions on the paper are in twips, all others in pixels.
    double pixelsPerInch() const { return 96.0 * zoom / 100; }
    double pixelsPerTwip() const { return pixelsPerInch() / twipsPerInch; }
    BarsView barsView() const;
    Rect room() const;  // the area below the bars
    Size pageSize() const;
    Rect pageArea(int number) const;  // the position of a page within all pages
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

// The run after a place; null at the end of a paragraph.
const Run* runAt(const Document& document, DocumentPlace place);
std::optional<DocumentPlace> findField(const Document& document, std::u16string_view name);
