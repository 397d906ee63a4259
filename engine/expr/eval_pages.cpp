// Evaluates the functions for page numbers and row heights. Page numbers on web pages follow from the number of rows on
// each page. Most other numbers come from the layout.
#include "engine/expr/node.h"
#include "engine/expr/operands.h"
#include "engine/expr/symbols.h"
#include "engine/model/settings.h"

#include <algorithm>
#include <cmath>

namespace {

struct Pages {
    explicit Pages(VX_EVAL_CONTEXT& ofContext)
        : context(ofContext),
          instance(ofContext.instance),
          answers(*exprState(instance).pages),
          facts(answers.facts(instance)),
          rowCount(primaryRowCount(ofContext)) {}

    bool onPaper() const { return facts.preview || facts.printer; }
    bool restartsByGroup() const {
        return rowCount > 0 && facts.pageHeight > 0 &&
               std::ranges::any_of(instance.groups, [](const auto& group) { return group->resetPageCount; });
    }
    // Converts newspaper columns to pages. Each newspaper column counts as a page in the layout, but several of them
    // are printed on one page.
    int ofColumns(int pages) const {
        const int columns = instance.print.columns;
        return columns > 1 ? std::max(1, (pages + columns - 1) / columns) : pages;
    }
    // Returns the number of the page on which a row is. `page` is the page number from the layout, or 0 if the row is
    // not laid out.
    int numbered(const RowPlace& place, int page, int further = 1) const {
        return page != 0 ? page : place.top / facts.pageHeight + further;
    }
    bool hasHtmlPages() const { return facts.htmlRowsPerPage > 0; }

    VX_EVAL_CONTEXT& context;
    VX_INSTANCE& instance;
    ExprLayoutDelegate& answers;
    const PageFacts facts;
    const int rowCount;
};

int countOnPaper(const Pages& pages, int groupEnd) {
    if (groupEnd < 0) return pages.ofColumns(pages.facts.lastPage + 1);
    return pages.ofColumns(pages.answers.pagesUpTo(pages.instance, groupEnd).value_or(1));
}

int countOnScreen(const Pages& pages, int groupEnd) {
    if (pages.rowCount == 0 || pages.facts.pageHeight <= 0) return 1;
    const RowPlace last = pages.answers.placeOf(pages.instance, groupEnd >= 0 ? groupEnd : pages.rowCount - 1);
    if (last.page != 0 || groupEnd >= 0 || !pages.facts.hasSummary) return pages.numbered(last, last.page);
    return pages.facts.layoutHeight / pages.facts.pageHeight + 1;
}

int pageCount(const Pages& pages) {
    const PageFacts& facts = pages.facts;
    if (facts.savingText) return 1;
    if (facts.applyingHtmlAction)
        return pages.rowCount > 0 && pages.hasHtmlPages()
                   ? (pages.rowCount + facts.htmlRowsPerPage - 1) / facts.htmlRowsPerPage
                   : 1;
    if (facts.writingXslFo)
        return pages.rowCount > 0 ? std::max(1, pages.answers.placeOf(pages.instance, pages.rowCount - 1).page) : 1;
    if (pages.instance.processing == Processing::richText)
        return pages.answers.richTextPageCount(pages.instance).value_or(1);

    int groupEnd = -1;
    if (pages.restartsByGroup()) {
        groupEnd = pages.answers.endOfPageGroup(pages.instance, std::max(0, pages.context.row));
        if (groupEnd < 0) groupEnd = pages.rowCount - 1;
    }
    if (pages.onPaper()) return countOnPaper(pages, groupEnd);
    if (facts.rowIsPage) return pages.rowCount;
    return countOnScreen(pages, groupEnd);
}

int pageOnPaper(const Pages& pages) {
    const PageFacts& facts = pages.facts;
    if (pages.context.row < 0 && pages.rowCount == 0) return 1;
    if (pages.instance.detail.heightAutosize && !facts.isActiveChild) return pages.ofColumns(facts.paintedPage + 1);
    return pages.ofColumns(pages.answers.placeOf(pages.instance, pages.context.row).page);
}

int pageOnScreen(const Pages& pages) {
    const int row = pages.context.row;
    if (pages.facts.rowIsPage) return pages.instance.evaluationRow() + 1;
    if (row < 0 || row >= pages.rowCount || pages.facts.pageHeight <= 0) return 1;
    const RowPlace place = pages.answers.placeOf(pages.instance, row);
    const bool isBehindLastRow = row == pages.rowCount - 1 && pages.instance.evaluationRow() == pages.rowCount;
    return pages.numbered(place, place.page, isBehindLastRow ? 2 : 1);
}

// Converts a page number that counts from the last group that restarted the page numbers. The result is the number
// among all pages of the report.
int absolutePage(const Pages& pages, int page) {
    if (pages.context.row < 0 || pages.context.row >= pages.rowCount) return page;
    const int start = std::max(0, pages.answers.startOfPageGroup(pages.instance, pages.context.row));
    // With several newspaper columns, a group can begin in the middle of a page. Then the number of pages before the
    // group cannot simply be added, as at the end of this function. So use the page that the layout has for the row,
    // counted from the beginning of the report.
    if (start > 0 && pages.onPaper() && pages.instance.print.columns > 1)
        return pages.ofColumns(pages.answers.placeOf(pages.instance, pages.context.row).absolutePage);
    const RowPlace place = pages.answers.placeOf(pages.instance, start);
    // If the first row of the group continues on a later page, `absolutePage` and `page` may both be the numbers of
    // that later page. Then both are too large by the same amount, so their difference is still the number of pages
    // before the group.
    const int pagesBefore = place.absolutePage - place.page;
    return page + std::max(0, pagesBefore);
}

int widthInPages(const Pages& pages) {
    const bool isOneWide = pages.instance.print.columns > 1 || pages.instance.processing == Processing::label;
    if (isOneWide || pages.facts.contentWidth <= 0) return 1;
    return std::max(1, (pages.facts.reportWidth + pages.facts.contentWidth - 1) / pages.facts.contentWidth);
}

}  // namespace

