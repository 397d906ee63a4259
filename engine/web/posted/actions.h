// Carries out what the user does on the page of a web report.
//
//     actions.h    the actions: another page, a new row, an update
//     context.h    the text that comes with an action, and contains the changes of the user
//     changes.h    applies these changes to the rows
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// Returns the result of the action, which vxSetHTMLAction() (orvex/web.h) describes, or why it failed. For example, the
// status is badRow if a row no longer exists, badColumn if the rows can't be changed, and badArgument if a value is
// refused or the context can't be read. If one of the user's new changes is refused, none of them is kept.
Expected<int> vxApplyHTMLAction(VX_INSTANCE& instance, const Text& action, const Text& context);
