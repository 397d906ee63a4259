// Makes a document with a line for each column: its label, and the field that shows it.
#include "engine/model/rich_text.h"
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

void makeRichText(GeneratedReport& report) {
    // The text from which a report is generated can ask for the style "richtext", and then select another kind of
    // report with the setting "processing". The generated definition then has no settings for rich text.
    if (!report.definition.richText) return;
    RichTextSettings& settings = *report.definition.richText;
    const std::vector<GeneratedColumn>& columns = report.table.columns;
    std::vector<Text> names;
    for (const GeneratedColumn& column : columns) names.push_back(report.nameFor(column, u""));
    if (!names.empty()) settings.detailText = Text(fromUtf8(writeRtf(documentOf(report, names))));

    const auto made = [&]<class Field>(std::unique_ptr<Field> field, std::size_t index) {
        field->name = names[index];
        field->visible = asWritten(1);
        field->width = field->alignment = asWritten(0);
        field->widthAutosize = true;
        if (columns[index].format.given()) field->format = asWritten(columns[index].format);
        return field;
    };
    for (std::size_t i = 0; i < names.size(); ++i) {
        if (columns[i].isComputed()) {
            auto field = made(std::make_unique<VX_GOB_COMPUTE>(), i);
            field->expression = asWritten(columns[i].expression);
            settings.computes.insert(settings.computes.begin(), std::move(field));
        } else {
            auto field = made(std::make_unique<VX_GOB_COLUMN>(), i);
            field->column = static_cast<int>(settings.columns.size()) + 1;
            if (columns[i].isStop) field->tabSequence = 1;
            settings.columns.push_back(std::move(field));
        }
    }
}
