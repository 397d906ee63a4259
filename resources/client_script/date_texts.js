Dates and times from texts, and as texts. They are read and written as on the server.

#s DatetimeManagement
// Reading: a text is cut into numbers, words and marks; what they mean follows from their order.

// Blanks, and marks that say which way a text runs.
function VX_IsUnseen(c) {
    return c != "" && " \t\r\n\u00A0\u2009\u202F\u3000\u061C\u200E\u200F\u202A\u202B\u202C\u2066\u2067\u2068\u2069".indexOf(c) >= 0;
}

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
        if (!VX_IsUnseen(piece)) pieces[pieces.length] = { kind: kind, text: piece };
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

// What is known about a date beside its text: how the field writes dates in which somebody typed it, see VX_DatesTypedIn(),
// and what stood there. Without a field numbers are read in the order of the region. Of what people type some is guessed: a
// day without its year, digits without marks.
var VX_NoField = { order: null, yearDigits: 0, marks: "", timeMarks: "", timeDigits: 0, before: null };

function VX_DateReader(text, kind, field, guesses) {
    this.pieces = VX_DatePieces(text);
    this.at = 0;
    this.kind = kind;
    this.field = field || VX_NoField;
    this.order = this.field.order == null ? VX_Intl.dateOrder : this.field.order;
    this.completes = guesses && !this.field.isCorrection && !this.field.needsYear;
    this.isTyped = guesses || this.field.yearDigits > 0;
    this.timeParts = 0;
}
VX_DateReader.prototype.piece = function () {
    return this.pieces[this.at];
};
VX_DateReader.prototype.takeMark = function (marks) {
    var piece = this.piece(), isMark = piece.kind == "mark" && marks.indexOf(piece.text) >= 0;
    if (isMark) this.at++;
    return isMark;
};
VX_DateReader.prototype.takeDateMark = function () {
    var mark = this.piece().text;
    if (this.takeMark("."))
        this.takeMark(",");
    else if (!this.takeMark("/-,") && !this.takeMark(this.field.marks))
        return;
    if (this.field.marks.indexOf(mark) < 0) this.hasOtherMarks = true;
    if (mark == ".") this.hasPoints = true;
};
// A year in front where nobody here expects it
VX_DateReader.prototype.showsYearInFront = function () {
    return this.field.yearDigits == 4 && this.order == 2 && VX_Intl.dateOrder != 2;
};
// The three parts by their names: the order is 0 for month, day, year; 1 for day, month, year; 2 for year, month, day.
function VX_PartsIn(parts, order) {
    return { year: parts[order == 2 ? 0 : 2], month: parts[order == 0 ? 0 : 1], day: parts[order == 0 ? 1 : order == 1 ? 0 : 2] };
}
// Whether the numbers can be a date in this order. 31.4.25 is one: that there is no such day makes no other order right.
function VX_FitsDate(parts, order) {
    var of = VX_PartsIn(parts, order);
    return of.month.digits <= 2 && of.month.value <= 12 && of.day.digits <= 2 && of.day.value <= 31 &&
        (of.year.digits <= 2 || of.year.digits == 4);
}
function VX_FirstThatFits(parts, orders) {
    for (var i = 0; i < orders.length; i++)
        if (VX_FitsDate(parts, orders[i])) return orders[i];
    return null;
}
// 4 is what is left of 47, and 20 of 2024. And 2425 is a new year behind the old one, as 1925 may be behind 2019.
VX_DateReader.prototype.isCorrectedYear = function (year) {
    var before = this.field.before.year + 1900, front = Math.floor(before / 100), typed = Math.floor(year.value / 100);
    if (year.digits == 2) return this.field.yearDigits == 2 || year.value != front;
    var isNear = Math.abs(year.value - before) <= (typed == before % 100 ? 50 : 100);
    return year.digits >= 4 && (this.field.yearDigits == 4 || isNear);
};
// 9999 says that there is no end.
function VX_IsUsualYear(year) {
    return (year >= 1900 && year <= 2099) || year == 9999;
}
// In a field that shows two digits of the year the old ones may be left beside the new: 2526.
VX_DateReader.prototype.holdsOldYear = function (year) {
    var old = (this.field.before.year + 1900) % 100, hasOld = Math.floor(year.value / 100) == old || year.value % 100 == old;
    return this.field.yearDigits == 2 && year.digits == 4 && hasOld && !VX_IsUsualYear(year.value);
};
// As in the order of the field: 12-12-12 is clear in each.
VX_DateReader.prototype.isSameDay = function (parts, order) {
    var shown = this.dateFrom(parts, this.order), other = this.dateFrom(parts, order);
    return shown != null && other != null && shown.plainText() == other.plainText();
};
// With points the day stands in front, but not for everybody where the month does: 12.3.1980 in a field that shows 1980-03-12.
VX_DateReader.prototype.mayBeginWithEither = function (parts) {
    return this.hasPoints && this.showsYearInFront() && VX_Intl.dateOrder == 0 &&
        parts[0].value <= 12 && parts[1].value <= 12 && parts[0].value != parts[1].value;
};
// What three numbers mean. Null where that can't be told.
VX_DateReader.prototype.orderOf = function (parts) {
    var here = VX_Intl.dateOrder, usual = here == 0 ? [0, 1] : [1, 0];
    if (!this.isTyped) return this.order;
    if (this.field.isCorrection) return VX_FirstThatFits(parts, [this.order]);
    if (!this.showsYearInFront()) return VX_FirstThatFits(parts, [this.order, here].concat(usual));
    if (this.mayBeginWithEither(parts)) return null;
    var otherwise = VX_FirstThatFits(parts, usual); // 07-04-25 in a field that shows 2025-07-04
    if (this.hasOtherMarks || VX_IsUsualYear(parts[2].value)) return otherwise;
    return otherwise != null && !this.isSameDay(parts, otherwise) ? null : VX_FirstThatFits(parts, [this.order]);
};
VX_DateReader.prototype.dateFrom = function (parts, order) {
    var of = VX_PartsIn(parts, order), year = of.year, month = of.month, day = of.day, lastYear = 9999 - 1900;
    var before = this.field.before && this.field.before.year != null ? this.field.before : null;
    if (year.digits == 0 || year.digits == 3 || month.digits > 2 || day.digits == 0 || day.digits > 2) return null;
    if (year.digits > 4 && (order != 2 || (before && before.year <= lastYear))) return null; // 5/18/20266
    if (before && (this.holdsOldYear(year) || (this.field.isCorrection && !this.isCorrectedYear(year)))) return null;
    var whole = year.digits > 3 ? year.value : VX_WholeYear(year.value, month.value, day.value, before);
    return VX_MakeDate(whole, month.value, day.value);
};
VX_DateReader.prototype.readDate = function () {
    var piece = this.piece(), parts = [];
    if (piece.kind == "word" && VX_MonthOf(piece.text) < 0 && (VX_FindName(VX_EnglishWeekdays, piece.text) >= 0 ||
        VX_FindName(VX_Intl.weekdays, piece.text) >= 0 || VX_FindName(VX_Intl.shortWeekdays, piece.text) >= 0)) {
        this.at++;
        this.takeMark(".");
        this.takeMark(",");
    }
    if (this.piece().kind == "number" && this.piece().text.length >= 6) return this.isTyped ? this.readDigits() : null;
    while (parts.length < 3) {
        if (parts.length == 2 && (parts[0].digits <= 2 || !this.isBeforeColon())) this.splitYearFromTime();
        piece = this.piece();
        var month = piece.kind == "word" ? VX_MonthOf(piece.text) : -1;
        if (piece.kind == "number")
            parts[parts.length] = { value: parseInt(piece.text.substring(0, 9), 10), digits: piece.text.length };
        else if (month >= 0)
            parts[parts.length] = { value: month + 1, digits: 0 };
        else
            break;
        this.at++;
        if (parts.length < 3) this.takeDateMark();
    }
    if (parts.length < 3) return parts.length == 2 && this.completes ? this.dayWithoutYear(parts) : null;
    this.takeMark(".");
    this.hasWholeDate = parts[0].digits > 0 && parts[1].digits > 0 && parts[2].digits > 0;
    if (parts[0].digits > 2) return this.dateFrom(parts, 2);
    if (parts[0].digits == 0) return this.dateFrom(parts, 0);
    if (parts[1].digits == 0) return this.dateFrom(parts, 1);
    var order = this.orderOf(parts);
    return order == null ? null : this.dateFrom(parts, order);
};
VX_DateReader.prototype.isBeforeColon = function () { // and ends with an hour
    return this.piece().kind == "number" && this.pieces[this.at + 1].text == ":";
};
// 24.12.260930: without a blank hours and minutes have all their digits, and the year is whole or as the field shows it. So it
// is in 24.12.20269:30, but 24.12.2010:30 may be in 2010, 26-12-108:30 on the first, and in 24.5.22607:30 an old digit is left.
VX_DateReader.prototype.splitYearFromTime = function () {
    var piece = this.piece(), all = piece.text.length, year = all - (!this.isBeforeColon() ? 4 : all % 2 == 0 ? 2 : 1);
    if (piece.kind != "number" || this.kind != "datetime" || this.field.timeDigits < 4) return;
    if (year != 4 && (year <= 0 || year != this.field.yearDigits)) return;
    var hasUsualYear = VX_IsUsualYear(parseInt(piece.text.substring(0, 4), 10));
    if (this.isBeforeColon() && (year == 4 ? !hasUsualYear : this.order == 2 || hasUsualYear)) return;
    this.pieces.splice(this.at, 1, { kind: "number", text: piece.text.substring(0, year) },
        { kind: "number", text: piece.text.substring(year) });
};
VX_DateReader.prototype.dayWithoutYear = function (parts) {
    var order = this.showsYearInFront() ? VX_Intl.dateOrder : this.order;
    var monthIsFirst = parts[0].digits == 0 || (parts[1].digits != 0 && order != 1);
    var month = parts[monthIsFirst ? 0 : 1], day = parts[monthIsFirst ? 1 : 0];
    if (month.digits > 0 && this.mayBeginWithEither(parts)) return null;
    if (month.digits > 2 || day.digits > 2 || day.digits == 0) return null;
    // If the field does not show the year, keep the year of the old value.
    var before = this.field.before, keepsYear = this.field.showsYear === false && before && before.year != null;
    return VX_MakeDate((keepsYear ? before : VX_Today()).year + 1900, month.value, day.value);
};

