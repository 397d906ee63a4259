// What expressions ask of higher rooms. Each room derives from the class that concerns it and puts one object of it
// into the ExprState of an instance; until then the answers are "nothing there".
#pragma once

#include "engine/model/instance.h"
#include "platform/values/number_text.h"

#include <optional>
#include <span>

struct AggregateEntry;  // engine/expr/aggregates.h
struct VX_EVAL_CONTEXT;

// Results of the registered aggregates: the rows room.
struct ExprDataDelegate {
    virtual ~ExprDataDelegate() = default;
    virtual void bringUpToDate(VX_INSTANCE&) {}  // before results are read; cheap when nothing changed
    // The result for the context's row; null outside the rows.
    virtual Value result(const AggregateEntry&, const VX_EVAL_CONTEXT&) { return {}; }
};

// The row and the text that a person is working on: the window.
struct ExprEditDelegate {
    virtual ~ExprEditDelegate() = default;
    virtual int currentRow(VX_INSTANCE&) { return -1; }                 // -1 for none
    virtual void showMistake(VX_INSTANCE&, const Text& /*message*/) {}  // of an expression, in a message box
    virtual Text textInEdit(VX_INSTANCE&) { return {}; }  // the text being validated, else that of the current edit
    virtual NumberForm numbersInEdit(VX_INSTANCE&) { return NumberForm::typed; }  // who wrote this text
    // As the column's edit style shows it: the display text of its code table, of a drop-down report, or formatted.
    virtual Text itemText(VX_INSTANCE&, int /*row*/, int /*column*/) { return {}; }
};

struct ExprPropsDelegate {
    virtual ~ExprPropsDelegate() = default;
    virtual Text describe(VX_INSTANCE&, std::u16string_view /*request*/) { return {}; }
};

struct ExprCrosstabDelegate {
    virtual ~ExprCrosstabDelegate() = default;
    virtual bool isValue(VX_INSTANCE&, int /*column*/, int /*value*/) { return false; }
    virtual bool matchesKey(VX_INSTANCE&, int /*column*/, int /*value*/, int /*level*/, const Text& /*key*/) {
        return false;
    }
};

// Where rows and pages lie, for the functions about pages. Rows count from 0, pages from 1; 0 is "not known".
struct PageFacts {
    bool savingText = false;          // rows are being saved as delimited text
    bool applyingHtmlAction = false;  // an action posted back from a generated page
    bool writingXslFo = false;
    bool preview = false, printer = false;  // what the rows are laid out for
    bool rowIsPage = false;                 // nested children are being painted: each row counts as a page
    bool isActiveChild = false;             // a nested child that is entered for a row of its parent
    int htmlRowsPerPage = 0, htmlFirstRow = 0;
    int pageHeight = 0;    // pixels; 0 when there are no pages
    int layoutHeight = 0;  // over which the screen scrolls
    int paintedPage = 0;   // from 0
    int lastPage = 0;      // of the layout, from 0
    int pageAcross = 0, previewScroll = 0;
    int reportWidth = 0, contentWidth = 0;  // pixels
    bool hasSummary = false;                // objects below the last row
};

struct RowPlace {
    int top = 0, height = 0;  // pixels
    int page = 0;             // in its group, when the group restarts the count
    int absolutePage = 0;
    int heightInUnits = 0;         // the height in units of the report
    std::optional<int> ownHeight;  // units of the report
};

struct ExprLayoutDelegate {
    virtual ~ExprLayoutDelegate() = default;
    virtual PageFacts facts(VX_INSTANCE&) { return {}; }
    virtual RowPlace placeOf(VX_INSTANCE&, int /*row*/) { return {}; }
    // On the page of the text that is being written, no count for all; nothing while none is
    struct RowsOfText {
        int first = 0, count = 0;
    };
    virtual std::optional<RowsOfText> rowsOfTextPage(VX_INSTANCE&) { return {}; }
    // Groups that restart the page count: the last row of the one around a row, and its first; -1 when there is none.
    virtual int endOfPageGroup(VX_INSTANCE&, int /*row*/) { return -1; }
    virtual int startOfPageGroup(VX_INSTANCE&, int /*row*/) { return -1; }
    // Pages up to the end of the page-table entry that holds the row.
    virtual std::optional<int> pagesUpTo(VX_INSTANCE&, int /*row*/) { return {}; }
    virtual std::optional<int> richTextPage(VX_INSTANCE&) { return {}; }
    virtual std::optional<int> richTextPageCount(VX_INSTANCE&) { return {}; }
    virtual std::optional<VX_DATETIME> printStart(VX_INSTANCE&) { return {}; }  // while laid out for the printer
};

// Functions that the host registered for expressions. Arguments travel as typed values, never as text.
struct ExprHostDelegate {
    enum class Found : std::uint8_t { yes, unknown, otherArguments };
    struct Signature {
        Found found = Found::unknown;
        ResultType result = ResultType::none;
    };
    virtual ~ExprHostDelegate() = default;
    virtual Signature find(std::u16string_view /*name*/, std::span<const ResultType> /*arguments*/) { return {}; }
    // Runs code of the host: throws InstanceGone when it destroyed what the operation pinned.
    virtual Value call(VX_INSTANCE&, std::u16string_view /*name*/, std::span<const Value> /*arguments*/) { return {}; }
};
