// Exported functions that return the changes in a report, and apply them to another report.
#include "orvex/changes.h"

#include "engine/api/functions.h"
#include "engine/api/host_memory.h"
#include "engine/data/changes/changes.h"
#include "engine/data/target.h"
#include "engine/documents/documents.h"

namespace {

Expected<int> getChanges(VX_INSTANCE& instance, void** blob, int* rows) {
    // Both outputs are reset before the first return, so after a failure the program does not find
    // an old pointer or count.
    if (blob) *blob = nullptr;
    if (rows) *rows = 0;
    if (!blob) return Status::badArgument;
    return onRows(instance, Target::Rows::own, Status::badArgument, [&](VX_INSTANCE& target) -> Expected<int> {
        // Open documents are synchronized first, so that the changes below are worked out from
        // their current contents.
        syncOpenDocuments(target);
        checkPinned();
        const Changes changes = changesToSend(target);
        // An empty blob counts as a failure. On success the result is the size in bytes, so it is
        // above 0.
        if (changes.blob.empty()) return Status::failed;
        *blob = copyForHost(target, changes.blob);
        if (rows) *rows = changes.rows;
        return static_cast<int>(changes.blob.size());
    });
}

Status setChanges(VX_INSTANCE& instance, const void* blob, int length) {
    // A negative length has to be refused here, because the cast to size_t below would make it a
    // huge one. A length of 0 is passed on to takeChanges().
    if (!blob || length < 0) return Status::badArgument;
    return onRows(instance, Target::Rows::ofOwner, Status::badArgument, [&](VX_INSTANCE& target) {
        return takeChanges(target, {static_cast<const std::byte*>(blob), static_cast<std::size_t>(length)});
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxGetChanges, -5, getChanges, (void** blob, int* rows), (blob, rows))
ORVEX_FUNCTION(int, vxSetChanges, -5, setChanges, (const void* blob, int length), (blob, length))
