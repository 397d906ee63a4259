The client library of web pages: what every page has. See engine/web/script/template.h for the marks.

#s CommonClassHeader
// Web Orvexes: client library

// How dates, numbers and money are written. A page says it; this is for pages that do not.
if (typeof VX_Intl == "undefined") {
    var VX_Intl = {
        shortDate: "m/d/yy", longDate: "mmmm d, yyyy", time: "hh:mm:ss",
        dateOrder: 0, // 0 month, day, year; 1 day, month, year; 2 year, month, day
        firstWeekday: 0, // 0 is Sunday
        months: ["January", "February", "March", "April", "May", "June", "July", "August", "September", "October",
            "November", "December"],
        shortMonths: ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"],
        weekdays: ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"],
        shortWeekdays: ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"],
        currency: "$$$#,$#$#0.00", negativeCurrency: "($$$#,$#$#0.00)", decimal: ".", thousands: ","
    };
}
#es CommonClassHeader

#s CommonClass
// Texts

function VX_IsDigit(c) {
    return c.length == 1 && c >= "0" && c <= "9";
}

// A piece of a text without halves of characters at its ends: some are two units long.
function VX_WithoutHalves(piece) {
    var first = piece.charAt(0), last = piece.charAt(piece.length - 1);
    if (first >= "\uDC00" && first <= "\uDFFF") piece = piece.substring(1);
    return last >= "\uD800" && last <= "\uDBFF" ? piece.substring(0, piece.length - 1) : piece;
}

#ifdef JAVASCRIPT40
// The character of a number; those beyond 65535 are two units.
function VX_Char(number) {
    number = Math.trunc(number);
    if (number < 65536 || number > 1114111) return number & 65535 ? String.fromCharCode(number) : "";
    return String.fromCharCode(55232 + Math.floor(number / 1024), 56320 + number % 1024);
}

function VX_Trim(text) {
    return text.replace(/^ +/, "").replace(/ +$$/, "");
}

// A pattern of the function MATCH as one of JavaScript: only ^ $$ . [] * + ? and \ have a meaning. What is no pattern
// matches nothing.
function VX_MatchPattern(pattern) {
    var never = "[^\\s\\S]", result = "", at = 0, end = pattern.length;
    function character() {
        if (pattern.charAt(at) == "\\") at++;
        return at < end ? pattern.charAt(at++) : null;
    }
    function isRepetition() {
        return at < end && "*+?".indexOf(pattern.charAt(at)) >= 0;
    }
    if (pattern.charAt(0) == "^") result = pattern.charAt(at++);
    while (at < end) {
        var first, last;
        if (pattern.charAt(at) == "$$" && at + 1 == end) return result + "$$";
        if (isRepetition()) return never;
        if (pattern.charAt(at) == ".") {
            result += "[\\s\\S]";
            at++;
        } else if (pattern.charAt(at) == "[") {
            result += pattern.charAt(++at) == "^" ? "[" + pattern.charAt(at++) : "[";
            if (pattern.charAt(at) == "]") return never;
            while (pattern.charAt(at) != "]") {
                if ((first = character()) == null) return never;
                result += VX_QuotedForPattern(first);
                if (pattern.charAt(at) != "-" || at + 1 == end || pattern.charAt(at + 1) == "]") continue;
                at++;
                if ((last = character()) == null || last < first) return never;
                result += "-" + VX_QuotedForPattern(last);
            }
            result += pattern.charAt(at++);
        } else {
            if ((first = character()) == null) return never;
            result += VX_QuotedForPattern(first);
        }
        if (isRepetition()) result += pattern.charAt(at++);
    }
    return result;
}

function VX_QuotedForPattern(c) {
    return "\\^$$.*+?()[]{}|/-".indexOf(c) >= 0 ? "\\" + c : c;
}
#endif
#ifdef NOTJAVASCRIPT40
function VX_Trim(text) {
    var first = 0, end = text.length;
    while (first < end && text.charAt(first) == " ") first++;
    while (end > first && text.charAt(end - 1) == " ") end--;
    return text.substring(first, end);
}
#endif

// Numbers

