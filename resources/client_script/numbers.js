Numbers: reading, formatting, and functions of expressions.

#s NumberManagement
function VX_FloatParse(text) {
    return VX_ReadNumber(text);
}

function VX_IntParse(text) {
    var number = VX_ReadNumber(text);
    return number == null ? null : Math.trunc(number);
}

// The number that a text begins with, or 0.
function VX_LeadingNumber(text) {
    var number = parseFloat(VX_NumberIn(text).plain);
    return isFinite(number) ? number : 0;
}

// Null for a fraction; 0 for what is no number, or not below the limit.
function VX_WholeNumber(text, limit) {
    var number = VX_ReadNumber(text);
    if (number == null) return 0;
    if (/[.e]/i.test(VX_NumberIn(text).plain)) return null;
    return number >= limit || number < -limit ? 0 : number;
}
#es NumberManagement

#s VX_FormatNumber
function VX_FormatNumber(format, value) {
    VX_FormatColour = null;
    if (format == null) return null;
    var sections = VX_NumberSections(String(format)) || VX_NumberSections("[general]");
    if (value == null) {
        if (sections.length < 4) return "";
        VX_FormatColour = sections[3].colour;
        return VX_WriteNumber(sections[3], { digits: "", point: 0 }, false);
    }
    if (!isFinite(value)) return String(value);
    var number = VX_DigitsOf(value), section = sections[0], isBelow = value < 0, sign = isBelow;
    if (number.digits == "" && sections.length > 2) {
        section = sections[2];
    } else if (isBelow && sections[1]) {
        section = sections[1];
        sign = false;
    }
    VX_FormatColour = section.colour;
    return VX_WriteNumber(section, number, sign);
}

// One to four sections: above zero; below zero; zero; null. Null when it is no format.
function VX_NumberSections(format) {
    var texts = VX_FormatSections(format == "" ? "[general]" : format), sections = [];
    if (!texts || texts.length > 4) return null;
    for (var i = 0; i < texts.length; i++)
        if (!(sections[i] = VX_NumberSection(texts[i], i == 1))) return null;
    // Money brings its own look of numbers below zero.
    if (texts.length == 1 && texts[0].text.toLowerCase().indexOf("[currency]") >= 0)
        sections[1] = VX_NumberSection(texts[0], true);
    return sections;
}

// The places of a section: "w" a whole digit, "." the point, "d" a decimal, "e" the exponent, "g" the whole number, and
// texts as {literal: "..."}.
function VX_NumberSection(section, belowZero) {
    var result = { colour: section.colour, places: [], whole: 0, wholeZeros: 0, decimals: 0, decimalZeros: 0,
        exponentZeros: 0, percents: 0, exponent: false, plus: false, thousands: false };
    var pieces = VX_FormatPieces(section.text), part = 0;
    for (var k = 0; k < pieces.length; k++) {
        if (pieces[k].keyword == null || pieces[k].keyword == "general") continue;
        if (pieces[k].keyword != "currency") return null;
        var money = VX_FormatPieces(belowZero ? VX_Intl.negativeCurrency : VX_Intl.currency);
        pieces = pieces.slice(0, k).concat(money, pieces.slice(k + 1));
    }
    function isPlace(at) {
        return at < pieces.length && (pieces[at].sign == "0" || pieces[at].sign == "$#");
    }
    function add(place) {
        result.places[result.places.length] = place;
    }
    for (var i = 0; i < pieces.length; i++) {
        var sign = pieces[i].sign;
        if (pieces[i].keyword) {
            add("g");
        } else if (sign == null) {
            add(pieces[i]);
        } else if (isPlace(i)) {
            if (part == 2) return null;
            if (part == 0) {
                result.whole++;
                if (sign == "0" || result.wholeZeros > 0) result.wholeZeros++;
            } else {
                result.decimals++;
                if (sign == "0") result.decimalZeros = result.decimals;
            }
            add(part == 0 ? "w" : "d");
        } else if (sign == "." && isPlace(i + 1)) {
            if (part != 0) return null;
            part = 1;
            add(".");
        } else if (sign == "," && part == 0 && result.whole > 0 && isPlace(i + 1)) {
            result.thousands = true;
        } else if ((sign == "e" || sign == "E") && isPlace(i + 2) && result.whole + result.decimals > 0 && part != 2 &&
                   (pieces[i + 1].sign == "+" || pieces[i + 1].sign == "-")) {
            result.exponent = true;
            result.plus = pieces[i + 1].sign == "+";
            add({ literal: sign });
            add("e");
            part = 2;
            for (i += 2; isPlace(i); i++)
                if (pieces[i].sign == "0" || result.exponentZeros > 0) result.exponentZeros++;
            i--;
        } else {
            if (sign == "%") result.percents++;
            add({ literal: sign });
        }
    }
    return result;
}

