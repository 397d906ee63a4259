// What people do on the page of a web report.
//
//     actions.h    what they ask for: another page, a new row, an update
//     context.h    the text that comes with it, and tells what they changed
//     changes.h    how that reaches the rows
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

// As the action answers. badRow: a row is gone; badColumn: rows cannot be changed; badArgument: no page can send that.
// When changes are refused, none of them stays.
Expected<int> vxApplyHTMLAction(VX_INSTANCE& instance, const Text& action, const Text& context);
