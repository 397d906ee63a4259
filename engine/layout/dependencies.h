// Who shows what: when something changes, only the objects whose look can depend on it are painted again.
//
// An object is looked at when it was registered and the next question comes: its attributes name columns, pages, the
// time and so on. Nothing is painted here. The answer is what has to be painted; the window takes it.
#pragma once

#include "engine/layout/layout.h"
#include "engine/model/object.h"
#include "platform/draw/region.h"

#include <vector>

// To be called when an object was made or its attributes changed, and before it is destroyed.
void vxRegisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object);
void vxUnregisterObjectDeps(VX_INSTANCE& instance, VX_GOB& object);

// What can change besides the values of a column
enum class Change : std::uint8_t {
    rowsShown,
    time,
    rows,  // there are others, or they are in another order
    currentRow,
    currentItem,
};

struct Repaint {
    bool everything = false;
    Region area;  // of the window, when not everything

    void add(const Rect& part) { area |= part; }
};

// For the row that changed, or for all with -1.
Repaint vxRepaintDependents(VX_INSTANCE& instance, int column, int row);
Repaint vxRepaintDependents(VX_INSTANCE& instance, Change change);
void vxRepaintObject(VX_INSTANCE& instance, VX_GOB& object, int row, Repaint& repaint);

bool dependsOnSelection(VX_INSTANCE& instance);  // some attribute asks whether a row is selected

// Who it is, for those who store it: in no order, and perhaps twice.
struct Dependent {
    VX_GOB* object;
    bool usesOtherRows;
};
std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, int column);
std::vector<Dependent> dependentsOf(VX_INSTANCE& instance, Change change);
