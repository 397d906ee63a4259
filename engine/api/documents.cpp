// Documents and drawings for the host.
#include "orvex/documents.h"

#include "engine/api/functions.h"
#include "engine/api/target.h"
#include "engine/data/data.h"
#include "engine/data/row_pages.h"

#include <algorithm>
#include <cstring>

namespace {

// Looks for the item before the work is done on it.
template <class Result, class Work>
Result onItem(VX_INSTANCE& addressed, Target::Rows whose, int row, int column, int buffer, Work work) {
    return onData(addressed, whose, Result(Status::badArgument), [&](VX_INSTANCE& instance) -> Result {
        constexpr int lastBuffer = 2;
        if (buffer < 0 || buffer > lastBuffer) return Status::badArgument;
        // This has to come before the rows are fetched, so that the row number is looked up in the
        // refreshed rows. The other two buffers are read as they are.
        if (buffer == 0) bringRowsUpToDate(instance);
        const auto rows = instance.rows.set->rows(static_cast<RowBuffer>(buffer));
        // Rows count from 1: with 5 rows, 1 to 5 are valid and row 5 is at index 4. Testing for
        // less than 1 first keeps a negative number out of the unsigned cast.
        if (row < 1 || static_cast<std::size_t>(row) > rows.size()) return Status::badRow;
        if (!instance.table->hasColumn(column)) return Status::badColumn;
        if (!isLargeObject(instance.table->column(column).type)) return Status::wrongType;
        return work(instance, rows[static_cast<std::size_t>(row - 1)]);
    });
}

Expected<int> getBytes(VX_INSTANCE& addressed, int row, int column, void* bytes, int size, int buffer) {
    // A null address is allowed with size 0, which asks for the length alone.
    if (size < 0 || (!bytes && size > 0)) return Status::badArgument;
    return onItem<Expected<int>>(
        addressed, Target::Rows::own, row, column, buffer, [&](VX_INSTANCE& instance, RowId id) -> Expected<int> {
            const LargeObject* object = instance.rows.set->largeObject(id, column);
            // A null value is reported as a status, whereas content that is given but has no bytes
            // returns 0.
            if (!object || !object->content.given()) return Status::isNull;
            if (size > 0) {
                const std::vector<std::byte> content = object->content.read();
                std::copy_n(content.begin(), std::min(content.size(), static_cast<std::size_t>(size)),
                            static_cast<std::byte*>(bytes));
            }
            // This is the full length, even if less was copied. For 250 bytes and a buffer of 100,
            // the first 100 are copied and the result is 250, so the caller can tell that some are
            // left.
            return static_cast<int>(object->content.size());
        });
}

Status setBytes(VX_INSTANCE& addressed, int row, int column, const void* bytes, int size) {
    if (size < 0) return Status::badArgument;
    return onItem<Status>(addressed, Target::Rows::ofOwner, row, column, 0, [&](VX_INSTANCE& instance, RowId id) {
        const std::span content(static_cast<const std::byte*>(bytes), static_cast<std::size_t>(size));
        // A null address passes on a default LargeBytes, whatever the size. An address with size 0
        // passes on an empty span instead, which keeps the two cases apart.
        vxSetBlobItemData(instance, id, column, bytes ? LargeBytes(content) : LargeBytes());
        return Status::ok;
    });
}

}  // namespace

ORVEX_FUNCTION(int, vxGetItemBytes, Status::badArgument, getBytes,
               (int row, int column, void* bytes, int size, int buffer), (row, column, bytes, size, buffer))
ORVEX_FUNCTION(int, vxSetItemBytes, Status::badArgument, setBytes, (int row, int column, const void* bytes, int size),
               (row, column, bytes, size))