// Nothing but digits: 013107, 20070131, or either with the time behind it.
VX_DateReader.prototype.readDigits = function () {
    var digits = this.piece().text, date = digits.substring(0, this.lengthOfDate(digits)), order = this.orderOfDigits(date);
    this.hasWholeDate = true;
    if (date.length < digits.length)
        this.pieces[this.at] = { kind: "number", text: digits.substring(date.length) };
    else
        this.at++;
    var mayEndWithMonth = date.length == 6 && VX_IsUsualYear(parseInt(date.substring(0, 4), 10)) && date.substring(4) <= 12;
    if (mayEndWithMonth && this.takeMark("./-")) return null; // 200601-23 is rather a day in 2006
    return order == null ? null : this.dateFrom(VX_CutDate(date, order), order);
};
// How many digits are the date when a time may follow at once. Nobody types seconds, so it has the whole year when hours and
// minutes follow. 1708200910 is in 2020 where the field shows two digits of the year, and unclear elsewhere. Of 7 digits a zero
// was rather left out, and of 9 one is too many; but 171020269:05 ends with an hour.
VX_DateReader.prototype.lengthOfDate = function (digits) {
    var reader = this, most = this.isBeforeColon() ? Math.min(this.field.timeDigits, 2) : this.field.timeDigits;
    var isSlip = !this.isBeforeColon() && (digits.length == 7 || digits.length == 9);
    if (this.kind != "datetime" || most == 0 || isSlip || this.orderOfDigits(digits) != null) return digits.length;
    function isFollowedByTime(length) {
        if (digits.length <= length || digits.length > length + most) return false;
        var date = digits.substring(0, length), order = reader.orderOfDigits(date);
        return order != null && reader.dateFrom(VX_CutDate(date, order), order) != null &&
            reader.clockOf(digits.substring(length)) != null;
    }
    var isWhole = isFollowedByTime(8), isShort = isFollowedByTime(6);
    if (isWhole && (!isShort || digits.length >= 12)) return 8;
    return isShort && (!isWhole || this.field.yearDigits == 2) ? 6 : digits.length;
};
// Without marks there is less to go by: six digits are only read as the field and the region write dates, and eight where
// that gives a year of these two centuries, which never happens twice.
VX_DateReader.prototype.orderOfDigits = function (digits) {
    var here = VX_Intl.dateOrder, parts = VX_CutDate(digits, this.order), orders = [this.order, here, 2, 1, 0];
    if (digits.length == 6) {
        var mayBeOther = this.showsYearInFront() && VX_FitsDate(parts, this.order) && VX_FitsDate(parts, here);
        if (mayBeOther && !this.isSameDay(parts, here)) return null;
        return VX_FirstThatFits(parts, [this.order, this.field.isCorrection ? this.order : here]);
    }
    if (digits.length != 8) return null;
    if (this.field.isCorrection) return this.order;
    for (var i = 0; i < orders.length; i++) {
        parts = VX_CutDate(digits, orders[i]);
        var year = VX_PartsIn(parts, orders[i]).year.value;
        if (VX_IsUsualYear(year) && VX_FitsDate(parts, orders[i])) return orders[i];
    }
    return null;
};
function VX_CutDate(digits, order) {
    var parts = [], at = 0;
    for (var i = 0; i < 3; i++) {
        var length = i == (order == 2 ? 0 : 2) ? digits.length - 4 : 2;
        parts[i] = { value: parseInt(digits.substr(at, length), 10), digits: length };
        at += length;
    }
    return parts;
}

