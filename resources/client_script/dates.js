Dates and times of day. A date counts its year from 1900 and its month from 0; a part that is not there is undefined.

#s DatetimeManagement
function VX_DateClass(year, month, day) {
    this.year = Math.trunc(year);
    this.month = Math.trunc(month);
    this.day = Math.trunc(day);
}
VX_DateClass.prototype.isReal = function () {
    return VX_MakeDate(this.year + 1900, this.month + 1, this.day) != null;
};

function VX_TimeClass(hour, min, sec, msec) {
    this.hour = hour;
    this.min = min;
    this.sec = sec;
    this.msec = msec || 0;
}

function VX_DatetimeClass(year, month, day, hour, min, sec, msec) {
    this.year = year;
    this.month = month;
    this.day = day;
    this.hour = hour;
    this.min = min;
    this.sec = sec;
    this.msec = msec || 0;
}

// Without a time it is midnight.
function VX_DatetimeClass2(date, time) {
    this.year = date.year;
    this.month = date.month;
    this.day = date.day;
    this.hour = time ? time.hour : 0;
    this.min = time ? time.min : 0;
    this.sec = time ? time.sec : 0;
    this.msec = time ? time.msec : 0;
}

function VX_DateText() {
    var hasTime = this.hour != null && (this.hour || this.min || this.sec || this.msec);
    return VX_WriteDate(this.year == null ? "[time]" : hasTime ? "[shortdate] [time]" : "[shortdate]", this);
}

// The form that the server reads: 2007-01-31 23:59:50:000000
function VX_PlainDateText() {
    var date = this.year == null ? "" : VX_Digits(this.year + 1900, 4) + "-" + VX_Digits(this.month + 1, 2) + "-" +
        VX_Digits(this.day, 2);
    if (this.hour == null) return date;
    return date + (date == "" ? "" : " ") + VX_Digits(this.hour, 2) + ":" + VX_Digits(this.min, 2) + ":" +
        VX_Digits(this.sec, 2) + ":" + VX_Digits(this.msec, 6);
}

VX_DateClass.prototype.toString = VX_DateText;
VX_TimeClass.prototype.toString = VX_DateText;
VX_DatetimeClass.prototype.toString = VX_DateText;
VX_DatetimeClass2.prototype.toString = VX_DateText;
VX_DateClass.prototype.plainText = VX_PlainDateText;
VX_TimeClass.prototype.plainText = VX_PlainDateText;
VX_DatetimeClass.prototype.plainText = VX_PlainDateText;
VX_DatetimeClass2.prototype.plainText = VX_PlainDateText;

function VX_Digits(number, count) {
    var text = String(number);
    while (text.length < count) text = "0" + text;
    return text;
}

function VX_CompareParts(a, b, names) {
    for (var i = 0; i < names.length; i++) {
        var difference = (a[names[i]] || 0) - (b[names[i]] || 0);
        if (difference != 0) return difference;
    }
    return 0;
}

// Days since 1 March of the year 0, in the present calendar for all years.
function VX_DayCount(date) {
    var month = (date.month + 10) % 12, year = date.year + 1900 - (month > 9 ? 1 : 0);
    return 365 * year + Math.floor(year / 4) - Math.floor(year / 100) + Math.floor(year / 400) +
        Math.floor((month * 306 + 5) / 10) + date.day - 1;
}

function VX_DateOfCount(count) {
    var year = Math.floor((10000 * count + 14780) / 3652425);
    var rest = count - VX_DayCount({ year: year - 1900, month: 2, day: 1 });
    if (rest < 0) {
        year--;
        rest = count - VX_DayCount({ year: year - 1900, month: 2, day: 1 });
    }
    var month = Math.floor((100 * rest + 52) / 3060), day = rest - Math.floor((month * 306 + 5) / 10) + 1;
    return new VX_DateClass(year - 1900 + (month > 9 ? 1 : 0), (month + 2) % 12, day);
}

function VX_Weekday(date) { // 0 is Sunday
    return (VX_DayCount(date) + 3) % 7;
}

