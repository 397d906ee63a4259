/*
 * Copies the font, the colours, the border and the alignment of a column or text object into a
 * GeneratedLook. Both overloads of lookOf lead to one template, so the two kinds of object are
 * treated alike. The values pass through numberIn and textIn, which look at the literal and ignore
 * an expression; the height of the font is also converted by the ruler.
 */
#include "engine/syntaxgen/looks.h"

#include "engine/model/shapes.h"

#include <variant>

namespace {

template <class Object>
GeneratedLook lookOfObject(const Object& object, const Ruler& ruler) {
    const VX_FONT_ATTRS& font = object.font;
    // Without a literal number, the mode and colour of the background keep these defaults, while
    // the other numbers become 0.
    const GeneratedLook usual;
    GeneratedLook look = {.font = {.face = textIn(font.face),
                                   .height = ruler.heightOfFont(numberIn(font.height)),
                                   .width = numberIn(font.width),
                                   .weight = numberIn(font.weight),
                                   .charset = numberIn(font.charset),
                                   .pitch = numberIn(font.pitch),
                                   .family = numberIn(font.family),
                                   .italic = numberIn(font.italic) != 0,
                                   .underline = numberIn(font.underline) != 0,
                                   .strikethrough = numberIn(font.strikethrough) != 0},
                          .color = numberIn(object.color),
                          .border = numberIn(object.border),
                          .backgroundMode = numberIn(object.background.mode, usual.backgroundMode),
                          .backgroundColor = numberIn(object.background.color, usual.backgroundColor),
                          .alignment = numberIn(object.alignment)};
    return look;
}

}  // namespace

int numberIn(const Attr& attribute, int otherwise) {
    const double* number = attribute ? std::get_if<double>(&attribute->literal) : nullptr;
    // The cast drops the fraction: 2.9 becomes 2, and -2.9 becomes -2.
    return number ? static_cast<int>(*number) : otherwise;
}

Text textIn(const Attr& attribute) {
    const Text* text = attribute ? std::get_if<Text>(&attribute->literal) : nullptr;
    return text ? *text : Text();
}

GeneratedLook lookOf(const VX_GOB_COLUMN& column, const Ruler& ruler) { return lookOfObject(column, ruler); }
GeneratedLook lookOf(const VX_GOB_TEXT& text, const Ruler& ruler) { return lookOfObject(text, ruler); }
