// The document of a rich text report, as the user sees and edits it. Other folders of the engine use richtext.h
// instead.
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
    DocumentEditor* editor() { return editor_.get(); }  // null without a window
    // Tells engine/edit whether the user has typed into the current field.
    void noteTyping();
    // Handles a message by which programs read and change rich text reports. Returns std::nullopt for any other
    // message.
    std::optional<std::intptr_t> answer(const Message& message);

    // For other parts of the engine: see RichTextView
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

    // Whether a field is being evaluated to show it in the document, not to print it. Its expressions may call the
    // program, which may do anything. Until it returns, the document must not be laid out again or painted.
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
    bool showPage(int page);  // false if the same page is still shown
    bool holdsTyped();
    bool hasFieldsToFill();
    int row();
    FieldLook lookOn(std::u16string_view field, int row, PageNumber page);
    DocumentPages& pagesWithoutWindow();

    VX_INSTANCE& instance_;
    ReportTexts source_;
    DocumentTexts texts_;  // used as long as there is no editor
    std::unique_ptr<DocumentPages> pages_;
    std::unique_ptr<DocumentEditor> editor_;

    std::optional<PageNumber> evaluated_;  // the page of the field that is being evaluated
    std::optional<int> evaluatedRow_;      // the row of that field
    // The selection in the typed text. It is kept here while the user cannot type in the field.
    std::pair<int, int> caret_ = {0, -1};
    bool isFollowing_ = false;  // the current item and the current field are being synchronized
    bool isOffering_ = false;   // the typed text is being accepted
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
