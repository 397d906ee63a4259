The calendar that drops down from a field. The page has a frame for it.

#s DatetimeManagement
// The calendar of a field: a month in the frame that the page has for it.

var VX_Calendar = null;

function VX_ShowCalendar(vx, control) {
    var frame = document.getElementById ? document.getElementById(vx.name + "_calFrame") : null;
    if (!frame) return;
    var value = vx.rows[vx.currentRow][vx.gob.column], date = value && value.year != null ? value : VX_Today();
    VX_Calendar = { vx: vx, control: control, frame: frame, gob: vx.gob, row: vx.currentRow, time: value,
        month: date.year * 12 + date.month };
    frame.style.left = frame.style.top = "0px";
    frame.style.display = "block";
    var place = VX_PlaceBelow(control, frame);
    frame.style.left = place.left + "px";
    frame.style.top = place.top + "px";
    VX_TurnCalendar(0);
}

// Counted from where the frame stands now, and so that all of it is seen across.
function VX_PlaceBelow(control, frame) {
    var left = 0, top = control.offsetHeight || 0;
    if (control.getBoundingClientRect) {
        var field = control.getBoundingClientRect(), now = frame.getBoundingClientRect();
        var room = document.documentElement.clientWidth - now.right;
        return { left: Math.max(-now.left, Math.min(field.left - now.left, room)), top: field.bottom - now.top };
    }
    for (var element = control; element; element = element.offsetParent) {
        left += element.offsetLeft || 0;
        top += element.offsetTop || 0;
    }
    return { left: left, top: top };
}

// Who goes on to another field is done with it. The focus is nowhere until then, and a tap may have opened the next one.
function VX_LeaveCalendar() {
    var calendar = VX_Calendar;
    if (calendar) setTimeout(function () {
        var focused = document.activeElement;
        if (calendar == VX_Calendar && focused && focused != calendar.frame && focused != calendar.control) calendar.frame.style.display = "none";
    }, 0);
}

// Who types a date is done with it, too.
function VX_HideCalendar() {
    if (VX_Calendar) VX_Calendar.frame.style.display = "none";
}

function VX_TurnCalendar(months) {
    var month = VX_Calendar.month += months, first = new VX_DateClass(Math.floor(month / 12), (month % 12 + 12) % 12, 1);
    var next = new VX_DateClass(Math.floor((month + 1) / 12), ((month + 1) % 12 + 12) % 12, 1);
    function link(call, text) {
        return "<a href=\"javascript:parent." + call + "\">" + text + "</a>";
    }
    var html = "<table width=\"100%\" cellspacing=0 style=\"font:11px sans-serif\"><tr><th>" +
        link("VX_TurnCalendar(-1)", "&lt;") + "</th><th colspan=5>" + VX_Intl.months[first.month] + " " +
        (first.year + 1900) + "</th><th>" + link("VX_TurnCalendar(1)", "&gt;") + "</th></tr><tr>";
    var start = VX_Intl.firstWeekday, cell = (VX_Weekday(first) - start + 7) % 7, i;
    for (i = 0; i < 7; i++) html += "<th>" + VX_Intl.shortWeekdays[(start + i) % 7].substring(0, 2) + "</th>";
    html += "</tr><tr>";
    for (i = 0; i < cell; i++) html += "<td></td>";
    for (var day = 1; day <= VX_DayCount(next) - VX_DayCount(first); day++) {
        if (cell > 0 && cell % 7 == 0) html += "</tr><tr>";
        html += "<td align=right>" + link("VX_ChooseDay(" + day + ")", day) + "</td>";
        cell++;
    }
    var page = VX_Calendar.frame.contentWindow.document;
    page.open();
    page.write("<html><body style=\"margin:2px;background:white\">" + html + "</tr></table></body></html>");
    page.close();
    VX_Calendar.frame.contentWindow.onblur = VX_LeaveCalendar;
}

function VX_ChooseDay(day) {
    var calendar = VX_Calendar, vx = calendar.vx, month = calendar.month;
    var date = new VX_DateClass(Math.floor(month / 12), (month % 12 + 12) % 12, day);
    if (calendar.time && calendar.time.hour != null) date = new VX_DatetimeClass2(date, calendar.time);
    calendar.frame.style.display = "none";
    vx.itemChoose(calendar.control, calendar.row, calendar.gob.name, date.plainText());
}
#es DatetimeManagement
