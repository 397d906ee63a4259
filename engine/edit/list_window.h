// The list that opens below a drop-down column: texts with one of them chosen. It never takes the focus.
#pragma once

#include "platform/windows/controls.h"

#include <string_view>
#include <vector>

enum ListStyle : std::uint32_t { listSorted = 1, listStaysShown = 2, listRightToLeft = 4 };

WindowHandle makeListWindow(WindowHandle owner, std::uint32_t style);
void setListTexts(WindowHandle list, std::vector<Text> texts);
const std::vector<Text>& listTexts(WindowHandle list);
int chosenInList(WindowHandle list);  // -1: none
void chooseInList(WindowHandle list, int number);
int findInList(WindowHandle list, std::u16string_view text);  // the whole text; -1: it is not there
int findPrefixInList(WindowHandle list, std::u16string_view typed, int behind = -1);  // in any case, around the end
int lineHeightOfList(WindowHandle list);
