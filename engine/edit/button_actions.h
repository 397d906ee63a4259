// What buttons do, by the codes of definitions.
#pragma once

#include "engine/model/instance.h"

#include <optional>

class TrackedRow;
struct VX_GOB_BUTTON;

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

bool deletesRow(VX_INSTANCE& instance, const VX_GOB_BUTTON& button);
// The next row takes the place of the one that goes, and nobody has read it when the second press of a double click
// comes. Who has clicked another one since, or presses the button of another one, means that.
bool deletesUnread(VX_INSTANCE& instance, const VX_GOB_BUTTON& button, const TrackedRow& row);
// That of the field somebody is in, in whichever report, unless it is always shown or the button stands in it.
void closeListForButton(VX_INSTANCE& instance);

// Some need more than data entry knows. The room of the program's operations carries them out; nothing: no such action.
using FurtherActions = std::optional<int> (*)(VX_INSTANCE& instance, ButtonAction action);
void carryOutFurtherActions(FurtherActions actions);
