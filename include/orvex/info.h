/**
 * @file
 * The definition of a report as C structs, for design tools: its bands, the objects in them, its columns and its
 * settings. Also functions that check what users of such a tool have typed.
 *
 *     VX_INFO_CONTEXT context;
 *     VX_INFO_REGION region;
 *     VX_INFO_TEXT title;
 *     vxInfoBegin(report, &context);
 *     for (int found = vxInfoRegionFirst(&context, &region); found; found = vxInfoRegionNext(&context, &region))
 *         for (VX_GOB *object = vxInfoGetFirstObject(&context); object; object = vxInfoGetNextObject(&context))
 *             if (vxInfoGetObjectType(&context, object) == VX_KIND_TEXT) vxInfoText(&context, object, &title);
 *     vxInfoEnd(&context);
 *
 * ## The members of the structs
 *
 * They have the names of the attributes in a definition, with "_" instead of a period: `font.face` of the attribute
 * font.face, `html_link` of html.link.
 *
 * - A text is what the definition says, even if that is a number or an expression: u"0\tif(stock > 3, 255, 0)". It is
 *   NULL if the definition does not have the attribute. It is valid until vxInfoEnd(), even if the attribute changes.
 * - A number is an attribute that cannot be an expression: 1 for yes, 0 for no, and so on.
 */
#ifndef ORVEX_INFO_H
#define ORVEX_INFO_H

#include "orvex/export.h"
#include "orvex/syntax.h"
#include "orvex/templates.h"
#include "orvex/types.h"

/** An object of a report. You only pass pointers to it on. */
typedef struct VX_GOB VX_GOB;

/** The kinds of objects. Each one is named after its statement in a definition: VX_KIND_GROUPBOX is groupbox(...). */
typedef enum VX_KIND {
    VX_KIND_BITMAP, /**< a picture */
    VX_KIND_COLUMN,  /**< shows a column of the table */
    VX_KIND_COMPUTE, /**< a computed field */
    VX_KIND_ELLIPSE,
    VX_KIND_LINE,
    VX_KIND_RECTANGLE,
    VX_KIND_ROUNDRECTANGLE,
    VX_KIND_TEXT,
    VX_KIND_TABLEBLOB, /**< a document that the database contains for each row */
    VX_KIND_GRAPH,
    VX_KIND_CROSSTAB,
    VX_KIND_REPORT, /**< a nested report */
    VX_KIND_OLE,    /**< a document of another program */
    VX_KIND_BUTTON,
    VX_KIND_GROUPBOX,
    VX_KIND_INKPIC /**< a picture on which the user can draw */
} VX_KIND;

/** A list of texts. */
typedef struct VX_INFO_TEXTS {
    int32_t count;
    const char16_t *const *texts;
} VX_INFO_TEXTS;

/** Where you are in a definition. vxInfoBegin() sets all members; leave them alone. */
typedef struct VX_INFO_CONTEXT {
    VX_HANDLE report;
    struct VX_INFO_LISTS *lists;
    VX_GOB *object;
    int32_t column;
} VX_INFO_CONTEXT;

/**
 * Begins to read the definition of a report. Call vxInfoEnd() at the end.
 *
 * If the columns of a crosstab follow its rows, you read the definition as it was written, without the columns that
 * were made for the rows.
 *
 * You may change the report while you read it. If it ends, the functions for the context find nothing more.
 */
ORVEX_API void vxInfoBegin(VX_HANDLE report, VX_INFO_CONTEXT *context);

/** Ends the reading. All texts and lists that you got for this context are freed. */
ORVEX_API void vxInfoEnd(VX_INFO_CONTEXT *context);

/** One expression by which rows are sorted. */
typedef struct VX_INFO_SORT_KEY {
    const char16_t *expression;
    char order; /**< 'a' for ascending order (A in the definition), 'd' for any other */
} VX_INFO_SORT_KEY;

