// Saves reports with their definition, their rows and their nested reports, and loads them again.
//
// A stored report is a tree of streams (platform/storages/storage.h):
//
//     FSInfo                     the version of this layout
//     source, object             the definition, as text and compiled
//     vxstg                      the definitions of drop-down and nested reports, with an index of their names
//     olestg                     the content of OLE objects, which only their programs understand
//     data, data_filtered, ...   the rows of each buffer, and the original values of changed items (data_stream.h)
//     neststg                    the rows of drop-down and nested reports
//
// Stored reports come from outside and may be damaged. The functions below then return a failure. Rows that were read
// before the damage are kept.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/storages/storage.h"

#include <string>
#include <string_view>

enum class RowState : std::uint8_t {
    shown,   // only the rows of the primary buffer
    values,  // all buffers, and the original values of changed items
    full     // also the status of rows, so that changes can still be saved to the database
};

// Save
bool saveDefinition(Storage& storage, std::u16string_view syntax, const VX_INSTANCE& compiled);
Expected<int> vxSaveFullState(VX_INSTANCE& instance, Storage& storage, RowState state);  // returns the number of rows
Status vxSaveChildReports(VX_INSTANCE& instance, Storage& storage);                      // only their definitions
Status vxSaveDataStreams(VX_INSTANCE& instance, Storage& storage, RowState state);
// Does not fail if nested reports could not be read.
Status saveStreams(VX_INSTANCE& instance, Storage& storage, RowState state);
// Only rows that exist are stored, so call this before you store rows. Otherwise the storage would keep the rows that
// were hidden or deleted earlier. The stream "data" and the storage "neststg" stay, because every save replaces them.
void removeRowsOfEarlierSave(Storage& storage);
Status vxSaveOleObjects(VX_INSTANCE& instance, Storage& storage);
std::vector<std::byte> oleChunksOf(VX_INSTANCE& instance);  // for an object library; empty if there are none
// Returns null if the copy can't be compiled.
std::unique_ptr<VX_INSTANCE> compiledCopy(VX_INSTANCE& instance, std::u16string* syntax = nullptr);

// Load. The report is not registered yet, and its only rows are those of the definition. Null if nothing can be loaded.
std::unique_ptr<VX_INSTANCE> vxLoadFileBlob(const Storage& storage, void* hostContext);
// Does not load nested reports and OLE objects.
std::unique_ptr<VX_INSTANCE> loadDefinition(const Storage& storage, void* hostContext);
std::unique_ptr<VX_INSTANCE> loadCompiled(std::span<const std::byte> image, std::span<const std::byte> oleChunks = {});
std::unique_ptr<VX_INSTANCE> loadStoredChild(VX_INSTANCE& parent,
                                             const Text& child);  // the child was stored with its parent
Status loadStoredRows(VX_INSTANCE& instance, const Storage& storage, RowState state);
// Does nothing if the report already uses those of another storage.
void useReportsWithin(VX_INSTANCE& instance, const Storage& storage);
void loadOleObjects(VX_INSTANCE& instance, const Storage& storage);
