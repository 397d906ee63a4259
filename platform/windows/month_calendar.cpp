/*
 * Shows a month as a grid of days and moves the marked day by keys, wheel and clicks. The title,
 * the grid and the entries for screen readers are computed from `marked` each time, so it is
 * enough to change `marked` and repaint. Keys, the wheel and the two arrows go through mark(),
 * which does only that. A click on a day and an entry chosen by a screen reader go through take(),
 * which also notifies the parent. The functions at the end find the control by its window handle
 * and call into it.
 */
#include "platform/windows/month_calendar.h"

#include "platform/draw/controls.h"
#include "platform/values/number_text.h"
#include "platform/windows/control_base.h"
#include "platform/windows/lists.h"

#include <algorithm>

namespace {

// Above the weeks there are two more lines: the month, and the names of the days.
constexpr int daysInWeek = 7, maxWeeks = 6, lines = maxWeeks + 2;

struct MonthCalendar final : WindowControl {
    using WindowControl::WindowControl;

    VX_DATETIME marked = dateOf(currentDateTime());

    // Screen readers get an entry for each day of the year, not only of the month. Otherwise a step to another month
    // could lead to an entry with the same number, and would not be read aloud.
    AccessibleRole role() const override { return AccessibleRole::list; }
    // The position in this list is the number of days since 1 January, so chosenEntry() and
    // takeEntry() must count in the same way: 1 January is entry 0, and 1 February is entry 31.
    std::vector<Text> entries() const override {
        std::vector<Text> days;
        const std::u16string year = decimalText(marked.year + 1900);
        // Ends at the new year, or earlier if addDays() has no further date to return.
        for (auto day = std::optional(yearBegins()); day && day->year == marked.year; day = addDays(*day, 1))
            days.emplace_back(std::u16string(weekdayName(weekday(*day))) + u" " + decimalText(day->day) + u" " +
                              std::u16string(monthName(day->month)) + u" " + year);
        return days;
    }
    int chosenEntry() const override { return daysBetween(yearBegins(), marked); }
    void takeEntry(int day) override { take(addDays(yearBegins(), day)); }

    Size cell() const {
        const int width = static_cast<int>(font->widthOf(u"30")) + 12;
        return {width, font->metrics().lineHeight() + 4};
    }
    Rect placeOf(int line, int column) const {
        const Size size = cell();
        return rectAt({column * size.width, line * size.height}, size);
    }
    Rect monthBack() const { return placeOf(0, 0); }
    Rect monthForth() const { return placeOf(0, daysInWeek - 1); }

    // The first day that is shown. It belongs to the previous month, unless this month begins on the first day of a
    // week.
    VX_DATETIME firstShown() const {
        // `marked` counts years from 1900 and months from 0, but makeDate() takes the full year
        // and months from 1.
        const VX_DATETIME first = *makeDate(marked.year + 1900, marked.month + 1, 1);
        // The added week keeps the difference from being negative. If weeks begin on day 1 and the
        // month begins on day 0, this is (0 - 1 + 7) % 7 = 6 days of the previous month.
        const int before = (weekday(first) - firstWeekday() + daysInWeek) % daysInWeek;
        return addDays(first, -before).value_or(first);
    }

    void paint() override {
        WindowPaint painting(window);
        DeviceContext& device = painting.device;
        device.fill(clientRect(window), systemColor(colorWindow));
        device.setFont(font);
        device.setOpaque(false);
        const unsigned centred = textSingleLine | textMiddle | textCenter | textNoMnemonics;
        const Color usual = systemColor(colorWindowText), pale = systemColor(colorGrayText);
        const auto write = [&](std::u16string_view text, const Rect& area, Color color) {
            device.setTextColor(color);
            drawText(device, text, area, centred);
        };
        write(std::u16string(monthName(marked.month)) + u" " + decimalText(marked.year + 1900),
              {monthBack().right, 0, monthForth().left, monthBack().bottom}, usual);
        drawArrow(device, monthBack().grownBy(-5), ArrowDirection::left, usual);
        drawArrow(device, monthForth().grownBy(-5), ArrowDirection::right, usual);
        const VX_DATETIME first = firstShown(), today = dateOf(currentDateTime());
        for (int column = 0; column < daysInWeek; ++column)
            write(weekdayName((firstWeekday() + column) % daysInWeek, NameLength::abbreviated).substr(0, 2),
                  placeOf(1, column), pale);
        for (int number = 0; number < maxWeeks * daysInWeek; ++number) {
            const auto day = addDays(first, number);
            if (!day) continue;
            const Rect area = placeOf(2 + number / daysInWeek, number % daysInWeek);
            const bool isMarked = compareDates(*day, marked) == 0;
            if (isMarked) device.fill(area, systemColor(colorHighlight));
            // The first case that fits decides: the marked day needs a colour that is readable on
            // its filled cell, even if it is also today. Comparing the month alone is enough,
            // because 42 days can't reach the same month of another year.
            write(decimalText(day->day), area,
                  isMarked                         ? systemColor(colorHighlightText)
                  : compareDates(*day, today) == 0 ? systemColor(colorHighlight)
                  : day->month == marked.month     ? usual
                                                   : pale);
        }
    }