// Who corrects a date keeps its century, and moves its year only a little.
function VX_WholeYear(twoDigits, month, day, before) {
    var usual = twoDigits + (twoDigits < 50 ? 2000 : 1900);
    if (!before || before.year == null) return usual;
    var year = before.year + 1900, away = twoDigits - year % 100;
    if (away == 0) return year;
    if (before.month + 1 != month || before.day != day || Math.abs(away) == 50) return usual;
    var near = year + away + (away > 50 ? -100 : away < -50 ? 100 : 0);
    return near > 9999 && year <= 9999 ? near - 100 : near; // which people can type
}
VX_DateReader.prototype.readTime = function () {
    var first = this.piece(), parts = [0, 0, 0], count = 1, fraction = 0;
    var marks = ":" + VX_Intl.time.charAt(2) + this.field.timeMarks;
    if (first.kind != "number") return null;
    parts[0] = parseInt(first.text, 10);
    this.at++;
    var hasBlanks = this.piece().kind == "number" && marks.indexOf(" ") >= 0; // 8 30; but 16:53 23:27 are two times
    while (count < 3 && (hasBlanks ? this.piece().kind == "number" : this.takeMark(marks))) {
        if (this.piece().kind != "number" || this.piece().text.length > 2 || first.text.length > 2) return null;
        parts[count++] = parseInt(this.piece().text, 10);
        this.at++;
    }
    if (count == 3 && this.takeMark((hasBlanks ? "" : marks) + ".," + VX_Intl.decimal)) {
        if (this.piece().kind != "number") return null;
        fraction = parseInt((this.piece().text + "000000").substring(0, 6), 10);
        this.at++;
        count = 4;
    }
    this.timeParts = count;
    var half = this.piece().kind == "word" ? this.piece().text.toLowerCase() : "";
    var hasHalf = half != "" && ("am".indexOf(half) == 0 || "pm".indexOf(half) == 0);
    if (count == 1 && !this.isTyped && (!hasHalf || first.text.length > 2)) return null;
    var time = count == 1 ? this.clockOf(first.text) : VX_MakeTime(parts[0], parts[1], parts[2], fraction);
    if (!time || !hasHalf) return time;
    if (time.hour < 1 || time.hour > 12) return null;
    time.hour = time.hour % 12 + (half.charAt(0) == "p" ? 12 : 0);
    this.at++;
    return time;
};
// 9, 930, 0930 and 093015, with am or pm behind them or not. After a date in a field that shows no seconds, 11945 is a
// typing error.
VX_DateReader.prototype.clockOf = function (digits) {
    var value = parseInt(digits, 10), length = digits.length;
    this.timeParts = Math.floor((length + 1) / 2);
    var hidesSeconds = this.kind == "datetime" && this.field.yearDigits > 0 && this.field.timeDigits < 6;
    if (length > 6 || (length == 5 && hidesSeconds)) return null;
    if (length < 3) return VX_MakeTime(value, 0, 0, 0);
    if (length < 5) return VX_MakeTime(Math.floor(value / 100), value % 100, 0, 0);
    return VX_MakeTime(Math.floor(value / 10000), Math.floor(value / 100) % 100, value % 100, 0);
};

