#include "engine/syntaxgen/syntaxgen.h"

#include "engine/model/shapes.h"
#include "engine/syntaxgen/generated_report.h"
#include "engine/syntaxgen/looks.h"

#include <algorithm>
#include <array>

namespace {

using Write = void (*)(GeneratedReport&);
void writeNothing(GeneratedReport&) {}

// In the order of the styles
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
                                             {writeRichText, writeRichText}}};

Text written(Presentation wanted, GeneratedTable table, Write Layouts::*layout, VX_INSTANCE* model = nullptr) {
    const int columns = static_cast<int>(table.columns.size());
    std::erase_if(wanted.groupColumns, [&](int number) { return number < 1 || number > columns; });
    if (wanted.style == Style::group && wanted.groupColumns.empty()) wanted.style = Style::tabular;
    const Write writeObjects = layouts[static_cast<std::size_t>(wanted.style)].*layout;
    wanted.column.font = table.columnFont.value_or(wanted.column.font);
    wanted.text.font = table.textFont.value_or(wanted.text.font);
    GeneratedReport report(wanted, std::move(table), model);
    writeHead(report);
    writeTable(report);
    writeObjects(report);
    writeHtmlTable(report);
    return Text(report.out.text);
}

// The first column of a report and the first text of the header above it are how its columns and headings look.
void lookLike(const VX_INSTANCE& model, Presentation& wanted) {
    const Ruler ruler(model.units);
    const auto isKind = [](ObjectKind kind) { return [kind](const auto& object) { return object->kind == kind; }; };
    const auto column = std::ranges::find_if(model.detail.objects, isKind(ObjectKind::column));
    if (column != model.detail.objects.end()) wanted.column = lookOf(*as<VX_GOB_COLUMN>(column->get()), ruler);
    const VX_BAND& header = model.furtherHeaders.empty() ? model.header : *model.furtherHeaders.back();
    const auto text = std::ranges::find_if(header.objects, isKind(ObjectKind::text));
    if (text != header.objects.end()) wanted.text = lookOf(*as<VX_GOB_TEXT>(text->get()), ruler);
}

}  // namespace

GeneratedSyntax generateFromSelect(const std::shared_ptr<Database>& database, const Text& select,
                                   const std::vector<RetrievalArgument>& arguments, std::u16string_view description) {
    GeneratedSyntax result;
    Presentation wanted;
    if (!vxGenParseDescription(wanted, description))
        result.message = vxFormatMessage(MessageName::badStyle, {description});
    try {
        if (select.given() && select.empty()) throw CannotWrite(vxFormatMessage(MessageName::emptySelect));
        result.text = written(wanted, describeSource(database, select, arguments, wanted), &Layouts::ofSelect);
    } catch (const CannotWrite& reason) { result.message = reason.reason(); }
    return result;
}

std::optional<Presentation> readPresentation(std::u16string_view description, const VX_INSTANCE* model) {
    Presentation wanted;
    const SourceSettings settings = {model ? model->units : DisplayUnits::own, model ? int(model->color) : 0};
    if (!vxGenParseDescription(wanted, description, model ? &settings : nullptr)) return {};
    if (model) lookLike(*model, wanted);
    return wanted;
}

GeneratedSyntax generateFromColumns(GeneratedTable table, const Presentation& wanted, VX_INSTANCE* model) {
    try {
        completeColumns(table, wanted);
        return {written(wanted, std::move(table), &Layouts::ofColumns, model), {}};
    } catch (const CannotWrite& reason) { return {{}, reason.reason()}; }
}

GeneratedSyntax generateFromColumns(GeneratedTable table, std::u16string_view description, VX_INSTANCE* model) {
    const auto wanted = readPresentation(description, model);
    if (!wanted) return {{}, vxFormatMessage(MessageName::badStyle, {description})};
    return generateFromColumns(std::move(table), *wanted, model);
}
