// Rows that come from files and from the host.
#include "orvex/import.h"

#include "engine/api/functions.h"
#include "engine/api/target.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/import.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <iterator>
#include <optional>

namespace {

constexpr struct {
    std::string_view ending;
    int format;
} endings[] = {{".txt", VX_IMPORT_TEXT}, {".csv", VX_IMPORT_CSV}, {".dbf", VX_IMPORT_DBASE}, {".xml", VX_IMPORT_XML}};

constexpr struct {
    int code;
    ImportFormat format;
} formats[] = {{VX_IMPORT_TEXT, ImportFormat::text},
               {VX_IMPORT_XML, ImportFormat::xml},
               {VX_IMPORT_DBASE, ImportFormat::dbase},
               {VX_IMPORT_CSV, ImportFormat::csv}};

// 0 for a file that nobody can read
int formatOfFile(std::u16string_view name) {
    const std::size_t point = name.rfind(u'.');
    if (point == name.npos) return 0;
    for (const auto& each : endings)
        if (isWord(name.substr(point), each.ending)) return each.format | VX_IMPORT_FROM_FILE;
    return 0;
}

std::optional<ImportPlace> placeOf(const VX_IMPORT_REQUEST& request, int code) {
    constexpr int sources = VX_IMPORT_FROM_CLIPBOARD | VX_IMPORT_FROM_STRING | VX_IMPORT_FROM_FILE;
    if ((code & sources) == 0) return {};
    ImportPlace place{.name = request.source, .firstTarget = request.firstTarget};
    place.source = code & VX_IMPORT_FROM_FILE     ? ImportSource::file
                   : code & VX_IMPORT_FROM_STRING ? ImportSource::text
                                                  : ImportSource::clipboard;
    const auto* format = std::ranges::find_if(formats, [&](const auto& each) { return (code & each.code) != 0; });
    if (format != std::end(formats)) place.format = format->format;
    return place;
}

int importRows(VX_INSTANCE& instance, const VX_IMPORT_REQUEST* given) {
    constexpr int noRowsForCrosstab = -13, noChild = -14;
    if (instance.processing == Processing::crosstab) return noRowsForCrosstab;
    return onRows(instance, Target::Rows::ofOwner, noChild, [&](VX_INSTANCE& target) {
        const std::optional<Text> chosen = given ? std::nullopt : vxRunImportDialog(target);
        if (!given && !chosen) return 0;
        const VX_IMPORT_REQUEST request = given ? *given : VX_IMPORT_REQUEST{chosen->c_str(), VX_IMPORT_BY_ENDING};
        const int code = request.format == VX_IMPORT_BY_ENDING ? formatOfFile(Text(request.source)) : request.format;
        if (code == 0) return int(unknownEnding);
        const std::optional<ImportPlace> place = placeOf(request, code);
        if (!place) return int(badRange);
        return vxImportData(target,
                            {*place, {request.firstRow, request.lastRow, request.firstColumn, request.lastColumn}});
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpImportFile, -5, importRows, (const VX_IMPORT_REQUEST* request), (request))