if (!Math.trunc) Math.trunc = function (number) {
    return number < 0 ? Math.ceil(number) : Math.floor(number);
};

// The digits that mean something, and where the point stands among them: 12.5 is 125 with its point at 2. As in the
// engine these are 15, the cents and all of whole numbers: what follows is left over from binary fractions. Where that was
// rounded up, "missing" tells by how much, in the 17th place.
function VX_DigitsOf(number) {
    var isLong = !!number.plainText;  // it has all of its digits
    var text = isLong ? number.plainText().replace("-", "") : String(Math.abs(number)), exponent = 0;
    var mark = text.toLowerCase().indexOf("e");
    if (mark >= 0) {
        exponent = parseInt(text.substring(mark + 1), 10);
        text = text.substring(0, mark);
    }
    var point = text.indexOf(".");
    if (point < 0) point = text.length;
    var digits = text.substring(0, point) + text.substring(point + 1), zeros = 0;
    while (digits.charAt(zeros) == "0") zeros++;
    point += exponent - zeros;
    var known = VX_WithoutZeros({ digits: digits.substring(zeros), point: point });
    if (isLong) return known;
    var good = Math.max(15, point + 2), rounded = VX_RoundDigits(known, good);
    var behind = parseInt((known.digits + "00").substring(good, 17) || "0", 10), all = Math.pow(10, 17 - good);
    if (good < 17 && 2 * behind >= all) rounded.missing = all - behind;
    return rounded;
}

function VX_WithoutZeros(number) {
    var end = number.digits.length;
    while (end > 0 && number.digits.charAt(end - 1) == "0") end--;
    return { digits: number.digits.substring(0, end), point: end == 0 ? 0 : number.point };
}

// A half that came from less by rounding is none, unless the difference is what a computation leaves over.
function VX_IsBelowHalf(number, kept) {
    if (!number.missing || kept != number.digits.length - 1 || number.digits.charAt(kept) != "5") return false;
    var units = parseInt("0" + number.digits.substring(0, kept), 10) + 0.5;
    var leftOver = Math.min(units * Math.pow(2, -50), Math.max(0.005, units * Math.pow(2, -53)));
    return number.missing * Math.pow(10, kept - 17) >= leftOver;
}

function VX_RoundDigits(number, kept) {
    if (kept >= number.digits.length) return number;
    var goesUp = kept >= 0 && number.digits.charAt(kept) >= "5" && !VX_IsBelowHalf(number, kept), end = Math.max(kept, 0);
    if (!goesUp) return VX_WithoutZeros({ digits: number.digits.substring(0, end), point: number.point });
    while (end > 0 && number.digits.charAt(end - 1) == "9") end--;
    if (end == 0) return { digits: "1", point: number.point + 1 };
    var last = parseInt(number.digits.charAt(end - 1), 10) + 1;
    return { digits: number.digits.substring(0, end - 1) + last, point: number.point };
}

function VX_NumberOf(number, isBelow) {
    var size = parseFloat("0." + number.digits + "0e" + number.point);
    return isBelow ? -size : size;
}

// Half away from zero
function VX_Round(number, places) {
    if (number == null || places == null) return null;
    if (!isFinite(number)) return number;
    var digits = VX_DigitsOf(number);
    return VX_NumberOf(VX_RoundDigits(digits, digits.point + Math.trunc(places)), number < 0);
}

function VX_Truncate(number, places) {
    if (!isFinite(number)) return number;
    var digits = VX_DigitsOf(number), kept = Math.max(digits.point + Math.trunc(places), 0);
    return VX_NumberOf({ digits: digits.digits.substring(0, kept), point: digits.point }, number < 0);
}

function VX_Floor(number) {
    var whole = VX_Truncate(number, 0);
    return VX_CompareAmounts(whole, number) > 0 ? whole - 1 : whole;
}

function VX_Ceiling(number) {
    return -VX_Floor(-number);
}

