// Saving reports for the host.
#include "orvex/save.h"

#include "engine/api/functions.h"
#include "engine/api/target.h"
#include "engine/export/save_as.h"

namespace {

// Saves with the report's own rows and returns the result of vxSaveAsInstance() unchanged. The
// status is converted to int because both outcomes need the same type.
int saveAs(VX_INSTANCE& instance, const char16_t* fileName, int format, int encoding) {
    return onRows(instance, Target::Rows::own, int(Status::failed), [&](VX_INSTANCE& target) {
        return vxSaveAsInstance(target, {fileName, format, encoding});
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxOpSaveAs, -5, saveAs, (const char16_t* fileName, int format, int encoding),
               (fileName, format, encoding))
