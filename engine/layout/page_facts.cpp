// Provides expressions with facts about pages and the heights of rows.
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/expr/delegates.h"
#include "engine/layout/paper.h"
#include "engine/layout/state.h"
#include "engine/model/rich_text.h"
#include "engine/model/units.h"
#include "platform/values/date_time.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace {

// The number of the page in view, from 0. It is counted from the last group that restarted the page numbers.
int pageInView(RowGeometry& rows) {
    const int page = rows.target.scroll.page;
    const RowLine line = rows.lineOf(rows.page(page).firstRow);
    return line.exists() ? std::max(0, page - line.page + line.pageInGroup) : 0;
}

// Returns how many pages a line needs. A line is one row, several rows side by side, or a sheet of labels. It can be
// higher than a page. On paper, if the report ends with pages that contain only the summary, these count as pages of
// the last line.
int pagesOf(RowGeometry& rows, const RowLine& line) {
    const bool isLast = line.last + 1 == rows.rowCount() && rows.target.isPaper();
    return isLast ? std::max(line.pages, rows.pageCount() - line.page) : line.pages;
}

template <class Visit>
void forEachRestartingLevel(VX_INSTANCE& instance, Visit visit) {
    const std::vector<std::vector<int>>& levels = groupsOf(instance).firstRows;
    for (std::size_t level = 0; level < levels.size(); ++level)
        if (instance.groups[level]->resetPageCount) visit(levels[level]);
}

struct ExprLayoutDelegateImpl final : ExprLayoutDelegate {
    PageFacts facts(VX_INSTANCE& instance) override {
        RowGeometry& rows = geometryOf(instance);
        if (rows.isLayingOut()) return {};
        const LayoutTarget& target = rows.target;
        const PagesAcross across = vxGetHorizontalExtent(instance);
        PageFacts facts;
        facts.preview = target.kind == Medium::preview;
        facts.printer = target.kind == Medium::printer;
        facts.rowIsPage = rows.showsPartOfRow();
        facts.isActiveChild = isNestedChild(instance) && instance.nest->entered;
        facts.pageHeight = rows.pageHeight();
        facts.layoutHeight = rows.totalHeight();
        facts.lastPage = rows.pageCount() - 1;
        if (target.isPaper()) facts.paintedPage = pageInView(rows);
        facts.previewScroll = target.scroll.pageLeft;
        facts.pageAcross = across.pageWidth > 0 ? target.scroll.pageLeft / across.pageWidth : 0;
        facts.reportWidth = across.reportWidth;
        facts.contentWidth = across.pageWidth;
        facts.hasSummary = !instance.summary.objects.empty();
        return facts;
    }

    RowPlace placeOf(VX_INSTANCE& instance, int row) override {
        RowGeometry& rows = geometryOf(instance);
        const RowLine line = rows.settledLineOf(row);
        if (rows.isLayingOut() || !line.exists()) return {};
        RowPlace place;
        place.top = line.top;
        place.height = line.height;
        place.page = line.pageInGroup + 1;
        place.absolutePage = line.page + 1;
        // If the page in view is a further page of the row (see pagesOf()), the row counts as a row of this page.
        const int further = rows.target.scroll.page - line.page;
        if (rows.target.isPaper() && further > 0 && further < pagesOf(rows, line)) {
            place.page += further;
            place.absolutePage += further;
        }
        place.heightInUnits = vxPixelsToUnitsY(instance, line.height);
        const auto& own = instance.rows.view->ownHeights;
        const auto given = own.find(instance.rows.set->rows()[row]);
        if (given != own.end()) place.ownHeight = given->second;
        return place;
    }

    int endOfPageGroup(VX_INSTANCE& instance, int row) override {
        int next = instance.rows.set->count();
        forEachRestartingLevel(instance, [&](const std::vector<int>& firstRows) {
            const auto behind = std::ranges::upper_bound(firstRows, row);
            if (behind != firstRows.end()) next = std::min(next, *behind);
        });
        return next - 1;
    }
    int startOfPageGroup(VX_INSTANCE& instance, int row) override {
        int start = 0;
        forEachRestartingLevel(instance, [&](const std::vector<int>& firstRows) {
            const auto behind = std::ranges::upper_bound(firstRows, row);
            if (behind != firstRows.begin()) start = std::max(start, *std::prev(behind));
        });
        return start;
    }

    std::optional<int> pagesUpTo(VX_INSTANCE& instance, int row) override {
        RowGeometry& rows = geometryOf(instance);
        const RowLine line = rows.settledLineOf(row);
        return line.exists() ? std::optional(line.pageInGroup + pagesOf(rows, line)) : std::nullopt;
    }

    std::optional<int> richTextPage(VX_INSTANCE& instance) override {
        return instance.richTextView ? std::optional(instance.richTextView->page().number + 1) : std::nullopt;
    }
    std::optional<int> richTextPageCount(VX_INSTANCE& instance) override {
        return instance.richTextView ? std::optional(instance.richTextView->page().count) : std::nullopt;
    }

    std::optional<VX_DATETIME> printStart(VX_INSTANCE& instance) override {
        if (isNestedChild(instance)) return printStart(*instance.nest->parent);
        const VX_DATETIME& start = targetOf(instance).jobStart;
        return hasDate(start) ? std::optional(start) : std::nullopt;
    }
};

}  // namespace

ExprLayoutDelegate& exprLayoutDelegate() {
    static ExprLayoutDelegateImpl answers;
    return answers;
}
