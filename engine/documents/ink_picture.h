// Ink pictures: what a person draws by hand into a row.
//
// The strokes are the content of the item, in the form of platform/ink. Bytes of another form are left as they are.
#pragma once

#include "engine/model/embedded.h"
#include "engine/model/scale.h"
#include "engine/rows/rows.h"
#include "platform/draw/geometry.h"
#include "platform/ink/ink.h"

#include <optional>
#include <vector>

// As the report is laid out and enlarged now
double pixelsPerInchAcross(const LayoutScale& scale);
double pixelsPerInchDown(const LayoutScale& scale);

// Between pixels and hundredths of a millimetre, for an object as it lies in the window or on a page.
struct InkScale {
    InkScale(const LayoutScale& scale, const VX_GOB_INKPIC& picture, const Rect& box);

    InkPoint at(Point pixel) const;
    Rect pixelsOf(const InkBox& ink) const;

    Rect box, paper;       // the object, and what of it can be drawn on
    double across, down;   // pixels for a hundredth of a millimetre
    double pixelOfScreen;  // how large a pixel of the screen is here
};

enum class InkMode { draws, erases, selects };  // the numbers that definitions use
inline InkMode modeOf(const VX_GOB_INKPIC& picture) { return static_cast<InkMode>(picture.editMode); }

InkPen penOf(const VX_GOB_INKPIC& picture);

// The drawing that a person works on, in a row of this report. What is selected in it stays so for the next time.
struct InkInWork {
    RowId row = 0;
    int column = 0;
    std::vector<std::size_t> selected;
    std::optional<Ink> ink;  // while the pen is down; then the item takes it
};
InkInWork& inkInWork(VX_INSTANCE& instance);

// The strokes of a row: as a person is drawing them just now, or as the item holds them. Nothing for other bytes.
std::optional<Ink> inkOf(VX_INSTANCE& instance, const VX_GOB_INKPIC& picture, RowId row);
