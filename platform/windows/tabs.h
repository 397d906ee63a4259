// The class "tabs": the names of pages side by side, one of which is chosen. If the user chooses another one, the
// parent gets noticeChosen. To refuse the change, the parent chooses the old tab again.
#pragma once

#include "platform/windows/lists.h"

#include <vector>

void setTabs(WindowHandle tabs, std::vector<Text> names);
int chosenTab(WindowHandle tabs);  // -1 if the window is of another class
void chooseTab(WindowHandle tabs, int number);
void enableTab(WindowHandle tabs, int number, bool enabled);
// Chooses the next tab, or the previous one if `by` is negative. Skips disabled tabs. The first tab comes after the
// last one.
void turnTab(WindowHandle tabs, int by);
