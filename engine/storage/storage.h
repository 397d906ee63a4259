// Saves reports with their definition, their rows and their nested reports, and loads them again.
//
// A stored report is a tree of streams (platform/storages/storage.h):
//
//     FSInfo                     the version of this layout, and facts about the rows
//     source, object             the definition, as text and compiled
//     vxstg                      the definitions of drop-down and nested reports, with an index of their names
//     olestg                     the content of OLE objects
//     data, data_filtered, ...   the rows of each buffer, and the original values of changed items (data_stream.h)
//     neststg                    the rows of drop-down reports, and of nested reports in rows of the primary buffer
//     nestdata_filtered, ...     the rows of nested reports in rows of the other buffers
//     RSM                        which reports exchange changes with this one
//
// Stored reports come from outside and may be damaged, so whatever loads them can fail. Rows that loadStoredRows() has
// read before the damage are kept.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/storages/storage.h"

#include <string>
#include <string_view>

// What is saved of the rows. Of a nested report, only `full` saves more than the rows of the primary buffer.
enum class RowState : std::uint8_t {
    shown,   // only the rows of the primary buffer
    values,  // all buffers, and the original values of changed items
    full     // also the status of rows, so that changes can still be saved to the database
};

// Save
bool saveDefinition(Storage& storage, std::u16string_view syntax, const VX_INSTANCE& compiled);
Expected<int> vxSaveFullState(VX_INSTANCE& instance, Storage& storage, RowState state);  // returns the number of rows
Status vxSaveChildReports(VX_INSTANCE& instance, Storage& storage);  // definitions of nested and drop-down reports
Status vxSaveDataStreams(VX_INSTANCE& instance, Storage& storage, RowState state);
// Saves the rows. Unlike vxSaveDataStreams(), does not fail if nested reports could not be retrieved.
Status saveStreams(VX_INSTANCE& instance, Storage& storage, RowState state);
// Removes the rows of an earlier save. saveStreams() does so itself. Call this before you store rows in another way: a
// buffer without rows is not stored, so the rows that it had earlier would stay. The stream "data" and the storage
// "neststg" are kept, because every save replaces them.
void removeRowsOfEarlierSave(Storage& storage);
Status vxSaveOleObjects(VX_INSTANCE& instance, Storage& storage);
// Returns the contents of all OLE objects, in the form in which an object library stores them. Empty if there are none.
std::vector<std::byte> oleChunksOf(VX_INSTANCE& instance);
// Compiles a copy of the report from its definition, whose text is returned in `syntax`. Returns null if it can't be
// compiled.
std::unique_ptr<VX_INSTANCE> compiledCopy(VX_INSTANCE& instance, std::u16string* syntax = nullptr);

// Loads a report with its OLE objects. The report is not registered yet, and its only rows are those of the definition.
// This function and the next three return null if there is no report, or if it can't be made from the stored bytes.
std::unique_ptr<VX_INSTANCE> vxLoadFileBlob(const Storage& storage, void* hostContext);
// Loads only the definition, without nested reports and OLE objects.
std::unique_ptr<VX_INSTANCE> loadDefinition(const Storage& storage, void* hostContext);
std::unique_ptr<VX_INSTANCE> loadCompiled(std::span<const std::byte> image, std::span<const std::byte> oleChunks = {});
// Loads a nested or drop-down report by its name.
std::unique_ptr<VX_INSTANCE> loadStoredChild(VX_INSTANCE& parent,
                                             const Text& child);  // null if it was not stored with its parent
Status loadStoredRows(VX_INSTANCE& instance, const Storage& storage, RowState state);
// Lets a report find the definitions of its nested and drop-down reports in the storage. Does nothing if the report
// already has such a storage.
void useReportsWithin(VX_INSTANCE& instance, const Storage& storage);
void loadOleObjects(VX_INSTANCE& instance, const Storage& storage);