// Amounts that differ behind their 15th digit are equal, and next to nothing equals nothing unless the least difference
// says otherwise. What is no number is only unequal. Long keys that an expression names are compared digit by digit.
function VX_CompareAmounts(a, b, least) {
    if ((a.isKey || b.isKey) && a.plainText && b.plainText) return VX_CompareDigits(a.plainText(), b.plainText());
    var tolerance = Math.min(Math.max(Math.abs(a), Math.abs(b)) * Math.pow(2, -50), 0.005);
    if (a == b || Math.abs(a - b) < Math.max(tolerance, least === undefined ? 1e-15 : least)) return 0;
    return a < b ? -1 : a > b ? 1 : NaN;
}

function VX_CompareDigits(a, b) {
    var x = VX_DigitsOf(new VX_LongDecimal(a)), y = VX_DigitsOf(new VX_LongDecimal(b));
    var isBelow = a.charAt(0) == "-" ? -1 : 1;
    if (isBelow != (b.charAt(0) == "-" ? -1 : 1)) return isBelow;
    if (x.point != y.point) return x.point < y.point ? -isBelow : isBelow;
    return x.digits == y.digits ? 0 : x.digits < y.digits ? -isBelow : isBelow;
}

// What is left of amounts that cancelled out, without what lies behind the 15th digit of their size.
function VX_Remainder(size, left) {
    if (left == Math.trunc(left) || !(size >= 1e-8 && size < 9e13)) return left;
    return VX_Round(left, Math.max(15 - VX_DigitsOf(size).point, 2));
}

function VX_Sum(sum) {
    for (var i = 1; i < arguments.length; i++) {
        var size = Math.max(Math.abs(sum), Math.abs(arguments[i]));
        sum += arguments[i];
        if (Math.abs(sum) < size / 2) sum = VX_Remainder(size, sum);
    }
    return sum;
}

function VX_Mod(number, divisor) {
    var left = VX_Remainder(Math.abs(number), number % divisor);
    return VX_CompareAmounts(Math.abs(left), Math.abs(divisor)) == 0 ? 0 : left;
}

function VX_Groups(character, thousands) { // fonts and keyboards differ in their narrow blanks and apostrophes
    if (character == "" || thousands == "") return false;
    var alike = thousands == "'" || thousands == "\u2019" ? "'\u2019" : " \u00A0\u202F";
    return character == thousands || (alike.indexOf(thousands) >= 0 && alike.indexOf(character) >= 0);
}

// What separates the places of the number that begins here. A point is always a decimal character too, unless it can
// only be a thousands character.
function VX_SignsIn(number) {
    var regional = { decimal: VX_Intl.decimal, thousands: VX_Intl.thousands }, points = 0;
    for (var i = 0; regional.decimal != "." && i < number.length; i++) {
        var character = number.charAt(i);
        if (character == regional.decimal) return regional;
        if (character == ".") points++;
        else if (!VX_IsDigit(character) && !VX_Groups(character, regional.thousands)) break;
    }
    return points == 1 ? { decimal: ".", thousands: regional.thousands == "." ? "" : regional.thousands } : regional;
}

// The number that a text begins with, as people write it here: in plain form, empty when there is none, and whether it
// is all of the text.
function VX_NumberIn(text) {
    text = VX_Trim(String(text));
    var at = 0, plain = "", digits = 0;
    function count(from) {
        var end = from;
        while (VX_IsDigit(text.charAt(end))) end++;
        return end - from;
    }
    function take(length) {
        plain += text.substring(at, at + length);
        at += length;
        digits += length;
    }
    if (text.charAt(0) == "-") plain = "-";
    if (text.charAt(0) == "-" || text.charAt(0) == "+") at = 1;
    var signs = VX_SignsIn(text.substring(at)), decimal = signs.decimal, thousands = signs.thousands;
    take(count(at));
    if (digits > 0 && digits <= 3 && plain != "0" && plain != "-0") // nobody writes thousands behind a zero
        while (VX_Groups(text.charAt(at), thousands) && count(at + 1) == 3) {
            at++;
            take(3);
        }
    if (text.charAt(at) == decimal) {
        at++;
        plain += ".";
        take(count(at));
    }
    if (digits == 0) return { plain: "", isAll: false };
    if (text.charAt(at) == "e" || text.charAt(at) == "E") {
        var sign = text.charAt(at + 1) == "-" || text.charAt(at + 1) == "+" ? 1 : 0, exponent = count(at + 1 + sign);
        if (exponent > 0) {
            plain += text.substring(at, at + 1 + sign + exponent);
            at += 1 + sign + exponent;
        }
    }
    return { plain: plain, isAll: at == text.length };
}

