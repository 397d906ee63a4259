// The style of an object, as far as all kinds of documents support it.
#pragma once

#include "engine/layout/looks.h"
#include "engine/model/instance.h"
#include "platform/draw/colors.h"

struct VX_GOB_STYLE {
    static constexpr int notGiven = -1;

    int left = notGiven, top = notGiven, width = notGiven, height = notGiven;  // in the document's unit of length
    int border = notGiven;
    Color textColor = 0, backgroundColor = 0;
    bool isTransparent = false;
    TextAlignment alignment = TextAlignment::left;
    bool isRightToLeft = false;
    double points = 0;  // the font size; 0 if the object has no text
    Text family;
    int weight = 0;
    bool italic = false, underline = false, strikeOut = false;
};

// The style attributes of objects with a text. For all other objects the font is null.
struct Look {
    const VX_FONT_ATTRS* font = nullptr;
    const VX_BACKGROUND_ATTRS* background = nullptr;
    Attr color, alignment;
};
Look lookOf(const VX_GOB& object);

// Sets the colours, the alignment and the font in `style` to the values that they have for the row that was set with
// EvaluationRow. Transparent objects get the colour of their band (`bandColor`), or that of the report if the band is
// transparent, too.
void applyLook(VX_INSTANCE& instance, const VX_GOB& object, const Look& look, std::uint32_t bandColor,
               VX_GOB_STYLE& style);