function VX_MonthOf(word) {
    for (var i = 0; i < VX_Intl.shortMonths.length; i++)
        if (VX_Intl.shortMonths[i].toLowerCase() == word.toLowerCase()) return i;
    var month = VX_FindName(VX_EnglishMonths, word);
    return month >= 0 ? month : VX_FindName(VX_Intl.months, word);
}

VX_DateReader.prototype.skipJoint = function () { // between date and time
    if (this.piece().text.toLowerCase() == "t")
        this.at++;
    else
        this.takeMark(this.field.needsYear ? ",./-" : ","); // any mark of dates ends one in a mask
};
VX_DateReader.prototype.hasHourIn = function (year) { // 26.2.2719-05 is rather at 19:05
    var piece = this.piece(), isLast = piece.kind == "number" && this.pieces[this.at + 1].kind == "end";
    return this.field.yearDigits > 0 && isLast && piece.text.length <= 2 && !VX_IsUsualYear(year);
};
// A date, and the time behind it where one may follow.
VX_DateReader.prototype.withTimeBehind = function (date, isDateAlone) {
    if (!date || this.piece().kind == "end") return !date || isDateAlone ? date : new VX_DatetimeClass2(date, null);
    if (isDateAlone) return null;
    this.skipJoint();
    if (this.hasHourIn(date.year + 1900)) return null;
    var time = this.readTime();
    return time && this.piece().kind == "end" ? new VX_DatetimeClass2(date, time) : null;
};

