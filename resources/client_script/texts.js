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
            var end = i == last ? value.length : next + 1;
            text += value.substring(next, end);
            next = end;
        }
    }
    return text;
}

// What was typed into a formatted text, without what the format adds.
function VX_WithoutFormat(format, text) {
    var sections = VX_FormatSections(format), pieces = sections ? VX_FormatPieces(sections[0].text) : [];
    var value = "", at = 0, last = pieces.length - 1;
    while (last >= 0 && pieces[last].sign != "@") last--;
    for (var i = 0; i < pieces.length && at < text.length; i++) {
        var end = i == last ? text.length - (pieces.length - 1 - last) : at + 1;
        if (pieces[i].sign == "@") value += text.substring(at, end);
        at = Math.max(at + 1, end);
    }
    return last >= 0 && VX_FormatString(format, value) == text ? value : text;
}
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
    return result.substring(0, count);
}
#es VX_Fill

#s VX_Mid
function VX_Mid(text, start, count) {
    var first = start > 1 ? Math.trunc(start) - 1 : 0;
    if (count == null) return text.substring(first);
    return count > 0 ? text.substring(first, first + Math.trunc(count)) : "";
}
#es VX_Mid

#s VX_Replace
function VX_Replace(text, start, count, by) {
    var first = start > 1 ? Math.trunc(start) - 1 : 0;
    return text.substring(0, first) + by + text.substring(first + (count > 0 ? Math.trunc(count) : 0));
}
#es VX_Replace

#s VX_Right
function VX_Right(text, count) { // a count below 0 takes the whole text
    return count < 0 ? text : text.substring(text.length - Math.trunc(count));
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
