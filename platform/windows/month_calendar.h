// The class "monthsheet": the days of a month, one of which is marked. An edit control opens this calendar, but keeps
// the keyboard focus, and passes keys to moveInSheet(). If the user clicks a day, the edit control gets noticeTaken.
#pragma once

#include "platform/values/date_time.h"
#include "platform/windows/window.h"

WindowHandle openMonthCalendar(WindowHandle edit, const VX_DATETIME& day);  // marks today if `day` has no date
std::optional<VX_DATETIME> dayInSheet(WindowHandle sheet);
void moveInSheet(WindowHandle sheet, int key);  // for the arrow keys, PageUp, PageDown, Home and End
