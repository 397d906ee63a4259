// What engine/items stores in each report.
#pragma once

#include "engine/items/codes.h"
#include "engine/items/drop_down.h"
#include "platform/values/display_format.h"

#include <memory>
#include <optional>
#include <unordered_map>

struct KeptCodes {
    bool isMade = false;
    // True after dropCodes(). The column then has no code table at all. Without this flag, radio buttons, for example,
    // would get an empty one.
    bool isDropped = false;
    Text source;
    std::shared_ptr<CodeTable> codes;
};

// Finds the rows of a drop-down report by their texts in one column.
struct RowsByText {
    InstanceHandle report = 0;
    Text column;  // the name of the column
    std::uint64_t changes = 0;
    std::unordered_map<Text, ListedRow> rows;
};

struct ItemsEditDelegate;  // delegates.h

struct ItemsState {
    std::unordered_map<int, KeptCodes> codes;                            // by column of the table
    std::unordered_map<Text, std::optional<DisplayFormat>> masks[6];     // by FormatKind
    std::unordered_map<const VX_GOB_COLUMN*, RowsByText> rowsByText[2];  // by DropDownColumn
    ItemsEditDelegate* reports;                                          // never null

    ItemsState();
};
ItemsState& itemsState(VX_INSTANCE& instance);
