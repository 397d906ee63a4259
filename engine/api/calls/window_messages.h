// Operations of a report that programs start by messages to its window, and users by its buttons.
#pragma once

// Register the operations that programs start by messages, and the actions of buttons that are implemented here. Call
// both functions before the first window is created.
void joinWindowMessages();
void joinButtons();

// Whether a report that only keeps rows gets a window, which is never shown. See vxSetVureDirudHWndBehavior().
bool storesHaveWindows();
