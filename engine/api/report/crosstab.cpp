/*
 * Makes new crosstab reports from an existing report and compares its lists of columns, rows and
 * values with those of the host. define and redefine each get a DefinedCrosstab and pass it to
 * live, which activates it and returns its handle. The exported functions choose the kind of
 * crosstab as a template argument, so the fixed and dynamic variants share their code.
 */
#include "orvex/crosstab.h"

#include "engine/api/functions.h"
#include "engine/api/storage/library.h"
#include "engine/crosstab/define.h"
#include "engine/data/database/connection.h"
#include "engine/messages/messages.h"

namespace {

VX_HANDLE live(VX_INSTANCE& report, DefinedCrosstab defined) {
    // No instance means that no crosstab was made; the host gets 0 and no message is shown here.
    if (!defined.report.instance) return 0;
    const VX_HANDLE crosstab = activateReport(std::move(defined.report.instance)).handle;
    // Too many columns is only a warning: the crosstab is already active and its handle is still
    // returned. The message goes to the source report.
    if (defined.hasTooMany) showMessage(report, vxFormatMessage(MessageName::tooManyCrosstabColumns));
    return crosstab;
}

template <CrosstabKind kind>
VX_HANDLE define(VX_INSTANCE& report) {
    return live(report, defineCrosstab(report, kind));
}

template <CrosstabKind kind>
VX_HANDLE redefine(VX_INSTANCE& report, const char16_t* columns, const char16_t* rows, const char16_t* values) {
    return live(report, redefineCrosstab(report, {columns, rows, values}, kind));
}

int compareLists(VX_INSTANCE& report, const char16_t* columns, const char16_t* rows, const char16_t* values,
                 int* columnsChange, int* rowsChange, int* valuesChange) {
    const auto changed = compareCrosstabLists(report, {columns, rows, values});
    // If the lists cannot be compared, the host's variables keep their old values; only a result
    // of 1 means that they were set.
    if (!changed) return 0;
    for (const auto& [answer, changes] :
         {std::pair(columnsChange, changed->columns), {rowsChange, changed->rows}, {valuesChange, changed->values}})
        if (answer) *answer = changes;
    return 1;
}

// compareLists writes into variables of the host and hands out no memory, so the list is ignored.
int nothingToFree(VX_INSTANCE&, const void*) { return 0; }

}  // namespace

ORVEX_FUNCTION(VX_HANDLE, vxCrosstabDef, 0, define<CrosstabKind::fixed>, (), ())
ORVEX_FUNCTION(VX_HANDLE, vxCrosstabDefDynamic, 0, define<CrosstabKind::dynamic>, (), ())
ORVEX_FUNCTION(VX_HANDLE, vxCrosstabModifyStatic, 0, redefine<CrosstabKind::fixed>,
               (const char16_t* columns, const char16_t* rows, const char16_t* values), (columns, rows, values))
ORVEX_FUNCTION(VX_HANDLE, vxCrosstabModifyDynamic, 0, redefine<CrosstabKind::dynamic>,
               (const char16_t* columns, const char16_t* rows, const char16_t* values), (columns, rows, values))
ORVEX_FUNCTION(int, vxCrosstabBuildModel, 0, compareLists,
               (const char16_t* columns, const char16_t* rows, const char16_t* values, int* columnsChange,
                int* rowsChange, int* valuesChange),
               (columns, rows, values, columnsChange, rowsChange, valuesChange))
ORVEX_FUNCTION(int, vxDeleteCrosstabSourceList, -5, nothingToFree, (const void* list), (list))
