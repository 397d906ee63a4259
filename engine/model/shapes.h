// Objects that do not show a column: texts, group boxes, lines, shapes, pictures and buttons.
#pragma once

#include "engine/model/object.h"

struct VX_GOB_TEXT : GobOfKind<VX_GOB_TEXT, ObjectKind::text> {
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, alignment, text;
    Block<VX_HTML_LINK> link;
    Attr valueIsHtml, appendedHtml;
};

struct VX_GOB_GROUPBOX : GobOfKind<VX_GOB_GROUPBOX, ObjectKind::groupBox> {
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, text;
};

// A rectangle, a round rectangle or an ellipse.
struct ShapeAttrs {
    VX_PEN_ATTRS pen;
    VX_BRUSH_ATTRS brush;
    VX_BACKGROUND_ATTRS background;
};
struct VX_GOB_RECTANGLE : GobOfKind<VX_GOB_RECTANGLE, ObjectKind::rectangle> {
    ShapeAttrs shape;
};
struct VX_GOB_ELLIPSE : GobOfKind<VX_GOB_ELLIPSE, ObjectKind::ellipse> {
    ShapeAttrs shape;
};
struct VX_GOB_ROUNDRECTANGLE : GobOfKind<VX_GOB_ROUNDRECTANGLE, ObjectKind::roundRectangle> {
    ShapeAttrs shape;
    Attr ellipseWidth, ellipseHeight;
};

struct VX_GOB_LINE : GobOfKind<VX_GOB_LINE, ObjectKind::line> {
    VX_PEN_ATTRS pen;
    VX_BACKGROUND_ATTRS background;
    Attr x1, y1, x2, y2;
};

struct VX_GOB_BITMAP : GobOfKind<VX_GOB_BITMAP, ObjectKind::bitmap> {
    Attr fileName, stretch, invert, rotation, page, transparentColor;
    Block<VX_HTML_LINK> link;
    Attr appendedHtml;
};

struct VX_GOB_BUTTON : GobOfKind<VX_GOB_BUTTON, ObjectKind::button> {
    VX_FONT_ATTRS font;
    VX_BACKGROUND_ATTRS background;
    Attr color, text, action, fileName, horizontalAlignment, verticalAlignment, page, rotation, transparentColor;
    bool enabled = false, defaultPicture = false, suppressEvents = false;
};
