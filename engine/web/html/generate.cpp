/*
 * Turns a report into the HTML of a page by one of three ways. A composite report is taken apart
 * and each report in it goes through vxGenerateHTMLTable() again; a report with named objects is
 * drawn by a renderer; the rest become a plain table of their columns. The settings are built
 * first, adjusted to the options, and then handed over to the renderer, so they have to be
 * complete by then. Forms skip the choice and always use a renderer.
 */
#include "engine/web/html/generate.h"

#include "engine/data/data.h"
#include "engine/data/nest.h"
#include "engine/items/item_text.h"
#include "engine/layout/objects.h"
#include "engine/layout/text_renderer.h"
#include "engine/markup/object_text.h"
#include "engine/model/embedded.h"
#include "engine/web/html/layouts.h"
#include "platform/windows/controls.h"

#include <algorithm>
#include <iterator>

bool placesObjects(const VX_INSTANCE& instance, bool withGraph) {
    constexpr Processing others[] = {Processing::composite, Processing::ole, Processing::richText};
    if (instance.objectNames.empty() || (instance.processing == Processing::graph && !withGraph)) return false;
    return std::ranges::find(others, instance.processing) == std::end(others);
}

std::u16string renderPage(CvxTextRenderer& renderer, VX_INSTANCE& instance, int pageSize) {
    const WebPage& ofReport = pageOf(instance);
    // Computed in 64 bits and then cut to 2^30, so that a huge page size cannot overflow. A page
    // of 20 with 3 rows side by side holds 60 rows.
    const std::int64_t size = std::int64_t{pageSize} * std::max(1, instance.rowsPerDetail);
    const int rows = pageSize > 0 && ofReport.rowsShown > 0 ? ofReport.rowsShown
                                                            : static_cast<int>(std::min<std::int64_t>(size, 1 << 30));
    // This and the row walk stay in force until the function returns, so they have to be set up
    // before the driver runs.
    const PagesOfText pages(
        instance,
        {.applyingHtmlAction = true, .htmlRowsPerPage = rows, .htmlFirstRow = pageSize > 0 ? ofReport.firstRow : 0});
    const RowWalk walk(instance);
    std::u16string page;
    vxTextRenderDriverRun(renderer, instance, page, {.breaksPages = false});
    return page;
}

