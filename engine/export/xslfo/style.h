// How an object looks in a document of formatting objects.
#pragma once

#include "engine/model/instance.h"
#include "platform/draw/colors.h"

#include <optional>

struct VX_GOB_STYLE {
    static constexpr int notGiven = -1;

    int left = notGiven, top = notGiven, width = notGiven, height = notGiven;  // positions of the document
    int border = notGiven;
    Color textColor = 0, backgroundColor = 0;
    bool isTransparent = false;
    enum Alignment { left_, right, center, justify };
    int alignment = left_;
    double points = 0;  // of the font; 0: the object has none
    Text family;
    int weight = 0;
    bool italic = false, underline = false, strikeOut = false;
};

// The style of an object for the evaluation row, and its text for a row. `bandColor` lies behind objects that are
// transparent.
struct StyledObject {
    VX_GOB_STYLE style;
    Text text;
};
StyledObject BuildObjectStyle(VX_INSTANCE& instance, const VX_GOB& object, int row, std::uint32_t bandColor);

// Positions per inch of the document: reports in pixels keep them.
int positionsPerInch(const VX_INSTANCE& instance);
