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

// Reading: a text is cut into numbers, words and marks; what they mean follows from their order.

function VX_DatePieces(text) {
    var pieces = [], at = 0;
    function kindAt(i) {
        var c = text.charAt(i);
        return VX_IsDigit(c) ? "number" : c.toLowerCase() != c.toUpperCase() ? "word" : "mark";
    }
    while (at < text.length) {
        var kind = kindAt(at), end = at + 1;
        if (kind != "mark")
            while (end < text.length && kindAt(end) == kind) end++;
        var piece = text.substring(at, end);
        if (piece != " " && piece != "\t") pieces[pieces.length] = { kind: kind, text: piece };
        at = end;
    }
    pieces[pieces.length] = { kind: "end", text: "" };
    return pieces;
}

// A name may be cut, but not below three letters. -1 for none.
function VX_FindName(names, word) {
    word = word.toLowerCase();
    for (var i = 0; i < names.length; i++)
        if (names[i].toLowerCase().indexOf(word) == 0 && (word.length >= 3 || word.length == names[i].length)) return i;
    return -1;
}

var VX_EnglishMonths = ["january", "february", "march", "april", "may", "june", "july", "august", "september",
    "october", "november", "december"];
var VX_EnglishWeekdays = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

function VX_DateReader(text) {
    this.pieces = VX_DatePieces(text);
    this.at = 0;
}
VX_DateReader.prototype.piece = function () {
    return this.pieces[this.at];
};
VX_DateReader.prototype.takeMark = function (marks) {
    var piece = this.piece(), isMark = piece.kind == "mark" && marks.indexOf(piece.text) >= 0;
    if (isMark) this.at++;
    return isMark;
};
VX_DateReader.prototype.readDate = function () {
    var piece = this.piece(), parts = [], order = VX_Intl.dateOrder;
    if (piece.kind == "word" && VX_MonthOf(piece.text) < 0 && (VX_FindName(VX_EnglishWeekdays, piece.text) >= 0 ||
        VX_FindName(VX_Intl.weekdays, piece.text) >= 0 || VX_FindName(VX_Intl.shortWeekdays, piece.text) >= 0)) {
        this.at++;
        this.takeMark(".");
        this.takeMark(",");
    }
    while (parts.length < 3) {
        piece = this.piece();
        var month = piece.kind == "word" ? VX_MonthOf(piece.text) : -1;
        if (piece.kind == "number")
            parts[parts.length] = { value: parseInt(piece.text.substring(0, 9), 10), digits: piece.text.length };
        else if (month >= 0)
            parts[parts.length] = { value: month + 1, digits: 0 };
        else
            return null;
        this.at++;
        if (parts.length == 3) break;
        if (this.takeMark("."))
            this.takeMark(",");
        else
            this.takeMark("/-,");
    }
    if (parts[0].digits > 2)
        order = 2;
    else if (parts[0].digits == 0)
        order = 0;
    else if (parts[1].digits == 0)
        order = 1;
    var year = parts[order == 2 ? 0 : 2], of = parts[order == 0 ? 0 : 1], day = parts[order == 0 ? 1 : order == 1 ? 0 : 2];
    if (year.digits == 0 || year.digits == 3 || of.digits > 2 || day.digits == 0 || day.digits > 2) return null;
    var whole = year.digits > 3 ? year.value : year.value + (year.value < 50 ? 2000 : 1900);
    return VX_MakeDate(whole, of.value, day.value);
};
VX_DateReader.prototype.readTime = function () {
    var first = this.piece(), parts = [0, 0, 0], count = 1, fraction = 0;
    var marks = ":" + VX_Intl.time.charAt(2);
    if (first.kind != "number") return null;
    parts[0] = parseInt(first.text, 10);
    this.at++;
    while (count < 3 && this.takeMark(marks)) {
        if (this.piece().kind != "number" || this.piece().text.length > 2 || first.text.length > 2) return null;
        parts[count++] = parseInt(this.piece().text, 10);
        this.at++;
    }
    if (count == 3 && this.takeMark(marks + ".,")) {
        if (this.piece().kind != "number") return null;
        fraction = parseInt((this.piece().text + "000000").substring(0, 6), 10);
        this.at++;
    }
    var half = this.piece().kind == "word" ? this.piece().text.toLowerCase() : "";
    if (half != "" && ("am".indexOf(half) == 0 || "pm".indexOf(half) == 0)) {
        if (parts[0] < 1 || parts[0] > 12 || first.text.length > 2) return null;
        parts[0] = parts[0] % 12 + (half.charAt(0) == "p" ? 12 : 0);
        this.at++;
    } else if (count == 1) {
        return null;
    }
    return VX_MakeTime(parts[0], parts[1], parts[2], fraction);
};

