#include "engine/syntaxgen/syntaxgen.h"

#include "engine/model/column_object.h"
#include "engine/syntaxgen/generated_report.h"

#include <array>

namespace {

constexpr int wrongDescription = 98, emptySelect = 103;

using Write = void (*)(GeneratedReport&);
void writeNothing(GeneratedReport&) {}

// In the order of the styles. Without a control for rich text there is no report of that style.
struct Layouts {
    Write ofSelect, ofColumns;
};
constexpr std::array<Layouts, 9> layouts = {{{writeTabular, writeTabular},
                                             {writeForm, writeForm},
                                             {writeStack, writeStack},
                                             {writeGraph, writeGraph},
                                             {writeTabular, writeCrosstab},
                                             {writeGroups, writeGroups},
                                             {writeStack, writeNothing},
                                             {writeOle, writeOle},
                                             {nullptr, nullptr}}};

Text written(const Presentation& wanted, GeneratedTable table, Write Layouts::*layout, const Models& models = {}) {
    const Write writeObjects = layouts[static_cast<std::size_t>(wanted.style)].*layout;
    if (!writeObjects) return {};
    GeneratedReport report(wanted, std::move(table), models);
    writeHead(report);
    writeTable(report);
    writeObjects(report);
    writeHtmlTable(report);
    return Text(report.out.text);
}

// The first column of a report and the first text of its header are how its columns and headings look.
Models modelsIn(VX_INSTANCE* report) {
    Models models = {.report = report};
    if (!report) return models;
    for (const auto& object : report->detail.objects)
        if (!models.column && object->kind == ObjectKind::column) models.column = object.get();
    for (const auto& object : report->header.objects)
        if (!models.text && object->kind == ObjectKind::text) models.text = object.get();
    return models;
}

}  // namespace

GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description) {
    GeneratedSyntax result;
    Presentation wanted;
    if (!vxGenParseDescription(wanted, description)) result.message = vxFormatMessage(wrongDescription, {description});
    try {
        if (select.given() && select.empty()) throw CannotWrite(vxFormatMessage(emptySelect));
        result.text = written(wanted, describeSource(database, select, arguments, wanted), &Layouts::ofSelect);
    } catch (const CannotWrite& reason) { result.message = reason.reason(); }
    return result;
}

GeneratedSyntax generateFromColumns(std::vector<GeneratedColumn> columns, const Text& source,
                                    const std::vector<RetrievalArgument>& arguments, std::u16string_view description,
                                    VX_INSTANCE* model) {
    Presentation wanted;
    const SourceSettings settings = {model ? model->units : DisplayUnits::own, model ? int(model->color) : 0};
    if (!vxGenParseDescription(wanted, description, model ? &settings : nullptr))
        return {{}, vxFormatMessage(wrongDescription, {description})};
    try {
        GeneratedTable table = completeColumns(std::move(columns), source, arguments, wanted);
        return {written(wanted, std::move(table), &Layouts::ofColumns, modelsIn(model)), {}};
    } catch (const CannotWrite& reason) { return {{}, reason.reason()}; }
}
