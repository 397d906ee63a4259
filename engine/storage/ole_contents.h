// Writes and reads the contents of OLE objects in files. A stored report has a stream for each object. An object
// library has one file for all objects of a report, in which the contents follow each other.
#pragma once

#include "engine/documents/documents.h"
#include "platform/memory/bytes.h"
#include "platform/storages/storage.h"

#include <vector>

// Save and read the contents of all OLE objects in a report. `child` is the number of a nested or drop-down report, or
// 0 for the report itself.
void saveOleContents(const OleContents& contents, Storage& to, int child = 0);
OleContents readOleContents(const Storage& from, int child = 0);

std::vector<std::byte> oleChunks(const OleContents& contents);
OleContents readOleChunks(std::span<const std::byte> chunks, ByteOrder order);
