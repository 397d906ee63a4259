// The contents of OLE objects in files. A stored report has a stream for each object. In an object library they follow
// each other, in an entry beside that of the definition.
#pragma once

#include "engine/documents/documents.h"
#include "platform/memory/bytes.h"
#include "platform/storages/storage.h"

#include <vector>

// Save and read the contents of all OLE objects in a report. `child` is the number of a nested report, or 0 for the
// report itself.
void saveOleContents(const OleContents& contents, Storage& to, int child = 0);
OleContents readOleContents(const Storage& from, int child = 0);

std::vector<std::byte> oleChunks(const OleContents& contents);
OleContents readOleChunks(std::span<const std::byte> chunks, ByteOrder order);
