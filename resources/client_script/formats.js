Display formats: cutting them into sections and pieces, whatever they are for. They look as on the server, see
platform/values/display_format.h.

#s CommonClass
// The sections of a display format, and its colour. Each section loses its colour; null for no format.
function VX_FormatSections(format) {
    var sections = [], start = 0, at = 0;
    while (at < format.length) {
        var c = format.charAt(at);
        if (c == "\\" || c == "\"") {
            var end = c == "\\" ? at + 1 : format.indexOf("\"", at + 1);
            if (end < 0 || end >= format.length) return null;
            at = end + 1;
        } else {
            if (c == ";") {
                sections[sections.length] = VX_FormatSection(format.substring(start, at));
                start = at + 1;
            }
            at++;
        }
    }
    sections[sections.length] = VX_FormatSection(format.substring(start));
    return sections;
}

var VX_Colours = { black: "$#000000", red: "$#ff0000", green: "$#008000", blue: "$#0000ff", cyan: "$#00ffff",
    magenta: "$#ff00ff", yellow: "$#ffff00", white: "$#ffffff" };

function VX_FormatSection(text) {
    var end = text.charAt(0) == "[" ? text.indexOf("]") : -1;
    if (end < 0) return { text: text, colour: null };
    var name = text.substring(1, end).toLowerCase(), colour = VX_Colours[name];
    if (!colour && name != "" && !isNaN(Number(name))) {
        var number = Number(name);
        colour = "rgb(" + number % 256 + "," + Math.floor(number / 256) % 256 + "," +
            Math.floor(number / 65536) % 256 + ")";
    }
    if (!colour) return { text: text, colour: null };
    text = text.substring(end + 1);
    return { text: text == "" ? "[GENERAL]" : text, colour: colour };
}

// The colour that the last format asked for, or null.
var VX_FormatColour = null;

// A piece of a format: {literal: "..."}, {keyword: "..."} or {sign: "c"}.
function VX_FormatPieces(text) {
    var pieces = [], at = 0;
    while (at < text.length) {
        var c = text.charAt(at), end = at + 1, piece = { sign: c };
        if (c == "\\") {
            piece = { literal: text.charAt(at + 1) };
            end = at + 2;
        } else if (c == "\"") {
            end = text.indexOf("\"", at + 1) + 1;
            piece = { literal: text.substring(at + 1, end - 1) };
        } else if (c == "[" && text.indexOf("]", at) > 0) {
            end = text.indexOf("]", at) + 1;
            piece = { keyword: text.substring(at + 1, end - 1).toLowerCase() };
        }
        pieces[pieces.length] = piece;
        at = end;
    }
    return pieces;
}
#es CommonClass