/** The expressions by which rows are sorted. */
typedef struct VX_INFO_SORT {
    int32_t count;
    const VX_INFO_SORT_KEY *keys;
} VX_INFO_SORT;

/** A band of a report. */
typedef struct VX_INFO_REGION {
    VX_GOB *object; /**< the first object in it, or NULL */
    int32_t height;
    int32_t kind;     /**< 1 page header, 2 detail, 3 summary, 4 footer, 5 group header, 6 group trailer, 7 background,
                           8 foreground */
    int32_t number;   /**< of a page header, counted from 0; of a group header, from 1 for the outermost group; of a
                           group trailer, from 1 for the innermost one */
    VX_INFO_TEXTS by; /**< the expressions whose values make the groups */
    const char16_t *pointer, *color;
    const VX_INFO_SORT *sort; /**< the order of the groups, only in a group header; NULL if there is none */
    int32_t newpage, resetpagecount, height_autosize;
} VX_INFO_REGION;

/**
 * Finds the first band of the report.
 *
 * @param region  receives the band. It is left alone if there is none.
 *
 * @retval 1  success
 * @retval 0  there is no such report
 *
 * The bands are in this order: background, page headers, group headers from the outermost group to the innermost,
 * detail, group trailers from the innermost to the outermost, summary, footer, foreground. Background and foreground
 * are missing if the definition does not have them.
 */
ORVEX_API int vxInfoRegionFirst(VX_INFO_CONTEXT *context, VX_INFO_REGION *region);

/** Finds the next band; see vxInfoRegionFirst(). Returns 0 after the last one. */
ORVEX_API int vxInfoRegionNext(VX_INFO_CONTEXT *context, VX_INFO_REGION *region);

/** Returns the first object of the band that was found last, or NULL if it is empty. */
ORVEX_API VX_GOB *vxInfoGetFirstObject(VX_INFO_CONTEXT *context);

/** Returns the next object of the band, in the order in which they are drawn; NULL after the last one. */
ORVEX_API VX_GOB *vxInfoGetNextObject(VX_INFO_CONTEXT *context);

/** Returns the kind of an object, a VX_KIND; -1 if the report does not have this object any more. */
ORVEX_API int vxInfoGetObjectType(VX_INFO_CONTEXT *context, const VX_GOB *object);

/** A column of the table of a report. */
typedef struct VX_INFO_COLUMNDEF {
    const char16_t *name, *dbname, *validation, *validationmsg, *values;
    const char16_t *compute; /**< the expression, if the report computes the column; otherwise NULL */
    const char16_t *initial;
    int32_t length; /**< of a text in characters, of other values in bytes */
    int32_t id;     /**< the number of the column, counted from 1 */
    int32_t type;   /**< as in vxGetColumnType() (orvex/columns.h) */
    int32_t key, update, criteria_dialog, identity, updatewhereclause;
    int32_t decimals;
} VX_INFO_COLUMNDEF;

/**
 * Finds the first column of the table.
 *
 * @param column  receives the column. It is left alone if there is none.
 *
 * @retval 1  success
 * @retval 0  there is no column, the first one contains bytes (type blob), or there is no such report
 */
ORVEX_API int vxInfoGetFirstColumn(VX_INFO_CONTEXT *context, VX_INFO_COLUMNDEF *column);

/**
 * Finds the next column; see vxInfoGetFirstColumn(). Returns 0 after the last one.
 *
 * A column of bytes (type blob) ends the list: neither this column nor those after it are found.
 */
ORVEX_API int vxInfoGetNextColumn(VX_INFO_CONTEXT *context, VX_INFO_COLUMNDEF *column);

/** A font. */
typedef struct VX_INFO_FONT {
    const char16_t *height, *width, *weight, *italic, *underline, *strikethrough, *charset, *pitch, *family, *face;
    const char16_t *orientation, *escapement;
} VX_INFO_FONT;

