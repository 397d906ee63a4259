// The operations that programs reach by messages to a report's window.
#pragma once

void joinWindowMessages();  // to be called before there are windows
