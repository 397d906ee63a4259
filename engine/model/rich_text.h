// Rich text reports: they have a document instead of bands, with fields that show the columns of a row.
//
// Each row has the same document; only the fields in it can differ. The texts first come from the definition, or from a
// file that it names. The user can change them.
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
    std::vector<std::unique_ptr<VX_GOB>> columns, computes;  // fields that the texts can contain
};

// Visits the objects in all bands, and the fields of a rich text report, which are in no band.
template <class Visit>
void forEachObjectAndField(VX_INSTANCE& instance, Visit visit) {
    forEachObject(instance, visit);
    if (!instance.richText) return;
    for (const auto* fields : {&instance.richText->columns, &instance.richText->computes})
        for (const auto& field : *fields) visit(*field);
}

// The documents of a rich text report, as other subsystems use them. engine/richtext implements this interface, and
// every live rich text report has such an object. Pages count from 0.
class RichTextView {
public:
    virtual ~RichTextView() = default;

    // Stores the texts in RichTextSettings, as the user has changed them. Call it before you read them there.
    virtual void storeTexts() = 0;
    struct Fault {
        std::u16string_view attribute;
        Text reason;
    };
    // Returns what the report cannot show of its texts, such as fields that it does not have.
    virtual std::vector<Fault> faults() = 0;
    virtual void bringUpToDate() = 0;  // call it after settings, values or the size of the window have changed

    // Pages of the document for the current row
    struct Page {
        int number = 0, count = 1;
    };
    virtual Page page() = 0;                        // the visible page, or the one whose fields are being evaluated
    virtual std::optional<int> evaluatedRow() = 0;  // the row whose fields are being evaluated, if any
    // Turns pages of the document in the window. After its last page, goes on to the next row, and before its first
    // page to the previous row. Returns false if there is no such row.
    virtual bool turnPage(int by) = 0;
    virtual void paint(DeviceContext& device) = 0;  // as the window shows it

    // The printed documents of all rows, one after the other
    struct PrintedPages {
        virtual ~PrintedPages() = default;
        virtual int count() = 0;
        virtual int inView() = 0;  // the page that the window shows
        virtual void draw(int page, DeviceContext& device) = 0;
    };
    virtual std::unique_ptr<PrintedPages> print(const DeviceTraits& printer) = 0;

    // Fields. The text that the user types is not in the row until it is accepted.
    virtual bool shows(const VX_GOB& field) = 0;
    virtual void onCurrentItemChanged() = 0;
    // Returns false if the typed text was not accepted, and std::nullopt if the document has none to accept or is
    // already accepting it.
    virtual std::optional<bool> accept() = 0;
    virtual std::optional<Text> typedText() = 0;
    virtual bool type(const Text& text) = 0;
    virtual std::pair<int, int> selectionInField() = 0;  // where the selection began, and the position of the caret
    virtual void selectInField(int start, int end) = 0;

    struct Pointed {
        VX_BAND* band = nullptr;
        VX_GOB* field = nullptr;
    };
    virtual Pointed pointedAt(Point client) = 0;
};
