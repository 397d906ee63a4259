// Objects that show something fixed: texts, lines and shapes.
#pragma once

#include "engine/model/object.h"

struct VX_GOB_TEXT : GobOfKind<VX_GOB_TEXT, ObjectKind::text> {
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, alignment, text;
    bool heightAutosize = false;
    Block<VX_HTML_LINK> link;
    Attr valueIsHtml, appendedHtml;
};

struct VX_GOB_RECTANGLE : GobOfKind<VX_GOB_RECTANGLE, ObjectKind::rectangle> {
    VX_PEN_ATTRS pen;
    VX_BRUSH_ATTRS brush;
    VX_BACKGROUND_ATTRS background;
};
