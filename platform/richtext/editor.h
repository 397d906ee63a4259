// An editor for documents: caret and selection, typing, undo and redo, the clipboard, and the bars above the text.
//
// The editor has no window of its own. It works in a window of its owner, which passes on the messages. So a rich text
// report can have the same kind of window as any other report:
//
//     struct Owner : DocumentOwner { FieldLook lookOf(…) override …; bool takeTyped(…) override …; };
//     DocumentEditor editor(window, owner);
//     editor.setText(DocumentPart::body, readDocument(text));
//     …
//     if (const auto answer = editor.handle(message, word, value)) return *answer;
//
// The editor asks its owner what a field shows. When the user leaves a field, the owner gets the typed text, and can
// refuse it. The owner may destroy the editor in any of its functions except lookOf() and textToEdit().
#pragma once

#include "platform/richtext/pages.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/window.h"

#include <memory>
#include <utility>

class DocumentOwner : public DocumentFields {
public:
    // Returns the text with which the user starts to edit a field. It may differ from the text that is shown.
    virtual Text textToEdit(std::u16string_view field);
    // Receives the typed text of a field, if the user has changed it. This happens when the user leaves the field or
    // tries to leave it, or when acceptField() is called. Returns false to refuse the text. The user then stays in the
    // field. But setPreview() and setOptions() end typing even if the text is refused: setPreview() if it shows the
    // preview, and setOptions() if it shows the names of the fields.
    virtual bool takeTyped(std::u16string_view /*field*/, const Text& /*text*/) { return true; }
    virtual void currentFieldChanged() {}
    virtual std::vector<Text> fieldsToInsert() { return {}; }  // the names of fields that the menu offers

    // Called before the user changes the text or its format, but not when the user types into a field. Returns false to
    // refuse the change.
    virtual bool mayChange(DocumentPart) { return true; }
    virtual void textChanged(DocumentPart) {}
    // Called after a paste, if the pasted text contains things that cannot be shown; see ReadTexts::leftOut.
    virtual void leftOut(const std::vector<Text>& /*things*/) {}

    // Called when a key or goToNextField() goes on from the last page, or from the last field of the header, body or
    // footer. Also called when the user goes back from the first one. Returns true if the owner has gone to another
    // document, or to another field of this one.
    virtual bool goesOn(bool /*forwards*/) { return false; }
};

struct EditorOptions {
    bool readOnly = false;  // the text cannot be changed, but its fields can
    bool headerAndFooter = true, wordWrap = true, popMenu = true;
    bool toolBar = false, ruler = false, tabBar = false;
    bool returns = false, tabs = false, spaces = false;  // shows marks for line ends, tabs and spaces
    // Shows the names of fields instead of their values, colours the fields, and draws frames around pictures.
    bool fieldNames = false, fields = false, pictureFrames = false;
    bool metric = true;  // the ruler and the dialog for paragraphs use centimetres, not inches
    Color background = white, fieldBackground = rgb(214, 228, 250);
    friend bool operator==(const EditorOptions&, const EditorOptions&) = default;
};

class DocumentEditor {
public:
    DocumentEditor(WindowHandle window, DocumentOwner& owner);
    ~DocumentEditor();
    DocumentEditor(const DocumentEditor&) = delete;
    DocumentEditor& operator=(const DocumentEditor&) = delete;

    // Handles a message of the window. Returns std::nullopt if the window still has to handle the message.
    std::optional<std::intptr_t> handle(unsigned message, std::uintptr_t word, std::intptr_t value);

    // What is shown. The user cannot undo setText().
    const DocumentTexts& texts() const;
    void setText(DocumentPart part, Document text);
    const EditorOptions& options() const;
    void setOptions(const EditorOptions& options);
    void setPaper(const DocumentPaper& paper);
    void setZoom(int percent);
    void setPreview(bool preview);  // the preview shows whole sheets with their margins
    void fieldsChanged();           // call it if fields may show other values

    // Pages are counted from 0. DocumentPages::draw() draws the same pages on paper.
    DocumentPages& pages();
    int shownPage() const;
    void showPage(int page);
    void paint(DeviceContext& device);  // draws what the window shows

    // Returns the name of the current field: the one in which the user types, or one that goToField() has chosen. If
    // the field becomes protected or hidden, it is still the current one. Returns a null text if there is none.
    Text currentField() const;
    // Goes to a field. Returns false if the field is not in the text, or if the text of the previous field was refused.
    bool goToField(std::u16string_view name);
    // Goes to the next or previous field in which the user can type. After the last field of the header, body or
    // footer, DocumentOwner::goesOn() can go on with another field or document. Returns false if there is no such
    // field, or if the typed text was refused.
    bool goToNextField(bool forwards = true);
    void goToNoField();  // leaves the field, and discards what was typed
    // Lets the user go on typing in a field that was protected or hidden meanwhile. Does nothing if the user still
    // cannot type there, or has left the field.
    void returnToField(std::u16string_view name);
    bool acceptField();  // offers the typed text to the owner; false if it was refused
    bool isTyping() const;
    bool hasTyped() const;   // whether the field has typed text that was not accepted yet
    Text typedText() const;  // the text of the field in which the user is typing, accepted or not
    void setTypedText(std::u16string_view text);
    // Selects characters in the field in which the user is typing. If `end` is below 0, selects up to the end of the
    // text.
    void selectTyped(int start, int end);
    std::pair<int, int> typedSelection() const;  // where the selection began, and the caret

    // Returns all text of the pages as a single text, for screen readers. It contains header and footer only once.
    // selectRead() counts the characters of this text.
    AccessibleText readAloud() const;
    void selectRead(int anchor, int caret);

    // Read and change the text as the user would, for menus and scripts of the owner.
    Text selectedText() const;
    void insertField(std::u16string_view name);
    void changeCharacterStyle(const std::function<void(CharacterStyle&)>& change);
    void changeParagraphs(const std::function<void(ParagraphStyle&)>& change);
    CharacterStyle letters() const;  // the character style at the caret, or of the first selected character
    const ParagraphStyle& paragraph() const;
    void goToPart(DocumentPart part);
    DocumentPart part() const;  // the part that the user is editing

    // What is at a point of the window
    struct Pointed {
        DocumentPart part = DocumentPart::body;
        Text field;  // the name of the field at the point; not given() if there is none
    };
    std::optional<Pointed> pointedAt(Point client);

private:
    struct State;
    std::shared_ptr<State> state_;
};
