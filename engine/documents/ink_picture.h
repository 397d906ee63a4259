// Ink pictures: drawings that the user makes by hand, and that are stored in the rows.
//
// An item contains the strokes, in the format of platform/ink. Content in another format is not changed.
#pragma once

#include "engine/model/embedded.h"
#include "engine/model/scale.h"
#include "engine/rows/remembered_row.h"
#include "platform/draw/geometry.h"
#include "platform/ink/ink.h"

#include <optional>
#include <vector>

// The resolution of a medium at its current zoom.
double pixelsPerInchAcross(const LayoutScale& scale);
double pixelsPerInchDown(const LayoutScale& scale);

// Converts between pixels and hundredths of a millimetre, for an object in the window or on a page.
struct InkScale {
    InkScale(const LayoutScale& scale, const VX_GOB_INKPIC& picture, const Rect& box);

    InkPoint at(Point pixel) const;
    Rect pixelsOf(const InkBox& ink) const;

    Rect box, paper;       // the object, and the part of it that can be drawn on
    double across, down;   // pixels per hundredth of a millimetre
    double pixelOfScreen;  // how many pixels of this medium correspond to one pixel of the screen without zoom
};

enum class InkMode { draws, erases, selects };  // definitions contain these numbers
inline InkMode modeOf(const VX_GOB_INKPIC& picture) { return static_cast<InkMode>(picture.editMode); }

InkPen penOf(const VX_GOB_INKPIC& picture);

// The drawing that the user is working on. What is selected in it stays selected until the user draws, erases, or
// clicks elsewhere in a drawing, or until all rows are retrieved again.
struct InkInWork {
    RememberedRow row;
    int column = 0;
    std::vector<std::size_t> selected;
    std::optional<Ink> ink;  // std::nullopt unless the pen is down

    bool isIn(const RowSet& rows, RowId id, int number) const {
        return row.isOf(rows) && row.id() == id && column == number;
    }
};
InkInWork& inkInWork(VX_INSTANCE& instance);

// The strokes of an item, including those that the user is just drawing. std::nullopt if the item contains something
// else.
std::optional<Ink> inkOf(VX_INSTANCE& instance, const VX_GOB_INKPIC& picture, RowId row);
