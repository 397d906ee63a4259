// Describe and Modify see the window of a report, and change what it shows.
#pragma once

struct VX_INSTANCE;

void followProperties(VX_INSTANCE& instance);  // of a report without a window
void showPropertiesInWindow(VX_INSTANCE& instance);
