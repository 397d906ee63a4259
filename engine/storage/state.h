// What a report remembers of the storage from which it was loaded.
#pragma once

#include "engine/model/instance.h"
#include "platform/storages/storage.h"
#include "platform/text/unicode.h"

#include <unordered_map>

struct VX_STORED_FILE {
    bool hasOldTexts = false;              // with 8 bits, because the version is below 100
    std::shared_ptr<Storage> definitions;  // of nested and drop-down reports
    std::unordered_map<Text, int, NameHash, SameName> definitionNumbers;
    std::shared_ptr<Storage> oleContents;
};

struct StorageState {
    std::shared_ptr<const VX_STORED_FILE> file;  // shared with nested reports
};
StorageState& storageState(VX_INSTANCE& instance);

// Returns the rows for which a nested report is shown. If it is in the header or footer of pages, some pages may show
// it for other rows.
std::vector<int> rowsShowing(VX_INSTANCE& parent, const VX_GOB& object);

bool isOldLayout(const Storage& storage);  // whether the version is below 100
enum RowsTell : std::uint16_t {            // facts that older files don't contain
    // The streams name the large objects that have changed.
    changedObjects = 1,
    // The filter has been applied to the rows. Otherwise it was only set.
    appliedFilter = 2,
};
bool tells(const Storage& storage, RowsTell fact);
