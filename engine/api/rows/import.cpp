// The exported function that imports rows.
#include "orvex/import.h"

#include "engine/api/functions.h"
#include "engine/api/rows/import_place.h"
#include "engine/data/target.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/import.h"

#include <optional>

namespace {

// Imports into the rows the report shows. Crosstabs are refused before a dialog could open.
// Without a request, the dialog supplies the source, and a dialog that returns nothing ends the
// call with 0 rows and no error.
Expected<int> importRows(VX_INSTANCE& instance, const VX_IMPORT_REQUEST* given) {
    if (instance.processing == Processing::crosstab) return Status::noRowsForCrosstab;
    return onShownRows(instance, Status::noChild, [&](VX_INSTANCE& target) -> Expected<int> {
        const std::optional<Text> chosen = given ? std::nullopt : runImportDialog(target);
        if (!given && !chosen) return 0;
        // This request only borrows the text of chosen, so chosen has to outlive it. The dialog
        // gives no format, so the ending of the name decides.
        const VX_IMPORT_REQUEST request = given ? *given : VX_IMPORT_REQUEST{chosen->c_str(), VX_IMPORT_BY_ENDING};
        ImportPlace place{.firstTarget = request.firstTarget};
        const Status named = readImportPlace(request.source, request.format, place);
        if (named != Status::ok) return named;
        return vxImportData(target,
                            {place, {request.firstRow, request.lastRow, request.firstColumn, request.lastColumn}});
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpImportFile, -5, importRows, (const VX_IMPORT_REQUEST* request), (request))
