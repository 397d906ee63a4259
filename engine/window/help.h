// Help for the users of a report. The program shows it, or else the viewer of the desktop opens the help file of the
// report.
#pragma once

#include "engine/model/instance.h"

// Shows the help for a topic, or for the topic of the report if none is given(). The viewer of the desktop shows the
// help file without regard to the topic. Returns 0 if there is no help file, or if it can't be shown.
int vxShowHelp(VX_INSTANCE& instance, const Text& topic = {});

// Help for dialogs that do not belong to a report. Only the program can show it, and gets `about` and `topic`.
bool hasOwnHelp();
int showOwnHelp(std::uintptr_t about, int topic);
