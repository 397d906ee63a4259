// The statements that every definition has: the report as a whole, its table, its looks as a table of a web page.
#include "engine/compiler/write.h"
#include "engine/syntaxgen/generated_report.h"

#include <algorithm>

namespace {

// A label whose size nobody said is as large as its texts.
void writeLabelOptions(GeneratedReport& report) {
    SyntaxText& out = report.out;
    const LabelSettings& label = report.wanted.label;
    const Size needed = sizeOfStack(report);
    constexpr int oval = 3, rectangle = 5;
    const char16_t* const shape = label.shape == oval        ? u"oval"
                                  : label.shape == rectangle ? u"rectangle"
                                                             : u"roundrectangle";
    out(u" label.columns=%d label.columns.spacing=%d label.ellipse_height=%d label.ellipse_width=%d label.height=%d",
        std::max(1, label.columns), label.columnsSpacing, label.ellipseHeight, label.ellipseWidth,
        label.height > 0 ? label.height : needed.height);
    out(u" label.rows=%d label.rows.spacing=%d label.shape=%s label.sheet=%s label.topdown=%s label.width=%d",
        std::max(1, label.rows), label.rowsSpacing, shape, yesNo(label.sheet), yesNo(label.topDown),
        label.width > 0 ? label.width : needed.width);
    out(u" label.name=\"%s\"", label.name.empty() ? Text(u" ") : label.name);
}

void writeRichTextOptions(SyntaxText& out, const Presentation& wanted) {
    const RichTextOptions& text = wanted.richText;
    const struct {
        const char16_t* form;
        bool value;
    } switches[] = {{u" richtext.headerfooter=%s", text.headerFooter},
                    {u" richtext.wordwrap=%s", text.wordWrap},
                    {u" richtext.popmenu=%s", text.popMenu},
                    {u" richtext.displayonly=%s", text.readOnly},
                    {u" richtext.rulerbar=%s", text.rulerBar},
                    {u" richtext.tabbar=%s", text.tabBar},
                    {u" richtext.toolbar=%s", text.toolBar},
                    {u" richtext.pictureframe=%s", text.pictureFrame},
                    {u" richtext.inputfieldnamesvisible=%s", text.inputFieldNamesVisible},
                    {u" richtext.inputfieldsvisible=%s", text.inputFieldsVisible},
                    {u" richtext.tabsvisible=%s", text.tabsVisible},
                    {u" richtext.returnsvisible=%s", text.returnsVisible},
                    {u" richtext.spacesvisible=%s", text.spacesVisible}};
    for (const auto& each : switches) out(each.form, yesNo(each.value));
    out(u" richtext.inputfieldbackcolor=%d richtext.backcolor=%d richtext.initialfile=\"%s\"", text.inputFieldBackColor,
        text.backColor, wanted.richTextFile);
}

void writeColumnOfTable(SyntaxText& out, const GeneratedColumn& column, bool isUpdated) {
    const VX_COLUMN_DESC& stored = column.stored;
    out(u"\r\n\tcolumn=(type=%s", columnTypeText(stored));
    if (stored.isUpdatable) out(u" update=yes");
    if (stored.isKey) out(u" key=yes");
    if (stored.isIdentity) out(u" identity=yes");
    if (isUpdated) out(u" updatewhereclause=%s", yesNo(stored.isInWhereClause));
    out(u" name=%n dbname=\"%s\"", stored.name, stored.databaseName);
    if (!column.validation.empty()) out(u" validation=\"%s\"", column.validation);
    if (!column.validationMessage.empty()) out(u" validationmsg=\"%s\"", column.validationMessage);
    if (!stored.initial.empty()) out(u" initial=\"%s\"", stored.initial);
    if (!stored.values.empty()) out(u" values=\"%s\"", stored.values);
    out(u")");
}

void writeSource(SyntaxText& out, const GeneratedReport& report) {
    const GeneratedTable& table = report.table;
    if (table.source.given())
        out(table.isProcedure ? u"\r\n\tprocedure=\"%s\"" : u"\r\n\tretrieve=\"%s\"", table.source);
    else if (report.wanted.style == Style::nested)
        out(u"\r\n\tunbound=\"yes\"");
    else if (table.columns.empty())
        out(u"\r\n\tretrieve=\"\"");
    if (!table.updateTable.empty()) out(u"\r\n\tupdate=\"%s\" updatewhere=1", table.updateTable);
    if (!table.arguments.empty()) appendArgumentList(out.text, table.arguments);
}

// Rows of a group have to follow each other, and so have those of a crosstab that share a key.
void writeSort(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    std::vector<int> keys;
    if (wanted.style == Style::group) keys = wanted.groupColumns;
    for (int row = 1; wanted.style == Style::crosstab && row <= wanted.crosstab.rowCount; ++row) keys.push_back(row);
    std::u16string sort;
    for (const int number : keys)
        if (number >= 1 && number <= static_cast<int>(report.table.columns.size()))
            sort += report.nameOf(static_cast<std::size_t>(number) - 1) + u" a ";
    if (!sort.empty()) report.out(u"\r\n\tsort=\"%s\"", sort);
}

}  // namespace

