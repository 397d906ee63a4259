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

// Returns the rows of the parent for which a nested report has to be created before it is saved. They depend on the
// band that contains the nested report:
// - the detail band: all rows
// - the header of a group: the first row of each group
// - the trailer of a group: the last row of each group
// - the summary or the footer: the last row
// - any other band: the first row
//
// Some pages may show a header or footer for other rows. These are not included.
std::vector<int> rowsShowing(VX_INSTANCE& parent, const VX_GOB& object);

bool isOldLayout(const Storage& storage);  // whether the version of the file format is below 100
// Facts about the stored rows, as flags in the stream FSInfo. Older files don't contain them.
enum RowsTell : std::uint16_t {
    // The streams with the original values also say which large objects have changed.
    changedObjects = 1,
    // The rows in the filtered buffer do not have to be tested again (RowSet::filterChanged was false).
    appliedFilter = 2,
};
bool tells(const Storage& storage, RowsTell fact);
