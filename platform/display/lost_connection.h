// A lost connection to the X server would end the program in the middle of anything. With this it gets to know instead,
// and may still save what it has. Nothing of the display library can be called any more then.
#pragma once

struct SDL_Window;

void surviveLostConnection(SDL_Window* window);
bool isConnectionLost();
