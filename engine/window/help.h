// Help for the users of a report. The program shows it, or else the viewer of the desktop opens the help file of the
// report.
#pragma once

#include "engine/model/instance.h"

// Shows the help for a topic, or for the topic of the report if none is given(). Does nothing and returns 0 if the
// report names no help file.
//
// If the program has set a function with vxSetHelpFunc(), calls this function and returns its result. Otherwise the
// desktop opens the help file, always at its beginning. The result is then 0 if there is no such file.
int vxShowHelp(VX_INSTANCE& instance, const Text& topic = {});

// Help for dialogs that do not belong to a report. Only the program can show it, and gets `about` and `topic`.
bool hasOwnHelp();
int showOwnHelp(std::uintptr_t about, int topic);
