// The document of a report as people see and change it. Only files of this room look here.
#pragma once

#include "engine/model/instance.h"
#include "engine/richtext/paper.h"
#include "engine/richtext/texts.h"
#include "engine/rows/rows.h"
#include "platform/richtext/editor.h"

#include <memory>

struct Message;  // engine/window

class ReportDocument final : public RichTextView, public DocumentOwner {
public:
    explicit ReportDocument(VX_INSTANCE& instance) : instance_(instance) {}

    void showIn(WindowHandle window);
    DocumentEditor* editor() { return editor_.get(); }  // null: it is in no window
    void noteTyping();                                  // for the edit room, which knows nothing of the editor
    std::optional<std::intptr_t> answer(const Message& message);  // of those that only such a window knows

    // For other rooms
    void storeTexts() override;
    std::vector<Fault> faults() override;
    void bringUpToDate() override;
    Page page() override;
    std::optional<int> evaluatedRow() override { return evaluatedRow_; }
    bool turnPage(int by) override;
    void paint(DeviceContext& device) override;
    std::unique_ptr<PrintedPages> print(const DeviceTraits& printer) override;
    bool shows(const VX_GOB& field) override;
    void onCurrentItemChanged() override;
    std::optional<bool> accept() override;
    std::optional<Text> typedText() override;
    bool type(const Text& text) override;
    std::pair<int, int> selectionInField() override;
    void selectInField(int start, int end) override;
    Pointed pointedAt(Point client) override;

    // An expression may call the program, and the program anything. What would lay the document out again or paint it
    // waits while the document asks for a field in the middle of its layout.
    bool isAsking() const { return isAsking_; }
    void paintLater() { isPaintedLater_ = true; }

    // For the editor
    FieldLook lookOf(std::u16string_view field, PageNumber page) override;
    Text textToEdit(std::u16string_view field) override;
    bool takeTyped(std::u16string_view field, const Text& text) override;
    void currentFieldChanged() override;
    std::vector<Text> fieldsToInsert() override;
    void textChanged(DocumentPart part) override;
    void leftOut(const std::vector<Text>& things) override;
    bool goesOn(bool forwards) override;

private:
    const DocumentTexts& texts() const { return editor_ ? editor_->texts() : texts_; }
    void readTexts();
    void readSettings();
    void chooseBars();
    EditorOptions options() const;
    const DocumentPaper& paper();
    int zoomThatFits();
    bool showPage(int page);  // false where it is shown already
    bool holdsTyped();
    bool hasFieldsToFill();
    int row();
    FieldLook lookOn(std::u16string_view field, int row, PageNumber page);
    DocumentPages& pagesWithoutWindow();

    VX_INSTANCE& instance_;
    ReportTexts source_;
    DocumentTexts texts_;  // without an editor
    std::unique_ptr<DocumentPages> pages_;
    std::unique_ptr<DocumentEditor> editor_;

    std::optional<PageNumber> evaluated_;  // the page of the field that is being evaluated,
    std::optional<int> evaluatedRow_;      // and the row of its letter
    std::pair<int, int> caret_ = {0, -1};  // and what was selected, while a typed text waits until it is seen again
    bool isFollowing_ = false;             // the current item and the current field find each other
    bool isOffering_ = false;              // what was typed, to the report
    bool isAsking_ = false, isItemLate_ = false, isPaintedLater_ = false;

    struct FoundPaper {
        PrintSettings from;
        DisplayUnits units = DisplayUnits::own;
        DocumentPaper paper;
    };
    std::optional<FoundPaper> paper_;
    int zoom_ = 100;
    bool isPreview_ = false;
};
