// Keeps the program running if the connection to the X server is lost, so that it can still save its data. Otherwise
// Xlib would end the program at once. When isConnectionLost() returns true, the program must not call SDL any more.
#pragma once

struct SDL_Window;

void surviveLostConnection(SDL_Window* window);
bool isConnectionLost();
