// Exported functions that save charts as files, and import their data.
#include "engine/api/graph/entry.h"
#include "engine/api/output/devices.h"
#include "engine/api/rows/import_place.h"
#include "engine/dialogs/dialogs.h"
#include "engine/export/save_as.h"
#include "engine/graph/import.h"
#include "engine/graph/paint.h"
#include "engine/graph/report_graph.h"
#include "engine/layout/viewport.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "platform/tables/table_file.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"
#include "platform/windows/queue.h"
#include "platform/windows/window.h"

namespace {

// The place in this list is the format number that programs pass, counted from 1: 1 is excel2, 3
// is csv and 13 is excel8. Changing the order would change the meaning of the numbers in existing
// programs.
constexpr TableFormat formats[] = {TableFormat::excel2, TableFormat::text, TableFormat::csv,    TableFormat::sylk,
                                   TableFormat::wks,    TableFormat::wk1,  TableFormat::dif,    TableFormat::dbase2,
                                   TableFormat::dbase3, TableFormat::sql,  TableFormat::excel5, TableFormat::xml,
                                   TableFormat::excel8};
// Lies outside the list above, so `save` must deal with it before it calls `write`.
constexpr int toClipboard = 15;

Expected<int> write(const CgrGraph& graph, const ChartFile& file) {
    // Tested before 1 is subtracted for the index. Formats 0 and 14 fail here.
    if (file.format < 1 || file.format > static_cast<int>(std::size(formats))) return Status::failed;
    return BGR_SaveAs(graph, toUtf8(file.path), formats[file.format - 1], file.withHeadings,
                      encodingCalled(file.encoding));
}

// Chooses the target in a fixed order: the clipboard, then the named file, then a file that the
// user chooses.
Expected<int> save(const CgrGraph& graph, const char16_t* fileName, int format, bool withHeadings, int encoding) {
    constexpr int done = 1;  // the result after success, and also if the user cancels
    if (format == toClipboard) {
        setClipboardText(grDataAsText(graph, withHeadings));
        return done;
    }
    if (fileName && *fileName) return write(graph, {fileName, format, encoding, withHeadings});
    // Without a file name the user has to be asked. That is refused if nobody can answer, or if
    // the chart has a window that is hidden. A chart without a window may still ask.
    if (!canBeAnswered() || (graph.window && !isVisible(graph.window))) return Status::failed;
    const std::optional<ChartFile> chosen = grSaveAsDialog(graph.window, withHeadings);
    return chosen ? write(graph, *chosen) : Expected(done);
}

// Builds the chart of a named report object anew and draws it on a PDF page of the same size as
// the object.
Status saveChart(VX_INSTANCE& instance, const char16_t* name, const char16_t* fileName) {
    const auto* object = as<VX_GOB_GRAPH>(objectNamed(instance, lowerCase(Text(name))));
    if (!object || !fileName) return Status::failed;
    // Has a name so that it lives until the function returns. A temporary would end before the
    // size is measured and the chart built.
    const EvaluationRow first(instance, 0);
    const Size size = vxObjectClientRect(instance, *object, 0).size();
    const std::shared_ptr<CgrGraph> graph = vxGraphGobBuildGraph(instance, *object, size);
    // An object without an area is refused before a file is written.
    if (!graph || rectAt({}, size).empty()) return Status::failed;
    const auto draw = [&](DeviceContext& device) { grShowGraph(*graph, device, rectAt({}, size)); };
    return writePdf(toUtf8(Text(fileName)), size, draw) ? Status::ok : Status::failed;
}

Expected<int> import(CgrGraph& graph, const VX_GRAPH_IMPORT& request) {
    ImportPlace place;
    const Status named = readImportPlace(request.source, request.format, place);
    // The code from reading the source goes to the program as it is, and the chart is not touched.
    if (named != Status::ok) return named;
    return BGR_Import(graph, *newImporter(place), request);
}

}  // namespace

// The name occurs twice with different parameters: this exported function takes a handle, while
// `import` calls the overload that takes a CgrGraph and an importer.
GRAPH_ANSWER(int, BGR_Import, (const VX_GRAPH_IMPORT* request), import(graph, given(request)))
ORVEX_FUNCTION(int, vxGraphSaveAsPdf, -1, saveChart, (const char16_t* object, const char16_t* fileName),
               (object, fileName))
GRAPH_ANSWER(int, BGR_SaveAs, (const char16_t* fileName, int format, int headings, int encoding),
             save(graph, fileName, format, headings < 0, encoding))