// What a format wrote: the date or time, and the rest of the text. What it does not say of a date is as before, or else
// the first of all. Null when there is none.
function VX_ReadByFormat(format, text, before) {
    var codes = VX_DateCodes(VX_DateFormatPieces(format) || []), at = 0, read = {}, found, isShortYear = false;
    var hasUsualYear = before && before.year != null && before.year + 1900 <= 9999;
    function skipUnseen() {
        while (VX_IsUnseen(text.charAt(at))) at++;
    }
    function takeFixed(literal) {
        for (var i = 0; i < literal.length; i++) {
            if (VX_IsUnseen(literal.charAt(i))) continue;
            skipUnseen();
            if (text.charAt(at).toLowerCase() != literal.charAt(i).toLowerCase()) return false;
            at++;
        }
        return true;
    }
    function takeNumber(most) {
        var start = at;
        while (at - start < most && VX_IsDigit(text.charAt(at))) at++;
        return text.substring(start, at);
    }
    function takeName(names) { // the longest that fits
        var longest = 0, place = "";
        for (var i = 0; i < names.length; i++) {
            var length = names[i].length;
            if (length <= longest || text.substr(at, length).toLowerCase() != names[i].toLowerCase()) continue;
            longest = length;
            place = String(i % (names.length / 2) + 1);
        }
        at += longest;
        return place;
    }
    function isFixed(from) { // nothing but what people leave out: "18.5" is read as "18.5."
        while (from < codes.length && codes[from].literal != null) from++;
        return from == codes.length;
    }
    function takeYear() {
        var year = takeNumber(text.length);
        if (year.length > 5) at -= year.length - 4;
        return year.length > 5 ? year.substring(0, 4) : year;
    }
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, isName = codes[i].length > 2;
        skipUnseen();
        if (at == text.length && (codes[i].midnight || isFixed(i))) break;
        if (!code) {
            if (!takeFixed(codes[i].literal || "")) return null;
            continue;
        }
        if (code == "d" && isName)
            found = takeName(VX_Intl.weekdays.concat(VX_Intl.shortWeekdays));
        else if (code == "m" && isName)
            found = takeName(VX_Intl.months.concat(VX_Intl.shortMonths));
        else if (code == "a")
            found = takeName(["a", "p", "am", "pm"]);
        else
            found = code == "y" ? takeYear() : takeNumber(code == "f" ? 6 : 2);
        if (found == "" || (code == "y" && found.length == 3)) return null;
        if (code == "y" && found.length == 5 && (read.m != null || read.d != null || hasUsualYear)) return null;
        if (code == "k" && (found < 1 || found > 12)) return null;
        if (code == "y") isShortYear = found.length < 3;
        if (code == "f") found = (found + "00000").substring(0, 6);
        if (code != "d" || !isName) read[code] = parseInt(found, 10);
    }
    skipUnseen();
    var hour = read.h != null ? read.h : read.k == null ? null : read.k % 12 + (read.a == 2 ? 12 : 0);
    var time = hour == null ? null : VX_MakeTime(hour, read.n || 0, read.s || 0, read.f || 0), date = null;
    var hasDate = read.y != null || read.m != null || read.d != null;
    if (hasDate) {
        var usual = before && before.year != null ? before : new VX_DateClass(VX_Today().year, 0, 1);
        var month = read.m != null ? read.m : usual.month + 1, day = read.d != null ? read.d : usual.day;
        var year = read.y == null ? usual.year + 1900 : isShortYear ? VX_WholeYear(read.y, month, day, before) : read.y;
        date = VX_MakeDate(year, month, day);
        while (!date && read.d == null && --day > 27) date = VX_MakeDate(year, month, day); // the last of a short month
    }
    if ((hasDate && !date) || (hour != null && !time) || (!date && !time)) return null;
    return { value: date && time ? new VX_DatetimeClass2(date, time) : date || time, rest: text.substring(at) };
}

