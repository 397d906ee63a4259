// The operations that programs reach by messages to a report's window, and people by its buttons.
#pragma once

// To be called before there are windows
void joinWindowMessages();
void joinButtons();

bool storesHaveWindows();  // reports without a window get one that nobody sees, as the host wants it
