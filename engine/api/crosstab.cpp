#include "orvex/crosstab.h"

#include "engine/api/functions.h"
#include "engine/api/library.h"
#include "engine/crosstab/define.h"
#include "engine/data/retrieve_state.h"
#include "engine/messages/messages.h"

namespace {

VX_HANDLE live(VX_INSTANCE& report, DefinedCrosstab defined) {
    constexpr int tooManyColumns = 102;
    if (!defined.report.instance) return 0;
    const VX_HANDLE crosstab = bringToLife(std::move(defined.report.instance)).handle;
    if (defined.hasTooMany) showMessage(report, vxFormatMessage(tooManyColumns));
    return crosstab;
}

VX_HANDLE define(VX_INSTANCE& report) { return live(report, defineCrosstab(report, CrosstabKind::fixed)); }
VX_HANDLE defineDynamic(VX_INSTANCE& report) { return live(report, defineCrosstab(report, CrosstabKind::dynamic)); }

}  // namespace

ORVEX_FUNCTION(VX_HANDLE, vxCrosstabDef, 0, define, (), ())
ORVEX_FUNCTION(VX_HANDLE, vxCrosstabDefDynamic, 0, defineDynamic, (), ())