// Numbers and names of months in a common form, or else as this region writes dates, whatever that is: "5.03.25 г."
function VX_ReadWhole(text, kind, field, guesses) {
    var reader = new VX_DateReader(text, kind, field, guesses), isDateAlone = kind == "date";
    if (kind == "time") {
        var time = reader.readTime();
        return reader.piece().kind == "end" ? time : null;
    }
    var date = reader.readDate(), value = reader.withTimeBehind(date, isDateAlone);
    var isRefused = reader.field.yearDigits > 0 && !date && reader.hasWholeDate;
    var formats = isRefused ? [] : [VX_Intl.shortDate, VX_Intl.longDate];
    for (var i = 0; !value && i < formats.length; i++) {
        var read = VX_ReadByFormat(formats[i], text, reader.field.before);
        if (read) value = new VX_DateReader(read.rest, kind).withTimeBehind(read.value, isDateAlone);
    }
    return value;
}

// What a person types stands in place of the value before.
function VX_ReadMoment(text, kind, field, guesses) {
    if (text == null) return null;
    text = String(text);
    var value = VX_ReadWhole(text, kind, field, false);
    if (value || !guesses) return value;
    value = VX_ReadWhole(text, kind, field, true);
    if (value || kind == "datetime") return value;
    // Other programs write both parts where one is meant. A time of day is nothing to drop from a date, midnight is.
    var both = VX_ReadWhole(text, "datetime", field, false);
    if (!both) return null;
    if (kind == "time") {
        var isDateAlone = VX_ReadWhole(text, "date", field, false) != null; // 10 15 20
        return isDateAlone ? null : new VX_TimeClass(both.hour, both.min, both.sec, both.msec);
    }
    return both.hour || both.min || both.sec || both.msec ? null : new VX_DateClass(both.year, both.month, both.day);
}

