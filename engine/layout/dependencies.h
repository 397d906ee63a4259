// Finds out what to repaint after a change. If possible, this is only the objects whose appearance can depend on what
// has changed.
//
// The attributes of an object show what it depends on, such as columns, pages or the time. They are examined when a
// result is needed for the first time after the object was registered. Nothing is painted here. The functions return
// what has to be painted, and the window takes care of it.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "platform/draw/region.h"

#include <vector>

// Call the first function after an object was created or its attributes have changed, and the second one before the
// object is destroyed.
void vxRegisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object);
void vxUnregisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object);

// What can change besides the values of a column
enum class Change : std::uint8_t {
    rowsShown,
    time,
    rows,  // there are other rows, or they are in another order
    currentRow,
    currentItem,
};

struct Repaint {
    bool everything = false;
    Region area;  // the part of the window to repaint; ignored if `everything` is true

    void add(const Rect& part) { area |= part; }
};

// These find out what to repaint after a change. `row` is the row that has changed, or -1 for all rows.
Repaint vxRepaintDependents(VX_INSTANCE& instance, int column, int row);
Repaint vxRepaintDependents(VX_INSTANCE& instance, Change change);
void vxRepaintObject(VX_INSTANCE& instance, VX_GOB& object, int row, Repaint& repaint);

// Whether the appearance of any object or band depends on which rows are selected. Stays true even if the object or
// band is changed later.
bool dependsOnSelection(VX_INSTANCE& instance);

// An object that depends on a column or on one of the changes in `Change`. The functions below return such objects in
// no particular order, and can return an object twice.
struct Dependent {
    VX_GOB* object;
    bool usesOtherRows;
};
std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, int column);
std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, Change change);