function VX_MonthOf(word) {
    var month = VX_FindName(VX_EnglishMonths, word);
    return month >= 0 ? month : VX_FindName(VX_Intl.months, word);
}

function VX_DateParse(text) {
    if (text == null) return null;
    var reader = new VX_DateReader(String(text)), date = reader.readDate();
    return reader.piece().kind == "end" ? date : null;
}

function VX_TimeParse(text) {
    if (text == null) return null;
    var reader = new VX_DateReader(String(text)), time = reader.readTime();
    return reader.piece().kind == "end" ? time : null;
}

function VX_DatetimeParse(text) {
    if (text == null) return null;
    var reader = new VX_DateReader(String(text)), date = reader.readDate();
    if (!date) return null;
    if (reader.piece().kind == "end") return new VX_DatetimeClass2(date, null);
    if (reader.piece().text.toLowerCase() == "t")
        reader.at++;
    else
        reader.takeMark(",");
    var time = reader.readTime();
    return time && reader.piece().kind == "end" ? new VX_DatetimeClass2(date, time) : null;
}

function VX_IsDate(text) {
    return VX_DateParse(text) != null;
}

function VX_IsTime(text) {
    return VX_TimeParse(text) != null;
}

function VX_IsDatetime(text) {
    return VX_DatetimeParse(text) != null;
}

// Writing

// The pieces of a date format with its keywords replaced; a time of day that is left out at midnight is marked with
// {midnight: true}. Null for no format.
function VX_DateFormatPieces(format) {
    var pieces = VX_FormatPieces(format), result = [];
    for (var i = 0; i < pieces.length; i++) {
        var keyword = pieces[i].keyword, text = null;
        if (keyword == null) {
            result[result.length] = pieces[i];
            continue;
        }
        if (keyword == "general") {
            result = result.concat(VX_FormatPieces(VX_Intl.shortDate), [{ midnight: true }, { literal: " " }]);
            text = VX_Intl.time;
        } else if (keyword == "time") {
            text = VX_Intl.time;
        } else if (keyword == "shortdate") {
            text = VX_Intl.shortDate;
        } else if (keyword == "longdate") {
            text = VX_Intl.longDate;
        }
        if (text == null) return null;
        result = result.concat(VX_FormatPieces(text));
    }
    return result;
}

// The codes of a date format: {code: letter, length: n} and {literal: text}. An m beside an hour or before a second is a
// minute, "n" here; am and pm turn hours into "k".
function VX_DateCodes(pieces) {
    var codes = [], last = "", hasHalfDays = false, i = 0;
    function letterAt(at) {
        return at < pieces.length && pieces[at].sign ? pieces[at].sign.toLowerCase() : "";
    }
    function wordAt(at, word) {
        for (var k = 0; k < word.length; k++)
            if (letterAt(at + k) != word.charAt(k)) return false;
        return true;
    }
    function secondsFollow(at) {
        while (at < pieces.length && (letterAt(at) == "" || "dmyhsf".indexOf(letterAt(at)) < 0)) at++;
        return letterAt(at) == "s";
    }
    while (i < pieces.length) {
        var letter = letterAt(i), length = 1, halves = wordAt(i, "am/pm") ? 5 : wordAt(i, "a/p") ? 3 : 0;
        if (halves > 0) {
            codes[codes.length] = { code: "a", length: halves, isSmall: pieces[i].sign == "a" };
            hasHalfDays = true;
            i += halves;
            continue;
        }
        if (letter == "" || "dmyhsf".indexOf(letter) < 0) {
            codes[codes.length] = pieces[i].midnight ? pieces[i] : { literal: pieces[i].literal || pieces[i].sign || "" };
            i++;
            continue;
        }
        while (letterAt(i + length) == letter) length++;
        if (letter == "m" && length <= 2 && (last == "h" || secondsFollow(i + length))) letter = "n";
        last = letter;
        codes[codes.length] = { code: letter, length: length };
        i += length;
    }
    for (i = 0; hasHalfDays && i < codes.length; i++)
        if (codes[i].code == "h") codes[i].code = "k";
    return codes;
}

