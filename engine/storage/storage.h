// Reports beyond their life: saved with their definition, their rows and the reports within them, and brought back.
//
// A stored report is a tree of streams (platform/storages/storage.h):
//
//     FSInfo                     which version of this layout it is
//     source, object             the definition: its text, and what was compiled from it
//     vxstg                      the definitions of drop-down and nested reports, with an index of their names
//     olestg                     the content of OLE objects, which only their programs understand
//     data, data_filtered, ...   the rows of each buffer, and what changed items held before (data_stream.h)
//     neststg                    the rows of drop-down and nested reports
//
// Everything that is read comes from outside and may be damaged: the answer says so. Rows that were read before the
// damage stay.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"
#include "platform/storages/storage.h"

#include <string>
#include <string_view>

enum class RowState : std::uint8_t {
    shown,   // only the rows of the primary buffer
    values,  // all buffers, and what changed items held before
    full     // with the marks that tell what the next update has to send
};

// Save
bool saveDefinition(Storage& storage, std::u16string_view syntax, const VX_INSTANCE& compiled);
Expected<int> vxSaveFullState(VX_INSTANCE& instance, Storage& storage, RowState state);  // the number of rows
Status vxSaveChildReports(VX_INSTANCE& instance, Storage& storage);                      // with their definitions only
Status vxSaveDataStreams(VX_INSTANCE& instance, Storage& storage, RowState state);
Status saveStreams(VX_INSTANCE& instance, Storage& storage, RowState state);  // also when reports within are unread
Status vxSaveOleObjects(VX_INSTANCE& instance, Storage& storage);
std::vector<std::byte> oleChunksOf(VX_INSTANCE& instance);  // for a library; empty when there are none
std::unique_ptr<VX_INSTANCE> compiledCopy(VX_INSTANCE& instance, std::u16string* syntax = nullptr);  // or null

// Load. The report is not alive yet, and has no rows but those of its definition; null when there is none.
std::unique_ptr<VX_INSTANCE> vxLoadFileBlob(const Storage& storage, void* hostContext);
std::unique_ptr<VX_INSTANCE> loadDefinition(const Storage& storage, void* hostContext);  // without what is around it
std::unique_ptr<VX_INSTANCE> loadCompiled(std::span<const std::byte> image, std::span<const std::byte> oleChunks = {});
std::unique_ptr<VX_INSTANCE> loadStoredChild(VX_INSTANCE& parent,
                                             const Text& child);  // that was stored with the parent
Status loadStoredRows(VX_INSTANCE& instance, const Storage& storage, RowState state);
void useReportsWithin(VX_INSTANCE& instance, const Storage& storage);  // unless it has those of another one already
void loadOleObjects(VX_INSTANCE& instance, const Storage& storage);