void writeHead(GeneratedReport& report) {
    const Presentation& wanted = report.wanted;
    SyntaxText& out = report.out;
    out(u"release 10;\r\norvex(units=%d timer_interval=%d color=%d processing=%d", int(wanted.units),
        wanted.timerInterval, wanted.color, int(wanted.processing));
    out(u" print.margin.bottom=%d print.margin.left=%d print.margin.right=%d print.margin.top=%d",
        wanted.print.marginBottom, wanted.print.marginLeft, wanted.print.marginRight, wanted.print.marginTop);
    out(u" print.preview.buttons=%s", yesNo(wanted.print.previewButtons));
    if (!wanted.messageTitle.empty()) out(u" message.title=\"%s\"", wanted.messageTitle);
    if (wanted.rowResize > 0) out(u" row.resize=%d", wanted.rowResize);
    if (wanted.style == Style::graph || wanted.style == Style::ole) out(u" print.orientation=1");

    if (wanted.processing == Processing::label)
        writeLabelOptions(report);
    else if (wanted.crosstab.isDynamic)
        out(wanted.processing == Processing::crosstab ? u" crosstab.dynamic= yes" : u"");
    else if (wanted.rowsPerDetail != 1)
        out(u" rows_per_detail=%d", wanted.rowsPerDetail);
    else if (wanted.processing == Processing::richText)
        writeRichTextOptions(out, wanted);
    out(u")");
}

void writeTable(GeneratedReport& report) {
    SyntaxText& out = report.out;
    const Presentation& wanted = report.wanted;
    out(u"\r\ntable(");
    for (const GeneratedColumn& column : report.table.columns)
        if (!column.isComputed()) writeColumnOfTable(out, column, !report.table.updateTable.empty());
    writeSource(out, report);
    writeSort(report);
    for (std::size_t level = 0; level < report.table.crosstabData.size(); ++level) {
        level == 0 ? out(u"\r\n\tcrosstabdata=") : out(u"\r\n\tcrosstabdata(%d)=", level);
        out(u"\"%s\"", report.table.crosstabData[level]);
    }
    out(u")");

    const Presentation::Crosstab& crosstab = wanted.crosstab;
    if (crosstab.isOnly)
        out(u"\r\ncrosstab(crosstabonly=yes band=foreground columns=\"%s\" rows=\"%s\" values=\"%s\" "
            u"sourcenames=\"%s\")",
            crosstab.columns, crosstab.rows, crosstab.values, crosstab.sourceNames);
}

void writeHtmlTable(GeneratedReport& report) {
    const Presentation::HtmlTable& table = report.wanted.htmlTable;
    report.out(u"\r\nhtmltable(border=\"%d\" cellpadding=\"%d\" cellspacing=\"%d\" generatecss=\"%s\" nowrap=\"%s\")",
               table.border, table.cellPadding, table.cellSpacing, yesNo(table.generatesCss), yesNo(table.noWrap));
}
