Texts: formatting and functions of expressions. Positions count from 1.

#s StringManagement
function VX_StringParse(text) {
    return text;
}

function VX_IsString(text) {
    return text != null;
}
#es StringManagement

#s VX_FormatString
// Each @ takes a character, the last one all that are left.
function VX_FormatString(format, value) {
    VX_FormatColour = null;
    if (format == null) return null;
    var sections = VX_FormatSections(format == "" ? "[general]" : String(format));
    if (!sections || sections.length > 2) sections = [{ text: "[general]", colour: null }];
    if (value == null && sections.length < 2) return "";
    var section = sections[value == null ? 1 : 0], pieces = VX_FormatPieces(section.text);
    var text = "", next = 0, last = -1, i;
    value = value == null ? "" : String(value);
    for (i = 0; i < pieces.length; i++) {
        if (pieces[i].keyword != null && pieces[i].keyword != "general") return value;
        if (pieces[i].keyword != null || pieces[i].sign == "@") last = i;
    }
    VX_FormatColour = section.colour;
    for (i = 0; i < pieces.length; i++) {
        if (pieces[i].keyword == null && pieces[i].sign != "@") {
            text += pieces[i].literal == null ? pieces[i].sign : pieces[i].literal;
        } else if (next == value.length) {
            if (next == 0) return "";
            while (text.charAt(text.length - 1) == " ") text = text.substring(0, text.length - 1);
            return text;
        } else {
            var end = i == last ? value.length : next + 1, first = value.charAt(next);
            if (i != last && first >= "\uD800" && first <= "\uDBFF") end++;
            text += value.substring(next, end);
            next = end;
        }
    }
    return text;
}

// A text without what the format puts around it. One that was typed without any of that stays as it is.
function VX_WithoutFormat(format, text) {
    var sections = VX_FormatSections(format), pieces = sections ? VX_FormatPieces(sections[0].text) : [];
    var runs = [], before = "", value = "", at, i; // places, and the fixed text behind them
    for (i = 0; i < pieces.length; i++) {
        var run = runs[runs.length - 1], fixed = pieces[i].literal == null ? pieces[i].sign : pieces[i].literal;
        if (pieces[i].keyword != null) return text;
        if (pieces[i].sign == "@" && (!run || run.fixed != "")) runs[runs.length] = { places: 1, fixed: "" };
        else if (pieces[i].sign == "@") run.places++;
        else if (run) run.fixed += fixed;
        else before += fixed;
    }
    if (runs.length == 0 || text.indexOf(before) != 0) return text;
    for (at = before.length, i = 0; i < runs.length; i++) {
        var rest = text.substring(at), most = Math.min(i + 1 < runs.length ? runs[i].places : rest.length, rest.length);
        var length = VX_LengthBefore(runs[i].fixed, rest, most);
        if (length < 0) return text;
        value += rest.substring(0, length);
        at = Math.min(at + length + runs[i].fixed.length, text.length);
    }
    return at == text.length ? value : text;
}

// How many characters stand before a fixed text, of which the end may be missing. -1 when there is another text.
function VX_LengthBefore(fixed, text, most) {
    for (var length = most; fixed != "" && length >= 0; length--)
        if (text.substr(length, fixed.length) == fixed) return length;
    for (length = 0; length <= most; length++)
        if (fixed.indexOf(text.substring(length)) == 0) return length;
    return -1;
}

// The places of an edit mask, each with the fixed text before it; the last one is no place. $# is a digit, A and a are
// letters made large and small, * is any character.
function VX_MaskPlaces(mask) {
    var places = [], fixed = "";
    for (var at = 0; at < mask.length; at++) {
        var c = mask.charAt(at);
        if ("$#Aa*".indexOf(c) < 0) {
            fixed += c == "\\" ? mask.charAt(++at) : c;
        } else {
            places[places.length] = { kind: c, fixed: fixed };
            fixed = "";
        }
    }
    places[places.length] = { kind: "", fixed: fixed };
    return places;
}

// How a character stands in a place; null when it does not fit there. A blank leaves a place empty.
function VX_InPlace(place, c) {
    if (place.kind == "" || c == "") return null;
    if (c == " " || place.kind == "*") return c;
    if (place.kind == "$#") return VX_IsDigit(c) ? c : null;
    if (c.toLowerCase() == c.toUpperCase()) return null;
    return place.kind == "A" ? c.toUpperCase() : c.toLowerCase();
}

// The value of a text that looks as the mask shows it, or null.
function VX_ShownInMask(places, text) {
    var value = "", at = 0;
    for (var i = 0; i < places.length; i++) {
        var end = at + places[i].fixed.length, c = VX_InPlace(places[i], text.charAt(end));
        if (text.substring(at, end) != places[i].fixed || (c == null && i + 1 < places.length)) return null;
        value += c || "";
        at = end + 1;
    }
    return at == text.length + 1 ? value : null;
}

