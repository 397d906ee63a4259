// The rows of one buffer as a stream of bytes, and beside it what their changed items held before. Behind that stands
// what the database holds in place of values that are rounded for their columns; not every stream has that.
//
// A stream says how many columns it has; that of the primary buffer also describes them and ends with the values of the
// retrieval arguments. Whoever reads one must have columns of the same types. Names may have changed, but not places:
// the values of a column never become those of another one. A stream that is damaged or does not fit throws
// BytesMissing; the rows before that are there then.
#pragma once

#include "engine/data/changes/exchange.h"
#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"
#include "platform/memory/bytes.h"

#include <vector>

struct DataStreamForm {
    RowBuffer buffer = RowBuffer::primary;
    bool hasStatus = false;    // of each row: its marks and its names
    bool hasOldTexts = false;  // of 8 bits, as files below version 100 have them
    bool tellsObjects = true;  // the stream of what items held before names the large objects that changed
};

// What descriptions of columns say of their values: how many bytes, or characters with the end of the text.
std::uint32_t storedLength(const VX_COLUMN_DESC& column);
int longestText(std::uint32_t storedLength);

std::vector<std::byte> vxWriteDataStream(VX_INSTANCE& instance, const DataStreamForm& form);

struct StoredRowName {
    RowId row = 0;  // its id in the report that was saved
    ExchangedRow exchanged;
};
// Answers what each row was called when it was saved; nothing when the stream does not tell.
std::vector<StoredRowName> vxReadDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                            const DataStreamForm& form);

// The arguments that rows were retrieved with, as they stand behind the rows: equal ones are equal bytes. Those that
// are lists have no values there.
std::vector<std::byte> writeArguments(const VX_INSTANCE& instance);
std::span<const std::byte> argumentsAfterRows(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                              bool hasOldTexts);

// Who exchanges changes with this report.
std::vector<std::byte> writeExchange(VX_INSTANCE& instance);

// The marks of all rows of the primary buffer, where another stream has their values.
std::vector<std::byte> writeRowMarks(const RowSet& rows);
std::vector<StoredRowName> readRowMarks(RowSet& rows, std::span<const std::byte> stream);

std::vector<std::byte> vxWriteOriginalDataStream(VX_INSTANCE& instance, RowBuffer buffer);
void vxReadOriginalDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream, const DataStreamForm& form);

// What the database held in place of each large object that changed, and where it held none: an update looks whether
// somebody else has stored another one since. Not every file has this stream.
std::vector<std::byte> writeReplacedObjects(VX_INSTANCE& instance, RowBuffer buffer);
void readReplacedObjects(VX_INSTANCE& instance, std::span<const std::byte> stream, RowBuffer buffer);

Expected<int> dataStreamVersion(std::span<const std::byte> stream);  // 100 now; fails when it is none

// The columns that a stream of the primary buffer describes.
std::vector<VX_COLUMN_DESC> describedColumns(std::span<const std::byte> stream, bool hasOldTexts);
