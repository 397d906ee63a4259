// The class "tabs": the names of pages side by side, one of them chosen. It tells its parent noticeChosen when a person
// takes another one; whoever refuses that chooses the old one again.
#pragma once

#include "platform/windows/lists.h"

#include <vector>

void setTabs(WindowHandle tabs, std::vector<Text> names);
int chosenTab(WindowHandle tabs);  // -1 for another window
void chooseTab(WindowHandle tabs, int number);
void enableTab(WindowHandle tabs, int number, bool enabled);
void turnTab(WindowHandle tabs, int by);  // the same by keys: round, past those that are disabled
