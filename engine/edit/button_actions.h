// The actions of buttons. Definitions contain the numbers of ButtonAction, so these cannot change.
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
// Whether this press belongs to a double click that has just deleted a row. The next row has taken its place, and the
// user has not seen that row yet, so it must not be deleted, too.
bool deletesUnread(VX_INSTANCE& instance, const VX_GOB_BUTTON& button, const TrackedRow& row);
// Closes the open list of the field that has the focus, even in another report. Does nothing if that list always stays
// open, or if the button is in a list itself.
void closeListForButton(VX_INSTANCE& instance);

// Registers a function for the actions that engine/edit cannot carry out, such as saving as a file. They need code of
// higher layers, which engine/edit must not include. The function returns std::nullopt if there is no such action.
using FurtherActions = std::optional<int> (*)(VX_INSTANCE& instance, ButtonAction action);
void carryOutFurtherActions(FurtherActions actions);
