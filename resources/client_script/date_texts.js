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

// The order of day, month and year is that of the region, if nobody says another one.
function VX_DateReader(text, order) {
    this.pieces = VX_DatePieces(text);
    this.at = 0;
    this.order = order == null ? VX_Intl.dateOrder : order;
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
    var piece = this.piece(), parts = [], order = this.order;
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
    this.takeMark(".");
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
    if (count == 3 && this.takeMark(marks + ".," + VX_Intl.decimal)) {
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

// What a format wrote: the date or time, and the rest of the text. Null when there is none.
function VX_ReadByFormat(format, text) {
    var codes = VX_DateCodes(VX_DateFormatPieces(format) || []), at = 0, read = {}, found;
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
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, isName = codes[i].length > 2;
        skipUnseen();
        if (codes[i].midnight && at == text.length) break;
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
            found = takeNumber(code == "y" ? 5 : code == "f" ? 6 : 2);
        if (found == "" || (code == "y" && found.length == 3)) return null;
        if (code == "y" && found.length < 3) found = parseInt(found, 10) + (found < 50 ? 2000 : 1900);
        if (code == "f") found = (found + "00000").substring(0, 6);
        if (code != "d" || !isName) read[code] = parseInt(found, 10);
    }
    skipUnseen();
    var hour = read.h != null ? read.h : read.k == null ? null : read.k % 12 + (read.a == 2 ? 12 : 0);
    var date = read.y == null ? null : VX_MakeDate(read.y, read.m || 0, read.d || 0);
    var time = hour == null ? null : VX_MakeTime(hour, read.n || 0, read.s || 0, read.f || 0);
    if ((read.y != null && !date) || (hour != null && !time) || (!date && !time)) return null;
    return { value: date && time ? new VX_DatetimeClass2(date, time) : date || time, rest: text.substring(at) };
}

// Numbers and names of months in a common form, or else as this region writes dates, whatever that is: "5.03.25 г."
function VX_ReadMoment(text, order, isDateAlone) {
    if (text == null) return null;
    text = String(text);
    var reader = new VX_DateReader(text, order), value = reader.withTimeBehind(reader.readDate(), isDateAlone);
    var formats = order == null || order == VX_Intl.dateOrder ? [VX_Intl.shortDate, VX_Intl.longDate] : [];
    for (var i = 0; !value && i < formats.length; i++) {
        var read = VX_ReadByFormat(formats[i], text);
        if (read) value = new VX_DateReader(read.rest).withTimeBehind(read.value, isDateAlone);
    }
    return value;
}

function VX_DateParse(text, order) {
    return VX_ReadMoment(text, order, true);
}

function VX_TimeParse(text) {
    if (text == null) return null;
    var reader = new VX_DateReader(String(text)), time = reader.readTime();
    return reader.piece().kind == "end" ? time : null;
}

function VX_DatetimeParse(text, order) {
    return VX_ReadMoment(text, order, false);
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

// What was typed into a field that shows dates in this format: 1.2.2003 is in February where the day comes first.
function VX_ReadDateAs(format, text, isMask, col, before) {
    var all = VX_DateCodes(VX_DateFormatPieces(format) || []), codes = [], order = "";
    for (var i = 0; i < all.length; i++) {
        if (all[i].code) codes[codes.length] = all[i];
        if (all[i].code && "dmy".indexOf(all[i].code) >= 0) order += all[i].code;
    }
    var value = isMask ? VX_DateOfNumbers(VX_NumbersIn(text, codes), codes, col, before) : null;
    var shown = value ? null : VX_ReadByFormat(format, text);
    if (shown && shown.rest == "") value = col.parse(shown.value.plainText());
    // An order that makes no date gives way to another one.
    var orders = [order.charAt(0) == "y" ? 2 : order.indexOf("d") < order.indexOf("m") ? 1 : 0, 1, 0, 2];
    for (i = 0; !value && i < orders.length; i++) value = col.parse(text, orders[i]);
    // What the format does not show stays as it was, unless it was typed all the same.
    var hidden = { h: "hour", n: "min", s: "sec", f: "msec" };
    for (i = 0; i < codes.length; i++) hidden[codes[i].code == "k" ? "h" : codes[i].code] = null;
    if (value && before && value.hour != null && before.hour != null)
        for (var code in hidden)
            if (hidden[code] && !value[hidden[code]]) value[hidden[code]] = before[hidden[code]];
    // Two digits of a year do not change the century that it had.
    if (value && before && value.year != null && before.year != null && (value.year - before.year) % 100 == 0 &&
        text.indexOf(String(value.year + 1900)) < 0) value.year = before.year;
    return value ? value.plainText() : text;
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

// A number for each code; a time may end early. What the format does not show stays as it was. Null when it is no date.
function VX_DateOfNumbers(numbers, codes, col, before) {
    var today = VX_Today(), date = before && before.year != null ? before : new VX_DateClass(today.year, 0, 1);
    var time = before && before.hour != null ? before : new VX_TimeClass(0, 0, 0, 0);
    var parts = { y: date.year + 1900, m: date.month + 1, d: date.day,
        h: time.hour, n: time.min, s: time.sec, f: time.msec };
    if (numbers.length == 0 || numbers.length > codes.length) return null;
    for (var i = 0; i < codes.length; i++) {
        var code = codes[i].code, digits = numbers[i] || "", isDate = "dmy".indexOf(code) >= 0;
        var isName = isDate && code != "y" && codes[i].length > 2, most = code == "y" ? 4 : code == "f" ? 6 : 2;
        if (parts[code] == null || isName || digits.length > most || (isDate && digits == "")) return null;
        var number = code == "f" ? parseInt((digits + "000000").substring(0, 6), 10) : parseInt(digits || "0", 10);
        if (code == "y" && digits.length == 3) return null;
        if (code == "y" && digits.length < 3)  // the century stays when the year does
            number = before && parts.y % 100 == number ? parts.y : number + (number < 50 ? 2000 : 1900);
        parts[code] = number;
    }
    date = VX_MakeDate(parts.y, parts.m, parts.d);
    time = VX_MakeTime(parts.h, parts.n, parts.s, parts.f);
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
