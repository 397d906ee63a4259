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

// The order of day, month and year is that of the region, if nobody says another one. Of what people type, some is guessed:
// a day without its year, digits without marks.
function VX_DateReader(text, order, before, guesses) {
    this.pieces = VX_DatePieces(text);
    this.at = 0;
    this.guesses = guesses;
    this.order = order == null ? VX_Intl.dateOrder : order;
    this.before = before;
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
// Where month and day stand among the three parts of an order.
function VX_MonthAndDayIn(parts, order) {
    return [parts[order == 0 ? 0 : 1], parts[order == 0 ? 1 : order == 1 ? 0 : 2]];
}
// An order that no date has gives way to another one. Once the numbers can be a day and a month, it is decided: 31.4.25 is
// no day, and not one of the year 2031.
VX_DateReader.prototype.orderOf = function (parts) {
    var orders = VX_Intl.dateOrder == 0 ? [this.order, 0, 1] : [this.order, 1, 0];
    for (var i = 0; this.guesses && i < orders.length; i++) {
        var both = VX_MonthAndDayIn(parts, orders[i]);
        if (both[0].digits <= 2 && both[0].value <= 12 && both[1].digits <= 2 && both[1].value <= 31) return orders[i];
    }
    return this.order;
};
VX_DateReader.prototype.readDate = function () {
    var piece = this.piece(), parts = [], order;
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
            break;
        this.at++;
        if (parts.length == 3 || parts[0].digits >= 6) break;
        if (this.takeMark("."))
            this.takeMark(",");
        else
            this.takeMark("/-,");
    }
    if (parts.length < 3) return this.guesses ? this.guessDate(parts) : null;
    this.takeMark(".");
    if (parts[0].digits > 2)
        order = 2;
    else if (parts[0].digits == 0)
        order = 0;
    else if (parts[1].digits == 0)
        order = 1;
    else
        order = this.orderOf(parts);
    return this.dateFrom(parts, order);
};
VX_DateReader.prototype.dateFrom = function (parts, order) {
    var year = parts[order == 2 ? 0 : 2], of = VX_MonthAndDayIn(parts, order)[0], day = VX_MonthAndDayIn(parts, order)[1];
    if (year.digits == 0 || year.digits == 3 || of.digits > 2 || day.digits == 0 || day.digits > 2) return null;
    if (order != 2 && year.digits > 4) return null; // 5/18/20266 has a digit too many
    var whole = year.digits > 3 ? year.value : VX_WholeYear(year.value, of.value, day.value, this.before);
    return VX_MakeDate(whole, of.value, day.value);
};

// A day and a month, or nothing but digits.
VX_DateReader.prototype.guessDate = function (parts) {
    if (parts.length == 2) {
        var monthIsFirst = parts[0].digits == 0 || (parts[1].digits != 0 && this.order != 1);
        var month = parts[monthIsFirst ? 0 : 1], day = parts[monthIsFirst ? 1 : 0];
        if (month.digits > 2 || day.digits > 2 || day.digits == 0) return null;
        return VX_MakeDate(VX_Today().year + 1900, month.value, day.value);
    }
    var digits = parts.length == 1 ? parts[0].digits : 0, reader = this;
    if (digits != 6 && digits != 8) return null;
    function cut(order) {
        var pieces = [], rest = parts[0].value;
        for (var i = 2; i >= 0; i--) {
            var length = i == (order == 2 ? 0 : 2) ? digits - 4 : 2, unit = length == 4 ? 10000 : 100;
            pieces[i] = { value: rest % unit, digits: length };
            rest = Math.floor(rest / unit);
        }
        return reader.dateFrom(pieces, order);
    }
    function isLikely(date) { // 20070131 reads as a day 20 of the year 131 too
        return date && date.year >= 0 && date.year < 200;
    }
    var regional = cut(this.order), byYear = digits == 6 || isLikely(regional) ? regional : cut(2);
    return digits == 6 || isLikely(byYear) ? byYear : null;
};

