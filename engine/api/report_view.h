// Describe and Modify see the window of a report, and change what it shows.
#pragma once

struct VX_INSTANCE;

void showPropertiesInWindow(VX_INSTANCE& instance);
