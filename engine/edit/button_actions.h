// What buttons do, by the codes of definitions.
#pragma once

#include "engine/model/instance.h"

#include <optional>

enum class ButtonAction {
    retrieveAll = 1,
    retrieve,
    cancelRetrieve,
    nextPage,
    previousPage,
    firstRow,
    lastRow,
    sortRows,
    filterRows,
    deleteRow,
    appendRow,
    insertRow,
    update,
    saveAs,
    print,
    preview,
    rulers,
    queryMode,
    querySort,
    queryClear
};

// That of the field somebody is in, in whichever report, unless it is always shown or the button stands in it.
void closeListForButton(VX_INSTANCE& instance);

// Some need more than data entry knows. The room of the program's operations carries them out; nothing: no such action.
using FurtherActions = std::optional<int> (*)(VX_INSTANCE& instance, ButtonAction action);
void carryOutFurtherActions(FurtherActions actions);