// The whole year, the month from 1. Null when there is no such day.
function VX_MakeDate(year, month, day) {
    if (year < 1 || year > 32000 || month < 1 || month > 12 || day < 1 || day > 31) return null;
    var date = new VX_DateClass(year - 1900, month - 1, day);
    return VX_DateOfCount(VX_DayCount(date)).day == day ? date : null;
}

function VX_RealDate(date) {
    return date.isReal() ? date : null;
}

function VX_MakeTime(hour, min, sec, msec) {
    return hour > 23 || min > 59 || sec > 59 ? null : new VX_TimeClass(hour, min, sec, msec);
}

function VX_Today() {
    var now = new Date();
    return new VX_DateClass(now.getFullYear() - 1900, now.getMonth(), now.getDate());
}

function VX_Now() {
    var now = new Date();
    return new VX_TimeClass(now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds() * 1000);
}
#es DatetimeManagement

#s VX_FormatDate
function VX_FormatDate(format, value) {
    VX_FormatColour = null;
    if (format == null) return null;
    var sections = VX_FormatSections(format == "" ? "[general]" : String(format));
    if (!sections || sections.length > 2) sections = [{ text: "[general]", colour: null }];
    if (value == null) {
        if (sections.length < 2) return null;
        VX_FormatColour = sections[1].colour;
        var codes = VX_DateCodes(VX_DateFormatPieces(sections[1].text) || []), text = "";
        for (var i = 0; i < codes.length; i++) text += codes[i].literal || "";
        return text;
    }
    var written = VX_WriteDate(sections[0].text, value);
    if (written == null) return String(value);
    VX_FormatColour = sections[0].colour;
    return written;
}
#es VX_FormatDate

#s VX_DatetimeCompare
function VX_DatetimeCompare(a, b) { // a date alone is at midnight
    return VX_CompareParts(a, b, ["year", "month", "day", "hour", "min", "sec", "msec"]);
}
#es VX_DatetimeCompare

#s VX_DateCompare
function VX_DateCompare(a, b) {
    return VX_CompareParts(a, b, ["year", "month", "day"]);
}
#es VX_DateCompare

#s VX_TimeCompare
function VX_TimeCompare(a, b) {
    return VX_CompareParts(a, b, ["hour", "min", "sec", "msec"]);
}
#es VX_TimeCompare

#s VX_DaysAfter
function VX_DaysAfter(from, to) {
    return VX_DayCount(to) - VX_DayCount(from);
}
#es VX_DaysAfter

#s VX_SecondsAfter
function VX_SecondsAfter(from, to) {
    return (to.hour - from.hour) * 3600 + (to.min - from.min) * 60 + to.sec - from.sec;
}
#es VX_SecondsAfter

#s VX_DatetimeToDate
function VX_DatetimeToDate(value) {
    return new VX_DateClass(value.year, value.month, value.day);
}
#es VX_DatetimeToDate

#s VX_DatetimeToTime
function VX_DatetimeToTime(value) {
    return new VX_TimeClass(value.hour, value.min, value.sec, value.msec);
}
#es VX_DatetimeToTime

#s VX_RelativeDate
function VX_RelativeDate(date, days) {
    var moved = VX_DateOfCount(VX_DayCount(date) + Math.trunc(days));
    if (moved.year + 1900 < 1 || moved.year + 1900 > 32000) return null;
    return date.hour == null ? moved : new VX_DatetimeClass2(moved, date);
}
#es VX_RelativeDate

#s VX_RelativeTime
function VX_RelativeTime(time, seconds) { // never runs into another day
    var moved = time.hour * 3600 + time.min * 60 + time.sec + Math.trunc(seconds);
    if (moved < 0 || moved >= 86400) return null;
    return new VX_TimeClass(Math.floor(moved / 3600), Math.floor(moved / 60) % 60, moved % 60, time.msec);
}
#es VX_RelativeTime

#s VX_DayNumber
function VX_DayNumber(date) { // Sunday is 1
    return VX_Weekday(date) + 1;
}
#es VX_DayNumber

#s VX_DayName
function VX_DayName(date) {
    return VX_Intl.weekdays[VX_Weekday(date)];
}
#es VX_DayName
