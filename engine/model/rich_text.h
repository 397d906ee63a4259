// Reports of rich text: a document in place of bands, with fields that show the columns of a row.
//
// Each row shows the same document; only what its fields say differs. The texts are those of the definition until
// people change them.
#pragma once

#include "engine/model/instance.h"
#include "platform/draw/geometry.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

class DeviceContext;
struct DeviceTraits;

struct RichTextOptions {
    int backColor = 0x40000000, inputFieldBackColor = 0x40000000;
    bool headerFooter = true, popMenu = true, wordWrap = true;
    bool readOnly = false, tabBar = false, toolBar = false, rulerBar = false, tabsVisible = false;
    bool returnsVisible = false, spacesVisible = false, inputFieldNamesVisible = false, inputFieldsVisible = false;
    bool pictureFrame = false;
};
struct RichTextSettings : RichTextOptions {
    Text detailText, headerText, footerText, initialFile;
    std::vector<std::unique_ptr<VX_GOB>> columns, computes;  // fields within the text
};

template <class Visit>  // also the fields of a rich text, which stand in no band
void forEachObjectAndField(VX_INSTANCE& instance, Visit visit) {
    forEachObject(instance, visit);
    if (!instance.richText) return;
    for (const auto* fields : {&instance.richText->columns, &instance.richText->computes})
        for (const auto& field : *fields) visit(*field);
}

// What other rooms ask of the documents and tell them; engine/richtext answers. Every live report of rich text has one.
// Pages count from 0.
class RichTextView {
public:
    virtual ~RichTextView() = default;

    virtual void storeTexts() = 0;  // as people changed them: to be called before the settings are read
    struct Fault {
        std::u16string_view attribute;
        Text reason;
    };
    virtual std::vector<Fault> faults() = 0;  // fields that the report does not have, and what letters cannot show
    virtual void bringUpToDate() = 0;         // settings, values or the size of the window are others now

    // Pages of the document that the current row has
    struct Page {
        int number = 0, count = 1;
    };
    virtual Page page() = 0;                        // in view, or the one whose fields are being evaluated
    virtual std::optional<int> evaluatedRow() = 0;  // whose letter that is; nothing in between
    virtual bool turnPage(int by) = 0;              // on into the letter of the next row; false behind the last one
    virtual void paint(DeviceContext& device) = 0;  // as the window shows it

    // The documents of all rows on paper, one behind the other
    struct PrintedPages {
        virtual ~PrintedPages() = default;
        virtual int count() = 0;
        virtual int inView() = 0;  // of the window
        virtual void draw(int page, DeviceContext& device) = 0;
    };
    virtual std::unique_ptr<PrintedPages> print(const DeviceTraits& printer) = 0;

    // Fields. What is typed into one stands in the document until it is accepted.
    virtual bool shows(const VX_GOB& field) = 0;
    virtual void onCurrentItemChanged() = 0;   // another row or field
    virtual std::optional<bool> accept() = 0;  // false: it was refused; nothing where nobody can type
    virtual std::optional<Text> typedText() = 0;
    virtual bool type(const Text& text) = 0;
    virtual std::pair<int, int> selectionInField() = 0;  // where it began, and where the caret is
    virtual void selectInField(int start, int end) = 0;

    struct Pointed {
        VX_BAND* band = nullptr;
        VX_GOB* field = nullptr;
    };
    virtual Pointed pointedAt(Point client) = 0;
};
