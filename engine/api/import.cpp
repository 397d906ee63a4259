// Rows that come from files and from the host.
#include "orvex/import.h"

#include "engine/api/functions.h"
#include "engine/api/import_place.h"
#include "engine/api/target.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/import.h"

#include <optional>

namespace {

// Without a request, the user chooses the file in a dialog. A crosstab is refused before anything
// else happens.
int importRows(VX_INSTANCE& instance, const VX_IMPORT_REQUEST* given) {
    constexpr int noRowsForCrosstab = -13, noChild = -14;
    if (instance.processing == Processing::crosstab) return noRowsForCrosstab;
    return onRows(instance, Target::Rows::ofOwner, noChild, [&](VX_INSTANCE& target) {
        const std::optional<Text> chosen = given ? std::nullopt : vxRunImportDialog(target);
        // Closing the dialog without a choice is not an error; it counts as 0 rows.
        if (!given && !chosen) return 0;
        // The source may point into `chosen`, which therefore has to exist until the import is
        // done.
        const VX_IMPORT_REQUEST request = given ? *given : VX_IMPORT_REQUEST{chosen->c_str(), VX_IMPORT_BY_ENDING};
        ImportPlace place{.firstTarget = request.firstTarget};
        // Any result other than 0 ends the import here, before the target is changed by
        // vxImportData().
        if (const int failure = readImportPlace(request.source, request.format, place)) return failure;
        return vxImportData(target,
                            {place, {request.firstRow, request.lastRow, request.firstColumn, request.lastColumn}});
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpImportFile, -5, importRows, (const VX_IMPORT_REQUEST* request), (request))
