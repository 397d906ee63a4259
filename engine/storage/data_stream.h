// The rows of one buffer as a stream of bytes, and what their changed items held before.
//
// A stream says how many columns it has; that of the primary buffer also describes them and ends with the values of the
// retrieval arguments. Whoever reads one must have columns of the same types: names may have changed. A stream that is
// damaged or does not fit throws BytesMissing; the rows before that are there then.
#pragma once

#include "engine/data/rows.h"
#include "engine/model/instance.h"
#include "platform/storages/bytes.h"

#include <optional>
#include <vector>

struct DataStreamForm {
    RowBuffer buffer = RowBuffer::primary;
    bool hasStatus = false;    // of each row: its marks, and the number it had
    bool hasOldTexts = false;  // of 8 bits, as files of older versions have them
};

std::vector<std::byte> vxWriteDataStream(VX_INSTANCE& instance, const DataStreamForm& form);
// Answers the number that each row had when it was saved; none when the stream does not tell.
std::vector<std::uint32_t> vxReadDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream,
                                            const DataStreamForm& form);

std::vector<std::byte> vxWriteOriginalDataStream(VX_INSTANCE& instance, RowBuffer buffer);
void vxReadOriginalDataStream(VX_INSTANCE& instance, std::span<const std::byte> stream, const DataStreamForm& form);

int dataStreamVersion(std::span<const std::byte> stream);  // 100 now; -1 when it is none

// The columns that a stream of the primary buffer describes.
std::vector<VX_COLUMN_DESC> describedColumns(std::span<const std::byte> stream, bool hasOldTexts);
