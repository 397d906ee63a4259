// The texts of objects, as web pages and exported documents show them.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/expr/delegates.h"
#include "engine/model/instance.h"

// Returns the text of an object for a row, and the colour from its display format. For a picture, the text is the name
// of its file. For other objects without a text it is empty. If several rows are side by side, the text is that of the
// row that the object shows.
DisplayText exportedText(VX_INSTANCE& instance, const VX_GOB& object, int row);

// Removes the "&" before the access key of a label. "&&" becomes "&", and "&nbsp;" becomes a non-breaking space.
Text withoutKeyMarks(const Text& label);

// Facts about the pages that are being written, for example which rows are on the page. As long as this object exists,
// expressions get these facts instead of those of the window.
class PagesOfText {
public:
    PagesOfText(VX_INSTANCE& instance, const PageFacts& facts);
    ~PagesOfText();
    PagesOfText(const PagesOfText&) = delete;
    PagesOfText& operator=(const PagesOfText&) = delete;

    // Sets the rows on the page that is being written.
    void setRows(int first, int count) { answers_.rows = {first, count}; }

private:
    struct Answers final : ExprLayoutDelegate {
        explicit Answers(const PageFacts& ofText) : given(ofText) {}
        PageFacts facts(VX_INSTANCE&) override { return given; }
        std::optional<RowsOfText> rowsOfTextPage(VX_INSTANCE&) override { return rows; }
        const PageFacts given;
        RowsOfText rows{given.htmlFirstRow, given.htmlRowsPerPage};
    } answers_;
    VX_INSTANCE& instance_;
    ExprLayoutDelegate* const before_;
};
