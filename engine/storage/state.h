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
    std::shared_ptr<const VX_STORED_FILE> file;  // shared with the nested and drop-down reports of this report
};
StorageState& storageState(VX_INSTANCE& instance);

// Returns the rows of the parent for which a nested report is shown. But for a report in the header, the background or
// the foreground of pages, returns only the first row, and for a report in the footer only the last one, although some
// pages may show it for other rows.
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
