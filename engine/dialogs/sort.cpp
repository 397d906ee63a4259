#include "engine/dialogs/dialogs.h"
std::optional<Text> vxRunSortDialog(VX_INSTANCE&) { return {}; }