function VX_DateCodeText(code, value) {
    var length = code.length;
    switch (code.code) {
    case "d":
        if (length > 2) return (length == 3 ? VX_Intl.shortWeekdays : VX_Intl.weekdays)[VX_Weekday(value)];
        return VX_Digits(value.day, length);
    case "m":
        if (length > 2) return (length == 3 ? VX_Intl.shortMonths : VX_Intl.months)[value.month];
        return VX_Digits(value.month + 1, length);
    case "y":
        return length <= 2 ? VX_Digits((value.year + 1900) % 100, 2) : VX_Digits(value.year + 1900, 4);
    case "h":
        return VX_Digits(value.hour || 0, Math.min(length, 2));
    case "k":
        return VX_Digits(((value.hour || 0) + 11) % 12 + 1, Math.min(length, 2));
    case "n":
        return VX_Digits(value.min || 0, length);
    case "s":
        return VX_Digits(value.sec || 0, Math.min(length, 2));
    case "f":
        return VX_Digits(value.msec || 0, 6).substring(0, Math.min(length, 6));
    default:
        var half = (value.hour || 0) < 12 ? "A" : "P";
        if (length == 5) half += "M";
        return code.isSmall ? half.toLowerCase() : half;
    }
}

// Null for no format. A time alone begins with the first part of the format that is about times.
function VX_WriteDate(format, value) {
    if (value.year == null && format.toLowerCase() == "[general]") format = "[time]";
    var pieces = VX_DateFormatPieces(format), text = "", at = 0;
    if (!pieces) return null;
    var codes = VX_DateCodes(pieces);
    function isTime(code) {
        return code.midnight || (code.code && "hknsfa".indexOf(code.code) >= 0);
    }
    if (value.year == null)
        while (at < codes.length && !isTime(codes[at])) at++;
    for (; at < codes.length; at++) {
        var code = codes[at];
        if (code.midnight) {
            if (!value.hour && !value.min && !value.sec && !value.msec) break;
        } else if (code.literal != null) {
            text += code.literal;
        } else if (isTime(code) || value.year != null) {
            text += VX_DateCodeText(code, value);
        }
    }
    return text;
}

// The calendar of a field: a month in the frame that the page has for it.

var VX_Calendar = null;

function VX_ShowCalendar(vx, control) {
    var frame = document.getElementById ? document.getElementById(vx.name + "_calFrame") : null;
    if (!frame) return;
    var value = vx.rows[vx.currentRow][vx.gob.column], date = value && value.year != null ? value : VX_Today();
    VX_Calendar = { vx: vx, control: control, frame: frame, gob: vx.gob, row: vx.currentRow, time: value,
        month: date.year * 12 + date.month };
    var left = 0, top = control.offsetHeight || 0;
    for (var element = control; element; element = element.offsetParent) {
        left += element.offsetLeft || 0;
        top += element.offsetTop || 0;
    }
    frame.style.left = left + "px";
    frame.style.top = top + "px";
    frame.style.display = "block";
    VX_TurnCalendar(0);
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
    var cell = VX_Weekday(first), i;
    for (i = 0; i < 7; i++) html += "<th>" + VX_Intl.shortWeekdays[i].substring(0, 2) + "</th>";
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
}

function VX_ChooseDay(day) {
    var calendar = VX_Calendar, vx = calendar.vx, month = calendar.month;
    var date = new VX_DateClass(Math.floor(month / 12), (month % 12 + 12) % 12, day);
    if (calendar.time && calendar.time.hour != null) date = new VX_DatetimeClass2(date, calendar.time);
    calendar.frame.style.display = "none";
    vx.itemChoose(calendar.control, calendar.row - calendar.gob.rowInDetail, calendar.gob.name, date.plainText());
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
