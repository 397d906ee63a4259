// Interfaces by which expressions call subsystems of higher layers (docs/architecture.md). The ExprState of each
// instance points to the objects that implement them. Until a subsystem has registered its own, the defaults below
// apply. Rows count from 0.
#pragma once

#include "engine/model/instance.h"
#include "platform/values/number_text.h"

#include <optional>
#include <span>

struct AggregateEntry;  // engine/expr/aggregates.h
struct VX_EVAL_CONTEXT;

// The results of registered aggregates (engine/expr/aggregates.h).
struct ExprDataDelegate {
    virtual ~ExprDataDelegate() = default;
    virtual void bringUpToDate(VX_INSTANCE&) {}  // called before results are read; must be fast if nothing has changed
    // The result for the row of the context. If there is no such row in the primary buffer, running sums and aggregates
    // of groups are null.
    virtual Value result(const AggregateEntry&, const VX_EVAL_CONTEXT&) { return {}; }
};

// What expressions need from data entry, such as the current row, the text that is being typed, and message boxes.
struct ExprEditDelegate {
    virtual ~ExprEditDelegate() = default;
    virtual int currentRow(VX_INSTANCE&) { return -1; }  // -1 if there is no current row
    // Shows in a message box why an expression cannot be compiled.
    virtual void showMistake(VX_INSTANCE&, const Text& /*message*/) {}
    // Returns the text that is being validated. If there is none, returns the text in the edit.
    virtual Text textInEdit(VX_INSTANCE&) { return {}; }
    // How numbers are written in the text that textInEdit() returns.
    virtual NumberForm numbersInEdit(VX_INSTANCE&) { return NumberForm::typed; }
    // The text for an item: from the code table or the drop-down report of its column, otherwise its formatted value.
    // Edit masks are not applied.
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

// The state of the layout, for functions such as page() and pageCount().
struct PageFacts {
    bool savingText = false;          // vxSaveAsAsciiInstance() is saving the texts of the report
    bool applyingHtmlAction = false;  // a web page is being generated, even if no action of the user caused it
    bool writingXslFo = false;
    bool preview = false, printer = false;  // the medium of the layout; both are false for the screen
    // All rows have the same height, and the window is not high enough for one. So each row counts as a page.
    bool rowIsPage = false;
    // The report is nested, and vxNestEnterChild() has given it the rows that belong to one row of its parent.
    bool isActiveChild = false;
    int htmlRowsPerPage = 0, htmlFirstRow = 0;
    int pageHeight = 0;    // pixels for the rows of a page; 0 if unlimited
    int layoutHeight = 0;  // pixels; includes the summary
    // In the preview and on a printer: the page in view, from 0, counted since the last group that restarted the page
    // numbers.
    int paintedPage = 0;
    int lastPage = 0;  // the last page of the layout, from 0
    int pageAcross = 0, previewScroll = 0;
    int reportWidth = 0, contentWidth = 0;  // pixels
    bool hasSummary = false;                // the summary, below the last row, contains objects
};

// The position of a row. Pages count from 1, and are 0 if the row is not laid out.
struct RowPlace {
    int top = 0, height = 0;  // pixels
    int page = 0;             // the page number, counted since the last group that restarted the page numbers
    int absolutePage = 0;
    int heightInUnits = 0;
    std::optional<int> ownHeight;  // the height that was set for this row, in units of the report
};

struct ExprLayoutDelegate {
    virtual ~ExprLayoutDelegate() = default;
    virtual PageFacts facts(VX_INSTANCE&) { return {}; }
    virtual RowPlace placeOf(VX_INSTANCE&, int /*row*/) { return {}; }
    // The rows on the page that is being written to a file or a web page. A count of 0 means all rows.
    struct RowsOfText {
        int first = 0, count = 0;
    };
    // Returns std::nullopt unless a PagesOfText (engine/markup/object_text.h) exists for the report.
    virtual std::optional<RowsOfText> rowsOfTextPage(VX_INSTANCE&) { return {}; }
    // The groups with VX_GROUP::resetPageCount divide the report into parts. These functions return the last and the
    // first row of the part that contains `row`.
    virtual int endOfPageGroup(VX_INSTANCE&, int /*row*/) { return -1; }
    virtual int startOfPageGroup(VX_INSTANCE&, int /*row*/) { return -1; }
    // The number of pages up to the end of the row, counted since the page numbers were last restarted. On paper, pages
    // that contain only the summary count as pages of the last row.
    virtual std::optional<int> pagesUpTo(VX_INSTANCE&, int /*row*/) { return {}; }
    virtual std::optional<int> richTextPage(VX_INSTANCE&) { return {}; }
    virtual std::optional<int> richTextPageCount(VX_INSTANCE&) { return {}; }
    // When the print job began. std::nullopt if the report is not being printed.
    virtual std::optional<VX_DATETIME> printStart(VX_INSTANCE&) { return {}; }
};

// Functions that the program has registered for expressions. Arguments keep their types, and are not converted to
// texts.
struct ExprHostDelegate {
    enum class Found : std::uint8_t { yes, unknown, otherArguments };
    struct Signature {
        Found found = Found::unknown;
        ResultType result = ResultType::none;
    };
    virtual ~ExprHostDelegate() = default;
    virtual Signature find(std::u16string_view /*name*/, std::span<const ResultType> /*arguments*/) { return {}; }
    // Runs code of the program. Throws InstanceGone if that has destroyed a report that the current operation needs.
    virtual Value call(VX_INSTANCE&, std::u16string_view /*name*/, std::span<const Value> /*arguments*/) { return {}; }
};
