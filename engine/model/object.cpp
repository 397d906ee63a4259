/*
 * Creates an object whose kind is known only at run time, through a table of factory functions.
 */
#include "engine/model/object.h"

#include "engine/model/column_object.h"
#include "engine/model/embedded.h"
#include "engine/model/shapes.h"

namespace {

struct Maker {
    ObjectKind kind;
    std::unique_ptr<VX_GOB> (*make)();
};
template <class Object>
constexpr Maker makerOf = {Object::ownKind, [] { return std::unique_ptr<VX_GOB>(std::make_unique<Object>()); }};

// The order of rows is free, because rowOf() looks them up by kind. A new ObjectKind needs exactly
// one row here, or the code does not compile.
constexpr Maker makers[] = {
    makerOf<VX_GOB_BITMAP>,    makerOf<VX_GOB_COLUMN>,    makerOf<VX_GOB_COMPUTE>,        makerOf<VX_GOB_ELLIPSE>,
    makerOf<VX_GOB_LINE>,      makerOf<VX_GOB_RECTANGLE>, makerOf<VX_GOB_ROUNDRECTANGLE>, makerOf<VX_GOB_TEXT>,
    makerOf<VX_GOB_TABLEBLOB>, makerOf<VX_GOB_GRAPH>,     makerOf<VX_GOB_CROSSTAB>,       makerOf<VX_GOB_REPORT>,
    makerOf<VX_GOB_OLE>,       makerOf<VX_GOB_BUTTON>,    makerOf<VX_GOB_GROUPBOX>,       makerOf<VX_GOB_INKPIC>,
};

}  // namespace

std::unique_ptr<VX_GOB> newObject(ObjectKind kind) { return rowOf<makers>(kind).make(); }
