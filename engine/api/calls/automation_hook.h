// A test tool asks a running report: the request stands in a settings file, the answer goes to a file that it names.
#pragma once

struct VX_INSTANCE;

// 1 describes, 2 reads an item, 3 saves the rows. 0; -1 when a file is missing or cannot be written, -5 when the
// request is not complete, or what the operation answers.
int vxRunAutoTestCommand(VX_INSTANCE& instance, int command);