function VX_DateParse(text, field, guesses) {
    return VX_ReadMoment(text, "date", field, guesses);
}

function VX_TimeParse(text, field, guesses) {
    return VX_ReadMoment(text, "time", field, guesses);
}

function VX_DatetimeParse(text, field, guesses) {
    return VX_ReadMoment(text, "datetime", field, guesses);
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

// What a format says about a date that somebody types where it is shown. The order is missing without a day or a month.
function VX_DatesTypedIn(codes) {
    var field = { order: null, yearDigits: 4, marks: "", timeMarks: "", timeDigits: 0, before: null, showsYear: false };
    var order = "", marks = "";
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code || "", isTime = code != "" && "hknsfa".indexOf(code) >= 0;
        if (codes[i].literal) marks += codes[i].literal.replace(/[\s0-9]/g, "");
        if (isTime && "hkns".indexOf(code) >= 0) field.timeDigits += 2;
        if (isTime && field.timeDigits == 2) marks = ""; // what stands before the hour
        if (field.timeDigits > 0) field.timeMarks = marks;
        if (code == "" || "dmy".indexOf(code) < 0 || (code == "d" && codes[i].length > 2)) continue;
        if (field.timeDigits == 0) field.marks = marks;
        if (code == "y") {
            field.showsYear = true;
            field.yearDigits = codes[i].length > 2 ? 4 : 2;
        }
        order += code;
    }
    if (order.indexOf("d") >= 0 && order.indexOf("m") >= 0)
        field.order = order.charAt(0) == "y" ? 2 : order.indexOf("d") < order.indexOf("m") ? 1 : 0;
    return field;
}

// Whether one number was changed in a text that holds several, or its end was deleted.
function VX_IsCorrection(before, text) {
    var numbers = /[0-9]+/g, was = before.match(numbers) || [], is = text.match(numbers) || [], differences = 0;
    text = VX_Trim(text);
    if (text.length < before.length && before.indexOf(text) == 0) return true;
    for (var i = 0; i < was.length; i++) differences += was[i] != is[i];
    return before.replace(numbers, "0") == text.replace(numbers, "0") && differences == 1;
}

// Three numbers, or as many digits, that are no date in this field, whatever stands behind them.
function VX_IsRefusedDate(text, field) {
    var reader = new VX_DateReader(text, "datetime", field, false);
    return !reader.readDate() && reader.hasWholeDate;
}

// What was typed into a field that shows dates in this format: 1.2.2003 is in February where the day comes first. Null
// when it is no date or time.
function VX_ReadDateAs(format, text, isMask, col, before, corrected) {
    var all = VX_DateCodes(VX_DateFormatPieces(format) || []), field = VX_DatesTypedIn(all), codes = [], timeParts = 0;
    for (var i = 0; i < all.length; i++)
        if (all[i].code) codes[codes.length] = all[i];
    var showsWholeDate = field.order != null && field.showsYear, value = null;
    if (col.parse != VX_DatetimeParse) field.timeDigits = 0;
    field.before = before;
    field.needsYear = isMask;
    if (isMask) field.timeMarks = ":.,-/ "; // any mark ends a number there, so 8.30 is a time as well
    field.isCorrection = corrected != null && before && before.year != null && VX_IsCorrection(corrected, text);
    function throughFormat() {
        var shown = VX_ReadByFormat(format, text, before);
        if (!shown || shown.rest != "") return null;
        var isTimeAlone = shown.value.year == null && before && before.year != null;
        return isTimeAlone ? new VX_DatetimeClass2(before, shown.value) : col.parse(shown.value.plainText());
    }
    if (!showsWholeDate && isMask) value = VX_DateOfNumbers(VX_NumbersIn(text, codes), codes, col, field);
    if (!showsWholeDate && !value) value = throughFormat();
    if (!value) {
        value = col.parse(text, field, true);
        if (value)
            timeParts = VX_TimePartsIn(text, col.parse == VX_TimeParse, field);
        else if (showsWholeDate && !VX_IsRefusedDate(text, field))
            value = throughFormat();
    }
    if (isMask && value && value.year > 9999 - 1900) return null; // 20029-03-04, for which a mask has no place
    return value ? VX_WithHiddenTime(codes, value, timeParts, before).plainText() : null;
}

