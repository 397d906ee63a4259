// Operations of a report that programs start by messages, and users by its buttons.
#pragma once

// Register the operations that programs start by messages (messages.cpp), and the actions of buttons in buttons.cpp.
// Call both functions before a window is created. Also call joinWindowMessages() before a report without a window
// handles a message.
void joinWindowMessages();
void joinButtons();

// Whether a report that only stores rows gets a window, which stays empty. See vxSetVureDirudHWndBehavior().
bool storesHaveWindows();
