// Lets a test tool examine a running report. The request is in a settings file, vxautotest.ini, which also names the
// file for the result.
#pragma once

struct VX_INSTANCE;

// Runs a command: 1 reads attributes, 2 reads an item, 3 saves the rows. Returns 0 after success, -1 if the name of a
// file is missing or the file cannot be written, -5 if the request is incomplete, or the error code of the operation.
int vxRunAutoTestCommand(VX_INSTANCE& instance, int command);