    // An empty `day` is the result of a step to a date that can't be represented. The mark then
    // stays where it is, so callers can pass on results of addDays() and addMonths() unchecked.
    void mark(const std::optional<VX_DATETIME>& day) {
        if (!day) return;
        marked = *day;
        invalidate(window);
    }
    void moveMonths(int by) { mark(addMonths(marked, by)); }
    // Does not notify the parent, as the edit control itself passes the keys on and can ask
    // dayInSheet() afterwards.
    void keyPressed(int key) override {
        switch (key) {
            case keyLeft:
                return mark(addDays(marked, -1));
            case keyRight:
                return mark(addDays(marked, 1));
            case keyUp:
                return mark(addDays(marked, -daysInWeek));
            case keyDown:
                return mark(addDays(marked, daysInWeek));
            case keyPageUp:
                return moveMonths(-1);
            case keyPageDown:
                return moveMonths(1);
            case keyHome:
                // From the 15th, this goes 14 days back, to the 1st.
                return mark(addDays(marked, 1 - marked.day));
            case keyEnd:  // the last day of this month: one month after 31 January is the end of February, and so on
                // `month` counts from 0, so it is also the number of months to add: 0 for January,
                // and 3 for April, which gives 30 April.
                return mark(addMonths(*makeDate(marked.year + 1900, 1, 31), marked.month));
            default:
                return;
        }
    }

    VX_DATETIME yearBegins() const { return *makeDate(marked.year + 1900, 1, 1); }
    // Marks the day before it notifies the parent, so that the parent already finds the new day
    // with dayInSheet(). The notification comes last, and nothing of the control is used after it.
    void take(const std::optional<VX_DATETIME>& day) {
        if (!day) return;
        mark(day);
        notifyParent(window, noticeTaken);
    }

    bool canBeActivated() const override { return false; }
    bool wheelTurned(int way) override {
        moveMonths(way > 0 ? -1 : 1);
        return true;
    }
    void leftDown(Point at) override {
        if (monthBack().contains(at)) return moveMonths(-1);
        if (monthForth().contains(at)) return moveMonths(1);
        const Size size = cell();
        // Subtracts the title and the names of the days. With cells of 30 by 20, a click at (70,
        // 65) is in week 65 / 20 - 2 = 1 and column 70 / 30 = 2, which is day number 1 * 7 + 2 = 9
        // of the grid. A click on the names gives line -1 and is ignored.
        const int line = at.y / size.height - 2, column = at.x / size.width;
        if (line < 0 || line >= maxWeeks || column < 0 || column >= daysInWeek) return;
        take(addDays(firstShown(), line * daysInWeek + column));
    }
};

}  // namespace

constinit const WindowProcedure monthSheetProcedure = procedureOf<MonthCalendar>;

// The window is created without a size, because the size depends on the cells, and these depend on
// the font of the control. The day is set before the window is shown. Returns 0 if there is no
// control.
WindowHandle openMonthCalendar(WindowHandle edit, const VX_DATETIME& day) {
    const WindowHandle window =
        createWindow({.className = u"monthsheet", .style = stylePopup | styleBorder, .parent = edit});
    const auto sheet = controlIn<MonthCalendar>(window);
    if (!sheet) return 0;
    if (hasDate(day)) sheet->marked = dateOf(day);
    const Size cell = sheet->cell();
    // Cells of 30 by 20 need 210 by 160 pixels, and the border is added on both sides.
    const Size size = {cell.width * daysInWeek + 2 * borderWidth, cell.height * lines + 2 * borderWidth};
    moveWindow(window, placeOfList(windowRect(edit), size));
    showWindow(window, true, false);
    return window;
}

std::optional<VX_DATETIME> dayInSheet(WindowHandle sheet) {
    const auto month = controlIn<MonthCalendar>(sheet);
    return month ? std::optional(month->marked) : std::nullopt;
}

void moveInSheet(WindowHandle sheet, int key) {
    if (const auto month = controlIn<MonthCalendar>(sheet)) month->keyPressed(key);
}
