// A document with a line for each column: what it is called, and the field that shows it.
#include "engine/syntaxgen/generated_report.h"
#include "platform/richtext/rtf.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

Document documentOf(const GeneratedReport& report, const std::vector<Text>& names) {
    std::vector<ParagraphRef> lines;
    for (std::size_t i = 0; i < names.size(); ++i) {
        auto line = std::make_shared<Paragraph>();
        appendRun(*line, report.table.columns[i].label + u" ", {});
        appendField(*line, upperCase(names[i]), {});
        lines.push_back(std::move(line));
    }
    lines.push_back(std::make_shared<Paragraph>());
    return Document(std::move(lines));
}

}  // namespace

void writeRichText(GeneratedReport& report) {
    const std::vector<GeneratedColumn>& columns = report.table.columns;
    std::vector<Text> names;
    for (const GeneratedColumn& column : columns) names.push_back(report.nameFor(column, u""));
    if (!names.empty()) report.out(u"\r\ndetail(text=\"%s\" )", fromUtf8(writeRtf(documentOf(report, names))));

    int number = 0;  // of the column in the table
    for (std::size_t i = 0; i < names.size(); ++i) {
        const GeneratedColumn& column = columns[i];
        if (column.isComputed())
            report.out(u"\r\ncompute(name=%n expression=\"%s\" ", names[i], column.expression);
        else
            report.out(u"\r\ncolumn(name=%n id=%d ", names[i], ++number);
        report.out(u"visible=\"1\" lineremove=no multiline=no width.autosize=yes width=\"0\" alignment=\"0\" ");
        if (!column.isComputed()) report.out(u"tabsequence=%d ", int{column.isStop});
        if (column.format.given()) report.out(u"format=\"%s\" ", column.format);
        report.out(u")");
    }
}