double vxPageCount(VX_EVAL_CONTEXT& context) { return pageCount(Pages(context)); }

double vxPageNumber(VX_EVAL_CONTEXT& context, bool absolute) {
    const Pages pages(context);
    const PageFacts& facts = pages.facts;
    if (facts.savingText) return 1;
    // If the last web page would be short, it can begin earlier and repeat rows of the page before. Its first row is
    // then still within the range of the page before, so the page number must be rounded up.
    if (facts.applyingHtmlAction) {
        const int size = facts.htmlRowsPerPage;
        return pages.hasHtmlPages() ? (facts.htmlFirstRow + size - 1) / size + 1 : 1;
    }
    if (pages.instance.processing == Processing::richText)
        return pages.answers.richTextPage(pages.instance).value_or(1);

    int page = pages.onPaper() ? pageOnPaper(pages) : pageOnScreen(pages);
    page = std::max(1, std::min(page, pageCount(pages)));
    return absolute ? absolutePage(pages, page) : page;
}

double vxPageCountAcross(VX_EVAL_CONTEXT& context) {
    const Pages pages(context);
    if (pages.facts.savingText || pages.facts.applyingHtmlAction || !pages.onPaper()) return 1;
    return widthInPages(pages);
}

double vxPageAcross(VX_EVAL_CONTEXT& context) {
    const Pages pages(context);
    const PageFacts& facts = pages.facts;
    if (facts.savingText || facts.applyingHtmlAction) return 1;
    if (!facts.preview) return facts.printer ? facts.pageAcross + 1 : 1;
    return widthInPages(pages) > 1 ? facts.previewScroll / facts.contentWidth + 1 : 1;
}

double evalRowHeight(VX_EVAL_CONTEXT& context) {
    if (context.row < 0 || context.row >= primaryRowCount(context)) return nullNumber;
    const RowPlace place = exprState(context.instance).pages->placeOf(context.instance, context.row);
    if (place.ownHeight) return *place.ownHeight;
    return context.instance.detail.heightAutosize ? place.heightInUnits : context.instance.detail.height;
}
