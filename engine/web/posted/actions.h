// What people do on the page of a web report.
//
//     actions.h    what they ask for: another page, a new row, an update
//     context.h    the text that comes with it, and tells what they changed
//     changes.h    how that reaches the rows
#pragma once

#include "engine/model/instance.h"

// 0 or more, as the action answers; -1 when the row is gone, -2 when rows cannot be changed, -4 when the program
// refuses, -5 for what no page can send. When changes are refused, none of them stays.
int vxApplyHTMLAction(VX_INSTANCE& instance, const Text& action, const Text& context);
