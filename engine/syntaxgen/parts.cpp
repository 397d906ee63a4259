// Makes the parts that every definition has: the settings of the whole report; the statement table( … ), with the
// columns and the source of the rows; and the statement htmltable( … ), with the style of tables on web pages.
#include "engine/compiler/context.h"
#include "engine/model/embedded.h"
#include "engine/model/rich_text.h"
#include "engine/model/web_settings.h"
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// The settings of a label report. If the size of a label is not set, it is as large as its texts.
LabelSettings labelOf(const GeneratedReport& report) {
    LabelSettings label = report.wanted.label;
    const Size needed = sizeOfStack(report);
    if (label.name.empty()) label.name = u" ";
    label.columns = std::max(1, label.columns);
    label.rows = std::max(1, label.rows);
    // Width and height are completed separately: with a width of 3000 and a height of 0, just the
    // height comes from the stack of texts.
    if (label.width <= 0) label.width = needed.width;
    if (label.height <= 0) label.height = needed.height;
    return label;
}

void makeSource(VX_TABLE& table, const GeneratedReport& report) {
    using enum VX_TABLE::DataSource;
    // A given source decides first. Without one, a nested report is unbound, and a report without
    // columns counts as a select. With columns but no source, dataSource keeps the value it had in
    // the new VX_TABLE.
    const GeneratedTable& wanted = report.table;
    if (wanted.source.given())
        table.dataSource = wanted.isProcedure ? procedure : select;
    else if (report.wanted.style == Style::nested)
        table.dataSource = unbound;
    else if (wanted.columns.empty())
        table.dataSource = select;
    table.sql.pieces = {{wanted.source}};
    table.arguments = wanted.arguments;
    table.updateTable = wanted.updateTable;
    table.updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
}

// The sort order. Rows with the same key must be adjacent, in a report with groups as well as in a crosstab.
Text sortOf(const GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    std::vector<int> keys;
    if (wanted.style == Style::group) keys = wanted.groupColumns;
    // The first columns of a crosstab serve as its row keys: a rowCount of 2 gives the keys 1 and
    // 2. In styles other than group and crosstab, the list stays empty, and so does the sort
    // order.
    for (int row = 1; wanted.style == Style::crosstab && row <= wanted.crosstab.rowCount; ++row) keys.push_back(row);
    std::u16string sort;
    // Column numbers start at 1 and are checked here, since they come straight from the
    // description. With four columns, the keys 2 and 5 give just the name of the second column,
    // followed by " a ".
    for (const int number : keys)
        if (number >= 1 && number <= static_cast<int>(report.table.columns.size()))
            sort += report.nameOf(static_cast<std::size_t>(number) - 1) + u" a ";
    return Text(sort);
}

void makeLists(GeneratedReport& report) {
    const Presentation::Crosstab& wanted = report.wanted.crosstab;
    auto& crosstab = report.add<VX_GOB_CROSSTAB>(foregroundBand(report.definition), {});
    crosstab.columns = asWritten(wanted.columns);
    crosstab.rows = asWritten(wanted.rows);
    crosstab.values = asWritten(wanted.values);
    crosstab.sourceNames = wanted.sourceNames;
    crosstab.crosstabOnly = true;
    crosstab.isDynamic = wanted.isDynamic && report.wanted.processing == Processing::crosstab;
}

}  // namespace

void makeSettings(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    VX_INSTANCE& definition = report.definition;
    definition.units = wanted.units;
    definition.timerInterval = wanted.timerInterval;
    definition.color = static_cast<std::uint32_t>(wanted.color);
    definition.processing = wanted.processing;
    definition.selectedMouse = definition.isTabular();
    definition.print = wanted.print;
    // This must follow the copy of the print settings, which would overwrite it. It is set for
    // graphs and OLE objects and cleared for the other styles.
    definition.print.orientation = wanted.style == Style::graph || wanted.style == Style::ole;
    definition.title = wanted.messageTitle;
    definition.rowResize = std::max(0, wanted.rowResize);
    if (wanted.processing == Processing::label) definition.label = labelOf(report);
    if (!wanted.crosstab.isDynamic) definition.rowsPerDetail = wanted.rowsPerDetail;
    if (wanted.processing != Processing::richText) return;
    RichTextSettings& text = definition.richText.make();
    // The settings exist by now, so a report that stops here has them too, with their defaults.
    // The options are copied only with one row per detail and without a dynamic crosstab.
    if (wanted.crosstab.isDynamic || wanted.rowsPerDetail != 1) return;
    // The cast assigns just the part that is RichTextOptions and leaves the other members of the
    // settings alone.
    static_cast<RichTextOptions&>(text) = wanted.richText;
    text.initialFile = Text(wanted.richTextFile.view());
}

void makeTable(GeneratedReport& report) {
    report.definition.table = std::make_unique<VX_TABLE>();
    VX_TABLE& table = *report.definition.table;
    for (const GeneratedColumn& column : report.table.columns) {
        // Computed columns get no entry in the table. The numbers in sortOf still count them,
        // because it looks at the columns of the report and not at those stored here.
        if (column.isComputed()) continue;
        VX_COLUMN_DESC& stored = table.columns.emplace_back(column.stored);
        if (!column.validation.empty()) stored.validation = asWritten(column.validation);
        if (!column.validationMessage.empty()) stored.validationMessage = asWritten(column.validationMessage);
    }
    makeSource(table, report);
    table.sort.source = sortOf(report);
    table.crosstabData = report.table.crosstabData;
    if (report.wanted.crosstab.isOnly) makeLists(report);
}

void makeHtmlTable(GeneratedReport& report) {
    const Presentation::HtmlTable& wanted = report.wanted.htmlTable;
    HtmlTableSettings& table = report.definition.web.make().htmlTable.make();
    table.border = asWritten(wanted.border);
    table.cellPadding = asWritten(wanted.cellPadding);
    table.cellSpacing = asWritten(wanted.cellSpacing);
    table.generateCss = asWritten(wanted.generatesCss ? u"yes" : u"no");
    table.noWrap = asWritten(wanted.noWrap ? u"yes" : u"no");
}
