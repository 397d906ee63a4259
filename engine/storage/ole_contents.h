// The content of OLE objects, by the number that the definition gives to each. Only the programs that made it
// understand it, so it is kept as it came and goes wherever its report goes.
//
// A stored report has a stream for each one. Libraries have them one behind the other, in an entry beside the
// definition.
#pragma once

#include "platform/storages/bytes.h"
#include "platform/storages/storage.h"

#include <map>
#include <vector>

using OleContents = std::map<int, std::vector<std::byte>>;

// Of a report itself, or of one within by its number there
void saveOleContents(const OleContents& contents, Storage& to, int child = 0);
OleContents readOleContents(const Storage& from, int child = 0);

std::vector<std::byte> oleChunks(const OleContents& contents);
OleContents readOleChunks(std::span<const std::byte> chunks, ByteOrder order);
