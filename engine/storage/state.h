// What an instance knows of the stored report that it came from.
#pragma once

#include "engine/model/instance.h"
#include "platform/storages/storage.h"
#include "platform/text/unicode.h"

#include <unordered_map>

struct VX_STORED_FILE {
    bool hasOldTexts = false;              // of 8 bits: its version is below 100
    std::shared_ptr<Storage> definitions;  // of the reports within
    std::unordered_map<Text, int, NameHash, SameName> definitionNumbers;
    std::shared_ptr<Storage> oleContents;
};

struct StorageState {
    std::shared_ptr<const VX_STORED_FILE> file;  // shared with the reports within
};
StorageState& storageState(VX_INSTANCE& instance);

// The rows for which a nested report is shown. Pages may show those in their headers and footers for others too.
std::vector<int> rowsShowing(VX_INSTANCE& parent, const VX_GOB& object);

bool isOldLayout(const Storage& storage);  // of a version below 100
enum RowsTell : std::uint16_t {            // what not every file does
    changedObjects = 1,
    appliedFilter = 2,  // it hides just the rows that are hidden; else it was set and not applied yet
};
bool tells(const Storage& storage, RowsTell fact);