/** A picture: bitmap(...). */
typedef struct VX_INFO_BITMAP {
    const char16_t *visible, *name, *filename, *x, *y, *width, *height, *invert, *tag, *pointer, *border;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_appendedhtml;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BITMAP;

/** An object that shows a column of the table: column(...) outside table(...). */
typedef struct VX_INFO_COLUMN {
    const char16_t *visible, *name, *format;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *width, *height, *x, *y, *alignment, *border;
    const char16_t *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    uint32_t edit_style; /**< 1 edit, 2 ddlb, 4 checkbox, 8 radiobuttons, 16 ddvx, 32 editmask, 64 inkedit. Higher bits
                              are options. */
    const char16_t *edit_name;
    /* Each of the following belongs to one style, and is NULL for the others. */
    const char16_t *ddvx_name, *ddvx_displaycolumn, *editmask_spinrange, *ddvx_datacolumn, *edit_format, *editmask_mask;
    const char16_t *protect;
    int32_t row_in_detail, ddvx_percentwidth;
    int32_t limit;    /**< of any style */
    int32_t id;       /**< the number of the column in the table, from 1 */
    int32_t taborder; /**< tabsequence. If it is missing, 32766; if it is 0, ten times `id`. In both cases the user
                           cannot get there with the Tab key. */
    int32_t ddvx_lines, bitmapname;
    int32_t focusrectangle; /**< of edit, editmask and inkedit */
    char16_t accelerator;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t criteria_required, criteria_override_edit, crosstab_repeat, righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
    int32_t ink_color, ink_height, ink_width, ink_pentip, ink_transparency, ink_rasteroperation;
    int32_t ink_antialiased, ink_fittocurve, ink_ignorepressure;
    const char16_t *inkedit_factoid;
    int32_t inkedit_recognitiontimer, inkedit_inkmode, inkedit_zoomfactor;
    int32_t inkedit_editbar, inkedit_insertastext, inkedit_usemouseforinput;
} VX_INFO_COLUMN;

/** A computed field: compute(...). */
typedef struct VX_INFO_COMPUTE {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *format, *expression;
    const char16_t *alignment, *border, *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    int32_t type; /**< of the result: 1 text, 2 number, 3 date or datetime, 5 time */
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t crosstab_repeat;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_COMPUTE;

/** A rectangle or an ellipse: rectangle(...) or ellipse(...). */
typedef struct VX_INFO_SHAPE {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *brush_color, *brush_hatch;
    const char16_t *background_mode, *background_color, *x, *y, *width, *height, *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_SHAPE;

/** A rectangle with round corners: roundrectangle(...). */
typedef struct VX_INFO_ROUNDRECT {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *brush_color, *brush_hatch;
    const char16_t *background_mode, *background_color, *x, *y, *width, *height, *ellipsewidth, *ellipseheight;
    const char16_t *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_ROUNDRECT;

/** A line: line(...). */
typedef struct VX_INFO_LINE {
    const char16_t *visible, *name, *pen_style, *pen_width, *pen_color, *background_mode, *background_color;
    const char16_t *x1, *y1, *x2, *y2, *tag, *pointer;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
} VX_INFO_LINE;

/** A text that is the same in each row: text(...). */
typedef struct VX_INFO_TEXT {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *alignment, *x, *y, *width, *height, *text, *border;
    const char16_t *tag, *pointer;
    const char16_t *html_link, *html_linktarget, *html_linkargs, *html_valueishtml, *html_appendedhtml;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_TEXT;

/** A frame with a heading: groupbox(...). */
typedef struct VX_INFO_GROUPBOX {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *text, *border, *tag, *pointer;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t righttoleft;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_GROUPBOX;

/** A button: button(...). */
typedef struct VX_INFO_BUTTON {
    const char16_t *visible, *name;
    VX_INFO_FONT font;
    const char16_t *background_mode, *background_color, *color, *x, *y, *width, *height, *text, *tag, *pointer;
    const char16_t *filename, *action, *vtextalign, *htextalign;
    int32_t resizeable, moveable, height_autosize, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t defaultpicture, suppresseventprocessing, enabled;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BUTTON;

/** A nested report: report(...). */
typedef struct VX_INFO_REPORT {
    const char16_t *visible, *name, *x, *y, *width, *height, *criteria, *dataobject, *tag, *pointer, *border;
    const VX_INFO_TEXTS *nest_arguments; /**< NULL if the definition has no such list */
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, height_autosize, hidesnaked;
    int32_t newpage, trail_footer;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_REPORT;

/** A document of another program: ole(...). */
typedef struct VX_INFO_OLE {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *border, *target, *groupby, *clientname;
    int32_t type, activation, displaytype, contentsallowed, linkupdateoptions, range;
    int32_t isdragtarget; /**< always 0 */
    int32_t binaryindex;  /**< 1 if the definition names a document that was stored with it */
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked, sizetodisplay;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_OLE;

/** A document that the database contains for each row: tableblob(...). `column` is the name in the database. */
typedef struct VX_INFO_BLOB {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause, *column, *file_template, *oleclass;
    const char16_t *clientname, *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_BLOB;

/** A picture on which the user can draw: inkpic(...). `column` is the name in the database. */
typedef struct VX_INFO_INKPIC {
    const char16_t *visible, *name, *x, *y, *width, *height, *table, *keyclause, *column, *backimage;
    int32_t inkpic_autoerase, inkpic_backcolor, inkpic_collectionmode, inkpic_dynamicrendering, inkpic_editmode, enabled;
    int32_t inkpic_erasermode, inkpic_eraserwidth, inkpic_highcontrastink, inkpic_inkenabled, inkpic_marginx;
    int32_t inkpic_marginy, inkpic_picturesizemode;
    int32_t ink_antialiased, ink_ignorepressure, ink_color, ink_height, ink_width, ink_pentip, ink_transparency;
    const char16_t *tag, *pointer, *border;
    int32_t resizeable, moveable, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_INKPIC;

/** The lists of a crosstab: crosstab(...). See also orvex/crosstab.h. */
typedef struct VX_INFO_CROSSTAB {
    const char16_t *columns, *rows, *values;
    const VX_INFO_TEXTS *sourcenames; /**< NULL if they are missing or not valid */
    void *context;                    /**< for your program; vxInfoCrosstab() leaves it alone */
    int32_t crosstabonly, dynamic;
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_CROSSTAB;

/** The style of a text in a chart. */
typedef struct VX_INFO_DISPATTR {
    VX_INFO_FONT font;
    const char16_t *backcolor, *textcolor, *alignment, *format, *autosize, *displayexpression;
} VX_INFO_DISPATTR;

/** An axis of a chart. */
typedef struct VX_INFO_AXIS {
    const char16_t *autoscale, *displayeverynlabels, *droplines, *frame, *label, *majordivisions, *majorgridline;
    const char16_t *majortic, *maximumvalue, *minimumvalue, *maxvaldatetime, *minvaldatetime, *minordivisions;
    const char16_t *minorgridline, *minortic, *originline, *primaryline, *roundto, *roundtounit, *scaletype, *scalevalue;
    const char16_t *secondaryline, *shadebackedge;
    VX_INFO_DISPATTR dispattr, labeldispattr;
} VX_INFO_AXIS;

/** A chart: graph(...). */
typedef struct VX_INFO_GRAPH {
    const char16_t *visible, *name, *x, *y, *width, *height, *tag, *pointer, *graphtype, *color, *backcolor, *shadecolor;
    const char16_t *perspective, *rotation, *title;
    VX_INFO_DISPATTR title_dispattr, pie_dispattr;
    VX_INFO_AXIS series_axis, category_axis, values_axis;
    const char16_t *series, *series_sort, *category, *category_sort, *values, *spacing, *depth, *elevation;
    const char16_t *overlappercent, *border, *legend, *plotnulldata;
    VX_INFO_DISPATTR legend_dispattr;
    int32_t range, resizeable, moveable, sizetodisplay, slideleft, slideup_allabove, slideup_directlyabove, hidesnaked;
    int32_t series_type, category_type, values_type; /**< as in VX_INFO_COMPUTE; 0 without an expression */
    const char16_t *accessibledescription, *accessiblename;
    int32_t accessiblerole;
} VX_INFO_GRAPH;

/**
 * Reads the attributes of a picture. The structs are explained at the top of this file.
 *
 * @param object  from vxInfoGetFirstObject() or vxInfoGetNextObject()
 * @param record  receives the attributes. If the object is of another kind or does not exist any more, all members are
 *                0.
 */
ORVEX_API void vxInfoBitmap(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BITMAP *record);

/** Reads the attributes of an object that shows a column; see vxInfoBitmap(). */
ORVEX_API void vxInfoColumn(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_COLUMN *record);

/** Reads the attributes of a computed field; see vxInfoBitmap(). */
ORVEX_API void vxInfoCompute(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_COMPUTE *record);

/** Reads the attributes of an ellipse; see vxInfoBitmap(). */
ORVEX_API void vxInfoOval(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_SHAPE *record);

/** Reads the attributes of a rectangle; see vxInfoBitmap(). */
ORVEX_API void vxInfoRect(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_SHAPE *record);

/** Reads the attributes of a rectangle with round corners; see vxInfoBitmap(). */
ORVEX_API void vxInfoRoundRect(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_ROUNDRECT *record);

/** Reads the attributes of a line; see vxInfoBitmap(). */
ORVEX_API void vxInfoLine(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_LINE *record);

/** Reads the attributes of a text; see vxInfoBitmap(). */
ORVEX_API void vxInfoText(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_TEXT *record);

/** Reads the attributes of a frame with a heading; see vxInfoBitmap(). */
ORVEX_API void vxInfoGroupBox(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_GROUPBOX *record);

/** Reads the attributes of a button; see vxInfoBitmap(). */
ORVEX_API void vxInfoButton(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BUTTON *record);

/** Reads the attributes of a nested report; see vxInfoBitmap(). */
ORVEX_API void vxInfoReport(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_REPORT *record);

/** Reads the attributes of a document of another program; see vxInfoBitmap(). */
ORVEX_API void vxInfoOle(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_OLE *record);

/** Reads the attributes of a document in the database; see vxInfoBitmap(). */
ORVEX_API void vxInfoBlob(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_BLOB *record);

/** Reads the attributes of a picture on which the user can draw; see vxInfoBitmap(). */
ORVEX_API void vxInfoInkpic(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_INKPIC *record);

/** Reads the attributes of a chart; see vxInfoBitmap(). */
ORVEX_API void vxInfoGraph(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_GRAPH *record);

/** Reads the lists of a crosstab; see vxInfoBitmap(). */
ORVEX_API void vxInfoCrosstab(VX_INFO_CONTEXT *context, const VX_GOB *object, VX_INFO_CROSSTAB *record);

/**
 * A field of a rich text report, such as a letter.
 *
 * The list begins with the first field of the definition. The others follow in reverse order, from the last one to the
 * second.
 */
typedef struct VX_INFO_INPUT_FIELD {
    const struct VX_INFO_INPUT_FIELD *next; /**< NULL after the last one */
    const char16_t *name;
    const char16_t *expression; /**< of a computed field, otherwise NULL */
    const char16_t *format;
    int32_t lineremove, width_autosize, multiline;
    int32_t isright; /**< 1 if it is aligned to the right in the current row */
    int32_t width;   /**< the width in the current row */
    int32_t type;    /**< of a computed field, as in VX_INFO_COMPUTE */
} VX_INFO_INPUT_FIELD;

/**
 * The settings of a report as a whole: orvex(...) and the statements for web pages and exported files.
 *
 * The members for labels are 0 unless the report consists of labels. Those for rich text (richtext_..., and the texts
 * and fields before them) are 0 unless it is a rich text report.
 */
typedef struct VX_INFO_ORVEX {
    int32_t timer_interval, color, rows_per_detail;
    const char16_t *pointer;
    int32_t units, processing;
    char16_t print_documentname[32], print_printername[64]; /**< What does not fit is cut. */
    int32_t print_orientation, print_margin_left, print_margin_right, print_margin_top, print_margin_bottom;
    int32_t print_columns_width, print_columns, print_paper_size, print_paper_source, print_canusedefaultprinter;
    int32_t print_prompt, print_buttons, print_preview_buttons, print_overrideprintjob, print_cliptext, print_collate;
    const char16_t *ole_client_class, *ole_client_name;
    const char16_t *label_name;
    int32_t label_width, label_height, label_rows, label_rows_spacing, label_columns, label_columns_spacing;
    int32_t label_topdown, label_sheet;
    int32_t label_shape; /**< 3 oval, 5 rectangle, 6 roundrectangle */
    int32_t label_ellipse_height, label_ellipse_width;
    int32_t grid_lines, row_resize, grid_columnmove, selected_mouse, htmlvx;
    const char16_t *htmltable_generatecss, *htmltable_nowrap, *htmltable_border, *htmltable_cellspacing;
    const char16_t *htmltable_cellpadding, *htmltable_stylesheet, *htmltable_width;
    const char16_t *htmlgen_generatejavascript, *htmlgen_clientevents, *htmlgen_clientvalidation;
    const char16_t *htmlgen_clientcomputedfields, *htmlgen_clientformatting, *htmlgen_clientscriptable;
    const char16_t *htmlgen_firstonpage, *htmlgen_pagesize, *htmlgen_selflink, *htmlgen_selflinkargs;
    const char16_t *htmlgen_encodeselflinkargs, *htmlgen_objectname, *htmlgen_browser, *htmlgen_htmlversion;
    const char16_t *htmlgen_resourcebase, *htmlgen_commonjsfile, *htmlgen_datejsfile, *htmlgen_numberjsfile;
    const char16_t *htmlgen_stringjsfile, *htmlgen_userjsfile, *htmlgen_netscapelayers, *htmlgen_tabindexbase;
    const char16_t *xhtmlgen_browser, *cssgen_resourcebase, *cssgen_publishpath, *cssgen_sessionspecific;
    const char16_t *xmlgen_resourcebase, *xmlgen_publishpath, *xmlgen_inline;
    const char16_t *xsltgen_resourcebase, *xsltgen_publishpath, *jsgen_resourcebase, *jsgen_publishpath;
    const VX_INFO_TEXTS *export_xml_templates; /**< their names; NULL if the definition has no export.xml(...) */
    const char16_t *import_xml_usetemplate;
    int32_t import_xml_trace;
    const char16_t *import_xml_tracefile;
    IVX_DataTemplateList *export_templates, *import_templates; /**< to read and change them (orvex/templates.h) */
    const char16_t *detail_text, *header_text, *footer_text;
    const VX_INFO_INPUT_FIELD *computes, *columns;
    int32_t richtext_headerfooter, richtext_wordwrap, richtext_returnsvisible, richtext_spacesvisible;
    int32_t richtext_tabsvisible, richtext_inputfieldsvisible, richtext_pictureframe, richtext_inputfieldnamesvisible;
    int32_t richtext_popmenu, richtext_toolbar, richtext_tabbar, richtext_rulerbar, richtext_readonly;
    int32_t richtext_measure; /**< the units of an inch: 1000 or 2540 */
    int32_t richtext_inputfieldbackcolor, richtext_backcolor;
    const char16_t *richtext_initialfile;
    int32_t hidegrayline;
} VX_INFO_ORVEX;

/** Retrieval arguments, as vxSyntaxFromSQL() (orvex/syntax.h) and vxDefaultArgs() take them. */
typedef VX_ARGUMENT_LIST VX_INFO_ARGS;

/** An argument of a procedure that saves changes. */
typedef struct VX_INFO_METHOD_ARGUMENT {
    const char16_t *name;
    const char16_t *source;     /**< the column or computed field with the value, or NULL */
    const char16_t *expression; /**< the expression for the value, or NULL */
    int32_t direction;          /**< 1 in, 2 out, 3 both */
    int32_t original;           /**< 1 for the value that was retrieved, 0 for the present one */
} VX_INFO_METHOD_ARGUMENT;

/** A procedure that saves changes. */
typedef struct VX_INFO_METHOD {
    const char16_t *name;
    int32_t count;
    const VX_INFO_METHOD_ARGUMENT *arguments;
} VX_INFO_METHOD;

/** Where the rows of a report come from, and how they are saved: table(...). */
typedef struct VX_INFO_TABLE {
    const VX_INFO_SORT *sort;
    const VX_INFO_ARGS *arguments;
    const char16_t *update; /**< the table in which changes are saved */
    const char16_t *filter;
    const char16_t *source; /**< the select or the procedure, as the definition says */
    const char16_t *language;
    const char16_t *data; /**< the rows that the definition contains: u"data(...) " */
    int32_t columns;      /**< the number of columns */
    int32_t sourcekind; /**< 2 select, 3 procedure, 4 unbound, 1 none of these */
    int32_t updatewhere, updatekeyinplace;
    int32_t canupdate; /**< 1 if `update` is not empty, and a column has update=yes */
    int32_t retrieve_asneeded;
    int32_t inmemory;                  /**< 1 if rows are not kept on disk */
    const VX_INFO_TEXTS *crosstabdata; /**< NULL if there is none */
    const VX_INFO_METHOD *insertmethod, *deletemethod, *updatemethod;
} VX_INFO_TABLE;

/** Reads the settings of the report as a whole. If there is no such report, all members are 0. */
ORVEX_API void vxInfoOrvex(VX_INFO_CONTEXT *context, VX_INFO_ORVEX *record);

/** Reads where the rows of the report come from. If there is no such report, all members are 0. */
ORVEX_API void vxInfoTable(VX_INFO_CONTEXT *context, VX_INFO_TABLE *record);

/**
 * Returns the names of the columns that show a value only once if the following rows have the same: sparse(names=...).
 *
 * @return the names, separated as in the definition; NULL if it has none. The text is valid until vxInfoEnd().
 */
ORVEX_API const char16_t *vxInfoSparse(VX_INFO_CONTEXT *context);

/**
 * Returns the type of a report: the attribute processing of orvex(...).
 *
 * @retval 0  form; also if there is no such report
 * @retval 1  grid
 * @retval 2  label
 * @retval 3  graph
 * @retval 4  crosstab
 * @retval 5  nested
 * @retval 6  ole
 * @retval 7  rich text
 */
ORVEX_API int vxInfoProcessType(VX_HANDLE report);

/** Returns the width of a report in pixels, which may be more than its window shows; -5 if there is no such report. */
ORVEX_API int vxInfoGetVXWidth(VX_HANDLE window);

/**
 * Returns the table of a report as the library stores it. There is nothing that your program can do with it.
 *
 * @return a pointer that is valid as long as the report exists; NULL if there is no such report
 */
ORVEX_API const struct VX_TABLE *vxInfoTableExtract(VX_HANDLE report);

/** A column that the expressions in a VX_INFO_STATEMENT can use. */
typedef struct VX_INFO_STATEMENT_COLUMN {
    const char16_t *name;
    uint8_t type; /**< as in vxGetColumnType() (orvex/columns.h) */
    int32_t length;
} VX_INFO_STATEMENT_COLUMN;

/** An expression to be checked, and the columns that it can use. They need not exist in a report yet. */
typedef struct VX_INFO_STATEMENT {
    VX_HANDLE report; /**< a report whose computed fields, groups and retrieval arguments it can use, too; or 0 */
    const char16_t *text;
    int32_t count; /**< the number of columns */
    const VX_INFO_STATEMENT_COLUMN *columns;
    char16_t error[256]; /**< receives the reason if the text is not valid */
} VX_INFO_STATEMENT;

/**
 * Checks whether a text is a valid expression.
 *
 *     VX_INFO_STATEMENT_COLUMN columns[] = {{u"price", 2}, {u"name", 1, 40}};
 *     VX_INFO_STATEMENT statement = {.text = u"price * 2", .count = 2, .columns = columns};
 *     if (!vxInfoVerifyCompute(&statement)) show(statement.error); // your function
 *
 * @retval 1  it is valid
 * @retval 0  it is not; `error` has the reason
 */
ORVEX_API int vxInfoVerifyCompute(VX_INFO_STATEMENT *statement);

/**
 * Checks whether a text can be a filter: an expression that is true or false, without functions such as sum() that need
 * several rows. See vxInfoVerifyCompute().
 */
ORVEX_API int vxInfoVerifyFilter(VX_INFO_STATEMENT *statement);

/**
 * Checks expressions that are separated by commas; see vxInfoVerifyCompute().
 *
 * @return the expressions one by one, to be freed with vxDefaultArgsFree(); NULL if one of them is not valid
 */
ORVEX_API const VX_INFO_TEXTS *vxInfoVerifyStmt(VX_INFO_STATEMENT *statement);

/** Does the same as vxInfoVerifyStmt(). */
ORVEX_API const VX_INFO_TEXTS *vxInfoParseStmt(VX_INFO_STATEMENT *statement);

/**
 * Lists the functions that expressions can use, with their arguments: u"round( x, x )". orvex/expressions.h explains
 * them.
 *
 * @param listBox  a list box to which they are added, or 0
 * @param range    for a list box: the rows that functions such as sum() are for. 1 and above mean that group, -1 all
 *                 rows, -2 the page, -3 the crosstab.
 * @param count    receives the number of functions; may be NULL
 * @param texts    if there is no list box: receives the functions, to be freed with vxDefaultArgsFree(). They contain
 *                 %s where the rows have to be named: u"avg( #x for %s )".
 */
ORVEX_API void vxInfoFunctions(VX_HANDLE listBox, int range, int *count, const VX_INFO_TEXTS **texts);

/**
 * Replaces the retrieval arguments in a select by examples, such as 0. A design tool can then run the select to find
 * out its columns.
 *
 * @param transaction  the database that the select is for. It is only needed for arguments that are dates or times.
 * @param unused       receives the first argument that the select does not use, counted from 0; 0xFFFF if it uses all
 *                     of them; 0xFFFE after a failure. May be NULL.
 *
 * @return the select, to be freed with vxDefaultArgsFree(); NULL if it uses an argument that is not in the list, or a
 * date or time without a transaction
 */
ORVEX_API const char16_t *vxDefaultArgs(const char16_t *select, VX_HANDLE transaction, const VX_INFO_ARGS *arguments,
                                        int *unused);

/** Frees what vxInfoVerifyStmt(), vxInfoFunctions(), vxDefaultArgs() or vxInfoResourceNames() has returned. */
ORVEX_API void vxDefaultArgsFree(const void *given);

/**
 * Lists what a report needs besides itself: pictures (u"logo.png"), lists and nested reports (u"products.vxo"), and
 * functions of your program (u"tax.fun", see orvex/functions.h).
 *
 * @param library  the folder of the report
 * @param entry    its name in the folder
 *
 * @return a name for each use, so the same one may occur several times. The list is to be freed with
 * vxDefaultArgsFree(). It is empty if there is no such report.
 */
ORVEX_API const VX_INFO_TEXTS *vxInfoResourceNames(const char16_t *library, const char16_t *entry);

/**
 * Lets a report use the lists and nested reports that were stored with another one (vxSaveFile() and vxSaveObjects() in
 * orvex/storage.h).
 *
 * @param fileName  the file. If the report already uses one, nothing changes.
 */
ORVEX_API void vxInfoSetVXRFileName(VX_HANDLE report, const char16_t *fileName);

#endif