function VX_WriteNumber(section, number, withSign) {
    var shown, exponent = 0, text = "", place = section.whole, decimal = 0, isGeneral = false;
    number = { digits: number.digits, point: number.point + 2 * section.percents, missing: number.missing };
    if (section.exponent) {
        shown = VX_RoundDigits(number, section.whole + section.decimals);
        exponent = shown.digits == "" ? 0 : shown.point - section.whole;
        shown = { digits: shown.digits, point: section.whole };
    } else {
        shown = VX_RoundDigits(number, number.point + section.decimals);
        if (shown.digits == "") shown = { digits: "", point: 0 };
    }
    var wholeDigits = Math.max(shown.point, section.wholeZeros);
    var decimals = Math.max(section.decimalZeros, shown.digits.length - shown.point);
    function digit(at) {
        return at >= 0 && at < shown.digits.length ? shown.digits.charAt(at) : "0";
    }
    // The digits from one place before the point to another; the last one before it is 0.
    function whole(left, right) {
        for (var at = Math.min(left, wholeDigits) - 1; at >= right; at--) {
            text += digit(shown.point - 1 - at);
            if (section.thousands && at > 0 && at % 3 == 0) text += VX_Intl.thousands;
        }
    }
    for (var i = 0; i < section.places.length; i++) {
        var code = section.places[i];
        if (code == "w") {
            whole(place == section.whole ? wholeDigits : place, place - 1);
            place--;
        } else if (code == ".") {
            if (section.whole == 0) whole(wholeDigits, 0);
            if (decimals > 0) text += VX_Intl.decimal;
        } else if (code == "d") {
            if (decimal < decimals) text += digit(shown.point + decimal);
            decimal++;
        } else if (code == "e") {
            text += exponent < 0 ? "-" : section.plus ? "+" : "";
            var size = String(Math.abs(exponent));
            while (size.length < section.exponentZeros) size = "0" + size;
            text += size;
        } else if (code == "g") {
            isGeneral = true;
            text += VX_GeneralDigits(number);
        } else {
            text += code.literal;
        }
    }
    var showsMore = section.whole + section.decimals > 0 ? shown.digits != "" : isGeneral && number.digits != "";
    return (withSign && showsMore ? "-" : "") + text;
}

// All digits that mean something, with an exponent only when there would be too many zeros.
function VX_GeneralDigits(number) {
    if (!(number.digits.length <= number.point && number.point <= 16)) number = VX_RoundDigits(number, 15);
    if (number.digits == "") return "0";
    var isPlain = number.point > -4 && number.point <= 16, digits = number.digits, point = isPlain ? number.point : 1;
    while (digits.length < point) digits += "0";
    while (point < 1) {
        digits = "0" + digits;
        point++;
    }
    var text = digits.substring(0, point) + (digits.length > point ? VX_Intl.decimal + digits.substring(point) : "");
    return isPlain ? text : text + (number.point > 0 ? "e+" : "e-") + Math.abs(number.point - 1);
}

