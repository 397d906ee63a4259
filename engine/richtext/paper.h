// The paper of rich text reports. Lines usually break as they do on paper, wherever the text is shown.
#pragma once

#include "engine/model/rich_text.h"
#include "platform/draw/surface.h"
#include "platform/richtext/pages.h"

#include <functional>
#include <vector>

DocumentPaper paperOn(VX_INSTANCE& instance, const DeviceTraits& printer);
DocumentPaper paperOf(VX_INSTANCE& instance);  // with the print settings of the report

DocumentFormat formatOnPaper(VX_INSTANCE& instance, const DocumentPaper& paper);

// The printed documents of all rows. Each begins on a new sheet. Without rows there is one document, in which the
// fields for columns are empty.
class PrintedDocuments final : public RichTextView::PrintedPages, private DocumentFields {
public:
    using LookOfField = std::function<FieldLook(std::u16string_view field, int row, PageNumber page)>;
    struct PageInView {
        int row = 0, page = 0;
    };
    PrintedDocuments(VX_INSTANCE& instance, const DocumentTexts& texts, const DeviceTraits& printer, LookOfField look,
                     PageInView inView);
    int count() override { return ends_.back(); }
    int inView() override { return firstOf(inView_.row) + inView_.page; }
    void draw(int page, DeviceContext& device) override;

private:
    FieldLook lookOf(std::u16string_view name, PageNumber page) override { return look_(name, row_, page); }
    int firstOf(int row) const { return row > 0 ? ends_[row - 1] : 0; }
    void show(int row);

    const DocumentTexts texts_;
    const DocumentFormat format_;
    const LookOfField look_;
    const PageInView inView_;
    DocumentPages pages_{*this};
    int row_ = 0;            // the row whose document is laid out now
    std::vector<int> ends_;  // how many pages there are up to the end of each document
};
