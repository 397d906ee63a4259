// The contents of OLE objects in files. A stored report has a stream for each one; libraries have them one behind the
// other, in an entry beside the definition.
#pragma once

#include "engine/documents/documents.h"
#include "platform/memory/bytes.h"
#include "platform/storages/storage.h"

#include <vector>

// Of a report itself, or of one within by its number there
void saveOleContents(const OleContents& contents, Storage& to, int child = 0);
OleContents readOleContents(const Storage& from, int child = 0);

std::vector<std::byte> oleChunks(const OleContents& contents);
OleContents readOleChunks(std::span<const std::byte> chunks, ByteOrder order);
