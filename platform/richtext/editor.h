// A person at a document: caret and selection, typing, undo and redo, the clipboard, and the bars around the text.
//
// The editor has no window of its own. It works in one that belongs to somebody else, who hands on its messages; so the
// window of a report can be like that of every other report:
//
//     struct Letter : DocumentOwner { FieldLook lookOf(…) override …; bool takeTyped(…) override …; };
//     DocumentEditor editor(window, letter);
//     editor.setText(DocumentPart::body, readDocument(text));
//     …
//     if (const auto answer = editor.handle(message, word, value)) return *answer;
//
// What a field shows is always asked of the owner, and what was typed into it is offered to the owner when the person
// leaves it. The owner may destroy the editor in any call except lookOf and textToEdit.
#pragma once

#include "platform/richtext/pages.h"
#include "platform/windows/accessibility.h"
#include "platform/windows/window.h"

#include <memory>
#include <utility>

class DocumentOwner : public DocumentFields {
public:
    // Fields. `textToEdit` is what a person begins with, which may be written otherwise than what is shown.
    virtual Text textToEdit(std::u16string_view field);
    // What was typed, when the person leaves the field, and only if it is another text. False: it was refused, and the
    // person stays.
    virtual bool takeTyped(std::u16string_view /*field*/, const Text& /*text*/) { return true; }
    virtual void currentFieldChanged() {}                      // see DocumentEditor::currentField
    virtual std::vector<Text> fieldsToInsert() { return {}; }  // offered by the menu

    // The text
    virtual bool mayChange(DocumentPart) { return true; }  // asked before each change that a person makes
    virtual void textChanged(DocumentPart) {}
    virtual void leftOut(const std::vector<Text>& /*things*/) {}  // of what was pasted: see readTexts()

    // A key goes on behind the end of the document, or before its start. True: the owner shows another one, or has done
    // what else there was to do.
    virtual bool goesOn(bool /*forwards*/) { return false; }
};

struct EditorOptions {
    bool readOnly = false;  // the text; what can be typed into its fields stays so
    bool headerAndFooter = true, wordWrap = true, popMenu = true;
    bool toolBar = false, ruler = false, tabBar = false;
    bool returns = false, tabs = false, spaces = false;              // marks for them
    bool fieldNames = false, fields = false, pictureFrames = false;  // names in place of values; coloured fields
    bool metric = true;                                              // centimetres on the ruler, else inches
    Color background = white, fieldBackground = rgb(214, 228, 250);
    friend bool operator==(const EditorOptions&, const EditorOptions&) = default;
};

class DocumentEditor {
public:
    DocumentEditor(WindowHandle window, DocumentOwner& owner);
    ~DocumentEditor();
    DocumentEditor(const DocumentEditor&) = delete;
    DocumentEditor& operator=(const DocumentEditor&) = delete;

    // A message of the window. Nothing when it means nothing here.
    std::optional<std::intptr_t> handle(unsigned message, std::uintptr_t word, std::intptr_t value);

    // What is shown. A text that is set cannot be undone.
    const DocumentTexts& texts() const;
    void setText(DocumentPart part, Document text);
    const EditorOptions& options() const;
    void setOptions(const EditorOptions& options);
    void setPaper(const DocumentPaper& paper);
    void setZoom(int percent);
    void setPreview(bool preview);  // whole sheets with their margins
    void fieldsChanged();           // other values, another row: everything is asked again

    // Pages, counted from 0. They are the same on paper: see DocumentPages::draw.
    DocumentPages& pages();
    int shownPage() const;
    void showPage(int page);
    void paint(DeviceContext& device);  // as in the window

    // The current field: where the person types, or that another call chose. Its name is not given() when there is
    // none.
    Text currentField() const;
    bool goToField(std::u16string_view name);  // false: it is not in the text, or the one before does not let go
    bool goToNextField(bool forwards = true);  // that can be typed in; false behind the last one
    void goToNoField();                        // what was typed there is forgotten
    bool acceptField();                        // offers what was typed; false: it was refused
    bool isTyping() const;                     // in a field
    bool hasTyped() const;                     // something that was not accepted yet
    Text typedText() const;                    // as it is now, accepted or not
    void setTypedText(std::u16string_view text);
    void selectTyped(int start, int end);        // characters of the current field; an end below 0 is that of its text
    std::pair<int, int> typedSelection() const;  // where it began, and where the caret is

    // All that the pages show, header and footer once, as one text for people who hear it. Places count its characters.
    AccessibleText readAloud() const;
    void selectRead(int anchor, int caret);

    // The text as a person changes it, for menus and scripts of the owner
    Text selectedText() const;
    void insertField(std::u16string_view name);
    void changeCharacterStyle(const std::function<void(CharacterStyle&)>& change);
    void changeParagraphs(const std::function<void(ParagraphStyle&)>& change);
    CharacterStyle letters() const;  // at the caret
    const ParagraphStyle& paragraph() const;
    void goToPart(DocumentPart part);
    DocumentPart part() const;  // in which the person writes

    // What lies under a point of the window
    struct Pointed {
        DocumentPart part = DocumentPart::body;
        Text field;  // given: the point is on it
    };
    std::optional<Pointed> pointedAt(Point client);

private:
    struct State;
    std::shared_ptr<State> state_;
};
