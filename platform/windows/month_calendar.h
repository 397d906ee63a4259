// The class "monthsheet": the days of a month, one of them marked. It opens below an edit, which keeps the keys and
// hands them on, and tells it noticeTaken when a person clicks on a day.
#pragma once

#include "platform/values/date_time.h"
#include "platform/windows/window.h"

WindowHandle openMonthCalendar(WindowHandle edit, const VX_DATETIME& day);  // a day without date is today
std::optional<VX_DATETIME> dayInSheet(WindowHandle sheet);
void moveInSheet(WindowHandle sheet, int key);  // arrows, PageUp and PageDown, Home and End
