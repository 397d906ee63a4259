// The data of charts as files.
#include "engine/api/graph/entry.h"
#include "engine/export/save_as.h"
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

}  // namespace

GRAPH_ANSWER(int, BGR_SaveAs, (const char16_t* fileName, int format, int headings, int encoding),
             save(graph, fileName, format, headings < 0, encoding))
