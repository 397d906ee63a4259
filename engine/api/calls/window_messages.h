// Operations of a report that programs start by messages, and users by its buttons.
#pragma once

// Register the operations that programs start by messages (messages.cpp), and the actions of buttons in buttons.cpp.
// Call both functions before a window is created. Messages to a report without a window need joinWindowMessages(), too.
void joinWindowMessages();
void joinButtons();

// Whether a report that only stores rows gets a window, which stays empty. See vxSetVureDirudHWndBehavior().
bool storesHaveWindows();