// A number with the fixed text that the format puts around it; null when the text is none.
function VX_NumberWithin(section, text) {
    var before = "", behind = "", i = 0, places = section.places;
    while (i < places.length && places[i].literal != null) before += places[i++].literal;
    for (i = places.length - 1; i >= 0 && places[i].literal != null; i--) behind = places[i].literal + behind;
    text = VX_Trim(text);
    var isBelow = text.charAt(0) == "-";
    if (isBelow) text = text.substring(1);
    before = VX_Trim(before);
    behind = VX_Trim(behind);
    if (text.indexOf(before) == 0) text = text.substring(before.length);
    var end = text.length - behind.length;
    if (end >= 0 && text.substring(end) == behind) text = text.substring(0, end);
    var number = VX_ReadNumber(VX_WithoutThousands(text));
    return isBelow && number != null ? -number : number;
}

// What was typed into a field that shows numbers in this format. In a mask a number has no more digits than places, and
// 12 is 12% where the mask says so. Null when it does not fit.
function VX_ReadNumberAs(format, text, isMask) {
    var sections = VX_NumberSections(format), number = VX_ReadNumber(text);
    if (!sections || (number != null && !isMask)) return text;
    if (number == null) number = VX_NumberWithin(sections[0], text);
    // Who took away one of two parentheses may have meant the sign, and 12.- is a price without cents.
    var isHalf = (text.indexOf("(") < 0) != (text.indexOf(")") < 0), isPrice = /[0-9][.,]-/.test(text);
    if (number == null && sections[1] && !isHalf && !isPrice) {
        number = VX_NumberWithin(sections[1], text);
        if (number != null) number = -number;
    }
    if (number == null) return text;
    var section = sections[0];
    if (isMask && section.whole + section.decimals > 0 && !section.exponent) {
        var isOpen = section.whole == 1 || (section.thousands && section.whole % 3 == 1);
        if (!isOpen && VX_DigitsOf(Math.trunc(number)).point > section.whole) return null;
        // 1.0850 where points separate thousands is a fraction, if it has room. Else nobody can tell what it was.
        var mayBeThousands = VX_Intl.thousands == "." && text.indexOf(VX_Intl.decimal) < 0;
        var fraction = mayBeThousands && /^[^0-9]*[1-9][0-9]?[0-9]?\.([0-9]{4,})/.exec(text);
        if (fraction && fraction[1].length > section.decimals) return null;
        number = section.decimals == 0 ? VX_Truncate(number, 0) : VX_Round(number, section.decimals);
    }
    return VX_GeneralText(number / Math.pow(100, section.percents));
}
#es VX_FormatNumber

#s VX_Fact
function VX_Fact(number) {
    if (number == null || Math.floor(number) != number || number < 1 || number >= 171) return null;
    var product = 1;
    for (var factor = 2; factor <= number; factor++) product *= factor;
    return product;
}
#es VX_Fact

#s VX_LogTen
function VX_LogTen(number) {
    var power = Math.log(number) / Math.LN10, nearest = Math.floor(power + 0.5);
    return Math.pow(10, nearest) == number ? nearest : power;
}
#es VX_LogTen

#s VX_Sign
function VX_Sign(number) {
    return number > 0 ? 1 : number < 0 ? -1 : 0;
}
#es VX_Sign

#s VX_Power
function VX_Power(base, exponent) { // a negative number has odd roots only
    var root = 1 / exponent;
    if (base >= 0 || exponent <= 0 || exponent >= 1) return VX_RealNumber(Math.pow(base, exponent));
    return root == Math.floor(root) && root % 2 != 0 ? -Math.pow(-base, exponent) : null;
}
#es VX_Power

#s VX_Between
function VX_Between(value, low, high) {
    return value != null && low != null && high != null && low <= value && value <= high;
}
#es VX_Between

#s VX_BetweenByFunc
function VX_BetweenByFunc(value, low, high, compare) {
    return value != null && low != null && high != null && compare(low, value) <= 0 && compare(value, high) <= 0;
}
#es VX_BetweenByFunc

#s VX_In
function VX_In(value) {
    for (var i = 1; i < arguments.length; i++)
        if (value != null && arguments[i] === value) return true;
    return false;
}
#es VX_In

#s VX_InByFunc
function VX_InByFunc(value, compare) {
    for (var i = 2; i < arguments.length; i++)
        if (value != null && arguments[i] != null && compare(arguments[i], value) == 0) return true;
    return false;
}
#es VX_InByFunc
