// Stores the rows of one buffer as a stream of bytes. A second stream has the original values of changed items. For
// some items, an update has to expect another value in the database than the original one, for example because the
// report has rounded the value (RowSet::unrounded()). Newer files have these expected values, too, in the second
// stream.
//
// Both streams contain the number of columns. The stream with the rows of the primary buffer also describes the
// columns, and ends with the retrieval arguments. A report that reads this stream must have columns of the same types,
// lengths and decimal places. They may have other names by now, but not other positions. Otherwise values would get
// into another column. If a stream is damaged or does not fit, BytesMissing is thrown. The report keeps what was read
// before.
#pragma once

#include "engine/data/changes/exchange.h"
#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "engine/rows/rows.h"
#include "platform/memory/bytes.h"

#include <vector>

struct DataStreamForm {
    RowBuffer buffer = RowBuffer::primary;
    bool hasStatus = false;    // each row has its RowMarks and a StoredRowName
    bool hasOldTexts = false;  // texts consist of bytes instead of 16-bit characters, as in files below version 100
    // Whether the stream of vxWriteOriginalDataStream() says which large objects have changed.
    bool tellsObjects = true;
};

// Returns the number that a data stream stores as the length of a column. For a text, this is the greatest number of
// characters, including the terminating zero. For a number, a date or a time, it is the size of a value in bytes. For
// other types, it is 0.
std::uint32_t storedLength(const VX_COLUMN_DESC& column);
int longestText(std::uint32_t storedLength);

std::vector<std::byte> vxWriteDataStream(VX_INSTANCE& instance, const DataStreamForm& form);

struct StoredRowName {
    RowId row = 0;  // the id of the row in the report that was saved
    ExchangedRow exchanged;
};
// Reads the rows. If the stream has their status (DataStreamForm::hasStatus), returns the ids and names that they had
// when they were saved, otherwise nothing.
std::vector<StoredRowName> vxReadDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                            const DataStreamForm& form);

// Returns the values of the retrieval arguments, as bytes that can be compared. argumentsAfterRows() finds the same
// bytes at the end of a stream with the rows of the primary buffer. But older files can contain other bytes for the
// same values. If an argument is a list, the bytes only contain the number of its values.
std::vector<std::byte> writeArguments(const VX_INSTANCE& instance);
std::span<const std::byte> argumentsAfterRows(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                              bool hasOldTexts);

// A report that exchanges changes with others keeps a table that lists all these reports, beginning with itself
// (engine/data/changes/exchange.h). Returns this table as bytes, with the other numbers that exchangeToStore() returns.
std::vector<std::byte> writeExchange(VX_INSTANCE& instance);

// Write and read the status of all rows of the primary buffer. Their values are in another stream.
std::vector<std::byte> writeRowMarks(const RowSet& rows);
std::vector<StoredRowName> readRowMarks(RowSet& rows, std::span<const std::byte> stream);

std::vector<std::byte> vxWriteOriginalDataStream(VX_INSTANCE& instance, RowBuffer buffer);
void vxReadOriginalDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream, const DataStreamForm& form);

// If a large object was changed in the report, the database has the previous object, or none, until the next update.
// These functions write and read the previous objects. An update can compare them with the database, to find out
// whether another user has stored a different object since. Older files don't have this stream.
std::vector<std::byte> writeReplacedObjects(VX_INSTANCE& instance, RowBuffer buffer);
void readReplacedObjects(VX_INSTANCE& instance, std::span<const std::byte> stream, RowBuffer buffer);

// Returns the version of a data stream: 100 for those that are written now. Fails if the bytes are not a data stream.
Expected<int> dataStreamVersion(std::span<const std::byte> stream);

// Returns the columns that are described in a stream with the rows of the primary buffer. Streams of other buffers
// don't describe them.
std::vector<VX_COLUMN_DESC> describedColumns(std::span<const std::byte> stream, bool hasOldTexts);
