// Help for the people who use a report: the program's own, or the desktop's viewer of the file that the report names.
#pragma once

#include "engine/model/instance.h"

// A topic that is not given is the report's own. 0: there is no help.
int vxShowHelp(VX_INSTANCE& instance, const Text& topic = {});

// For what belongs to no report only the program can have help. `about` is what it wants to be told, the topic a
// number.
bool hasOwnHelp();
int showOwnHelp(std::uintptr_t about, int topic);
