// The data of charts as files.
#include "engine/api/devices.h"
#include "engine/api/graph/entry.h"
#include "engine/export/save_as.h"
#include "engine/graph/import.h"
#include "engine/graph/paint.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "platform/tables/table_file.h"
#include "platform/text/unicode.h"
#include "platform/windows/queue.h"

namespace {

constexpr TableFormat formats[] = {TableFormat::excel2, TableFormat::text, TableFormat::csv,    TableFormat::sylk,
                                   TableFormat::wks,    TableFormat::wk1,  TableFormat::dif,    TableFormat::dbase2,
                                   TableFormat::dbase3, TableFormat::sql,  TableFormat::excel5, TableFormat::xml,
                                   TableFormat::excel8};
constexpr int toClipboard = 15;

int save(const CgrGraph& graph, const char16_t* fileName, int format, bool withHeadings, int encoding) {
    if (format == toClipboard) {
        setClipboardText(grDataAsText(graph, withHeadings));
        return 1;
    }
    const bool isKnown = format >= 1 && format <= static_cast<int>(std::size(formats));
    if (!isKnown || !fileName || !*fileName) return int(Status::failed);
    return BGR_SaveAs(graph, toUtf8(Text(fileName)), formats[format - 1], withHeadings, encodingCalled(encoding));
}

int saveChart(VX_INSTANCE& instance, const char16_t* name, const char16_t* fileName) {
    const auto found = instance.objectNames.find(lowerCase(Text(name)));
    const auto* object = found == instance.objectNames.end() ? nullptr : as<VX_GOB_GRAPH>(found->second);
    if (!object || !fileName) return int(Status::failed);
    const EvaluationRow first(instance, 0);
    const Size size = vxObjectClientRect(instance, *object).size();
    const std::shared_ptr<CgrGraph> graph = vxGraphGobBuildGraph(instance, *object, size);
    if (!graph || rectAt({}, size).empty()) return int(Status::failed);
    const auto draw = [&](DeviceContext& device) { grShowGraph(*graph, device, rectAt({}, size)); };
    return writePdf(toUtf8(Text(fileName)), size, draw) ? 0 : int(Status::failed);
}

// Where rows come from, by the request's format. Codes below 0 are answers.
constexpr int badForm = -3, badEnding = -8;
int formOfFile(const Text& name) {
    static constexpr struct {
        std::u16string_view ending;
        int form;
    } endings[] = {
        {u".txt", VX_IMPORT_TEXT}, {u".csv", VX_IMPORT_CSV}, {u".dbf", VX_IMPORT_DBASE}, {u".xml", VX_IMPORT_XML}};
    const Text lower = lowerCase(name);
    for (const auto& each : endings)
        if (lower.view().ends_with(each.ending)) return each.form | VX_IMPORT_FROM_FILE;
    return badEnding;
}

int import(CgrGraph& graph, const VX_GRAPH_IMPORT& request) {
    constexpr int sources = VX_IMPORT_FROM_CLIPBOARD | VX_IMPORT_FROM_STRING | VX_IMPORT_FROM_FILE;
    constexpr int forms = VX_IMPORT_TEXT | VX_IMPORT_DBASE | VX_IMPORT_XML | VX_IMPORT_CSV;
    int format = request.format == VX_IMPORT_BY_ENDING ? formOfFile(request.source) : request.format;
    if (format < 0) return format;
    if ((format & forms) == 0 && (format & sources) == format) format |= VX_IMPORT_TEXT;
    if ((format & forms) == 0 || (format & ~(sources | forms)) != 0) return badForm;

    const int form = format & forms;
    const std::optional<ImportedRows> rows = format & VX_IMPORT_FROM_CLIPBOARD ? grRowsIn(clipboardText(), form)
                                             : format & VX_IMPORT_FROM_STRING
                                                 ? grRowsIn(Text(request.source), form)
                                                 : grRowsInFile(toUtf8(Text(request.source)), form);
    return rows ? grImport(graph, *rows, request) : int(Status::failed);
}

}  // namespace

GRAPH_ANSWER(int, BGR_Import, (const VX_GRAPH_IMPORT* request), import(graph, given(request)))
ORVEX_FUNCTION(int, vxGraphSaveAsPdf, -1, saveChart, (const char16_t* object, const char16_t* fileName),
               (object, fileName))
GRAPH_ANSWER(int, BGR_SaveAs, (const char16_t* fileName, int format, int headings, int encoding),
             save(graph, fileName, format, headings < 0, encoding))