// What was typed, with or without the fixed text. Other marks and blanks only make digits and letters readable, unless the
// mask takes them in some place. Null when it does not fit.
function VX_ReadMask(mask, text) {
    var places = VX_MaskPlaces(mask), value = places.length > 1 ? VX_ShownInMask(places, text) : text;
    if (value == null) {
        value = "";
        var takesMarks = false, along = 0, noMark = /[^\s!-\/:;?@\[-\^`{-~\u2000-\u206F]/;
        for (var i = 0; i < places.length; i++) takesMarks = takesMarks || places[i].kind == "*";
        for (var at = 0; at < text.length; at++) {
            var place = places[value.length], typed = text.charAt(at), isBlank = typed == " ";
            var c = isBlank && place.kind != "*" ? null : VX_InPlace(place, typed);
            // `along` is how much of the fixed text before this place has been typed. Its other letters and digits must
            // follow: +1 is refused if the mask begins with +49.
            var isNext = along > 0 && along < place.fixed.length && place.fixed.charAt(along) == typed;
            if (along > 0 && !isNext && noMark.test(place.fixed.substring(along))) return null;
            // A "-" fits into a place for any character. But if there is one in the fixed text, the first "-" that is
            // typed belongs to the fixed text, unless there are letters or digits before it.
            var found = place.fixed.indexOf(typed, along);
            if (c == null || isBlank) {
                if (found < 0) found = place.fixed.indexOf(typed);
            } else if (!isNext && noMark.test(place.fixed.substring(along, found + 1))) {
                found = -1;
            }
            if (found >= 0) {
                along = found + 1;
                continue;
            }
            if (c == null && !isBlank && (takesMarks || noMark.test(typed))) return null;
            for (i = value.length + 1; c == null && !isBlank && place.fixed == "" && i < places.length; i++)
                if (places[i].fixed.indexOf(typed) >= 0) return null; // this part is shorter than its places
            if (c == null) continue;
            value += c;
            along = 0;
        }
    }
    while (value.charAt(value.length - 1) == " ") value = value.substring(0, value.length - 1);
    return value;
}

VX_ReadMask.write = function (mask, value) {
    var places = VX_MaskPlaces(mask), text = "", i;
    if (value == null || value == "") return "";
    for (i = 0; i < value.length; i++)
        if (i >= places.length || VX_InPlace(places[i], value.charAt(i)) == null) return value;
    for (i = 0; i < places.length; i++) {
        text += places[i].fixed;
        if (i == value.length) break;
        text += VX_InPlace(places[i], value.charAt(i));
    }
    while (i + 1 < places.length && text.charAt(text.length - 1) == " ") text = text.substring(0, text.length - 1);
    return text;
};
#es VX_FormatString

#s VX_LeftTrim
function VX_LeftTrim(text) {
    var first = 0;
    while (text.charAt(first) == " ") first++;
    return text.substring(first);
}
#es VX_LeftTrim

#s VX_RightTrim
function VX_RightTrim(text) {
    var end = text.length;
    while (end > 0 && text.charAt(end - 1) == " ") end--;
    return text.substring(0, end);
}
#es VX_RightTrim

#s VX_ConvertLike
// % is any run of characters and _ one; behind the escape character both stand for themselves.
function VX_ConvertLike(pattern, escape) {
    var result = "";
    for (var i = 0; i < pattern.length; i++) {
        var c = pattern.charAt(i);
        if (escape && c == escape.charAt(0) && i + 1 < pattern.length)
            result += VX_QuotedForPattern(pattern.charAt(++i));
        else
            result += c == "%" ? "[\\s\\S]*" : c == "_" ? "[\\s\\S]" : VX_QuotedForPattern(c);
    }
    return new RegExp("^" + result + "$$");
}
#es VX_ConvertLike

#s VX_Fill
function VX_Fill(text, count) {
    if (text == "") return "";
    if (!(count >= 0 && count <= 32000)) return null;
    var result = "";
    while (result.length < count) result += text;
    return VX_WithoutHalves(result.substring(0, count));
}
#es VX_Fill

#s VX_Pos
function VX_Pos(text, sought, start) {
    var from = start > 1 ? Math.min(Math.trunc(start) - 1, 32766) : 0;
    return sought == "" || from >= text.length ? 0 : text.indexOf(sought, from) + 1;
}
#es VX_Pos

#s VX_LastPos
function VX_LastPos(text, sought, end) {
    if (end != null) text = text.substring(0, Math.min(end, 32767));
    return sought == "" ? 0 : text.lastIndexOf(sought) + 1;
}
#es VX_LastPos

#s VX_Mid
function VX_Mid(text, start, count) {
    var first = start > 1 ? Math.trunc(start) - 1 : 0;
    if (count == null) return VX_WithoutHalves(text.substring(first));
    return count > 0 ? VX_WithoutHalves(text.substring(first, first + Math.trunc(count))) : "";
}
#es VX_Mid

#s VX_Replace
function VX_Replace(text, start, count, by) {
    var first = start > 1 ? Math.trunc(start) - 1 : 0;
    var rest = text.substring(first + (count > 0 ? Math.trunc(count) : 0));
    return VX_WithoutHalves(text.substring(0, first)) + by + VX_WithoutHalves(rest);
}
#es VX_Replace

#s VX_Right
function VX_Right(text, count) { // a count below 0 takes the whole text
    return count < 0 ? text : VX_WithoutHalves(text.substring(text.length - Math.trunc(count)));
}
#es VX_Right

#s VX_Space
function VX_Space(count) {
    if (count < 0) return null;
    return VX_Spaces(Math.max(Math.trunc(count), 1));
}

function VX_Spaces(count) {
    var text = " ";
    while (text.length < count) text += text;
    return text.substring(0, count);
}
#es VX_Space

#s VX_WordCap
function VX_WordCap(text) {
    var result = "", isFirst = true;
    for (var i = 0; i < text.length; i++) {
        var c = text.charAt(i);
        result += isFirst ? c.toUpperCase() : c.toLowerCase();
        isFirst = c == " ";
    }
    return result;
}
#es VX_WordCap
