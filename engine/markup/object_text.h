// What texts made from a report show of its objects.
#pragma once

#include "engine/expr/attr_value.h"
#include "engine/expr/delegates.h"
#include "engine/model/instance.h"

// The text of an object for a row, and the colour that its format picks. Pictures have the name of their file, objects
// without words nothing. Of several rows that stand side by side each object shows its own.
DisplayText exportedText(VX_INSTANCE& instance, const VX_GOB& object, int row);

// Labels mark the letter of a key with "&", and a "&" itself with two. "&nbsp;" is a blank that holds words together.
Text withoutKeyMarks(const Text& label);

// What expressions learn of pages while this lives: nothing but that a text is being written.
class PagesOfText {
public:
    PagesOfText(VX_INSTANCE& instance, const PageFacts& facts);
    ~PagesOfText();
    PagesOfText(const PagesOfText&) = delete;
    PagesOfText& operator=(const PagesOfText&) = delete;

    void setRows(int first, int count) { answers_.rows = {first, count}; }  // on the page that is written now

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