// Who corrects a date keeps its century, and moves its year only a little.
function VX_WholeYear(twoDigits, month, day, before) {
    var usual = twoDigits + (twoDigits < 50 ? 2000 : 1900);
    if (!before || before.year == null) return usual;
    var year = before.year + 1900, away = twoDigits - year % 100;
    if (away == 0) return year;
    if (before.month + 1 != month || before.day != day || Math.abs(away) == 50) return usual;
    return year + away + (away > 50 ? -100 : away < -50 ? 100 : 0);
}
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
    if (count == 3 && this.takeMark(marks + ".," + VX_Intl.decimal)) {
        if (this.piece().kind != "number") return null;
        fraction = parseInt((this.piece().text + "000000").substring(0, 6), 10);
        this.at++;
        count = 4;
    }
    this.timeParts = count;
    var half = this.piece().kind == "word" ? this.piece().text.toLowerCase() : "";
    if (half != "" && ("am".indexOf(half) == 0 || "pm".indexOf(half) == 0)) {
        if (parts[0] < 1 || parts[0] > 12 || first.text.length > 2) return null;
        parts[0] = parts[0] % 12 + (half.charAt(0) == "p" ? 12 : 0);
        this.at++;
    } else if (count == 1) {
        return this.guesses ? this.clockOf(first.text) : null;
    }
    return VX_MakeTime(parts[0], parts[1], parts[2], fraction);
};
// 9, 930, 0930 and 093015
VX_DateReader.prototype.clockOf = function (digits) {
    var value = parseInt(digits, 10), length = digits.length;
    this.timeParts = Math.floor((length + 1) / 2);
    if (length > 6) return null;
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

// A date, and the time behind it where one may follow.
VX_DateReader.prototype.withTimeBehind = function (date, isDateAlone) {
    if (!date || this.piece().kind == "end") return !date || isDateAlone ? date : new VX_DatetimeClass2(date, null);
    if (isDateAlone) return null;
    if (this.piece().text.toLowerCase() == "t")
        this.at++;
    else
        this.takeMark(",");
    var time = this.readTime();
    return time && this.piece().kind == "end" ? new VX_DatetimeClass2(date, time) : null;
};

// What a format wrote: the date or time, and the rest of the text. What it does not say of a date is as before, or else
// the first of all. Null when there is none.
function VX_ReadByFormat(format, text, before) {
    var codes = VX_DateCodes(VX_DateFormatPieces(format) || []), at = 0, read = {}, found, isShortYear = false;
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
        if (code == "y" && found.length == 5 && (read.m != null || read.d != null)) return null;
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
function VX_ReadWhole(text, kind, order, before, guesses) {
    var reader = new VX_DateReader(text, order, before, guesses), isDateAlone = kind == "date";
    if (kind == "time") {
        var time = reader.readTime();
        return reader.piece().kind == "end" ? time : null;
    }
    var value = reader.withTimeBehind(reader.readDate(), isDateAlone);
    var formats = order == null || order == VX_Intl.dateOrder ? [VX_Intl.shortDate, VX_Intl.longDate] : [];
    for (var i = 0; !value && i < formats.length; i++) {
        var read = VX_ReadByFormat(formats[i], text, before);
        if (read) value = new VX_DateReader(read.rest).withTimeBehind(read.value, isDateAlone);
    }
    return value;
}

// What a person types stands in place of the value before. Masks say where each part belongs, so there nothing is guessed.
function VX_ReadMoment(text, kind, order, before, guesses) {
    if (text == null) return null;
    text = String(text);
    var value = VX_ReadWhole(text, kind, order, before, false);
    if (value || !guesses) return value;
    value = VX_ReadWhole(text, kind, order, before, true);
    if (value || kind == "datetime") return value;
    // Other programs write both parts where one is meant. A time of day is nothing to drop from a date, midnight is.
    var both = VX_ReadWhole(text, "datetime", order, before, false);
    if (!both) return null;
    if (kind == "time") {
        var isDateAlone = VX_ReadWhole(text, "date", order, before, false) != null; // 10 15 20
        return isDateAlone ? null : new VX_TimeClass(both.hour, both.min, both.sec, both.msec);
    }
    return both.hour || both.min || both.sec || both.msec ? null : new VX_DateClass(both.year, both.month, both.day);
}

function VX_DateParse(text, order, before, guesses) {
    return VX_ReadMoment(text, "date", order, before, guesses);
}

function VX_TimeParse(text, order, before, guesses) {
    return VX_ReadMoment(text, "time", order, before, guesses);
}

function VX_DatetimeParse(text, order, before, guesses) {
    return VX_ReadMoment(text, "datetime", order, before, guesses);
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

// The order in which a format writes day, month and year. Null when it does not say, or begins with the whole year: that one
// shows by itself where it stands, while 07/04/25 is written as usual here.
function VX_DateOrderOf(codes) {
    var order = "", isWholeYearFirst = false;
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, isWeekday = code == "d" && codes[i].length > 2;
        if ("dmy".indexOf(code) < 0 || isWeekday) continue;
        if (order == "" && code == "y") isWholeYearFirst = codes[i].length > 2;
        order += code;
    }
    if (order.indexOf("d") < 0 || order.indexOf("m") < 0 || isWholeYearFirst) return null;
    return order.charAt(0) == "y" ? 2 : order.indexOf("d") < order.indexOf("m") ? 1 : 0;
}

// 07-04-25 in a field that shows 2025-07-04: its first number may be the year, or what the region begins with.
function VX_IsReadOtherwiseHere(format, text, col, value) {
    if (value.year == null || !/^[0-9]{4}([^0-9]|$$)/.test(VX_WriteDate(format, value))) return false;
    var here = /^\s*[0-9]{3}/.test(text) ? null : col.parse(text, null, null, true);
    if (here == null) { // 31-04-25 is no day, and not one of the year 2031
        var numbers = text.split(":")[0].match(/[0-9]+/g) || [];
        return numbers.length > 2 && numbers[0] <= 31;
    }
    return here.year != value.year || here.month != value.month || here.day != value.day;
}

// 24-02-29 in a field that shows 2024-02-29 10:30. With other marks it is written as usual here.
function VX_IsYearInFront(format, text, col, value, before) {
    var typed = /^\s*[0-9]{1,2}([^0-9])/.exec(text);
    var shown = typed && value.year != null && /^[0-9]{4}([^0-9])/.exec(VX_WriteDate(format, value));
    if (!shown || shown[1] != typed[1]) return false;
    var other = col.parse(text, 2, before, true);
    return !other || other.year != value.year || other.month != value.month || other.day != value.day;
}

// Numbers may be read as a date in another order than that in which they stand there. Who corrects one of them means one part
// of it: 25 in place of the 05 of 05/08 is no month, and makes no 25 August.
function VX_IsSlip(value, before, corrected, text) {
    if (corrected == null || !before || before.year == null || value.year == null) return false;
    var isOtherYear = value.year != before.year, isOtherMonth = value.month != before.month;
    var isOneOther = isOtherYear + isOtherMonth + (value.day != before.day) < 2;
    if (isOtherYear && corrected.indexOf(VX_Trim(text)) == 0) return true; // its year was deleted
    var isFarAway = Math.abs(value.year - before.year) > 50 && text.indexOf(String(value.year + 1900)) < 0;
    return (!isOneOther || isFarAway) && VX_DifferInOneNumber(corrected, text);
}

// 20245 is no year of somebody who corrects one.
function VX_HasDigitTooMany(value, before, corrected) {
    var lastYear = 9999 - 1900;
    return corrected != null && before && before.year <= lastYear && value.year > lastYear;
}

// And in nothing else
function VX_DifferInOneNumber(a, b) {
    var numbers = /[0-9]+/g, inA = a.match(numbers) || [], inB = b.match(numbers) || [], differences = 0;
    for (var i = 0; i < inA.length; i++) differences += inA[i] != inB[i];
    return a.replace(numbers, "0") == b.replace(numbers, "0") && differences == 1;
}

// What was typed into a field that shows dates in this format: 1.2.2003 is in February where the day comes first. Null
// when it is no date or time.
function VX_ReadDateAs(format, text, isMask, col, before, corrected) {
    var all = VX_DateCodes(VX_DateFormatPieces(format) || []), codes = [], timeParts = 0;
    for (var i = 0; i < all.length; i++)
        if (all[i].code) codes[codes.length] = all[i];
    var numbers = isMask ? VX_NumbersIn(text, codes) : [];
    if (VX_IsHalfYear(numbers, codes)) return null;
    var value = isMask ? VX_DateOfNumbers(numbers, codes, col, before) : null;
    if (value && VX_IsReadOtherwiseHere(format, text, col, value)) value = null; // unless it has the marks of the format
    var shown = value ? null : VX_ReadByFormat(format, text, before);
    if (shown && shown.rest == "") {
        var isTimeAlone = shown.value.year == null && before && before.year != null;
        value = isTimeAlone ? new VX_DatetimeClass2(before, shown.value) : col.parse(shown.value.plainText());
    }
    if (shown && value && VX_IsReadOtherwiseHere(format, text, col, value)) return null;
    if (!value) {
        // Masks complete no dates. In one that begins with the whole year, 29.2.24 is written as usual here.
        var hasMarks = numbers.length > 2 && /[0-9][^0-9]+[0-9]/.test(text);
        var isUsual = hasMarks && codes[0].code == "y" && codes[0].length > 2;
        value = col.parse(text, VX_DateOrderOf(codes), before, !isMask || isUsual);
        if (value && VX_IsSlip(value, before, corrected, text)) return null;
        if (value && VX_IsYearInFront(format, text, col, value, before)) return null;
        timeParts = VX_TimePartsIn(text, col.parse == VX_TimeParse);
    }
    if (!value || VX_HasDigitTooMany(value, before, corrected)) return null;
    return VX_WithHiddenTime(codes, value, timeParts, before).plainText();
}

// How many parts of a time of day a text names, from the hour on.
function VX_TimePartsIn(text, isTimeAlone) {
    var reader = new VX_DateReader(text, 0, null, true);
    if (!isTimeAlone) {
        reader.readDate();
        if (reader.piece().text.toLowerCase() == "t" || reader.piece().text == ",") reader.at++;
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
    // 240229 is no day of the year 2402; 201129 may be one of 2011.
    var isShort = numbers.length == 1 && numbers[0].length == 6 && !/^(19|20)/.test(numbers[0]);
    if (isShort && codes.length > 2 && codes[0].code == "y" && codes[0].length > 2) return numbers[0].match(/../g);
    for (i = 0; numbers.length == i + 1 && i + 1 < codes.length; i++) {
        var length = codes[i].code == "f" ? 6 : codes[i].code == "y" && codes[i].length > 2 ? 4 : 2;
        if (numbers[i].length <= length) break;
        numbers[i + 1] = numbers[i].substring(length);
        numbers[i] = numbers[i].substring(0, length);
    }
    return numbers;
}

// 4 is what is left of 47: masks have two places for it at least. In front it may be a day or a month.
function VX_IsHalfYear(numbers, codes) {
    var isHalf = false, hasWholeYear = false; // which may stand elsewhere
    for (var i = 0; i < numbers.length; i++) {
        isHalf = isHalf || (i > 0 && i < codes.length && codes[i].code == "y" && numbers[i].length == 1);
        hasWholeYear = hasWholeYear || numbers[i].length > 2;
    }
    return isHalf && !hasWholeYear;
}

// A number for each code; a time may end early. What the format does not show of a date stays as it was. Null when it is
// no date.
function VX_DateOfNumbers(numbers, codes, col, before) {
    var today = VX_Today(), date = before && before.year != null ? before : new VX_DateClass(today.year, 0, 1);
    var parts = { y: date.year + 1900, m: date.month + 1, d: date.day, h: 0, n: 0, s: 0, f: 0 }, shortYear = null;
    if (numbers.length == 0 || numbers.length > codes.length) return null;
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, digits = numbers[i] || "", isDate = "dmy".indexOf(code) >= 0;
        var isName = isDate && code != "y" && codes[i].length > 2, most = code == "y" ? 4 : code == "f" ? 6 : 2;
        if (parts[code] == null || isName || digits.length > most || (isDate && digits == "")) return null;
        var number = code == "f" ? parseInt((digits + "000000").substring(0, 6), 10) : parseInt(digits || "0", 10);
        if (code == "y" && digits.length == 3) return null;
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
