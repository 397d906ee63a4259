// If the connection to the X server is lost, Xlib normally ends the program at once. With this, the program is only
// notified, and can still save its data. It must not call SDL any more then.
#pragma once

struct SDL_Window;

void surviveLostConnection(SDL_Window* window);
bool isConnectionLost();