// How many parts of a time of day a text names, from the hour on.
function VX_TimePartsIn(text, isTimeAlone, field) {
    var reader = new VX_DateReader(text, isTimeAlone ? "time" : "datetime", field, true);
    if (!isTimeAlone) {
        reader.readDate();
        reader.skipJoint();
    }
    reader.readTime();
    return reader.timeParts;
}

// The parts of a time of day that the format does not show stay while the others do, unless they were typed all the same.
function VX_WithHiddenTime(codes, value, timeParts, before) {
    var parts = ["hour", "min", "sec", "msec"], shown = "", i;
    if (!before || value.hour == null || before.hour == null) return value;
    for (i = 0; i < codes.length; i++) shown += codes[i].code == "k" ? "h" : codes[i].code;
    for (i = 0; i < parts.length; i++) {
        var isShown = shown.indexOf("hnsf".charAt(i)) >= 0, typed = value[parts[i]];
        if (isShown ? typed != before[parts[i]] : i < timeParts || typed) return value;
    }
    for (i = 0; i < parts.length; i++) value[parts[i]] = before[parts[i]];
    return value;
}

// Without marks between them they are as long as the format writes them. None in a text with words.
function VX_NumbersIn(text, codes) {
    var pieces = VX_DatePieces(text), numbers = [], i;
    for (i = 0; i < pieces.length; i++) {
        if (pieces[i].kind == "word") return [];
        if (pieces[i].kind == "number") numbers[numbers.length] = pieces[i].text;
    }
    for (i = 0; numbers.length == i + 1 && i + 1 < codes.length; i++) {
        var length = codes[i].code == "f" ? 6 : codes[i].code == "y" && codes[i].length > 2 ? 4 : 2;
        if (numbers[i].length <= length) break;
        numbers[i + 1] = numbers[i].substring(length);
        numbers[i] = numbers[i].substring(0, length);
    }
    return numbers;
}

// A number for each code; a time may end early. What the format does not show of a date stays as it was. Null when it is
// no date.
function VX_DateOfNumbers(numbers, codes, col, field) {
    var before = field.before, date = before && before.year != null ? before : new VX_DateClass(VX_Today().year, 0, 1);
    var parts = { y: date.year + 1900, m: date.month + 1, d: date.day, h: 0, n: 0, s: 0, f: 0 }, shortYear = null;
    if (numbers.length == 0 || numbers.length > codes.length) return null;
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, digits = numbers[i] || "", isDate = "dmy".indexOf(code) >= 0;
        var isName = isDate && code != "y" && codes[i].length > 2, most = code == "y" ? 4 : code == "f" ? 6 : 2;
        if (parts[code] == null || isName || digits.length > most || (isDate && digits == "")) return null;
        var number = code == "f" ? parseInt((digits + "000000").substring(0, 6), 10) : parseInt(digits || "0", 10);
        if (code == "y" && (digits.length == 3 || (digits.length == 1 && field.isCorrection))) return null;
        if (code == "y" && digits.length < 3) shortYear = number;
        parts[code] = number;
    }
    if (shortYear != null) parts.y = VX_WholeYear(shortYear, parts.m, parts.d, before);
    date = VX_MakeDate(parts.y, parts.m, parts.d);
    var time = VX_MakeTime(parts.h, parts.n, parts.s, parts.f);
    if (col.parse == VX_DateParse || col.parse == VX_TimeParse) return col.parse == VX_DateParse ? date : time;
    return date && time ? new VX_DatetimeClass2(date, time) : null;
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
#es DatetimeManagement
