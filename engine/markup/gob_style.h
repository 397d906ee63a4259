// How an object looks in a document: what all kinds of documents know of it.
#pragma once

#include "engine/layout/looks.h"
#include "engine/model/instance.h"
#include "platform/draw/colors.h"

struct VX_GOB_STYLE {
    static constexpr int notGiven = -1;

    int left = notGiven, top = notGiven, width = notGiven, height = notGiven;  // positions of the document
    int border = notGiven;
    Color textColor = 0, backgroundColor = 0;
    bool isTransparent = false;
    TextAlignment alignment = TextAlignment::left;
    bool isRightToLeft = false;
    double points = 0;  // of the font; 0: the object has none
    Text family;
    int weight = 0;
    bool italic = false, underline = false, strikeOut = false;
};

// What the kinds of objects with a text have in common. Without a font the object has none.
struct Look {
    const VX_FONT_ATTRS* font = nullptr;
    const VX_BACKGROUND_ATTRS* background = nullptr;
    Attr color, alignment;
};
Look lookOf(const VX_GOB& object);

// Colours, alignment and font for the evaluation row. `bandColor` lies behind objects that are transparent.
void applyLook(VX_INSTANCE& instance, const VX_GOB& object, const Look& look, std::uint32_t bandColor,
               VX_GOB_STYLE& style);
