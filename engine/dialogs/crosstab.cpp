#include "engine/dialogs/dialogs.h"
int vxCrosstabDialog(VX_INSTANCE&) { return 0; }