namespace {

// Goes from the most demanding layout to the plainest. Only the table renderer, which is left for
// browsers without HTML 4.0, receives the range of columns.
std::unique_ptr<CvxTextRenderer> rendererFor(VX_INSTANCE& instance, std::unique_ptr<CvxHTMLGenArgs> args,
                                             ColumnRange columns) {
    if (args->gridLayout && args->html40 && columnsHaveTables(instance))
        return makeEnhancedGridRenderer(std::move(args));
    if (args->gridLayout) return makeGridRenderer(std::move(args));
    if (args->html40) return makeAbsPositionRenderer(std::move(args));
    return makeTableRenderer(std::move(args), columns);
}

std::u16string render(VX_INSTANCE& instance, std::unique_ptr<CvxHTMLGenArgs> args, ColumnRange columns = {}) {
    // Has to be read before the settings are moved into the renderer.
    const int pageSize = args->webOrvex ? args->pageSize : 0;
    return renderPage(*rendererFor(instance, std::move(args), columns), instance, pageSize);
}

std::u16string_view headingOf(const VX_COLUMN_DESC& column) {
    if (!column.name.empty()) return column.name;
    const std::u16string_view whole = column.databaseName;
    // Takes the part after the last dot: dbo.fruit.name gives name. Without a dot, rfind() returns
    // npos, and adding 1 wraps to 0, which keeps the whole name.
    return whole.substr(whole.rfind(u'.') + 1);
}

// Writes a table of all columns, for reports for which placesObjects() returns false.
std::u16string WriteDataTable(VX_INSTANCE& instance, LongText* rows) {
    CvxHTML32 writer(CvxWebGenArgs{});
    writer.gatherIn(rows);
    const VX_TABLE& table = *instance.table;
    writer.WriteTableStart({.hasBorder = true}, nullptr);
    writer.WriteRowStart();
    for (const VX_COLUMN_DESC& column : table.columns) {
        if (column.isDestroyed) continue;
        writer.WriteHeaderCellStart({}, nullptr);
        writer.WriteText(headingOf(column));
        writer.WriteHeaderCellEnd();
    }
    writer.WriteRowEnd();
    for (int row = 0; row < instance.rows.set->count(); ++row) {
        writer.WriteRowStart();
        for (int column = 1; column <= table.columnCount(); ++column) {
            // The heading row skips the same columns; otherwise the cells would stand under the
            // wrong headings.
            if (table.column(column).isDestroyed) continue;
            writer.WriteCellStart({}, nullptr);
            Text text = vxItemDisplayText(instance, row, column).text;
            // Replaces each character by a mark, so the length of the password still shows.
            if (isPassword(instance, column)) text = Text(std::u16string(text.size(), passwordMark));
            writer.WriteText(text);
            writer.WriteCellEnd();
        }
        writer.WriteRowEnd();
        // Hands over the finished row, so that a long table need not pile up in the writer.
        writer.passOn();
    }
    writer.WriteTableEnd();
    std::u16string page;
    writer.TakeText(page);
    return page;
}

// Writes the reports of a composite report, one below the other.
std::u16string reportsWithin(VX_INSTANCE& instance, PageOptions options) {
    std::vector<const VX_GOB_REPORT*> reports;
    // isShown() can evaluate expressions, and these may run code that removes objects. So use an index, and read size()
    // again each time.
    for (std::size_t i = 0; i < instance.detail.objects.size(); ++i)
        if (const auto* report = as<VX_GOB_REPORT>(instance.detail.objects[i].get());
            report && isShown(instance, *report))
            reports.push_back(report);
    // The text of every report has to land in the returned body, one after the other, and not in
    // the separate text for rows.
    options.rows = nullptr;
    options.noInputForm = true;
    std::u16string body;
    for (const VX_GOB_REPORT* report : reports) {
        vxNestCreateChild(instance, *report, 0);
        checkPinned();
        // A report that cannot be entered is left out, and the others still follow.
        if (const EnteredChild child(instance, *report, 0); child) body += vxGenerateHTMLTable(*child, options).body;
        checkPinned();
    }
    return body;
}

}  // namespace

PageParts vxGenerateHTMLTable(VX_INSTANCE& instance, PageOptions options) {
    bringRowsUpToDate(instance);
    PageParts parts;
    auto args = std::make_unique<CvxHTMLGenArgs>(instance);
    // Comes before the test below, so a plain page gets a title even if the report is set up as a
    // web report.
    if (options.plainPage) args->webOrvex = false;
    if (options.noInputForm) args->inputForm = false;
    if (options.allRows) args->pageSize = 0;
    if (!args->webOrvex) {
        parts.title = u"<title>";
        appendAttributeValue(parts.title, instance.title);
        parts.title += u"</title>\r\n";
    }
    if (instance.processing == Processing::composite) {
        args.reset();
        parts.body = reportsWithin(instance, options);
    } else if (placesObjects(instance, args->switches.renderGraph)) {
        // Must happen while `args` still owns the writer; the next line moves it away.
        args->tagWriter->gatherIn(options.rows);
        parts.body = render(instance, std::move(args));
    } else {
        args.reset();
        parts.body = WriteDataTable(instance, options.rows);
    }
    return parts;
}

std::optional<std::u16string> makeHTMLForm(VX_INSTANCE& instance, const FormOptions& options) {
    constexpr int beyondAll = 1000;
    if (!placesObjects(instance, false)) return {};
    bringRowsUpToDate(instance);
    auto args = std::make_unique<CvxHTMLGenArgs>(instance);
    args->actionUrl = options.actionUrl;
    args->webOrvex = false;
    // Set after the constructor, which may have switched input off for a browser without scripts.
    // A plain form needs none.
    args->inputForm = true;
    // Turns rows counted from 1, last one included, into a range from 0 that excludes its end.
    // Rows 3 to 5 become 2 and 5; the last number stays the same because the two shifts cancel
    // out.
    args->firstRow = options.firstRow >= 1 ? options.firstRow - 1 : -1;
    args->end = options.lastRow >= 1 ? options.lastRow : -1;
    return render(instance, std::move(args),
                  {std::max(0, options.firstColumn), options.lastColumn >= 1 ? options.lastColumn : beyondAll});
}