// A decimal with more digits than numbers have here. It computes like a number, and is written as it is.
function VX_LongDecimal(plain, isKey) {
    this.plain = plain;
    this.isKey = isKey;
}
VX_LongDecimal.prototype = {
    plainText: function () {
        return this.plain;
    },
    valueOf: function () {
        return parseFloat(this.plain);
    },
    toString: function () {
        return this.plain.replace(".", VX_Intl.decimal);
    }
};

// In what people type, points that stand where thousands are separated are no decimal characters: 1.500 is fifteen
// hundred, while 12.50 and 0.125 stay fractions. What goes on with an exponent was written by a program: 1.234E+11.
function VX_WithoutThousands(text) {
    var number = VX_Trim(text), at = number.charAt(0) == "-" || number.charAt(0) == "+" ? 1 : 0;
    var point = number.indexOf("."), plain = number.substring(0, point);
    if (VX_Intl.thousands != "." || point <= at || point > at + 3 || number.charAt(at) == "0") return text;
    for (at = point; number.charAt(at) == "."; at += 4) {
        for (var i = 1; i <= 4; i++)
            if (VX_IsDigit(number.charAt(at + i)) != (i < 4)) return text;
        plain += number.substring(at + 1, at + 4);
    }
    return number.charAt(at).toLowerCase() == "e" ? text : plain + number.substring(at);
}

// Who deletes a digit of 12.345 where points separate thousands leaves a point that is none: 12.34 is no fraction there.
function VX_LeavesPoint(before, corrected) {
    var first = Math.max(corrected.search(/[0-9]/), 0), isBehindPoint = /^[^0-9a-z]*\.[0-9]/i.test(corrected);
    if (isBehindPoint) first--;
    var point = corrected.indexOf(".", first), number = corrected.substring(first);
    if (VX_Intl.thousands != "." || point < 0) return false;
    if (VX_WithoutThousands(number) != number || VX_SignsIn(number).decimal != ".") return false;
    var behind = corrected.substring(point), start = before.length - behind.length;
    return before.substring(0, point + 1) == corrected.substring(0, point + 1) ||
        (start >= 0 && before.substring(start) == behind);
}

function VX_ReadNumber(text) {
    var read = text == null ? { isAll: false } : VX_NumberIn(text), number = parseFloat(read.plain);
    return read.isAll && isFinite(number) ? number : null;
}

function VX_IsNumber(text) {
    return VX_ReadNumber(text) != null;
}

function VX_IsNonNegativeNumber(text) {
    var number = VX_ReadNumber(text);
    return number != null && number >= 0 && number <= 4294967295;
}

// What a value shows without a format: fifteen digits of a number, as the server writes them.
function VX_GeneralText(value) {
    if (value == null) return "";
    if (typeof value != "number" || !isFinite(value)) return String(value);
    var digits = value.toPrecision ? parseFloat(value.toPrecision(15)) : value;
    return String(Math.abs(value) < 1e16 && Math.floor(value) == value ? value : digits).replace(".", VX_Intl.decimal);
}

function VX_RealNumber(number) {
    return number != null && isFinite(number) ? number : null;
}

function VX_NumberText(number) {
    return VX_RealNumber(number) == null ? null : VX_GeneralText(number);
}

// In the order of the language, without the blanks at the end.
function VX_TextCompare(a, b) {
    a = VX_RightTrim(a);
    b = VX_RightTrim(b);
    return a == b ? 0 : a.localeCompare ? a.localeCompare(b) : a < b ? -1 : 1;
}

// Letter by letter: some would become two.
function VX_LettersOf(text, letterCase) {
    var result = "";
    for (var i = 0; i < text.length; i++) {
        var c = text.charAt(i), other = letterCase == 1 ? c.toUpperCase() : letterCase == 2 ? c.toLowerCase() : c;
        result += other.length == 1 ? other : c;
    }
    return result;
}
#es CommonClass
