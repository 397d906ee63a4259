// Stores the rows of one buffer as a stream of bytes. A second stream has the original values of changed items. In
// newer files it also has the exact values of the database, for items that are rounded for their columns.
//
// Each stream contains the number of columns. That of the primary buffer also describes them, and ends with the values
// of the retrieval arguments. A report that reads the stream must have columns of the same types. They may have other
// names by now, but not other positions: values never get into another column. If a stream is damaged or does not fit,
// BytesMissing is thrown. The rows before the damage are then in the report.
#pragma once

#include "engine/data/changes/exchange.h"
#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"
#include "platform/memory/bytes.h"

#include <vector>

struct DataStreamForm {
    RowBuffer buffer = RowBuffer::primary;
    bool hasStatus = false;    // each row has its marks and its names
    bool hasOldTexts = false;  // with 8 bits, as in files below version 100
    bool tellsObjects = true;  // the stream with the original values also names changed large objects
};

// Returns the length for the description of a column: the number of bytes, or for a text the number of characters with
// the terminating zero.
std::uint32_t storedLength(const VX_COLUMN_DESC& column);
int longestText(std::uint32_t storedLength);

std::vector<std::byte> vxWriteDataStream(VX_INSTANCE& instance, const DataStreamForm& form);

struct StoredRowName {
    RowId row = 0;  // its id in the report that was saved
    ExchangedRow exchanged;
};
// Reads the rows, and returns the names that they had when they were saved. Empty if the stream does not contain them.
std::vector<StoredRowName> vxReadDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                            const DataStreamForm& form);

// Returns the arguments with which the rows were retrieved, in the form in which they follow the rows of a stream.
// Equal arguments have equal bytes. Lists are stored without their values.
std::vector<std::byte> writeArguments(const VX_INSTANCE& instance);
std::span<const std::byte> argumentsAfterRows(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                              bool hasOldTexts);

// Returns the table of the reports that exchange changes with this one (engine/data/changes/exchange.h).
std::vector<std::byte> writeExchange(VX_INSTANCE& instance);

// Write and read the marks of all rows of the primary buffer, whose values are in another stream.
std::vector<std::byte> writeRowMarks(const RowSet& rows);
std::vector<StoredRowName> readRowMarks(RowSet& rows, std::span<const std::byte> stream);

std::vector<std::byte> vxWriteOriginalDataStream(VX_INSTANCE& instance, RowBuffer buffer);
void vxReadOriginalDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream, const DataStreamForm& form);

// Write and read the large objects that the database had before they were changed, or the fact that it had none. An
// update compares them, to find out whether another user has stored a different object since. Older files don't have
// this stream.
std::vector<std::byte> writeReplacedObjects(VX_INSTANCE& instance, RowBuffer buffer);
void readReplacedObjects(VX_INSTANCE& instance, std::span<const std::byte> stream, RowBuffer buffer);

// Returns the version, which is 100 at present. Fails if this is not such a stream.
Expected<int> dataStreamVersion(std::span<const std::byte> stream);

// Returns the columns that a stream of the primary buffer describes.
std::vector<VX_COLUMN_DESC> describedColumns(std::span<const std::byte> stream, bool hasOldTexts);
