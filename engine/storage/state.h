// The storage in which a report finds its nested and drop-down reports, and functions that files of this folder share.
#pragma once

#include "engine/model/instance.h"
#include "platform/storages/storage.h"
#include "platform/text/unicode.h"

#include <unordered_map>

struct VX_STORED_FILE {
    // The texts consist of bytes instead of 16-bit characters, because the version is below 100.
    bool hasOldTexts = false;
    std::shared_ptr<Storage> definitions;  // of nested and drop-down reports
    std::unordered_map<Text, int, NameHash, SameName> definitionNumbers;
    std::shared_ptr<Storage> oleContents;
};

struct StorageState {
    std::shared_ptr<const VX_STORED_FILE> file;  // shared with the reports that are loaded from it
};
StorageState& storageState(VX_INSTANCE& instance);

// Returns the rows of the parent for which a nested report has to be created before it is saved: all if it is in the
// detail band, the first or the last one of each group if it is in a header or trailer of groups, the last one if it is
// in the summary or the footer, otherwise the first one. Some pages may show a header or footer for other rows.
std::vector<int> rowsShowing(VX_INSTANCE& parent, const VX_GOB& object);

bool isOldLayout(const Storage& storage);  // whether the version of the file format is below 100
// Facts about the stored rows, as flags in the stream FSInfo. Older files don't contain them.
enum RowsTell : std::uint16_t {
    // The streams with the original values also say which large objects have changed.
    changedObjects = 1,
    // The filter of the report has been applied to the rows. Otherwise it was only set.
    appliedFilter = 2,
};
bool tells(const Storage& storage, RowsTell fact);
